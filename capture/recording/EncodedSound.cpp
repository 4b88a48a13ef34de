#include "capture/recording/EncodedSound.h"

#include "codecs/audio/FAADCodecAudio.h"
#include "codecs/audio/VorbisCodecAudio.h"

namespace {

constexpr int commonRate = 48000;

std::unique_ptr<IAudioEncoder> MakeEncoder(TSoundCodec codec)
{
    switch (codec) {
    case Mp3Sound:
        return std::make_unique<TLibAVCodecAudio>(AV_CODEC_ID_MP3);
    case VorbisSound:
        return std::make_unique<TVorbisCodecAudio>();
    case AacSound:
        return std::make_unique<TFAADCodecAudio>();
    case Ac3Sound:
        return std::make_unique<TLibAVCodecAudio>(AV_CODEC_ID_AC3);
    default:
        return std::make_unique<TLibAVCodecAudio>(AV_CODEC_ID_PCM_S16LE);
    }
}

} // namespace

TEncodedSound::TEncodedSound(
    TContainerFile& file, TSoundEncoding encoding, const TSoundFormat& first, bool isBesidePictures)
    : file(file)
    , encoder(MakeEncoder(encoding.Codec))
    , channels(std::min(first.Channels, 2))
    , rate(encoder->TakesRate(first.Rate) ? first.Rate : commonRate)
{
    // Not every bit rate goes with every kind of sound. Without one the encoder chooses.
    file.Check(
        encoder->OpenEncoder(rate, channels, encoding.BitRate * 1000) || encoder->OpenEncoder(rate, channels, 0));
    const ParametersPtr parameters = encoder->Parameters();
    if (parameters && isBesidePictures)
        frames = shift = std::exchange(parameters->initial_padding, 0);
    stream = &file.AddStream(parameters, { 1, rate });
}

std::vector<int16_t> TEncodedSound::Convert(TSoundBlock block)
{
    block.ConvertTo(br16BitInteger);
    const TSoundFormat& format = block.Format();
    const std::span<const int16_t> given = block.Samples<int16_t>();
    std::vector<int16_t> samples;
    if (format.Channels > 2) {
        std::vector<uint32_t> speakers;
        for (int channel = 0; channel < format.Channels; channel++)
            speakers.push_back(format.SpeakerOf(channel));
        mixer.Mix(speakers, given, samples);
    } else {
        samples.assign(given.begin(), given.end());
    }

    if (const int present = std::min(format.Channels, 2); present != channels) {
        const std::vector<int16_t> other = std::exchange(samples, {});
        for (size_t i = 0; i < other.size(); i += size_t(present))
            samples.insert(samples.end(), size_t(channels), int16_t((other[i] + other[i + size_t(present) - 1]) / 2));
    }

    if (format.Rate == rate)
        return samples;
    if (std::exchange(resampledRate, format.Rate) != format.Rate)
        resampler.emplace(format.Rate, true, rate);
    std::vector<int16_t> resampled;
    const size_t count = resampler->Resample(channels, samples, TAudioStreamResampler::BlackmanNuttall, resampled);
    resampled.resize(count * size_t(channels));
    return resampled;
}

void TEncodedSound::Write(std::span<const int16_t> samples)
{
    frames += int64_t(samples.size()) / channels;
    TPackets packets;
    const bool isEncoded = encoder->EncodeAudio(samples, packets);
    Deliver(isEncoded, std::move(packets));
}

void TEncodedSound::Finish()
{
    TPackets packets;
    const bool isEncoded = encoder->Finish(packets);
    Deliver(isEncoded, std::move(packets));
}

void TEncodedSound::Deliver(bool isEncoded, TPackets packets)
{
    file.Check(isEncoded);
    for (PacketPtr& packet : packets) {
        packet->dts = packet->pts += shift;
        av_packet_rescale_ts(packet.get(), { 1, rate }, stream->time_base);
        file.Write(std::move(packet), *stream);
    }
}
