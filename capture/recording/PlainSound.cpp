#include "capture/recording/PlainSound.h"

std::vector<int16_t> TPlainSound::Convert(TSoundBlock block)
{
    block.ConvertTo(br16BitInteger);
    const TSoundFormat& format = block.Format();
    const std::span<const int16_t> given = block.Samples<int16_t>();
    std::vector<int16_t> samples;
    if (format.Channels > 2)
        mixer.Mix(format.EachSpeaker(), given, samples);
    else
        samples.assign(given.begin(), given.end());

    if (const int present = std::min(format.Channels, 2); present != Channels) {
        const std::vector<int16_t> other = std::exchange(samples, {});
        for (size_t i = 0; i < other.size(); i += size_t(present))
            samples.insert(samples.end(), size_t(Channels), int16_t((other[i] + other[i + size_t(present) - 1]) / 2));
    }

    if (format.Rate == Rate)
        return samples;
    if (std::exchange(resampledRate, format.Rate) != format.Rate)
        resampler.emplace(format.Rate, true, Rate);
    std::vector<int16_t> resampled;
    const size_t count = resampler->Resample(Channels, samples, TAudioStreamResampler::BlackmanNuttall, resampled);
    resampled.resize(count * size_t(Channels));
    return resampled;
}
