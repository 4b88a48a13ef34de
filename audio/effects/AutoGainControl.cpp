/*
 * Finds a gain for a block and multiplies the samples in place. Process hands the block to
 * FollowPeak, which nudges a fixed-point gain and lets Steer decide its next move, or to
 * FollowRms, which reckons a gain from mean levels. Both can end in Multiply, which slides from
 * the factor that its last block ended with, so blocks must come in the order of the stream.
 */
#include "audio/effects/AutoGainControl.h"

#include "audio/dsp/Samples.h"

namespace {

constexpr int ceiling = 30000;
constexpr double leastRmsGain = 0.1, mostRmsGain = 5;

int PeakOf(std::span<const int16_t> samples)
{
    int16_t lowest = 0, highest = 0;
    for (const int16_t sample : samples) {
        lowest = std::min(lowest, sample);
        highest = std::max(highest, sample);
    }
    return std::max(-lowest, +highest);
}

} // namespace

// Seven is the highest count that still lets the gain fall. One quiet block makes it 8, so the
// gain can move either way from the start.
TAutoGainControl::TAutoGainControl() { decision.fill(7); }

// Steps from block to block would be heard, so the gain slides. Before something loud it comes down faster, so that it
// is low enough where it would cut something off, and the quiet sound before it doesn't jump.
void TAutoGainControl::Multiply(std::span<int16_t> samples, int peak, float factor)
{
    float from = std::exchange(lastFactor, factor).value_or(factor);
    float step = (factor - from) / float(samples.size());
    const bool falls = from > factor;
    if (falls && from * float(peak) > ceiling) {
        for (size_t i = 0; i < samples.size(); i++) {
            // The slide is made steeper wherever it would pass the ceiling. From 2 to 1, a sample
            // of 20000 at place 10 allows 1.5, so the step becomes -0.05; the factor is reached at
            // place 20 and held there.
            const float most = std::max(factor, ceiling / std::max(1.0f, std::abs(float(samples[i]))));
            if (from + step * float(i) <= most)
                continue;
            if (i == 0)
                from = most;
            else
                step = (most - from) / float(i);
        }
    }
    for (size_t i = 0; i < samples.size(); i++) {
        const float now = from + step * float(i);
        samples[i] = RoundToInt16(samples[i] * (falls ? std::max(now, factor) : now));
    }
}

void TAutoGainControl::SetGainPercent(int newPercent)
{
    percent = newPercent;
    gain = (int64_t(newPercent) << shift) / 100;
    rmsGain = std::clamp(newPercent / 100.0, leastRmsGain, mostRmsGain);
}

void TAutoGainControl::SetSmooth(int newShift)
{
    newShift = std::clamp(newShift, 1, 24);
    // The gain counts in parts of 1 << shift, so this needs the old shift: 256 at 8 bits becomes
    // 1024 at 10, still a factor of 1.
    gain = (gain << newShift) >> shift;
    shift = newShift;
}

void TAutoGainControl::Process(TSoundBlock& block)
{
    if (block.Format().Depth != br16BitInteger || block.Frames() == 0)
        return;
    if (Type == ByRms || Type == ByHistory)
        FollowRms(block.Samples<int16_t>());
    else
        FollowPeak(block.Samples<int16_t>());
}

void TAutoGainControl::FollowPeak(std::span<int16_t> samples)
{
    constexpr int silence = 10, mostTrials = 1024;
    const int64_t unity = int64_t(1) << shift, most = Boost ? INT64_MAX : unity;
    const int loudest = PeakOf(samples);
    const auto peak = [&] { return loudest * double(gain) / double(unity); };

    gain = std::clamp<int64_t>(gain, 1, most);
    // At shift 8 a gain of 512 doubles; with a peak of 20000 it takes 16 steps of 8 down to 384,
    // where the peak is 30000.
    for (int trials = 0; peak() > ceiling; trials++) {
        if (trials == mostTrials)
            return;
        gain = gain > shift ? gain - shift : 1;
    }
    if (HqMix) {
        Multiply(samples, loudest, float(gain) / float(unity));
    } else {
        for (int16_t& sample : samples)
            sample = ClipInt16((unity + sample * gain) / unity);
    }
    if (peak() > silence)
        Steer(peak() > Target * 32768.0 / 100);
    gain = std::min(gain, most);
    percent = int(gain * 100 / unity);
}

// The gain moves only where such a block was to be expected after the last twelve: a beat doesn't make it pump.
void TAutoGainControl::Steer(bool isAbove)
{
    // This counter belongs to the past before this block, so it is fetched before the block's own
    // bit is shifted in.
    uint8_t& quiet = decision[lastDecisions];
    quiet = uint8_t(std::clamp(quiet + (isAbove ? -1 : 1), 0, 15));
    lastDecisions = lastDecisions >> 1 | (isAbove ? 0 : 0x800);
    if (isAbove) {
        increaseRun = 0;
        if (quiet <= 7 && gain >= 2)
            gain--;
    } else if (quiet >= 8) {
        increaseRun = std::min(increaseRun + 1, 128);
        gain += increaseRun > 127 ? shift : 1;
    }
}

void TAutoGainControl::FollowRms(std::span<int16_t> samples)
{
    constexpr double target = 8191.75, silence = 327.67, recovery = 1.01;
    int64_t squares = 0;
    for (const int16_t sample : samples)
        squares += sample * sample;
    const double count = double(samples.size()), rms = std::sqrt(double(squares) / count);

    if (Type == ByRms) {
        // The level is taken after the gain, so the gain settles at the root of target / rms: at
        // an rms of 2048 that is about 2.
        if (rms > silence)
            rmsGain = std::clamp(rmsGain * 0.94 + target / (rmsGain * rms) * 0.06, leastRmsGain, mostRmsGain);
    } else {
        double total = 0, weighted = 0;
        for (const TPastBlock& past : history) {
            total += past.Count;
            weighted += past.Count * past.Rms;
        }
        if (total > 32000 && weighted / total >= silence)
            rmsGain = std::clamp(target / (weighted / total), leastRmsGain, mostRmsGain);
        history[historyIndex] = { count, rmsGain * rms };
        historyIndex = (historyIndex + 1) % history.size();
    }
    const int loudest = PeakOf(samples);
    // With a gain of 3 a peak of 20000 would reach 60000, so headroom drops to 0.5 at once. It
    // comes back by 1% a block, in about 70 blocks.
    headroom = std::min({ 1.0, headroom * recovery, ceiling / (rmsGain * std::max(1, loudest)) });
    Multiply(samples, loudest, float(rmsGain * headroom));
    percent = int(std::lrint(rmsGain * 100));
}
