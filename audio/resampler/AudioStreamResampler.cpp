#include "audio/resampler/AudioStreamResampler.h"

#include "audio/resampler/ResampleEngine.h"

TAudioStreamResampler::TAudioStreamResampler(int inRate, bool highQuality, int outRate)
    : inRate(inRate)
    , outRate(outRate)
    , highQuality(highQuality)
{
}

TAudioStreamResampler::~TAudioStreamResampler() = default;

size_t TAudioStreamResampler::Resample(
    int channels, std::span<const int16_t> in, int quality, std::vector<int16_t>& out)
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
    if (channels != madeForChannels || quality != madeForQuality) {
        madeForChannels = channels;
        madeForQuality = quality;
        engine = quality >= Cubic && quality <= Kaiser ? FilterBankEngine(change, TQuality(quality))
            : quality >= BestSinc && quality <= Linear ? LibraryEngine(change, quality - BestSinc)
                                                       : nullptr;
        if (!engine)
            engine = InternalEngine(change, highQuality);
    }
    engine->Resample(in, out);
    return out.size() / change.Channels;
}

void TAudioStreamResampler::Flush()
{
    if (engine)
        engine->Flush();
}
