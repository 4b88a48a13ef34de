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
    , sound(encoder->TakesRate(first.Rate) ? first.Rate : commonRate, std::min(first.Channels, 2))
{
    // In AVI, players count a packet of MP3 twice that has more bytes than samples.
    const int most = isBesidePictures && encoding.Codec == Mp3Sound ? 8 * Rate() : INT_MAX;
    // Not every bit rate goes with every kind of sound. Without one the encoder chooses.
    file.Check(encoder->OpenEncoder(Rate(), Channels(), std::min(encoding.BitRate * 1000, most))
        || encoder->OpenEncoder(Rate(), Channels(), 0));
    const ParametersPtr parameters = encoder->Parameters();
    if (parameters && isBesidePictures)
        frames = shift = std::exchange(parameters->initial_padding, 0);
    stream = &file.AddStream(parameters, { 1, Rate() });
}

void TEncodedSound::Write(std::span<const int16_t> samples)
{
    frames += int64_t(samples.size()) / Channels();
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
        av_packet_rescale_ts(packet.get(), { 1, Rate() }, stream->time_base);
        file.Write(std::move(packet), *stream);
    }
}
