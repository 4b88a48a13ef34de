/*
 * Gives the frames of an MPEG stream times that begin at 0 and go on over jumps of its clock, or
 * throws EHandOver where it can't tell them. FindTracks must run first: it describes the tracks
 * from the head, moves the origins, measures the tail and checks the clock in between. ReadFrames
 * then passes pieces of the chosen tracks to their streams. Tracks of one programme share a clock;
 * RestartAt clears its line at a change of place, but keeps its origin and the remembered shifts.
 */
#include "demux/mpeg/MpegParser.h"

#include <numeric>

namespace {

using Pes::stampsPerSecond;
constexpr int64_t stampRange = int64_t(1) << 33; // 26.5 hours, then they wrap

constexpr int64_t longestHead = 5'000'000;
constexpr int64_t shortestTail = 256 << 10, longestTail = 16 << 20;
constexpr int64_t largestHole = 4 << 20; // without a packet at the end: a download that isn't whole
constexpr int64_t readingStep = 256 << 10;
constexpr size_t mostTracks = 128;

constexpr Time longestStep = 10 * second; // between two stamps of a clock that doesn't jump

[[noreturn]] void ClockJumps() { throw EHandOver("its clock jumps"); }

} // namespace

// ---- frames and their times -----------------------------------------------------------------------

Time TMpegParser::TClock::TimeOf(int64_t stamp)
{
    constexpr int64_t earliest = 600 * stampsPerSecond; // before the origin
    Origin = Origin.value_or(stamp);
    // The difference is taken modulo 2^33, so a stamp after the wrap still lies behind the origin:
    // with an origin 90000 below the wrap, stamp 90000 is 180000 units, or 2 s. Stamps up to 600 s
    // before the origin give negative times, as decoding or another track may begin earlier than
    // the first stamp met.
    return TimeOfUnits(((stamp - *Origin + earliest) & (stampRange - 1)) - earliest, stampsPerSecond);
}

Time TMpegParser::TClock::ShiftAt(int64_t position) const
{
    // The last shift remembered at or before the place counts: with shifts at 1000 and 5000, place
    // 4000 gets the one at 1000, and place 500 gets 0.
    const auto behind = Shifts.upper_bound(position);
    return behind == Shifts.begin() ? 0 : std::prev(behind)->second;
}

// A jump is remembered, so that a seek finds what was shown at that time. Nothing: the stamp is in doubt.
std::optional<Time> TMpegParser::ShiftOf(TTrack& track, const TPiece& piece, Time decoded)
{
    constexpr int stampsToTrust = 8; // the first one after a seek may be the damaged one
    TClock& clock = clocks[track.Kind.Programme];
    const Time known = clock.ShiftAt(piece.Position);
    if (!clock.Line)
        clock.Line.emplace().Restart(decoded + known, known);
    const Time step = std::clamp<Time>(decoded - track.LastStamp.value_or(decoded), 0, second / 4);
    const Time shift = clock.Line->ShiftOf(piece.Track, decoded, step);
    track.LastStamp = decoded;
    // While opening, jumps are only noted in the line; RefuseJumps asks it later.
    if (isOpening)
        return shift;
    // Of the first 8 stamps after a restart, one that disagrees with the remembered shift gets no
    // time, and the next begins a new line. Later a disagreement counts as a jump.
    if (clock.StampsOnLine < stampsToTrust) {
        clock.StampsOnLine++;
        if (shift != known) {
            clock.Line.reset();
            return {};
        }
    }
    if (piece.Track == MainTrack() && shift != known) {
        // Only the main track writes shifts, so that others can't contradict it. Those remembered
        // from this place on go, as they came after a shift that no longer holds.
        clock.Shifts.erase(clock.Shifts.lower_bound(piece.Position), clock.Shifts.end());
        clock.Shifts[piece.Position] = shift;
    }
    return shift;
}

TPacketStart TMpegParser::StartOf(TTrack& track, const TPiece& piece)
{
    constexpr Time longestDelay = 60 * second; // from decoding to showing
    const Pes::THeader& header = *piece.Header;
    if (!header.Pts)
        return { piece.Position, {}, {} };
    TClock& clock = clocks[track.Kind.Programme];
    const Time shown = clock.TimeOf(*header.Pts), decoded = clock.TimeOf(header.Dts.value_or(*header.Pts));
    // With more than 60 s between the two stamps the frame keeps its place but gets no time, and
    // the clock's line isn't touched.
    const auto shift = std::abs(shown - decoded) <= longestDelay ? ShiftOf(track, piece, decoded) : std::nullopt;
    if (!shift)
        return { piece.Position, {}, {} };
    return { piece.Position, shown + *shift, decoded + *shift };
}

void TMpegParser::Assemble(TTrack& track, const TPiece& piece, TFrames& frames)
{
    const size_t before = frames.size();
    track.Stream.Add(piece.Header ? std::optional(StartOf(track, piece)) : std::nullopt, piece.Data, frames);
    for (TDemuxPacket& frame : std::span(frames).subspan(before))
        frame.Track = piece.Track;
}

void TMpegParser::Finish(int number, TTrack& track, TFrames& frames)
{
    const size_t before = frames.size();
    track.Stream.Finish(frames);
    for (TDemuxPacket& frame : std::span(frames).subspan(before))
        frame.Track = number;
}

void TMpegParser::RestartAt(int64_t position)
{
    for (auto& [number, track] : tracks) {
        track.Stream.Restart();
        track.LastStamp.reset();
    }
    for (auto& [programme, clock] : clocks) {
        clock.Line.reset();
        clock.StampsOnLine = 0;
    }
    MoveTo(position);
}

bool TMpegParser::ReadFrames(TFrames& frames)
{
    const auto isChosen = [&](int track) {
        return track == context.VideoQueue.StreamId || track == context.AudioQueue.StreamId;
    };
    // It stops after 256 KiB even without a frame, and true then means only that it can be called
    // again.
    const int64_t limit = context.Stream.Tell() + readingStep;
    while (const auto piece = NextPiece(limit)) {
        if (isChosen(piece->Track))
            Assemble(tracks.at(piece->Track), *piece, frames);
        if (!frames.empty())
            return true;
    }
    // Only at the real end do the assemblers give what they hold: Finish restarts them, and a
    // frame still growing would be cut in two.
    if (!context.Stream.AtEnd() || context.Stream.LookForMore())
        return true;
    for (auto& [number, track] : tracks) {
        if (isChosen(number))
            Finish(number, track, frames);
    }
    return false;
}

std::optional<TMpegParser::TLandmark> TMpegParser::FindLandmark(int number, int64_t from, int64_t to)
{
    MoveTo(from);
    // At most 16 MiB are searched. The reading place stays behind the packet found, so the caller
    // has to go back itself.
    while (const auto piece = NextPiece(std::min(to, from + longestTail))) {
        const TTrack* track = TrackOf(*piece);
        if (track && piece->Track == number && piece->Header && piece->Header->Pts) {
            const int64_t stamp = piece->Header->Dts.value_or(*piece->Header->Pts);
            TClock& clock = clocks[track->Kind.Programme];
            return TLandmark { piece->Position, clock.TimeOf(stamp) + clock.ShiftAt(piece->Position) };
        }
    }
    return {};
}

int TMpegParser::ProgrammeOf(int track) const
{
    const auto found = tracks.find(track);
    return found == tracks.end() ? 0 : found->second.Kind.Programme;
}

// ---- opening --------------------------------------------------------------------------------------

TMpegParser::TTrack* TMpegParser::TrackOf(const TPiece& piece)
{
    if (isOpening && piece.Header && piece.Header->IsScrambled)
        throw EHandOver("encryption");
    if (const auto known = tracks.find(piece.Track); known != tracks.end())
        return &known->second;
    // Once open, a new track is left out. While opening this never answers null: it finds or makes
    // the track, or throws, so ReadHead and ReadTail needn't ask.
    if (!isOpening)
        return nullptr;
    const TTrackKind kind = KindOf(piece.Track);
    if (kind.Codecs.empty())
        throw EHandOver(QString("stream 0x%1: its codec is not known").arg(piece.Track, 0, 16));
    if (!takesNewTracks || tracks.size() == mostTracks)
        throw EHandOver(QString("stream 0x%1 begins late").arg(piece.Track, 0, 16));
    return &tracks.emplace(piece.Track, TTrack { kind, TElementaryStream(kind.Codecs, kind.AacConfig), {} })
                .first->second;
}

void TMpegParser::RefuseJumps() const
{
    for (const auto& [programme, clock] : clocks) {
        if (clock.Line && clock.Line->HasJumped())
            ClockJumps();
    }
}

void TMpegParser::ReadHead()
{
    const auto isKnown = [](const TTrack& track) { return track.Stream.Described() && track.Stream.FirstTime(); };
    RestartAt(dataStart);
    TFrames frames;
    while (const auto piece = NextPiece(dataStart + longestHead)) {
        TTrack& track = *TrackOf(*piece);
        // A known track needs no more frames, but its stamps still go to the clock, which must see
        // jumps, and renew LastStamp for the question below.
        if (!isKnown(track))
            Assemble(track, *piece, frames);
        else if (piece->Header)
            StartOf(track, *piece);
        frames.clear();
        if (piece->Header && !MayHaveMoreTracks(track.LastStamp.value_or(0))
            && std::ranges::all_of(tracks, [&](const auto& each) { return isKnown(each.second); }))
            break;
    }
    for (auto& [number, track] : tracks) {
        if (!isKnown(track))
            Finish(number, track, frames);
    }
    takesNewTracks = false;
    RefuseJumps();
}

void TMpegParser::DescribeTracks()
{
    std::map<int, Time> starts; // of each programme
    for (const auto& [number, track] : tracks) {
        const TFrameAssembler* described = track.Stream.Described();
        const auto first = track.Stream.FirstTime();
        if (!described || !first)
            throw EHandOver(QString("stream 0x%1: no frames of a known codec").arg(number, 0, 16));
        if (described->Video)
            (context.VideoTracks[number] = *described->Video).Language = track.Kind.Language;
        else
            (context.AudioTracks[number] = *described->Audio).Language = track.Kind.Language;
        Time& start = starts.try_emplace(track.Kind.Programme, *first).first->second;
        start = std::min(start, *first);
    }
    for (const auto& [programme, start] : starts)
        *clocks[programme].Origin += UnitsOfTime(start, stampsPerSecond);

    const auto choose = [&](const auto& among, TPacketQueue& queue) {
        if (!among.contains(queue.StreamId))
            queue.StreamId = among.empty() ? -1 : among.begin()->first;
    };
    choose(context.VideoTracks, context.VideoQueue);
    choose(context.AudioTracks, context.AudioQueue);
    for (const auto& [number, track] : context.AudioTracks) {
        // Sound chosen from another programme gives way to the first of the main track's own,
        // since each programme has its own clock and origin.
        if (ProgrammeOf(context.AudioQueue.StreamId) != ProgrammeOf(MainTrack())
            && ProgrammeOf(number) == ProgrammeOf(MainTrack()))
            context.AudioQueue.StreamId = number;
    }
}

// Sets the length, and answers the last stamp of the main track.
TMpegParser::TLandmark TMpegParser::ReadTail()
{
    // The tail read is 256 KiB, then 1, 4 and 16 MiB, until it holds enough timed pictures or
    // reaches back to the start of the data.
    for (int64_t length = shortestTail; length <= longestTail; length *= 4) {
        const int64_t from = std::max(context.Stream.Size() - length, dataStart);
        std::optional<TLandmark> last;
        TFrames frames;
        bool isHole = true;
        RestartAt(from);
        while (const auto piece = NextPiece(context.Stream.Size())) {
            isHole = false;
            TTrack& track = *TrackOf(*piece);
            Assemble(track, *piece, frames);
            if (piece->Track == MainTrack() && piece->Header && piece->Header->Pts && track.LastStamp)
                last = { piece->Position, *track.LastStamp };
        }
        for (auto& [number, track] : tracks)
            Finish(number, track, frames);
        RefuseJumps();
        int pictures = 0; // the last to be shown may be the fourth from the end
        for (const TDemuxPacket& frame : frames) {
            context.Duration = std::max(context.Duration, frame.Start.value_or(0) + frame.Duration);
            pictures += frame.Track == MainTrack() && frame.Start;
        }
        if (last && (pictures >= 4 || from == dataStart || length == longestTail))
            return *last;
        if (from == dataStart || (isHole && length >= largestHole))
            break;
    }
    throw EHandOver("its length is not known");
}

// Times must rise from place to place. Where they rise much faster than elsewhere, they must do so in small steps.
void TMpegParser::CheckClock(TLandmark last)
{
    constexpr int stretches = 8;
    constexpr Time mostDisorder = second / 2;
    std::vector<TLandmark> marks;
    for (int i = 0; i < stretches; i++) {
        const int64_t from = dataStart + (last.Position - dataStart) / stretches * i;
        const auto mark = FindLandmark(MainTrack(), from, last.Position);
        if (mark && (marks.empty() || mark->Position > marks.back().Position))
            marks.push_back(*mark);
    }
    marks.push_back(last);

    std::vector<std::pair<TLandmark, TLandmark>> spans;
    for (size_t i = 1; i < marks.size(); i++) {
        if (marks[i].At < marks[i - 1].At - mostDisorder)
            ClockJumps();
        spans.emplace_back(marks[i - 1], marks[i]);
    }
    if (spans.empty())
        return;
    const auto lengthOf = [](const auto& span) { return span.second.At - span.first.At; };
    std::ranges::sort(spans, {}, lengthOf);
    // Bit rates vary, so the longest span is looked into only from twice the middle one on: with
    // 60 s in the middle, 100 s pass and 130 s don't.
    if (lengthOf(spans.back()) < 2 * lengthOf(spans[spans.size() / 2]))
        return;
    for (auto [low, high] = spans.back(); high.At - low.At > longestStep;) {
        const int64_t middle = std::midpoint(low.Position, high.Position) + 1;
        if (middle >= high.Position)
            ClockJumps();
        const TLandmark found = FindLandmark(MainTrack(), middle, high.Position).value_or(high);
        // The half in which more time passes is searched on: from 0 to 40 s with 38 s found, that
        // is the left one. Its end is the middle asked for, not the place found, which may be that
        // of high itself; so the range shrinks each turn. If the time passes in one jump, the
        // places meet and ClockJumps ends it.
        if (found.At - low.At > high.At - found.At)
            high = { middle, found.At };
        else
            low = found;
    }
}

bool TMpegParser::FindTracks()
{
    if (context.Stream.Size() < 0)
        throw EHandOver("its length is not known");
    ReadHead();
    if (tracks.empty())
        return false;
    DescribeTracks();
    // ReadTail needs the main track that DescribeTracks has settled, and both checks need the
    // moved origins. Only then may isOpening end, as from here on jumps are followed instead of
    // refused.
    CheckClock(ReadTail());
    isOpening = false;
    RestartAt(dataStart);
    return true;
}
