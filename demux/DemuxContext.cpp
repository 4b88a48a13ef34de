/*
 * Joins a byte source, a container's parser and the packet queues. Open has the parser made and
 * the headers read, then settles which tracks play; NextPacket and Seek go straight to that
 * parser, so they need an Open that got one.
 */
#include "demux/DemuxContext.h"

namespace {

template <class Track> const Track* ChosenOf(const std::map<int, Track>& tracks, const TPacketQueue& queue)
{
    const auto found = tracks.find(queue.StreamId);
    return found == tracks.end() ? nullptr : &found->second;
}

template <class Track> void Choose(const std::map<int, Track>& tracks, TPacketQueue& queue)
{
    // Looks at every track, not just the chosen one, so a single track without a format hands over
    // the file.
    for (const auto& [number, track] : tracks) {
        if (track.Format.isEmpty())
            throw EHandOver(QString("track %1 has no format").arg(number));
    }
    // A valid choice stays, whether the parser or an earlier call made it.
    if (tracks.contains(queue.StreamId))
        return;
    std::vector<TrackFacts> facts;
    for (const auto& [number, track] : tracks)
        facts.push_back({ track.Name, track.Language, track.Flags });
    const int first = ChooseTrack(facts);
    // ChooseTrack answers a place in `facts`, which follows the map's order. With tracks 3 and 7,
    // place 1 is track 7.
    queue.StreamId = first < 0 ? -1 : std::next(tracks.begin(), first)->first;
}

} // namespace

// The parameter has a name of its own because Stream needs the member `source`; a parameter of
// that name would hide it and be empty after the move.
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
    ChooseTracks();
    std::ranges::stable_sort(Chapters, {}, &TDemuxChapter::Start);
    return Video() || Audio();
}

void TDemuxContext::ChooseTracks()
{
    Choose(VideoTracks, VideoQueue);
    Choose(AudioTracks, AudioQueue);
}

const TDemuxVideoTrack* TDemuxContext::Video() const { return ChosenOf(VideoTracks, VideoQueue); }

const TDemuxAudioTrack* TDemuxContext::Audio() const { return ChosenOf(AudioTracks, AudioQueue); }

std::optional<TDemuxPacket> TDemuxContext::NextPacket(TPacketQueue& queue)
{
    while (queue.IsEmpty() && !IsFull() && parser->ReadPacket(queue)) { }
    // Asked again, because the last ReadPacket may have pushed packets and still answered false.
    if (queue.IsEmpty())
        return {};
    return queue.Take();
}

std::optional<Time> TDemuxContext::Seek(Time target, bool forward)
{
    for (TPacketQueue* queue : { &VideoQueue, &AudioQueue, &SubtitleQueue })
        queue->Clear();
    HasCome = true;
    return parser->Seek(std::max<Time>(target, 0), forward);
}
