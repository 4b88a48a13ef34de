/*
 * Runs recursive filters over interleaved samples in place. The state-variable filter gets a low,
 * a band and a high part from each sample, and the caller's mix decides how much of each comes
 * out. The voice band instead filters the mean of the channels and writes the result to all of
 * them. Both keep their state between blocks, so blocks must come in order.
 */
#include "audio/effects/ToneFilters.h"

#include "audio/dsp/Samples.h"

#include <numbers>

using std::numbers::pi;

TStateVariableFilter::TStateVariableFilter(const TSoundFormat& format)
    : rate(format.Rate)
    , memories(size_t(format.Channels))
{
}

int TStateVariableFilter::FrequencyOf(int cutoff) const
{
    // At 44100 Hz a cut-off of 2500 gives 5512. The product needs 64 bits: 384000 * 10000 doesn't
    // fit an int.
    return std::max(1, int(int64_t(rate / 2) * std::clamp(cutoff, 0, 10000) / 10000));
}

void TStateVariableFilter::Run(TSoundBlock& block, int frequency, TMix mix)
{
    // Limiting the frequency to half the rate keeps f at 1 or less: 16000 at a rate of 22050
    // becomes 11025.
    const double f = std::sin(pi * std::min(frequency, rate / 2) / rate);
    WithSamples(block, [&](auto samples) {
        for (size_t channel = 0; channel < memories.size(); channel++) {
            // These are copies, so they must be stored again below, or the next block would start
            // from old values.
            auto [low, bandPass] = memories[channel];
            for (size_t i = channel; i < samples.size(); i += memories.size()) {
                const double x = double(samples[i].Get());
                low += f * bandPass;
                const double high = x - low - bandPass;
                bandPass += f * high;
                samples[i].Round(mix.Input * x + mix.Low * low + mix.High * high);
            }
            Settle(low);
            Settle(bandPass);
            memories[channel] = { low, bandPass };
        }
    });
}

// The band-pass with a peak of 0 dB from https://www.w3.org/TR/audio-eq-cookbook/
TVoiceBand::TVoiceBand(const TSoundFormat& format)
{
    constexpr double centre = 1000, octaves = 0.5;
    // The limit counts for rates below 2500 Hz, and keeps w short of pi, where the sine divided by
    // below would vanish.
    const double w = 2 * pi * std::min(centre / format.Rate, 0.4);
    const double alpha = std::sin(w) * std::sinh(std::numbers::ln2 / 2 * octaves * w / std::sin(w));
    b0 = alpha / (1 + alpha);
    a1 = -2 * std::cos(w) / (1 + alpha);
    a2 = (1 - alpha) / (1 + alpha);
}

void TVoiceBand::Process(TSoundBlock& block)
{
    const size_t channels = size_t(block.Format().Channels);
    if (channels > 2)
        return;
    WithSamples(block, [&](auto samples) {
        for (size_t left = 0; left < samples.size(); left += channels) {
            // With one channel this is the left sample again, and the mean is the sample itself.
            const size_t right = left + channels - 1;
            const double x = double((samples[left].Get() + samples[right].Get()) / 2);
            const double y = b0 * (x - x2) - a1 * y1 - a2 * y2;
            x2 = std::exchange(x1, x);
            y2 = std::exchange(y1, y);
            samples[left].Round(y);
            samples[right] = samples[left];
        }
    });
    Settle(y1);
    Settle(y2);
}
