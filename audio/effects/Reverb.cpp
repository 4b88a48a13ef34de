/*
 * Adds the two channels of each stereo frame into one input, sends it through the delay lines of
 * both walls, and mixes their echoes with the original sound. The constructor sizes the lines for
 * the rate, and Process works out the gains anew for each block. Only the lines keep state, so the
 * echoes run on from block to block.
 */
#include "audio/effects/Reverb.h"

#include "audio/dsp/Samples.h"

namespace {

// In frames at 48 kHz. They are primes, so that echoes seldom meet; the right side's are a little longer.
constexpr int combLengths[] = { 1213, 1297, 1399, 1481, 1553, 1621, 1697, 1759 };
constexpr int allPassLengths[] = { 607, 479, 373, 241 };
constexpr int spread = 26;

float Share(int thousandths) { return float(std::clamp(thousandths, 0, 1000)) / 1000; }

} // namespace

TReverb::TReverb(const TSoundFormat& format)
{
    for (size_t side = 0; side < walls.size(); side++) {
        const auto frames = [&](int length) {
            // At 44100 Hz the first comb gets 1213 * 44100 / 48000 + 1 = 1115 samples on the left,
            // 1139 on the right. The one added keeps every line from being empty, since Oldest
            // needs a sample to read.
            return (size_t(length) + side * spread) * size_t(format.Rate) / 48000 + 1;
        };
        for (size_t i = 0; i < std::size(combLengths); i++)
            walls[side].Combs[i].Samples.resize(frames(combLengths[i]));
        for (size_t i = 0; i < std::size(allPassLengths); i++)
            walls[side].AllPasses[i].Samples.resize(frames(allPassLengths[i]));
    }
}

void TReverb::TDelay::Push(float sample)
{
    Samples[Position] = sample;
    if (++Position == Samples.size())
        Position = 0;
}

float TReverb::TWall::Reflect(float input, float feedback, float damping)
{
    float sum = 0;
    for (TDelay& comb : Combs) {
        sum += comb.Oldest();
        // Averages the echo with its own past, so that it loses more treble on each way round.
        comb.Damped = comb.Oldest() * (1 - damping) + comb.Damped * damping;
        comb.Push(input + comb.Damped * feedback);
    }
    for (TDelay& allPass : AllPasses) {
        const float delayed = allPass.Oldest();
        allPass.Push(sum + delayed / 2);
        sum = delayed - sum;
    }
    return sum;
}

void TReverb::Process(TSoundBlock& block, const TRoom& room)
{
    if (block.Format().Channels != 2)
        return;
    constexpr float floor = 1e-20f; // keeps a dying tail out of the slow, smallest floats
    const bool isFrozen = room.Mode >= 500;
    // A RoomSize of 500 gives a feedback of 0.84, and 1000 gives 0.98: below 1, so echoes die away
    // unless the room is frozen.
    const float intake = isFrozen ? 0 : 0.015f, feedback = isFrozen ? 1 : 0.7f + 0.28f * Share(room.RoomSize);
    const float damping = isFrozen ? 0 : 0.4f * Share(room.Damping);
    const float wet = 3 * Share(room.WetLevel), dry = Share(room.DryLevel);
    const float near = wet * (1 + Share(room.Width)) / 2, far = wet - near;
    WithSamples(block, [&](auto samples) {
        for (size_t i = 0; i < samples.size(); i += 2) {
            const float left = float(samples[i].Get()), right = float(samples[i + 1].Get());
            // A single NaN or infinity would circle in the combs for good, so such a frame feeds
            // in the floor alone.
            const float input = std::isfinite(left + right) ? (left + right) * intake + floor : floor;
            const float fromLeft = walls[0].Reflect(input, feedback, damping);
            const float fromRight = walls[1].Reflect(input, feedback, damping);
            samples[i].Round(left * dry + fromLeft * near + fromRight * far);
            samples[i + 1].Round(right * dry + fromRight * near + fromLeft * far);
        }
    });
}
