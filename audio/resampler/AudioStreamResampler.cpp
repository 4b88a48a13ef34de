/*
 * Prepares the input, picks an engine for the quality asked for, and lets it append to the cleared
 * output. The engine holds the stream's history and is kept until the channels or the quality
 * change. 16-bit sound goes through the float version by way of two buffers that are kept for
 * reuse.
 */
#include "audio/resampler/AudioStreamResampler.h"

#include "audio/dsp/Samples.h"
#include "audio/resampler/ResampleEngine.h"

TAudioStreamResampler::TAudioStreamResampler(int inRate, bool highQuality, int outRate)
    : inRate(inRate)
    , outRate(outRate)
    , highQuality(highQuality)
{
}

TAudioStreamResampler::~TAudioStreamResampler() = default;

size_t TAudioStreamResampler::Resample(int channels, std::span<const float> in, int quality, std::vector<float>& out)
{
    out.clear();
    if (channels <= 0 || inRate <= 0 || outRate <= 0)
        return 0;
    const TRateChange change { size_t(channels), inRate, outRate };
    in = in.first(in.size() - in.size() % change.Channels);
    if (inRate == outRate) {
        out.assign(in.begin(), in.end());
        return out.size() / change.Channels;
    }
    // madeForChannels starts at 0, so the first block always gets here. The quality asked for is
    // remembered even if the internal engine steps in, so a missing library isn't tried again for
    // each block.
    if (channels != madeForChannels || quality != madeForQuality) {
        madeForChannels = channels;
        madeForQuality = quality;
        // The enum must keep its order: MediumSinc - BestSinc is 1, which is libsamplerate's own
        // number for that converter.
        engine = quality >= Cubic && quality <= Kaiser ? FilterBankEngine(change, TQuality(quality))
            : quality >= BestSinc && quality <= Linear ? LibraryEngine(change, quality - BestSinc)
                                                       : nullptr;
        if (!engine)
            engine = InternalEngine(change, highQuality);
    }
    engine->Resample(in, out);
    return out.size() / change.Channels;
}

size_t TAudioStreamResampler::Resample(
    int channels, std::span<const int16_t> in, int quality, std::vector<int16_t>& out)
{
    constexpr float fullScale = 32768;
    given.resize(in.size());
    std::ranges::transform(in, given.begin(), [](int16_t sample) { return sample / fullScale; });
    const size_t frames = Resample(channels, given, quality, made);
    out.resize(made.size());
    std::ranges::transform(made, out.begin(), [](float value) { return RoundToInt16(value * fullScale); });
    return frames;
}

void TAudioStreamResampler::Flush()
{
    // There is no engine before the first block, nor while both rates are equal.
    if (engine)
        engine->Flush();
}
