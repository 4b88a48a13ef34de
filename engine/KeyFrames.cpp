#include "engine/KeyFrames.h"

#include "demux/Parsers.h"
#include "demux/splitter/SplitterPart.h"
#include "engine/ContainerFile.h"
#include "platform/filters/Ffmpeg.h"
#include "platform/filters/FileReader.h"
#include "platform/text/Files.h"
#include "sources/avi/AviUtilities.h"

#include <algorithm>

namespace {

// A format that lists the places of its key frames, instead of having them found packet by packet.
bool HasList(const AVFormatContext& context)
{
    const QByteArray name = context.iformat->name;
    return name.startsWith("avi") || name.startsWith("matroska") || name.startsWith("mov");
}

// Nothing: the player's own parser doesn't read this file.
std::optional<std::vector<Time>> ListedByParser(const QString& fileName, const Guid& classId, std::stop_token stop)
try {
    const auto file = std::make_shared<FileReader>();
    const std::stop_callback giveUp(stop, [&] { file->Interrupt(); });
    const TParserKind* parser = FindParser(classId);
    if (!parser || file->Load(fileName) != S_OK)
        return {};
    const auto part = TSplitterPart::Open(Query<IAsyncReader>(&file->Output()), parser->Probe);
    if (!part)
        return {};
    return part->Context().Parser().KeyFrames();
} catch (const std::exception&) {
    return {};
}

std::vector<Time> ListedByMachine(const QString& fileName, std::stop_token stop)
{
    const auto context = OpenContainerFile(fileName, stop);
    AVFormatContext* opened = context.get();
    if (!opened || !HasList(*opened) || avformat_find_stream_info(opened, nullptr) < 0)
        return {};
    const int best = av_find_best_stream(opened, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (best < 0)
        return {};
    AVStream& stream = *opened->streams[best];

    // A list at the file's end is read by the first seek.
    if (av_seek_frame(opened, best, 0, AVSEEK_FLAG_BACKWARD) < 0)
        return {};
    // The index has the times of decoding; a picture is shown a little later, always by as much.
    int64_t delay = 0;
    for (const PacketPtr packet(av_packet_alloc()); av_read_frame(opened, packet.get()) >= 0;
         av_packet_unref(packet.get())) {
        if (packet->stream_index != best)
            continue;
        if (packet->pts != AV_NOPTS_VALUE && packet->dts != AV_NOPTS_VALUE
            && !QByteArray(opened->iformat->name).startsWith("matroska"))
            delay = packet->pts - packet->dts;
        break;
    }
    const Time start =
        opened->start_time == AV_NOPTS_VALUE ? 0 : av_rescale_q(opened->start_time, { 1, AV_TIME_BASE }, graphTime);
    std::vector<Time> times;
    for (int i = 0; i < avformat_index_get_entries_count(&stream); i++) {
        const AVIndexEntry* entry = avformat_index_get_entry(&stream, i);
        if (entry->flags & AVINDEX_KEYFRAME)
            times.push_back(av_rescale_q(entry->timestamp + delay, stream.time_base, graphTime) - start);
    }
    return times;
}

} // namespace

std::vector<Time> ReadKeyFrames(const QString& fileName, std::stop_token stop)
{
    using enum TContainerKind;
    if (const auto file = LookAt(fileName); !file || file->Size == 0) // what is read from a pipe is lost to the film
        return {};
    const TContainerCode container = DetectContainerOfFile(fileName);
    const TContainerKind kind = KindOf(container);
    if (kind != Avi && kind != Matroska && kind != Mp4 && kind != Unknown)
        return {};
    std::vector<Time> times = kind == Avi ? GetAVIKeyFrameList(fileName, stop) : std::vector<Time>();
    if (times.empty()) {
        auto listed = ListedByParser(fileName, ParserOfContainer(container), stop);
        times = listed ? std::move(*listed) : ListedByMachine(fileName, stop);
    }
    for (Time& time : times)
        time = std::max<Time>(time, 0);
    std::sort(times.begin(), times.end());
    times.erase(std::unique(times.begin(), times.end()), times.end());
    return times;
}

std::vector<Time> GetKeyFrames(const std::vector<TJoinedPart>& parts, std::stop_token stop)
{
    std::vector<Time> times;
    for (const TJoinedPart& part : parts) {
        const std::vector<Time> ofPart = ReadKeyFrames(part.FileName, stop);
        if (ofPart.empty())
            break;
        for (const Time time : ofPart)
            times.push_back(part.Start + time);
    }
    return times;
}
