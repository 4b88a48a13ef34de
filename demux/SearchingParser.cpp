/*
 * Finds the place for a seek by reading the file itself. FindEntry gets a starting place from
 * PlaceByIndex or PlaceBefore, and SearchFrom reads on from there until it can name a key frame, a
 * sound shortly before it and the position from which to read both. Seek restarts there and leaves
 * awaitedKey and awaitedSound as marks; ReadPacket drops a track's frames until its mark is met.
 * Searching and playing move the same reader, so Seek has to call RestartAt after the search.
 */
#include "demux/SearchingParser.h"

namespace {

constexpr Time soundSettles = 200 * millisecond; // a decoder needs so much before it sounds right
constexpr Time furthestSound = 3 * second;       // from the picture of its time, in the file
constexpr size_t framesThatTime = 20;            // a frame without a time gets it from so many before it

std::optional<Time> TimeOf(const TDemuxPacket& frame) { return frame.Start ? frame.Start : frame.DecodeTime; }

} // namespace

int TSearchingParser::MainTrack() const
{
    return context.Video() ? context.VideoQueue.StreamId : context.AudioQueue.StreamId;
}

bool TSearchingParser::ReadPacket(TPacketQueue&)
{
    std::vector<TDemuxPacket> frames;
    const bool hasMore = ReadFrames(frames);
    for (TDemuxPacket& frame : frames) {
        if (!IsBeforeEntry(frame))
            (frame.Track == context.VideoQueue.StreamId ? context.VideoQueue : context.AudioQueue)
                .Push(std::move(frame));
    }
    return hasMore;
}

bool TSearchingParser::IsBeforeEntry(const TDemuxPacket& frame)
{
    const auto time = TimeOf(frame);
    if (frame.Track != context.VideoQueue.StreamId) {
        // An empty optional is less than a time: frames without a time are dropped while a mark is
        // set, and without a mark all pass.
        if (time >= awaitedSound)
            awaitedSound.reset();
        return awaitedSound.has_value();
    }
    // Frames can share a Position, so there the time decides. A key frame further on ends the wait
    // too, lest a missed match swallow the rest.
    if (awaitedKey && frame.IsKey
        && (frame.Position > awaitedKey->Position
            || (frame.Position == awaitedKey->Position && time >= awaitedKey->At - millisecond)))
        awaitedKey.reset();
    return awaitedKey.has_value();
}

// Guesses by the rate of bytes and halves in turn: the first is quick where the rate is even, the second sure.
int64_t TSearchingParser::PlaceBefore(Time time)
{
    constexpr Time nearEnough = second / 2;
    // low.At stays at or before the time and high.At after it, so the divisor below is never 0. A
    // time of up to half a second, also a negative one, gives dataStart at once.
    TLandmark low { dataStart, 0 }, high { context.Stream.Size(), std::max(context.Duration, time + 1) };
    for (int step = 0; time - low.At > nearEnough && high.Position - low.Position > TByteReader::bufferSize; step++) {
        const double share = step % 3 == 2 ? 0.5 : double(time - nearEnough / 2 - low.At) / double(high.At - low.At);
        const int64_t guess = low.Position + 1 + int64_t(share * double(high.Position - low.Position - 2));
        const auto found = FindLandmark(MainTrack(), guess, high.Position);
        if (found && found->At <= time)
            low = { std::max(found->Position, guess), found->At };
        else
            high = { guess, found ? found->At : high.At };
    }
    return low.Position;
}

std::optional<TSearchingParser::TEntry> TSearchingParser::SearchFrom(int64_t from, Time target, bool forward)
{
    const bool isFromStart = from <= dataStart;
    std::optional<TEntry> entry;
    std::deque<int64_t> recent { from };
    std::vector<TLandmark> sounds;
    RestartAt(from);
    for (bool goesOn = true; goesOn;) {
        std::vector<TDemuxPacket> frames;
        goesOn = ReadFrames(frames);
        for (const TDemuxPacket& frame : frames) {
            const auto time = TimeOf(frame);
            if (time && frame.Track == context.AudioQueue.StreamId)
                sounds.push_back({ frame.Position, *time });
            if (frame.Track != MainTrack())
                continue;
            recent.push_back(frame.Position);
            if (recent.size() > framesThatTime)
                recent.pop_front();
            if (!time)
                continue;
            // Read from the start, a first key frame after the target is taken too, as nothing
            // precedes it. Elsewhere the result stays empty, and FindEntry goes further back.
            if (frame.IsKey && (forward || *time <= target || (isFromStart && !entry)))
                entry = { recent.front(), { frame.Position, *time }, {} };
            if (forward ? entry && entry->Key.At >= target : *time > target && (entry || !isFromStart)) {
                goesOn = false;
                break;
            }
        }
    }
    if (!entry)
        return {};

    // With the key frame at 9.6 s and the target at 10 s, a sound at or before 9.4 s is wanted.
    const Time heard = std::min(entry->Key.At, forward ? entry->Key.At : target) - soundSettles;
    const auto sound = std::find_if(sounds.rbegin(), sounds.rend(), [&](const auto& one) { return one.At <= heard; });
    if (sound != sounds.rend())
        entry->Sound = sound->At;
    entry->From = std::min(entry->From, entry->Sound ? sound->Position : from);
    return entry;
}

std::optional<TSearchingParser::TEntry> TSearchingParser::FindEntry(Time target, bool forward)
{
    const Time inFile = std::min(target, context.Duration);
    std::optional<TEntry> entry;
    if (const auto place = PlaceByIndex(inFile))
        entry = SearchFrom(*place, target, forward);
    // Tries 1, 3, 9 and more seconds before the target, until a key frame turns up or the start is
    // reached.
    for (Time back = second; !entry; back *= 3) {
        const int64_t from = PlaceBefore(inFile - back);
        entry = SearchFrom(from, target, forward);
        if (from <= dataStart)
            break;
    }
    // The picture is settled but no sound was seen early enough: starts 1 s, then 3 s before the
    // key frame, with its time as the target.
    for (Time back = second; back <= furthestSound; back *= 3) {
        if (!entry || !context.Audio() || entry->Sound || entry->From <= dataStart)
            break;
        if (const auto earlier = SearchFrom(PlaceBefore(entry->Key.At - back), entry->Key.At, false))
            entry = earlier;
    }
    return entry;
}

std::optional<Time> TSearchingParser::Seek(Time target, bool forward)
{
    if (context.Stream.Size() < 0) // a broadcast goes on where it is
        return {};
    const auto entry = target > 0 ? FindEntry(target, forward && context.Video()) : std::nullopt;
    RestartAt(entry ? entry->From : dataStart);
    // Both marks are set anew by each seek that gets here, so none is left from the last one.
    awaitedKey = entry && context.Video() ? std::optional(entry->Key) : std::nullopt;
    awaitedSound = entry && entry->Sound ? std::optional(*entry->Sound - millisecond) : std::nullopt;
    return awaitedKey ? std::optional(awaitedKey->At) : std::nullopt;
}
