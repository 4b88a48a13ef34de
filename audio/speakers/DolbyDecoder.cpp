#include "audio/speakers/DolbyDecoder.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double halfPower = std::numbers::sqrt2 / 2;
constexpr size_t bassLength = 256, surroundLength = 32;
constexpr size_t levelWindow = 240; // frames

std::vector<float> LowPass(size_t length, double hertz, int rate)
{
    return DesignFir(length, { hertz * 2 / rate }, TFirType::LowPass, TFirWindow::Hamming);
}

size_t FramesOf(int ms, int rate) { return size_t(int64_t(rate) * std::clamp(ms, 0, 1000) / 1000); }

// Gains near 1 count as 1.
double Shape(double gain)
{
    const double off = gain - 1;
    return gain - off / (25 * off * off + 1);
}

// How much of the way a gain goes when it is so far off.
double Haste(double distance)
{
    const double part = distance / 8;
    return 1 - 1 / (part * part + 1);
}

} // namespace

// ---- the fixed matrix -----------------------------------------------------------------------------

void TDolbyDecoder::Process(int rate, int delayMs, std::span<const float> in, std::vector<float>& out)
{
    if (rate != madeForRate || delayMs != madeForDelay) {
        madeForRate = rate;
        madeForDelay = delayMs;
        delay = FramesOf(delayMs, rate);
        surroundTaps = LowPass(surroundLength, 7000, rate);
        lowTaps = LowPass(bassLength, 125, rate);
        backLeft = backRight = TDelayLine(delay + surroundLength);
        low = TDelayLine(bassLength);
    }
    out.resize(in.size() / 2 * 5);
    auto to = out.begin();
    for (size_t i = 0; i + 1 < in.size(); i += 2) {
        const float left = in[i], right = in[i + 1];
        low.Push((left + right) / 2);
        backLeft.Push(0.5878f * left - 0.3928f * right);
        backRight.Push(0.3928f * left - 0.5878f * right);
        for (const float value : { 0.707f * left, 0.707f * right, low.Filter(lowTaps),
                 backLeft.Filter(surroundTaps, delay), backRight.Filter(surroundTaps, delay) })
            *to++ = value;
    }
}

void TDolbyDecoder::Flush()
{
    for (TDelayLine* line : { &backLeft, &backRight, &low })
        line->Clear();
}

// ---- the steered one ------------------------------------------------------------------------------

void TDolbyDecoder2::Measure(float left, float right)
{
    inLeft.Push(left);
    inRight.Push(right);
    const double oldLeft = inLeft.At(levelWindow), oldRight = inRight.At(levelWindow);
    level.Left += std::abs(left) - std::abs(oldLeft);
    level.Right += std::abs(right) - std::abs(oldRight);
    level.Sum += std::abs(double(left) + right) - std::abs(oldLeft + oldRight);
    level.Difference += std::abs(double(left) - right) - std::abs(oldLeft - oldRight);
}

// Each pair of gains moves to where both of its signals are equally loud. A side that is silent gets no more than
// `most`: its next sound would begin with a burst.
void TDolbyDecoder2::Steer()
{
    constexpr double most = 4;
    const double sides = level.Left + level.Right;
    const double left = std::min(sides / (2 * level.Left + 1), most);
    const double right = std::min(sides / (2 * level.Right + 1), most);
    const double sideways = Haste((std::abs(left - gain.Left) + std::abs(right - gain.Right)) / 2);
    gain.Left = std::lerp(gain.Left, left, sideways);
    gain.Right = std::lerp(gain.Right, right, sideways);

    const double difference = std::max(level.Difference, halfPower / 2 * level.Sum);
    const double unbounded = (level.Sum + level.Difference) / (2 * level.Difference + 1);
    const double lengthways = Haste(std::abs(unbounded - gain.Difference));
    gain.Sum = std::lerp(gain.Sum, (level.Sum + difference) / (2 * level.Sum + 1), lengthways);
    gain.Difference = std::lerp(gain.Difference, (level.Sum + difference) / (2 * difference + 1), lengthways);
}

void TDolbyDecoder2::Process(int rate, int delayMs, std::span<const float> in, std::vector<float>& out)
{
    if (rate != madeForRate || delayMs != madeForDelay) {
        madeForRate = rate;
        madeForDelay = delayMs;
        delay = FramesOf(delayMs, rate);
        lfeTaps = LowPass(bassLength, 125, rate);
        inLeft = inRight = TDelayLine(levelWindow + 1);
        backLeft = backRight = TDelayLine(delay + 1);
        lfe = TDelayLine(bassLength);
        level = gain = {};
    }
    out.resize(in.size() / 2 * 6);
    auto to = out.begin();
    for (size_t i = 0; i + 1 < in.size(); i += 2) {
        const float left = in[i], right = in[i + 1];
        Measure(left, right);
        Steer();

        // Louder than any sound can be, a burst would have the limiter keep all low for seconds.
        const double evenLeft = std::clamp(Shape(gain.Left) * left, -1.0, 1.0);
        const double evenRight = std::clamp(Shape(gain.Right) * right, -1.0, 1.0);
        const double back = (evenLeft - evenRight) * halfPower * 2 / (level.Left + level.Right + 1);
        backLeft.Push(float(back * level.Left));
        backRight.Push(float(back * level.Right));

        const double sum = Shape(gain.Sum) * (left + right) / 2;
        const double difference = Shape(gain.Difference) * (left - right) / 2;
        const double centre = (evenLeft + evenRight) * halfPower;
        const double offCentre = std::max((gain.Sum - 0.67677) * 8, 0.0);
        const double moved = 0.37 / (offCentre * offCentre + 1) * centre; // from each front speaker to the centre
        lfe.Push(float(sum - moved));

        for (const double value : { sum + difference - moved, sum - difference - moved, centre + 2 * moved,
                 lfe.Filter(lfeTaps) * halfPower, double(backLeft.At(delay)), double(backRight.At(delay)) })
            *to++ = float(value);
    }
}

void TDolbyDecoder2::Flush()
{
    for (TDelayLine* line : { &inLeft, &inRight, &backLeft, &backRight, &lfe })
        line->Clear();
    level = gain = {};
}
