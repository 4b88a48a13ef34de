#include "demux/DemuxContext.h"

namespace {

template <class Track> const Track* ChosenOf(const std::map<int, Track>& tracks, const TPacketQueue& queue)
{
    const auto found = tracks.find(queue.StreamId);
    return found == tracks.end() ? nullptr : &found->second;
}

template <class Track> void Choose(const std::map<int, Track>& tracks, TPacketQueue& queue)
{
    for (const auto& [number, track] : tracks) {
        if (track.Format.isEmpty())
            throw EHandOver(QString("track %1 has no format").arg(number));
    }
    if (!tracks.contains(queue.StreamId))
        queue.StreamId = tracks.empty() ? -1 : tracks.begin()->first;
}

} // namespace

TDemuxContext::TDemuxContext(std::unique_ptr<IByteSource> bytes)
    : source(std::move(bytes))
    , Stream(*source)
{
}

TDemuxContext::~TDemuxContext() = default;

bool TDemuxContext::Open(TParserProbe probe)
{
    parser = probe(*this);
    Stream.SeekTo(0);
    if (!parser || !parser->Open())
        return false;
    Choose(VideoTracks, VideoQueue);
    Choose(AudioTracks, AudioQueue);
    std::ranges::stable_sort(Chapters, {}, &TDemuxChapter::Start);
    return Video() || Audio();
}

const TDemuxVideoTrack* TDemuxContext::Video() const { return ChosenOf(VideoTracks, VideoQueue); }

const TDemuxAudioTrack* TDemuxContext::Audio() const { return ChosenOf(AudioTracks, AudioQueue); }

std::optional<TDemuxPacket> TDemuxContext::NextPacket(TPacketQueue& queue)
{
    while (queue.IsEmpty() && !IsFull() && parser->ReadPacket(queue)) { }
    if (queue.IsEmpty())
        return {};
    return queue.Take();
}

std::optional<Time> TDemuxContext::Seek(Time target, bool forward)
{
    for (TPacketQueue* queue : { &VideoQueue, &AudioQueue, &SubtitleQueue })
        queue->Clear();
    return parser->Seek(std::max<Time>(target, 0), forward);
}
