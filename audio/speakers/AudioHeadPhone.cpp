/*
 * Mixes the sound of several speakers down to two ears, in two ways. The first gives each speaker
 * a delay and a gain for each ear, worked out from where it stands, and adds up the delayed
 * samples. The second folds everything to 5.1 and filters it with measured head responses, plus a
 * separate path for the bass. Both set themselves up anew when the format changes, and both carry
 * a tail from block to block until Flush drops it.
 */
#include "audio/speakers/AudioHeadPhone.h"

#include "audio/speakers/HeadResponses.h"

#include <cmath>
#include <numbers>

namespace {

// Ahead and to the right, in parts of the distance.
constexpr struct {
    uint32_t Speaker;
    double Ahead, Right;
    // Shared out later among the channels of the layout and between the ears.
    float Weight;
} places[] = {
    { SpeakerBit::FrontLeft, 1, -1, 2 },
    { SpeakerBit::FrontRight, 1, 1, 2 },
    { SpeakerBit::Centre, 1, 0, 1.5f },
    { SpeakerBit::Lfe, -1.0 / 3, 0, 5 },
    { SpeakerBit::BackLeft, -1.0 / 3, -1, 1.5f },
    { SpeakerBit::BackRight, -1.0 / 3, 1, 1.5f },
    { SpeakerBit::BackCentre, -1, 0, 1.5f },
    { SpeakerBit::SideLeft, 0, -1, 1.5f },
    { SpeakerBit::SideRight, 0, 1, 1.5f },
};

// The part of a response that counts: from where it sets in.
class TResponse {
public:
    // The start stops at 64 at the latest, so 128 values are enough for any response. It is kept
    // for the filter, because the taps alone no longer tell how late the response sets in.
    explicit TResponse(std::span<const float> whole)
    {
        while (start < length && std::abs(whole[start]) <= 0.001f)
            start++;
        taps = whole.subspan(start, length);
    }
    float operator()(const TDelayLine& line) const { return line.Filter(taps, start); }

private:
    static constexpr size_t length = 64;
    size_t start = 0;
    std::span<const float> taps;
};

} // namespace

// ---- straight paths -------------------------------------------------------------------------------

void TAudioHeadPhone::LayPaths()
{
    constexpr double earOffset = 0.1, speedOfSound = 340;
    const double distance = std::clamp(madeForDistance, 0, 1000);
    paths.clear();
    longest = 0;
    for (size_t channel = 0; channel < madeForSpeakers.size(); channel++) {
        for (const auto& place : places) {
            // The speaker is compared in the loop's condition, so a place that doesn't match adds
            // no path. A channel whose speaker isn't in the table stays silent.
            for (size_t ear = 0; ear < 2 && place.Speaker == madeForSpeakers[channel]; ear++) {
                const double side = ear ? 1 : -1;
                // At a distance of 1, the front left speaker is hypot(1, 0.9) = 1.345 m from the
                // left ear and hypot(1, 1.1) = 1.487 m from the right one. At 48 kHz that makes
                // delays of 190 and 210 frames.
                const double way = std::hypot(place.Ahead * distance, place.Right * distance - side * earOffset);
                const auto delay = size_t(std::lround(way / speedOfSound * madeForRate));
                // The nearer ear gets a little more: 0.55 against 0.45 for a speaker on the left,
                // and half each for one in the middle.
                const auto share = float(1 + 0.1 * side * place.Right) / 2;
                paths.push_back({ channel, ear, delay, place.Weight / float(madeForSpeakers.size()) * share });
                longest = std::max(longest, delay);
            }
        }
    }
    // However far away the speakers are, the first sound isn't later than the picture.
    const size_t soonest = paths.empty() ? 0 : std::ranges::min(paths, {}, &TPath::Delay).Delay;
    for (TPath& path : paths)
        path.Delay -= soonest;
    // Must shrink along with the delays, as it sets the length of the tail: 210 - 190 leaves 20
    // frames.
    longest -= soonest;
}

void TAudioHeadPhone::Process(
    int rate, TSpeakerBits speakers, int distance, std::span<const float> in, std::vector<float>& out)
{
    if (rate != madeForRate || distance != madeForDistance || !std::ranges::equal(speakers, madeForSpeakers)) {
        madeForRate = rate;
        madeForDistance = distance;
        madeForSpeakers.assign(speakers.begin(), speakers.end());
        LayPaths();
        // The old tail was laid out for other delays, and may be longer than the new one.
        Flush();
    }
    const size_t channels = speakers.size(), frames = channels ? in.size() / channels : 0;
    // What is already here is the tail of the last block, which the new sound is added to. Only
    // the frames behind it start as zeros.
    ears.resize((frames + longest) * 2);
    for (const TPath& path : paths) {
        for (size_t i = 0; i < frames; i++)
            ears[(i + path.Delay) * 2 + path.Ear] += path.Gain * in[i * channels + path.Channel];
    }
    const auto heard = ears.begin() + ptrdiff_t(frames * 2);
    out.resize(frames * 2);
    std::copy(ears.begin(), heard, out.begin());
    // Leaves the `longest` frames that sound after this block, now at the front for the next one.
    ears.erase(ears.begin(), heard);
}

void TAudioHeadPhone::Flush() { ears.clear(); }

// ---- measured responses ---------------------------------------------------------------------------

void TAudioHeadPhone2::Process(int rate, TSpeakerBits speakers, std::span<const float> in, std::vector<float>& out)
{
    constexpr size_t bassLength = 193, echoDelay = 360;
    constexpr float root2 = std::numbers::sqrt2_v<float>, echo = root2 / 10;
    constexpr float level = 0.4472136f, widening = 0.07f;
    static const TResponse ahead(HeadResponses::Centre), frontNear(HeadResponses::FrontNear),
        frontFar(HeadResponses::FrontFar), backNear(HeadResponses::BackNear), backFar(HeadResponses::BackFar);

    // The number of speakers is enough here, since the fold below is given the layout itself for
    // every frame.
    if (rate != madeForRate || speakers.size() != madeForChannels) {
        madeForRate = rate;
        madeForChannels = speakers.size();
        bassTaps = DesignFir(bassLength, { 360.0 / rate }, TFirType::LowPass, TFirWindow::Kaiser, 4 * std::numbers::pi);
        // The echo reads 360 frames back, which takes 361 samples with the newest. That is also
        // more than the 193 taps of the bass.
        centre = TDelayLine(echoDelay + 1);
        left = right = { centre, centre, centre };
    }
    const size_t channels = speakers.size(), frames = channels ? in.size() / channels : 0;
    out.resize(frames * 2);
    for (size_t i = 0; i < frames; i++) {
        const auto [frontLeft, frontRight, middle, lfe, backLeft, backRight] =
            FoldToFivePointOne(&in[i * channels], speakers);
        // Has to come before the sides are fed, because both read the centre's line.
        centre.Push(middle);
        const auto feed = [&](TSide& side, float front, float back) {
            side.Front.Push(front + centre.At(echoDelay) * echo);
            side.Back.Push(back);
            side.Sum.Push(front + centre.At(0) + back);
            return side.Sum.Filter(bassTaps) * root2;
        };
        // Each call pushes into its side's lines, so it must run just once per frame. Both sides
        // come before either ear, as each ear also hears the far side.
        const float leftBass = feed(left, frontLeft, backLeft), rightBass = feed(right, frontRight, backRight);
        const float both = ahead(centre) + lfe / root2;
        const auto hear = [&](const TSide& near, const TSide& far, float nearBass, float farBass) {
            return (both + frontNear(near.Front) + frontFar(far.Front) + backNear(near.Back) + backFar(far.Back)
                       + 0.65f * nearBass + 0.35f * farBass)
                * level;
        };
        const float leftEar = hear(left, right, leftBass, rightBass), rightEar = hear(right, left, rightBass, leftBass);
        // Moves the ears apart without changing their sum: 0.5 and 0.3 become 0.514 and 0.286.
        const float wider = (leftEar - rightEar) * widening;
        out[i * 2] = leftEar + wider;
        out[i * 2 + 1] = rightEar - wider;
    }
}

void TAudioHeadPhone2::Flush()
{
    // The bass taps and the format stay, so the next block needs no new design.
    for (TDelayLine* line : { &centre, &left.Front, &left.Back, &left.Sum, &right.Front, &right.Back, &right.Sum })
        line->Clear();
}
