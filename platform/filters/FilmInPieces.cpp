#include "platform/filters/FilmInPieces.h"

#include "platform/filters/OpenedFilm.h"
#include "platform/filters/PieceReader.h"

FilmInPieces::FilmInPieces(std::unique_ptr<OpenedFilm> film)
    : Container(std::move(film))
    , isHls(source->Is("hls"))
{
    timeLine = TimeLine(!isHls); // its pieces follow each other
    for (AVStream* stream : Streams()) {
        if (isHls && IsListOfSubtitles(*stream)) // the film would wait for them, and could be sought no more
            stream->codecpar->codec_type = AVMEDIA_TYPE_DATA;
    }
    if (isHls && Duration())
        CountFromWhereItWasJoined();
    length = context->duration;
}

// Newer versions of libavformat count a match on the air from the start of its list, and state how long that is by now.
void FilmInPieces::CountFromWhereItWasJoined()
{
    first.reset(av_packet_alloc());
    if (Container::ReadPacket(*first) < 0)
        first.reset();
    if (!first || first->dts == AV_NOPTS_VALUE)
        return;
    // By its own stream: in recordings of broadcasts the pictures begin later than the sound.
    const AVStream& stream = *context->streams[first->stream_index];
    const int64_t start = stream.start_time == AV_NOPTS_VALUE ? first->dts : stream.start_time;
    const Time joined = av_rescale_q(first->dts - start, stream.time_base, graphTime);
    if (joined < second)
        return;
    context->start_time += av_rescale_q(joined, graphTime, { 1, AV_TIME_BASE });
    context->duration = AV_NOPTS_VALUE;
}

FilmInPieces::~FilmInPieces()
{
    if (source->Servers)
        source->Servers->WaitFor(OpenedFilm::ToPart);
}

// The bytes that libavformat has open are those of the list. It refuses each seek in a live DASH film.
bool FilmInPieces::CanSeek() const
{
    return !(context->ctx_flags & AVFMTCTX_UNSEEKABLE) && (isHls || context->duration != AV_NOPTS_VALUE);
}

// At the end of a live DASH film libavformat runs on, and passes over what is still to come.
bool FilmInPieces::CanReadAhead() const { return source->Address && (isHls || Duration() > 0); }

bool FilmInPieces::IsInPieces() const { return source->Address != nullptr; }

void FilmInPieces::Select(const std::vector<int>& streams)
{
    selected = streams;
    Container::Select(streams);
}

// ---- going to a place -----------------------------------------------------------------------------

std::optional<Time> FilmInPieces::Seek(Time position, KeyFrame which)
{
    constexpr Time atOnce = 200 * millisecond;
    returns = answeredReturns = 0;
    Time before = TakeInWhatWasBefore();
    if (before > 0)
        movedBy = before;
    else if (position < wantedBefore + movedBy / 2 && MachineTime() < movedAt + atOnce)
        before = movedBy; // asked for while the first jump was under way
    if (before == 0 || (position == 0 && HasComeLongAgo()))
        return Container::Seek(std::max<Time>(position, 0), which);
    const Time wanted = std::max<Time>(position + before, 0);
    const Time found = Container::Seek(wanted, which).value_or(wanted);
    hasCome = false; // the film goes on from the place that is answered
    movedAt = MachineTime();
    wantedBefore = position;
    return which == KeyFrame::After ? found : std::min(wanted, std::max(found, LatestPiece()));
}

// A match on the air is joined where its list ends. From the first seek on its time is that of the whole list. Answers
// how much later each place is then.
Time FilmInPieces::TakeInWhatWasBefore()
{
    if (needsReader || !CanSeek() || mainStream < 0 || !MakeReaderIfNeeded())
        return 0;
    const Time reached = fronts.contains(mainStream) ? fronts[mainStream].End : 0;
    const Time before = reader->Before(*context->streams[mainStream], reached, timeLine.Shift());
    if (before < second)
        return 0;
    context->start_time = av_rescale_q(StartTime() - before, graphTime, { 1, AV_TIME_BASE });
    return before;
}

// Who goes back in the first seconds wants those, not the start of the match.
bool FilmInPieces::HasComeLongAgo() const
{
    constexpr Time firstPieces = 20 * second; // that a server has ready
    return std::ranges::any_of(fronts, [](const auto& front) { return front.second.End > firstPieces; });
}

Time FilmInPieces::LatestPiece() const { return reader ? Time(reader->LatestPiece() * second) : 0; }

bool FilmInPieces::GoTo(Time position, KeyFrame which)
{
    if (!MakeReaderIfNeeded())
        return Container::GoTo(position, which);
    timeLine.Restart(position, 0); // the reader mends the times that jump
    return Jump(position, which);
}

bool FilmInPieces::Jump(Time position, KeyFrame which)
{
    bool isThere = false;
    if (!isHls && !selected.empty()) // where they end, newer versions of libavformat leave its streams for good
        Select(selected);
    if (MakeReaderIfNeeded()) {
        ForgetRead();
        isThere = reader->GoTo(double(position) / second, *context->streams[mainStream]);
    } else {
        isThere = Container::Jump(position, which) || (isHls && position < second && GoToFirstPiece());
    }
    soughtLast = position;
    mayLeap = false;
    leaps.clear();
    fronts.clear();
    if (source->Servers)
        (void)source->Servers->ForgetLostPiece();      // it closes those that were being read
    if (isThere && reader && which == KeyFrame::After) // the piece begins before it
        (void)ReadToKeyFrame(position);
    return isThere;
}

bool FilmInPieces::MakeReaderIfNeeded()
{
    if (!needsReader && isHls) {
        reader = std::make_unique<PieceReader>(*context);
        needsReader = reader->AskIfNeededFor(*context->streams[mainStream]);
        if (!*needsReader)
            reader.reset();
    }
    return reader != nullptr;
}

// An HLS list refuses all that lies before the first packet that was read, though another stream begins earlier.
bool FilmInPieces::GoToFirstPiece()
{
    const AVRational base = context->streams[mainStream]->time_base;
    return av_seek_frame(context, mainStream, av_rescale_q(StartTime() + second, graphTime, base), AVSEEK_FLAG_BACKWARD)
        >= 0;
}

// ---- going back to what is missing ----------------------------------------------------------------

void FilmInPieces::ForgetRead()
{
    first.reset();
    Container::ForgetRead();
}

// libavformat opens each piece of a DASH film anew. Newer versions would leave out the encoder's delay, which only the
// film's first sound has, at the start of each.
static void KeepStartOfPiece(AVPacket& packet)
{
    if (uint8_t* const cut = av_packet_get_side_data(&packet, AV_PKT_DATA_SKIP_SAMPLES, nullptr); cut && packet.pts > 0)
        std::fill_n(cut, sizeof(uint32_t), uint8_t(0));
}

int FilmInPieces::ReadPacket(AVPacket& packet)
{
    if (first) {
        av_packet_move_ref(&packet, first.get());
        first.reset();
        return 0;
    }
    for (;;) {
        const int error = reader ? reader->Read(packet) : Container::ReadPacket(packet);
        if (isHls && context->duration != length) // it still grows
            context->duration = length = AV_NOPTS_VALUE;
        const bool isListCut = error == AVERROR_INVALIDDATA && isHls && !Duration(); // of a channel
        if (isListCut && source->Servers && source->Servers->Rest())
            continue;
        if (!NoteLoss(error < 0 ? nullptr : &packet)) {
            if (error >= 0 && !isHls)
                KeepStartOfPiece(packet);
            // So newer versions of libavformat end a DASH film whose list or pieces came in chunks.
            return error == AVERROR(EIO) && !isHls && Duration() ? AVERROR_EOF : error;
        }
        av_packet_unref(&packet);
        if (!GoBack())
            return AVERROR(ETIMEDOUT);
    }
}

// A piece that broke off is known. DASH films also leave out whole ones, which shows in their times.
bool FilmInPieces::NoteLoss(const AVPacket* next)
{
    constexpr int enoughReturns = 3; // to a piece that breaks off each time while the next one comes, or to a gap
    const bool isCut = source->Servers && source->Servers->ForgetLostPiece();
    if (!source->Servers || !CanSeek() || mainStream < 0 || !Duration() || source->Servers->HasGivenUp())
        return false;
    const bool isGivenUp = isCut && next && returns >= enoughReturns;
    if (source->Servers->ForgetLeftOutPiece() || isGivenUp) {
        mayLeap = true;
        timeLine.AllowGap();
    }
    if (isCut && !isGivenUp)
        return true;
    if (isHls || !IsBehindGap(next))
        return false;
    const bool isOfFilm = answeredReturns + isAnswered >= enoughReturns;
    hasGaps |= isOfFilm;
    return !isOfFilm;
}

bool FilmInPieces::IsBehindGap(const AVPacket* next) const
{
    constexpr Time longestGap = second / 5, longestRest = 2 * second; // between packets; before the stated end
    if (next) {
        const auto front = fronts.find(next->stream_index);
        return !hasGaps && front != fronts.end() && DecodingTimeOf(*next).value_or(0) > front->second.End + longestGap;
    }
    Time end = soughtLast;
    for (const auto& [stream, front] : fronts)
        end = std::max(end, front.End);
    return end + longestRest < Duration();
}

bool FilmInPieces::GoBack()
{
    if (returns++ && !source->Servers->Rest())
        return false;
    answeredReturns += std::exchange(isAnswered, false);
    const auto known = fronts;
    const auto knownLeaps = leaps;
    Time from = fronts.empty() ? soughtLast : std::numeric_limits<Time>::max();
    for (const auto& [stream, front] : fronts)
        from = std::min(from, front.Start);
    (void)GoTo(from, KeyFrame::Before); // where that fails, nothing comes
    fronts = known;
    leaps = knownLeaps;
    for (auto& [stream, front] : fronts)
        front.ComesAgain = true;
    return true;
}

bool FilmInPieces::NoteProgress(const AVPacket& packet)
{
    const auto start = DecodingTimeOf(packet);
    const AVStream& stream = *context->streams[packet.stream_index];
    const auto kind = stream.codecpar->codec_type;
    const bool isSelected = stream.discard < AVDISCARD_ALL; // of others comes what was read when the film was opened
    if (!start || !isSelected || (kind != AVMEDIA_TYPE_VIDEO && kind != AVMEDIA_TYPE_AUDIO))
        return true;
    const auto front = fronts.find(packet.stream_index);
    if (front != fronts.end() && front->second.ComesAgain && start <= front->second.Start) {
        isAnswered |= returns > 0;
        return false;
    }
    if (front != fronts.end())
        NoteLeap(stream, front->second.End, *start);
    fronts[packet.stream_index] = { *start, *start + av_rescale_q(packet.duration, stream.time_base, graphTime) };
    returns = answeredReturns = 0;
    return true;
}

// Where pictures and sound have lists of their own, one may go on while the other lacks something. What is decoded
// first comes first, so with this packet all have passed what they had before it.
void FilmInPieces::NoteLeap(const AVStream& stream, Time from, Time to)
{
    for (const auto& [index, front] : fronts) {
        if (context->streams[index]->id != stream.id)
            from = std::max(from, front.End);
    }
    if (!mayLeap || !isHls || to <= from + second)
        return;
    mayLeap = false;
    leaps[to - second / 2] = LeftOutBefore(from) + to - from;
}

Time FilmInPieces::LeftOutBefore(Time place) const
{
    const auto next = leaps.upper_bound(place);
    return next == leaps.begin() ? 0 : std::prev(next)->second;
}
