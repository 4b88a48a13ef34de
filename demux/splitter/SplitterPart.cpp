#include "demux/splitter/SplitterPart.h"

#include "filterbase/streams/ASyncReaderStream.h"
#include "platform/filters/SplitterBase.h"

namespace {

constexpr Time usualLookBack = 10 * second; // for subtitles that still run
constexpr Time disorder = second / 2;       // files aren't strictly in order
constexpr int mostPackets = 100'000;        // should the times be damaged

std::optional<Time> TimeOf(const TDemuxPacket& packet) { return packet.Start ? packet.Start : packet.DecodeTime; }

std::unique_ptr<TDemuxContext> OpenContext(
    std::shared_ptr<IAsyncReader> reader, TParserProbe probe, bool followsAnother)
{
    auto context = std::make_unique<TDemuxContext>(std::make_unique<TASyncReaderStream>(std::move(reader)));
    context->FollowsAnother = followsAnother;
    return context->Open(probe) ? std::move(context) : nullptr;
}

} // namespace

TSplitterPart::TSplitterPart(std::shared_ptr<IAsyncReader> reader, TParserProbe probe, bool followsAnother)
    : Reader(reader)
    , probe(probe)
    , context(OpenContext(reader, probe, followsAnother))
{
}

std::unique_ptr<TSplitterPart> TSplitterPart::Open(
    std::shared_ptr<IAsyncReader> reader, TParserProbe probe, bool followsAnother)
{
    std::unique_ptr<TSplitterPart> part(new TSplitterPart(std::move(reader), probe, followsAnother));
    return part->context ? std::move(part) : nullptr;
}

TPacketQueue& TSplitterPart::QueueOf(TKind kind) const
{
    return kind == Video ? context->VideoQueue : kind == Audio ? context->AudioQueue : context->SubtitleQueue;
}

void TSplitterPart::Select(int videoTrack, int audioTrack, bool subtitles)
{
    isPlaced &= std::exchange(context->VideoQueue.StreamId, videoTrack) == videoTrack;
    isPlaced &= std::exchange(context->AudioQueue.StreamId, audioTrack) == audioTrack;
    withSubtitles = subtitles && !context->SubtitleTracks.empty();
}

std::optional<Time> TSplitterPart::Seek(Time to, bool forward)
{
    target = to;
    isPlaced = false;
    progress = {};
    const auto reached = context->Seek(to, forward);
    const Time keyFrame = reached.value_or(to), from = keyFrame - std::max(lookBack, usualLookBack);
    if (!withSubtitles || keyFrame <= 0) {
        subtitlesFrom = keyFrame;
        earlierFor = 0; // what is kept for another place no longer says from where
    } else {
        if (earlierFor != keyFrame || lookedBack != lookBack) {
            ReadEarlierSubtitles(keyFrame, from);
            context->Seek(to, forward);
            progress = {};
        }
        for (const TDemuxPacket& line : earlier)
            context->SubtitleQueue.Push(line);
    }
    isPlaced = true;
    return reached;
}

// A line is stored where it begins, so a seek would miss those that began before the key frame.
void TSplitterPart::ReadEarlierSubtitles(Time keyFrame, Time from)
{
    earlier.clear();
    earlierFor = 0;
    const Time to = keyFrame + disorder;
    context->SubtitleQueue.Clear();
    if (context->Parser().QueueSubtitles(from, to)) {
        earlier.assign(context->SubtitleQueue.Packets().begin(), context->SubtitleQueue.Packets().end());
    } else {
        context->Seek(std::max<Time>(from, 0));
        for (int count = 0; count < mostPackets; count++) {
            auto next = NextOfFile();
            if (!next || (next->Kind != Subtitles && TimeOf(next->Packet) > to))
                break;
            if (next->Kind == Subtitles)
                earlier.push_back(std::move(next->Packet));
        }
    }
    subtitlesFrom = keyFrame;
    for (const TDemuxPacket& line : earlier)
        subtitlesFrom = std::min(subtitlesFrom, std::max(from, line.Start.value_or(keyFrame)));
    earlierFor = keyFrame;
    lookedBack = lookBack;
}

std::optional<TSplitterPart::TPacket> TSplitterPart::Read()
{
    if (!isPlaced)
        Seek(target, false);
    isPlaced = false; // should the read be called off halfway
    auto next = NextOfFile();
    isPlaced = true;
    return next;
}

// What is queued comes first. Then the track that is furthest behind is asked for.
std::optional<TSplitterPart::TPacket> TSplitterPart::NextOfFile()
{
    for (bool isWaiting = false;;) {
        for (const TKind kind : { Subtitles, Video, Audio }) {
            for (TPacketQueue& queue = QueueOf(kind); !queue.IsEmpty();) {
                TPacket next { kind, queue.Take() };
                if (kind != Subtitles)
                    next.Packet.Track = queue.StreamId;
                if (kind == Subtitles ? withSubtitles : !IsKnown(next))
                    return next;
            }
        }
        const auto goesOn = [&](TKind kind) { return QueueOf(kind).StreamId >= 0 && !progress[kind].HasEnded; };
        if (isWaiting || (!goesOn(Video) && !goesOn(Audio)))
            return {};
        const bool isSoundBehind = progress[Audio].Furthest < progress[Video].Furthest;
        const TKind hungry = goesOn(Video) && !(goesOn(Audio) && isSoundBehind) ? Video : Audio;
        progress[hungry].HasEnded = !context->Parser().ReadPacket(QueueOf(hungry));
        isWaiting = context->Parser().IsWaiting();
    }
}

// Notes how far the track has come.
bool TSplitterPart::IsKnown(const TPacket& packet)
{
    TProgress& track = progress[packet.Kind];
    const auto time = TimeOf(packet.Packet);
    if (track.SkipsKnown && time <= track.Furthest) {
        track.SkipsKnown = time != track.Last;
        return true;
    }
    track.SkipsKnown = false;
    if (time) {
        track.Last = time;
        track.Furthest = std::max(track.Furthest, time);
    }
    return false;
}

// Its headers and its index may have grown too, so it is opened anew.
bool TSplitterPart::GoOn()
{
    if (context->Parser().IsWaiting()) {
        TPacketQueue& queue = QueueOf(context->Video() ? Video : Audio);
        while (context->Parser().IsWaiting() && context->VideoQueue.IsEmpty() && context->AudioQueue.IsEmpty())
            context->Parser().ReadPacket(queue);
        return true;
    }
    if (FreshLengthOf(*Reader) <= context->Stream.Size())
        return false;
    auto fresh = OpenContext(Reader, probe, context->FollowsAnother);
    if (!fresh || fresh->VideoTracks.size() != context->VideoTracks.size()
        || fresh->AudioTracks.size() != context->AudioTracks.size())
        return false;
    fresh->VideoQueue.StreamId = context->VideoQueue.StreamId;
    fresh->AudioQueue.StreamId = context->AudioQueue.StreamId;
    fresh->ConnectedFormatTag = context->ConnectedFormatTag;
    fresh->OnTitle = context->OnTitle;
    Time from = fresh->Duration;
    for (TProgress& track : progress)
        from = std::min(from, track.Last.value_or(from));
    fresh->Seek(progress[Video].Last || progress[Audio].Last ? from : target);
    for (TProgress& track : progress) {
        track.HasEnded = false;
        track.SkipsKnown = track.Last.has_value();
    }
    context = std::move(fresh);
    return true;
}
