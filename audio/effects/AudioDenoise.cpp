#include "audio/effects/AudioDenoise.h"

#include "audio/dsp/Samples.h"

namespace {

constexpr std::array lengths { 19, 12, 8, 5, 3, 2, 1 };
constexpr int fullyOpen = 11000, opening = 42;
constexpr int fraction = 256;

} // namespace

TAudioDenoise::TAudioDenoise(const TSoundFormat& format)
    : channels(size_t(format.Channels))
{
}

int64_t TAudioDenoise::TBand::Mean(int64_t input, int64_t toRemember, int length)
{
    const int64_t mean = (input + Sum) / (length + 1);
    Sum += toRemember - std::exchange(History[size_t(Position)], toRemember);
    if (++Position == length)
        Position = 0;
    return mean;
}

int64_t TAudioDenoise::TBand::Gate(int64_t value, int64_t threshold)
{
    const bool isQuiet = std::abs(value) < threshold;
    if (!IsClosed)
        Envelope = std::min(Envelope + opening, fullyOpen);
    if (IsClosed || isQuiet)
        Envelope = std::max(Envelope - 1, 0);
    IsClosed = isQuiet;
    return value * (Envelope * 128 / fullyOpen) / 128;
}

void TAudioDenoise::Process(TSoundBlock& block, int level)
{
    if (block.Format().Depth != br16BitInteger)
        return;
    level = std::clamp(level, 0, 40);
    const int64_t base = (int64_t(1) << level / 2) * (level % 2 ? 3 : 2) / 2;
    const std::array<int64_t, 8> thresholds { 0, base / 3, base / 2, base, base, base, base, base };

    const auto samples = block.Samples<int16_t>();
    for (size_t channel = 0; channel < channels.size(); channel++) {
        auto& bands = channels[channel];
        for (size_t i = channel; i < samples.size(); i += channels.size()) {
            int64_t rest = samples[i] * fraction, value = rest, sum = 0;
            for (size_t band = 0; band < lengths.size(); band++) {
                value = bands[band].Mean(rest, value, lengths[band]);
                rest -= value;
                sum += bands[band].Gate(value, thresholds[band] * fraction);
            }
            sum += bands.back().Gate(rest, thresholds.back() * fraction);
            samples[i] = ClipInt16(sum / fraction);
        }
    }
}
