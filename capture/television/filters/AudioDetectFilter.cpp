#include "capture/television/filters/AudioDetectFilter.h"

#include "platform/devices/LivePin.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

TAudioDetectFilter::TAudioDetectFilter()
    : TransformFilter("Audio In", "Audio Out")
{
}

AVCodecID SoundOfFrame(std::span<const std::byte> frame)
{
    const auto byte = [&](size_t i) { return i < frame.size() ? int(frame[i]) : 0; };
    if (byte(0) == 0x0B && byte(1) == 0x77)
        return byte(5) >> 3 > 10 ? AV_CODEC_ID_EAC3 : AV_CODEC_ID_AC3;
    if (byte(0) == 0x7F && byte(1) == 0xFE && byte(2) == 0x80 && byte(3) == 0x01)
        return AV_CODEC_ID_DTS;
    if (byte(0) == 0x56 && (byte(1) & 0xE0) == 0xE0)
        return AV_CODEC_ID_AAC_LATM;
    if (byte(0) != 0xFF || (byte(1) & 0xE0) != 0xE0)
        return AV_CODEC_ID_NONE;
    constexpr AVCodecID layers[] = { AV_CODEC_ID_AAC, AV_CODEC_ID_MP3, AV_CODEC_ID_MP2, AV_CODEC_ID_MP1 };
    return layers[byte(1) >> 1 & 3];
}

bool TAudioDetectFilter::AcceptsInput(const MediaType& type) const
{
    const auto track = type.major == MEDIATYPE_Audio ? ParametersOf(type) : nullptr;
    return track && av_get_bits_per_sample(track->codec_id) == 0; // compressed
}

Result TAudioDetectFilter::SetInputType(const MediaType& type)
{
    stated = ParametersOf(type)->codec_id;
    found = AV_CODEC_ID_NONE;
    isNew = true;
    return S_OK;
}

MediaType TAudioDetectFilter::TypeFor(AVCodecID codec) const
{
    const auto track = ParametersOf(Input().Type());
    const std::unique_ptr<AVFormatContext, FfmpegFreePlain<avformat_free_context>> context(avformat_alloc_context());
    AVStream* const stream = avformat_new_stream(context.get(), nullptr);
    (void)avcodec_parameters_copy(stream->codecpar, track.get());
    stream->codecpar->codec_id = codec;
    return TypesOf(*stream).front();
}

std::vector<MediaType> TAudioDetectFilter::OutputTypes() const
{
    return { found == AV_CODEC_ID_NONE ? Input().Type() : TypeFor(found) };
}

Result TAudioDetectFilter::Receive(SampleRef sample)
{
    const AVCodecID codec = SoundOfFrame(BytesOf(*sample));
    if (codec != AV_CODEC_ID_NONE && codec != (found == AV_CODEC_ID_NONE ? stated : found)) {
        found = codec;
        isNew = true;
    }
    if (std::exchange(isNew, false)) {
        if (const Result result = Output().ChangeType(OutputTypes().front()); Failed(result))
            return result;
    }
    SampleRef made = Output().GetBuffer();
    if (!made)
        return S_FALSE;
    static_cast<SampleProperties&>(*made) = *sample;
    made->type = Output().SharedType();
    SamplePlanes planes;
    if (const auto* given = sample->Planes())
        planes = *given;
    const auto* packet = dynamic_cast<const PacketSource*>(planes.source.get());
    if (packet && found != AV_CODEC_ID_NONE) { // it was cut into frames of another kind
        auto pieces = std::make_shared<PacketSource>();
        pieces->packet.reset(av_packet_clone(packet->packet.get()));
        pieces->timeBase = packet->timeBase;
        pieces->zero = packet->zero;
        pieces->rate = packet->rate;
        pieces->isFramed = false;
        planes.source = std::move(pieces);
    }
    made->SetPlanes(std::move(planes));
    return Output().Deliver(std::move(made));
}
