#include "audio/speakers/Mixer.h"

#include "audio/dsp/Samples.h"
#include "audio/speakers/Fir.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using enum TSpeakers::TSlot;

constexpr float halfPower = std::numbers::sqrt2_v<float> / 2;
constexpr size_t planeCount = TSpeakers::mostChannels;

} // namespace

// ---- the matrix -----------------------------------------------------------------------------------

void TMixer::CalcMatrix()
{
    for (auto& row : matrix)
        std::ranges::fill(row, 0.f);
    if (InSpeakers.Relation && OutSpeakers.Relation) {
        matrix[Left][Left] = matrix[Right][Right] = 1;
    } else if (OutSpeakers.Relation) {
        EncodeSurround();
    } else {
        MixDirectly();
        FoldDown();
        ShapeStereo();
    }
    MixLfe();
    if (NormalizeMatrix)
        Normalize();
    for (auto& row : matrix) {
        for (float& weight : row)
            weight = std::clamp(weight, -4.f, 4.f);
    }
    hasMatrix = true;
}

void TMixer::EncodeSurround()
{
    const float s = SurroundLevel;
    if (InSpeakers.FrontCount() > 1)
        matrix[Left][Left] = matrix[Right][Right] = 1;
    if (InSpeakers.FrontCount() != 2)
        matrix[Centre][Left] = matrix[Centre][Right] = CentreLevel * halfPower;
    if (InSpeakers.RearCount() == 1) {
        matrix[Surround][Left] = -halfPower * s;
        matrix[Surround][Right] = halfPower * s;
    } else if (InSpeakers.RearCount() == 2) {
        const bool keepsSides = OutSpeakers.Relation == TSpeakers::ProLogic2Encoded;
        const float own = keepsSides ? 0.866f * s : s, other = keepsSides ? 0.5f * s : s;
        matrix[LeftSurround][Left] = -own;
        matrix[RightSurround][Left] = -other;
        matrix[LeftSurround][Right] = other;
        matrix[RightSurround][Right] = own;
    }
}

void TMixer::MixDirectly()
{
    for (const auto slot : { Left, Right, Centre, LeftSurround, RightSurround, Surround }) {
        if (InSpeakers.Has(slot) && OutSpeakers.Has(slot))
            matrix[slot][slot] = slot == Left || slot == Right ? 1 : slot == Centre ? CentreLevel : SurroundLevel;
    }
}

void TMixer::FoldDown()
{
    const int inFront = InSpeakers.FrontCount(), inRear = InSpeakers.RearCount();
    const int outFront = OutSpeakers.FrontCount(), outRear = OutSpeakers.RearCount();
    const float shared = SurroundLevel * halfPower;
    if (outFront == 1) {
        if (inFront != 1)
            matrix[Left][Centre] = matrix[Right][Centre] = halfPower;
        if (inFront == 3)
            matrix[Centre][Centre] = CentreLevel * 2 * halfPower;
        matrix[Surround][Centre] = matrix[LeftSurround][Centre] = matrix[RightSurround][Centre] = shared;
        return;
    }
    if (outFront == 2 && inFront != 2)
        matrix[Centre][Left] = matrix[Centre][Right] = inFront == 1 ? halfPower : CentreLevel;
    if (inRear == 1 && outRear == 0)
        matrix[Surround][Left] = matrix[Surround][Right] = shared;
    if (inRear == 1 && outRear == 2)
        matrix[Surround][LeftSurround] = matrix[Surround][RightSurround] = shared;
    if (inRear == 2 && outRear == 0)
        matrix[LeftSurround][Left] = matrix[RightSurround][Right] = SurroundLevel;
    if (inRear == 2 && outRear == 1)
        matrix[LeftSurround][Surround] = matrix[RightSurround][Surround] = shared;
}

void TMixer::ShapeStereo()
{
    const bool shapesSide = VoiceControl && InSpeakers.RearCount() == 0;
    const bool shapesMiddle = ExpandStereo && InSpeakers.FrontCount() == 2;
    if (!shapesSide && !shapesMiddle)
        return;
    const float s = SurroundLevel;
    if (shapesMiddle && OutSpeakers.FrontCount() != 2)
        matrix[Left][Centre] = matrix[Right][Centre] = CentreLevel * halfPower;
    if (shapesSide && InSpeakers.FrontCount() == 2 && OutSpeakers.RearCount() == 1) {
        matrix[Left][Surround] = s;
        matrix[Right][Surround] = -s;
    } else if (shapesSide && InSpeakers.FrontCount() == 2 && OutSpeakers.RearCount() == 2) {
        matrix[Left][LeftSurround] = matrix[Right][RightSurround] = s / 2;
        matrix[Right][LeftSurround] = matrix[Left][RightSurround] = -s / 2;
    }
    if (InSpeakers.FrontCount() != 1) {
        const float middle = shapesMiddle ? CentreLevel : 1, side = shapesSide ? s : 1;
        matrix[Left][Left] = matrix[Right][Right] = (middle + side) / 2;
        matrix[Right][Left] = matrix[Left][Right] = (middle - side) / 2;
    }
}

void TMixer::MixLfe()
{
    if (!InSpeakers.Has(Lfe))
        return;
    if (OutSpeakers.Has(Lfe))
        matrix[Lfe][Lfe] = LfeLevel;
    else if (OutSpeakers.FrontCount() < 2)
        matrix[Lfe][Centre] = LfeLevel;
    else
        matrix[Lfe][Left] = matrix[Lfe][Right] = LfeLevel;
}

void TMixer::Normalize()
{
    float largest = 0;
    for (int to = 0; to < SlotCount; to++) {
        float sum = 0;
        for (int from = 0; from < InSpeakers.GetChannelCount(); from++)
            sum += matrix[InSpeakers.Order[size_t(from)]][to];
        largest = std::max(largest, sum);
    }
    if (largest <= 0)
        return;
    for (auto& row : matrix) {
        for (float& weight : row)
            weight /= largest;
    }
}

// ---- the gain -------------------------------------------------------------------------------------

void TMixer::SetNormalize(bool on)
{
    if (std::exchange(normalizes, on) != on)
        targetGain = gain = on ? 10 : 1;
}

void TMixer::ResetNormalization()
{
    gain = targetGain;
    Master = 1;
}

void TMixer::MoveGain()
{
    constexpr float step = 1.0002f, near = 0.0003f;
    if (std::abs(gain / targetGain - 1) <= near)
        gain = targetGain;
    else
        gain = gain >= targetGain ? gain / step : gain * step;
}

// ---- mixing ---------------------------------------------------------------------------------------

void TMixer::Mix(std::span<float* const, TSpeakers::mostChannels> planes, size_t frames)
{
    if (AutoGain && !HoldGain)
        MoveGain();
    const auto ins = size_t(InSpeakers.GetChannelCount()), outs = size_t(OutSpeakers.GetChannelCount());
    float weights[planeCount][planeCount] {};
    for (size_t from = 0; from < ins; from++) {
        for (size_t to = 0; to < outs; to++)
            weights[from][to] = matrix[InSpeakers.Order[from]][OutSpeakers.Order[to]] * gain * Master;
    }

    float peak = 0;
    for (size_t i = 0; i < frames; i++) {
        float mixed[planeCount] {};
        for (size_t from = 0; from < ins; from++) {
            for (size_t to = 0; to < planeCount; to++)
                mixed[to] += planes[from][i] * weights[from][to];
        }
        for (size_t to = 0; to < outs; to++) {
            planes[to][i] = mixed[to];
            peak = std::max(peak, std::abs(mixed[to]));
        }
    }

    const float limit = FullScale * halfPower;
    if (!AutoGain || peak <= limit)
        return;
    const float lower = limit / peak;
    gain = std::max(gain * lower, 0.1f);
    for (float* plane : planes.first(outs)) {
        for (float& value : std::span(plane, frames))
            value *= lower;
    }
}

bool TMixer::TakeInput(TSpeakerBits speakers)
{
    const int known = SpeakerModeFor(speakers), mode = known ? known : TSpeakers::fivePointOne;
    if (mode != InSpeakers.Mode || !hasMatrix) {
        InSpeakers.SetMode(mode, InSpeakers.Relation);
        CalcMatrix();
    }
    return known;
}

bool TMixer::LeavesAlone(TSpeakerBits speakers)
{
    const size_t channels = speakers.size();
    if (normalizes || channels != size_t(OutSpeakers.GetChannelCount()) || !TakeInput(speakers))
        return false;
    for (size_t from = 0; from < channels; from++) {
        for (size_t to = 0; to < channels; to++) {
            if (matrix[InSpeakers.Order[from]][OutSpeakers.Order[to]] != (from == to ? 1.f : 0.f))
                return false;
        }
    }
    return true;
}

template <class Sample>
void TMixer::MixInterleaved(TSpeakerBits speakers, std::span<const Sample> in, std::vector<Sample>& out)
{
    constexpr bool isFloat = std::is_same_v<Sample, float>;
    constexpr float scale = isFloat ? 32768 : 1; // to the range of 16 bits
    const size_t channels = speakers.size(), frames = channels ? in.size() / channels : 0;
    const bool isFolded = !TakeInput(speakers);
    const size_t ins = isFolded ? planeCount : channels, outs = size_t(OutSpeakers.GetChannelCount());
    work.resize(frames * planeCount);
    std::array<float*, planeCount> planes;
    for (size_t plane = 0; plane < planeCount; plane++)
        planes[plane] = work.data() + plane * frames;

    for (size_t i = 0; i < frames; i++) {
        std::array<float, planeCount> frame;
        if (isFolded)
            frame = FoldToFivePointOne(&in[i * channels], speakers);
        else
            std::copy_n(&in[i * channels], channels, frame.begin());
        for (size_t plane = 0; plane < ins; plane++)
            planes[plane][i] = frame[plane] * scale;
    }
    Mix(planes, frames);
    out.resize(frames * outs);
    for (size_t plane = 0; plane < outs; plane++) {
        for (size_t i = 0; i < frames; i++) {
            if constexpr (isFloat)
                out[i * outs + plane] = planes[plane][i] / scale;
            else
                out[i * outs + plane] = RoundToInt16(planes[plane][i]);
        }
    }
}

void TMixer::Mix(TSpeakerBits speakers, std::span<const int16_t> in, std::vector<int16_t>& out)
{
    MixInterleaved(speakers, in, out);
}

void TMixer::Mix(TSpeakerBits speakers, std::span<const float> in, std::vector<float>& out)
{
    MixInterleaved(speakers, in, out);
}

std::vector<int16_t> DownmixPCM16ToStereo(int channels, std::span<const int16_t> input)
{
    std::vector<int16_t> output;
    TMixer().Mix(TSoundFormat { .Channels = channels }.EachSpeaker(), input, output);
    return output;
}
