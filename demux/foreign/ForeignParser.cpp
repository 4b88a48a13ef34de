#include "demux/foreign/ForeignParser.h"

#include "filterbase/streams/ASyncReaderStream.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/Container.h"
#include "platform/filters/SubtitlePackets.h"

#include <QtEndian>

namespace {

QString Text(const AVStream& stream, const char* key)
{
    const auto* entry = av_dict_get(stream.metadata, key, nullptr, 0);
    return QString::fromUtf8(entry ? entry->value : "");
}

class TForeignParser : public TDemuxParser {
public:
    TForeignParser(TDemuxContext& context, std::unique_ptr<Container> container)
        : context(context)
        , container(std::move(container))
    {
    }

    // The sound of one station isn't that of another, and each has a clock of its own.
    bool Open() override
    {
        if (container->HoldsSeveralStations())
            return false;
        for (const AVStream* stream : container->Streams())
            AddTrack(*stream);
        context.ChooseTracks();
        context.Duration = container->Duration();
        context.Fonts = FontsAmong(container->Streams());
        for (const Chapter& chapter : container->Chapters())
            context.Chapters.push_back({ chapter.start, chapter.name });
        Select();
        return context.Duration > 0;
    }

    bool ReadPacket(TPacketQueue&) override
    {
        PacketPtr packet = container->Read();
        if (!packet) {
            std::byte next[1];
            (void)context.Source().ReadAt(0, next); // fails when the read was called off
            return false;
        }
        const AVStream& stream = *container->Streams()[size_t(packet->stream_index)];
        TPacketQueue& queue = QueueOf(stream);
        if (&queue != &context.SubtitleQueue && queue.StreamId != stream.index)
            return true; // a recording may name a further sound only on the way
        const auto timeOf = [&](int64_t stamp) {
            const Time time = stamp == AV_NOPTS_VALUE ? 0 : av_rescale_q(stamp, stream.time_base, graphTime);
            return stamp == AV_NOPTS_VALUE ? std::nullopt : std::optional(time - container->StartTime());
        };
        size_t size = 0;
        const uint8_t* const cut = av_packet_get_side_data(packet.get(), AV_PKT_DATA_SKIP_SAMPLES, &size);
        const uint32_t atEnd = size >= 8 ? qFromLittleEndian<uint32_t>(cut + 4) : 0;
        MakePlainText(stream, *packet);
        queue.Push({ { reinterpret_cast<const char*>(packet->data), packet->size }, timeOf(packet->pts),
            timeOf(packet->dts), av_rescale_q(packet->duration, stream.time_base, graphTime),
            TimeOfUnits(atEnd, stream.codecpar->sample_rate), bool(packet->flags & AV_PKT_FLAG_KEY), stream.index,
            packet->pos, packet->side_data_elems ? std::shared_ptr<const AVPacket>(std::move(packet)) : nullptr });
        return true;
    }

    std::optional<Time> Seek(Time target, bool forward) override
    {
        Select();
        return container->Seek(target, forward ? Container::KeyFrame::After : Container::KeyFrame::Before);
    }

private:
    TPacketQueue& QueueOf(const AVStream& stream) const
    {
        const AVMediaType kind = stream.codecpar->codec_type;
        return kind == AVMEDIA_TYPE_VIDEO ? context.VideoQueue
            : kind == AVMEDIA_TYPE_AUDIO  ? context.AudioQueue
                                          : context.SubtitleQueue;
    }

    // The codec's number stands for the format: two parts are alike where it, the size and the rate are.
    void AddTrack(const AVStream& stream)
    {
        const AVCodecParameters& codec = *stream.codecpar;
        std::vector<MediaType> types = TypesOf(stream);
        if (types.empty() || codec.codec_id == AV_CODEC_ID_NONE || FlagsOf(stream).isCover)
            return;
        TDemuxTrack* track = nullptr;
        if (codec.codec_type == AVMEDIA_TYPE_VIDEO) {
            TDemuxVideoTrack& video = context.VideoTracks[stream.index];
            video.SetFormat(uint32_t(codec.codec_id), codec.width, codec.height);
            video.Turned = OrientationOf(stream);
            track = &video;
        } else if (codec.codec_type == AVMEDIA_TYPE_AUDIO) {
            context.AudioTracks[stream.index].SetFormat({ uint16_t(codec.codec_id),
                uint16_t(codec.ch_layout.nb_channels), uint32_t(codec.sample_rate), 0, 0, 0, 0 });
            track = &context.AudioTracks[stream.index];
        } else {
            track = &context.SubtitleTracks[stream.index];
        }
        track->Name = Text(stream, "title");
        track->Language = Text(stream, "language");
        track->Flags = FlagsOf(stream);
        track->Types = std::move(types);
    }

    void Select()
    {
        std::vector<int> streams { context.VideoQueue.StreamId, context.AudioQueue.StreamId };
        for (const auto& [number, track] : context.SubtitleTracks)
            streams.push_back(number);
        container->Select(streams);
    }

    TDemuxContext& context;
    const std::unique_ptr<Container> container;
};

} // namespace

std::unique_ptr<TDemuxParser> ProbeForeignFile(TDemuxContext& context)
{
    const auto* const bytes = dynamic_cast<TASyncReaderStream*>(&context.Source());
    Result result = S_OK;
    auto container = bytes ? Container::Open(bytes->Reader(), {}, result) : nullptr;
    return container ? std::make_unique<TForeignParser>(context, std::move(container)) : nullptr;
}
