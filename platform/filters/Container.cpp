#include "platform/filters/Container.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/FilmServers.h"
#include "platform/filters/FlashHeader.h"
#include "platform/filters/MatroskaLength.h"
#include "platform/filters/PieceReader.h"
#include "platform/filters/SplitterBase.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/filters/StreamTitle.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"

#include <QtEndian>

#include <algorithm>

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/opt.h>
}

namespace {

constexpr int readSize = 64 * 1024;
constexpr int smallRead = 4 * 1024;     // of what is still arriving: nobody waits for more than is needed
constexpr Time nearItsEnd = 5 * second; // of a file that isn't whole yet
constexpr Time noTime = std::numeric_limits<Time>::min();
constexpr AVRational microseconds { 1, AV_TIME_BASE };

// How long a server may take.
constexpr auto toAnswer = std::chrono::seconds(20);
constexpr auto toGoOn = std::chrono::seconds(60);
constexpr auto toPart = std::chrono::seconds(1);

// A station or a camera that breaks off goes on when the server is asked again. Any other item that can't be sought
// would begin anew, even after its end, which nobody can tell from a fault where the server gives no length.
bool GoesOnAnew(const AVFormatContext& context)
{
    if (!context.pb)
        return true;
    return !OptionOf(context.pb, "icy_metadata_headers").isEmpty()
        || av_match_name(context.iformat->name, "dash,flv,h264,hevc,hls,mjpeg,mpegts,mpjpeg");
}

// Bare streams have no times, and the clock of DV may pass for its rate. Their pictures state it.
bool IsRateMeasured(const AVFormatContext& context, const AVStream& stream)
{
    return !(context.iformat->flags & AVFMT_NOTIMESTAMPS) && stream.codecpar->codec_id != AV_CODEC_ID_DVVIDEO;
}

// In MP4 files they are a track of text, and would play as subtitles. libavformat knows them only where it can look
// around.
void TakeOutChapters(const AVFormatContext& film, IAsyncReader& reader, int64_t tableEnd)
{
    constexpr int64_t atOnce = 1 << 20, longestReference = 8; // the table may be any size
    QByteArray table;
    for (int64_t at = 0; at < tableEnd; at += atOnce) {
        table.resize(qsizetype(std::min(atOnce + longestReference - 1, tableEnd - at)));
        size_t got = 0;
        (void)reader.SyncRead(at, std::as_writable_bytes(std::span(table.data(), size_t(table.size()))), got);
        table.truncate(qsizetype(got));
        for (AVStream* stream : std::span(film.streams, film.nb_streams)) {
            QByteArray reference = "chap....";
            qToBigEndian(int32_t(stream->id), reference.data() + 4);
            if (!table.contains(reference))
                continue;
            stream->codecpar->codec_type = AVMEDIA_TYPE_DATA;
            stream->codecpar->codec_id = AV_CODEC_ID_BIN_DATA;
            stream->discard = AVDISCARD_ALL;
        }
    }
}

} // namespace

std::unique_ptr<Container> Container::Open(std::shared_ptr<IAsyncReader> reader, const QString& name, Result& result)
{
    std::unique_ptr<Container> container(new Container);
    container->reader = std::move(reader);
    container->context = avformat_alloc_context();
    container->address = std::dynamic_pointer_cast<IAddress>(container->reader);
    const int error = container->address ? container->OpenAddress() : container->OpenBytes(name);
    if (error < 0) {
        result = error == AVERROR_EXIT           ? E_ABORT
            : error == AVERROR_HTTP_UNAUTHORIZED ? E_ACCESSDENIED
                                                 : VFW_E_INVALID_FILE_FORMAT;
        return nullptr;
    }
    AVFormatContext& context = *container->context;
    for (AVStream* stream : container->Streams()) {
        if (!IsRateMeasured(context, *stream))
            stream->avg_frame_rate = av_guess_frame_rate(&context, stream, nullptr);
    }
    if (container->IsFlash() && !container->address) {
        if (const Time length = FlashMovieLength(*container->reader); length > 0)
            context.duration = av_rescale_q(length, graphTime, microseconds);
    }
    const bool isAtHand = container->atOnce == readSize && container->CanSeek();
    if (context.duration == AV_NOPTS_VALUE && container->IsMatroskaFile() && isAtHand && context.nb_streams > 0) {
        if (const auto last = LastMatroskaTime(*container->reader)) {
            const Time end = av_rescale_q(*last, context.streams[0]->time_base, graphTime);
            context.duration = av_rescale_q(end - container->StartTime(), graphTime, microseconds);
        }
    }
    container->lastTime.resize(container->context->nb_streams, AV_NOPTS_VALUE);
    // Pieces follow each other, and a station has no pauses: its clock began before this did.
    container->timeLine = TimeLine(!av_match_name("hls", context.iformat->name) && !container->IsLive());
    result = S_OK;
    return container;
}

int Container::OpenAddress()
{
    servers = std::make_unique<FilmServers>(address);
    servers->WaitFor(toAnswer);
    int error = servers->Open(context);
    if (error >= 0) {
        if (!GoesOnAnew(*context))
            av_opt_set_int(context->pb, "reconnect_streamed", 0, AV_OPT_SEARCH_CHILDREN);
        servers->WaitFor(toGoOn);
        error = avformat_find_stream_info(context, nullptr);
    }
    return error;
}

int Container::OpenBytes(const QString& name)
{
    const auto read = [](void* opaque, uint8_t* to, int count) {
        auto& self = *static_cast<Container*>(opaque);
        size_t actual = 0;
        const size_t wanted = size_t(std::clamp<int64_t>(self.visible - self.at, 0, std::min(count, self.atOnce)));
        if (wanted == 0)
            return int(AVERROR_EOF);
        const Result result = self.reader->SyncRead(self.at, { reinterpret_cast<std::byte*>(to), wanted }, actual);
        self.at += int64_t(actual);
        if (actual)
            return int(actual);
        self.isLost = result == VFW_E_TIMEOUT; // the reader has given its server up
        return Failed(result) ? AVERROR_EXIT : AVERROR_EOF;
    };
    const auto seek = [](void* opaque, int64_t to, int whence) {
        auto& self = *static_cast<Container*>(opaque);
        int64_t total = 0;
        int64_t available = 0;
        if (Failed(self.reader->Length(total, available)) || total < 0)
            return int64_t(AVERROR(ENOSYS));
        if (whence & AVSEEK_SIZE)
            return total;
        const int from = whence & ~AVSEEK_FORCE;
        return self.at = from == SEEK_SET ? to : from == SEEK_CUR ? self.at + to : total + to;
    };
    const auto pin = std::dynamic_pointer_cast<Pin>(reader);
    atOnce = pin && Query<IAMOpenProgress>(&pin->filter) ? smallRead : readSize;
    bytes = avio_alloc_context(static_cast<uint8_t*>(av_malloc(readSize)), readSize, 0, this, read, nullptr, seek);
    bytes->seekable = reader->CanSeek() ? AVIO_SEEKABLE_NORMAL : 0;
    int64_t arrived = 0;
    comesInOrder = !reader->CanSeek() && reader->Length(total, arrived) == S_OK && total > 0;
    context->pb = bytes;
    context->flags |= AVFMT_FLAG_CUSTOM_IO;
    // The name helps where the bytes alone leave two formats open.
    int error = avformat_open_input(&context, NativeName(name).constData(), nullptr, nullptr);
    const int64_t headerEnd = error < 0 ? 0 : avio_tell(bytes);
    if (error >= 0)
        error = avformat_find_stream_info(context, nullptr);
    if (error >= 0 && comesInOrder && av_match_name("mov", context->iformat->name))
        TakeOutChapters(*context, *reader, headerEnd);
    return error;
}

// What comes in order is opened and read like a stream without an end, so that nobody waits for what stands far ahead.
// For a seek it is a file that ends where it has come to.
void Container::LookAround(bool looks)
{
    visible = std::numeric_limits<int64_t>::max();
    bytes->seekable = looks ? AVIO_SEEKABLE_NORMAL : 0;
    if (looks)
        (void)reader->Length(total, visible);
    else
        ForgetEnd();
}

Container::~Container()
{
    ready.clear();
    if (servers)
        servers->WaitFor(toPart);
    pieces.reset();
    avformat_close_input(&context);
    if (bytes)
        av_freep(&bytes->buffer);
    avio_context_free(&bytes);
}

Time Container::Duration() const
{
    if (context->duration == AV_NOPTS_VALUE)
        return 0;
    const bool isLastTime = context->duration_estimation_method == AVFMT_DURATION_FROM_PTS;
    const Time leftOut = isLastTime && !marks.empty() ? std::max<Time>(-marks.rbegin()->second.Shift, 0) : 0;
    return std::max<Time>(av_rescale_q(context->duration, microseconds, graphTime) - leftOut, 0);
}

Time Container::StartTime() const
{
    return context->start_time == AV_NOPTS_VALUE ? 0 : av_rescale_q(context->start_time, microseconds, graphTime);
}

void Container::BeginWith(Time firstPacket)
{
    const int song = av_find_best_stream(context, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
    const AVIndexEntry* first = song < 0 ? nullptr : avformat_index_get_entry(context->streams[song], 0);
    if (!first)
        return;
    const Time start = av_rescale_q(first->timestamp, context->streams[song]->time_base, graphTime) - firstPacket;
    if (std::abs(start - StartTime()) > millisecond)
        context->start_time = av_rescale_q(start, graphTime, microseconds);
}

std::vector<Chapter> Container::Chapters() const
{
    std::vector<Chapter> chapters;
    for (const AVChapter* chapter : std::span(context->chapters, context->nb_chapters)) {
        const AVDictionaryEntry* title = av_dict_get(chapter->metadata, "title", nullptr, 0);
        const Time start = std::max(av_rescale_q(chapter->start, chapter->time_base, graphTime), Time(0));
        chapters.push_back({ std::max(start - StartTime(), Time(0)), QString::fromUtf8(title ? title->value : "") });
    }
    std::ranges::stable_sort(chapters, {}, &Chapter::start);
    return chapters;
}

bool Container::IsStation() const
{
    return IsLive() && std::ranges::none_of(Streams(), [](const AVStream* stream) {
        return stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO
            && !(stream->disposition & AV_DISPOSITION_ATTACHED_PIC);
    });
}

QString Container::Tag(const char* name) const
{
    const AVDictionaryEntry* entry = nullptr;
    for (const AVStream* stream : Streams())
        entry = entry ? entry : av_dict_get(stream->metadata, name, nullptr, 0);
    entry = entry ? entry : av_dict_get(context->metadata, name, nullptr, 0);
    return entry ? TextFromBytes(entry->value).trimmed() : QString();
}

const QString& Container::StreamTitle()
{
    const QByteArray news = OptionOf(context->pb, "icy_metadata_packet");
    const auto song = StreamTitleIn(news);
    const bool hasEnded = news != std::exchange(stationNews, news) && song && song->isEmpty();
    QString now = song.value_or(QString());
    if (const QString title = Tag("title"); now.isEmpty() && !title.isEmpty()) {
        const QString artist = Tag("artist");
        now = artist.isEmpty() ? title : artist + " - " + title;
        for (const char* name : { "title", "artist" }) { // or those of the next song would be added to them
            for (AVStream* stream : Streams())
                av_dict_set(&stream->metadata, name, nullptr, 0);
            av_dict_set(&context->metadata, name, nullptr, 0);
        }
    }
    if (now.isEmpty() && (streamTitle.isEmpty() || hasEnded)) {
        QByteArray name, description;
        for (const QByteArray& header : OptionOf(context->pb, "icy_metadata_headers").split('\n')) {
            if (header.toLower().startsWith("icy-name:"))
                name = header.sliced(9).trimmed();
            else if (header.toLower().startsWith("icy-description:"))
                description = header.sliced(16).trimmed();
        }
        now = StationName(name, description);
    }
    return streamTitle = now.isEmpty() ? streamTitle : now;
}

bool Container::IsFlash() const { return av_match_name(context->iformat->name, "swf"); }

bool Container::IsInPieces() const { return address && av_match_name(context->iformat->name, "hls,dash"); }

// At the end of a live DASH film libavformat runs on, and passes over what is still to come.
bool Container::CanReadAhead() const
{
    return address && (Duration() > 0 || av_match_name("hls", context->iformat->name));
}

bool Container::CanSeek() const
{
    // A film in pieces has bytes that can't be sought, those of its list, and seeks all the same.
    return !(context->ctx_flags & AVFMTCTX_UNSEEKABLE)
        && (!context->pb || context->pb->seekable || comesInOrder || IsInPieces());
}

bool Container::IsMatroskaFile() const
{
    return !address && !comesInOrder && av_match_name("matroska", context->iformat->name);
}

bool Container::IsTransportFile() const
{
    return !address && !comesInOrder && av_match_name("mpegts", context->iformat->name);
}

bool Container::IsMp4Song() const
{
    constexpr Time longest = 3600 * second; // the table of a book takes its time, and would be read twice
    return !address && !comesInOrder && Duration() < longest && av_match_name("mov", context->iformat->name)
        && std::ranges::all_of(Streams(), [](const AVStream* stream) {
               return stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO
                   || (stream->disposition & AV_DISPOSITION_ATTACHED_PIC);
           });
}

void Container::Select(const std::vector<int>& streams)
{
    mainStream = -1;
    for (unsigned i = 0; i < context->nb_streams; i++) {
        AVStream& stream = *context->streams[i];
        const bool isWanted = std::find(streams.begin(), streams.end(), int(i)) != streams.end();
        // A cover picture is no part of the stream of packets.
        const bool isCover = stream.disposition & AV_DISPOSITION_ATTACHED_PIC;
        stream.discard = isWanted && !isCover ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
        const auto kind = stream.codecpar->codec_type;
        if (!isWanted || isCover || kind == AVMEDIA_TYPE_SUBTITLE)
            continue;
        if (mainStream < 0
            || (kind == AVMEDIA_TYPE_VIDEO && context->streams[mainStream]->codecpar->codec_type != kind))
            mainStream = int(i);
    }
}

Time Container::TimeOf(const AVPacket& packet) const
{
    const int64_t time = packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts;
    if (time == AV_NOPTS_VALUE)
        return noTime;
    return av_rescale_q(time, context->streams[packet.stream_index]->time_base, graphTime) - StartTime();
}

std::optional<Time> Container::DecodingTimeOf(const AVPacket& packet) const
{
    if (packet.dts == AV_NOPTS_VALUE)
        return {};
    return av_rescale_q(packet.dts, context->streams[packet.stream_index]->time_base, graphTime) - StartTime();
}

PacketPtr Container::Read()
{
    if (ready.empty() && comesInOrder && bytes->seekable)
        LookAround(false);
    return ReadNext();
}

PacketPtr Container::ReadNext()
{
    if (!ready.empty()) {
        PacketPtr packet = std::move(ready.front());
        ready.pop_front();
        return packet;
    }
    if (servers)
        servers->WaitFor(toGoOn);
    PacketPtr packet(av_packet_alloc());
    int error = 0;
    while ((error = ReadPacket(*packet)) >= 0) {
        if (visible < total && bytes->eof_reached) // so it isn't whole
            return nullptr;
        if (packet->flags & AV_PKT_FLAG_CORRUPT && !address && av_match_name("mov", context->iformat->name)) {
            av_packet_unref(packet.get()); // the file ends within it, and may grow
            continue;
        }
        lastTime.resize(context->nb_streams, AV_NOPTS_VALUE); // some containers announce streams on the way
        furthestByte = std::max(furthestByte, packet->pos);
        auto& last = lastTime[size_t(packet->stream_index)];
        const bool isKnown = skipsKnown && last != AV_NOPTS_VALUE && packet->dts <= last;
        if (!isKnown) {
            if (packet->dts != AV_NOPTS_VALUE)
                last = packet->dts;
            MendTimes(*packet);
            if (comesInOrder)
                GuessDuration(TimeOf(*packet), packet->pos);
            if (!IsInPieces() || !HasComeBefore(*packet))
                return packet;
        }
        av_packet_unref(packet.get());
    }
    if (address) {
        const bool isAtEnd = error == AVERROR_EOF || !(GoesOnAnew(*context) || avio_size(context->pb) >= 0);
        isLost = !address->IsInterrupted() && (servers->HasGivenUp() || !isAtEnd);
    }
    return nullptr;
}

// libavformat passes over the pieces of a film that it can't get, and is led back to them.
int Container::ReadPacket(AVPacket& packet)
{
    for (;;) {
        const int error = pieces ? pieces->Read(packet) : av_read_frame(context, &packet);
        if (!IsInPieces() || !MissesPieces(error < 0 ? nullptr : &packet))
            return error;
        av_packet_unref(&packet);
        if (!GoBackToPieces())
            return AVERROR(ETIMEDOUT);
    }
}

// A piece that broke off is known. DASH films also leave out whole ones, which shows in their times.
bool Container::MissesPieces(const AVPacket* next)
{
    constexpr Time longestGap = second / 5, longestRest = 2 * second; // between packets; before the stated end
    constexpr int enoughReturns = 3;
    const bool isCut = servers->HasLostPiece();
    if (!CanSeek() || mainStream < 0 || !Duration() || servers->HasGivenUp())
        return false;
    if (isCut || !av_match_name("dash", context->iformat->name))
        return isCut;
    bool isMissing = false;
    if (!next) {
        Time end = soughtLast;
        for (const auto& [stream, front] : fronts)
            end = std::max(end, front.End);
        isMissing = end + longestRest < Duration();
    } else if (const auto front = fronts.find(next->stream_index); front != fronts.end() && !hasGaps) {
        isMissing = DecodingTimeOf(*next).value_or(0) > front->second.End + longestGap;
    }
    if (isMissing && answeredReturns + isAnswered >= enoughReturns) {
        hasGaps = true;
        return false;
    }
    return isMissing;
}

bool Container::GoBackToPieces()
{
    if (returns++ && !servers->Rest())
        return false;
    answeredReturns += std::exchange(isAnswered, false);
    const auto known = fronts;
    Time from = fronts.empty() ? soughtLast : std::numeric_limits<Time>::max();
    for (const auto& [stream, front] : fronts)
        from = std::min(from, front.Start);
    (void)MoveTo(from, KeyFrame::Before); // where that fails, nothing comes
    fronts = known;
    return true;
}

bool Container::HasComeBefore(const AVPacket& packet)
{
    const auto start = DecodingTimeOf(packet);
    const auto kind = context->streams[packet.stream_index]->codecpar->codec_type;
    if (!start || (kind != AVMEDIA_TYPE_VIDEO && kind != AVMEDIA_TYPE_AUDIO))
        return false;
    const auto front = fronts.find(packet.stream_index);
    if (returns && front != fronts.end() && start <= front->second.Start)
        return isAnswered = true;
    const AVRational base = context->streams[packet.stream_index]->time_base;
    fronts[packet.stream_index] = { *start, *start + av_rescale_q(packet.duration, base, graphTime) };
    returns = answeredReturns = 0;
    return false;
}

void Container::MendTimes(AVPacket& packet)
{
    constexpr Time longestDelay = 60 * second; // from decoding to showing
    const int64_t stamp = packet.dts != AV_NOPTS_VALUE ? packet.dts : packet.pts;
    if (!(context->iformat->flags & AVFMT_TS_DISCONT) || stamp == AV_NOPTS_VALUE)
        return;
    const AVStream& stream = *context->streams[packet.stream_index];
    const auto kind = stream.codecpar->codec_type;
    // Some Ogg files pad their sound with empty packets. Each is given a length, so the times of every page reach back
    // into the page before: those are no jumps.
    isPadded |= kind == AVMEDIA_TYPE_AUDIO && packet.size == 0 && av_match_name(context->iformat->name, "ogg");
    if (isPadded)
        return;
    const auto inGraph = [&](int64_t time) { return av_rescale_q(time, stream.time_base, graphTime); };
    if (packet.pts != AV_NOPTS_VALUE && std::abs(inGraph(packet.pts - stamp)) > longestDelay)
        packet.pts = AV_NOPTS_VALUE;

    const Time before = timeLine.Shift();
    const Time shift = kind == AVMEDIA_TYPE_VIDEO || kind == AVMEDIA_TYPE_AUDIO
        ? timeLine.ShiftOf(packet.stream_index, inGraph(stamp) - StartTime(), inGraph(packet.duration))
        : before;
    for (int64_t* time : { &packet.pts, &packet.dts }) {
        if (*time != AV_NOPTS_VALUE)
            *time += av_rescale_q(shift, graphTime, stream.time_base);
    }

    if (packet.stream_index != mainStream || !(packet.flags & AV_PKT_FLAG_KEY) || packet.pos < 0 || shift != before)
        return;
    const Time time = TimeOf(packet);
    if (const auto near = marks.upper_bound(time - second); CanSeek() && (near == marks.end() || near->first > time))
        marks[time] = { packet.pos, shift };
}

// And an interrupted read.
void Container::ForgetEnd()
{
    if (!context->pb)
        return;
    context->pb->eof_reached = 0;
    context->pb->error = 0;
}

void Container::ForgetRead()
{
    ready.clear();
    fronts.clear();
    skipsKnown = false;
    ForgetEnd();
    if (comesInOrder)
        LookAround(true);
    if (servers && !returns)
        servers->WaitFor(toGoOn);
    lastTime.assign(lastTime.size(), AV_NOPTS_VALUE);
}

bool Container::Jump(Time position, KeyFrame which)
{
    ForgetRead();
    soughtLast = position;
    const AVStream& stream = *context->streams[mainStream];
    const int64_t time = av_rescale_q(position + StartTime(), graphTime, stream.time_base);
    const bool isThere = NeedsPieces()
        ? pieces->GoTo(double(position) / second, stream)
        : av_seek_frame(context, mainStream, time, which == KeyFrame::Before ? AVSEEK_FLAG_BACKWARD : 0) >= 0
            || avformat_seek_file(context, mainStream, std::numeric_limits<int64_t>::min(), time,
                   std::numeric_limits<int64_t>::max(), 0)
                >= 0
            || (position < second && GoToFirstPiece());
    if (servers)
        (void)servers->HasLostPiece(); // it closes those that were being read
    if (isThere && !listsSubtitles)    // the first jump has read the index, and what is read later is added to it
        listsSubtitles = ListsUnreadSubtitles();
    return isThere;
}

bool Container::NeedsPieces()
{
    if (!needsPieces && av_match_name("hls", context->iformat->name)) {
        pieces = std::make_unique<PieceReader>(*context);
        needsPieces = pieces->IsNeededFor(*context->streams[mainStream]);
        if (!*needsPieces)
            pieces.reset();
    }
    return pieces != nullptr;
}

// An HLS list refuses all that lies before the first packet that was read, though another stream begins earlier.
bool Container::GoToFirstPiece()
{
    const AVRational base = context->streams[mainStream]->time_base;
    return av_match_name("hls", context->iformat->name)
        && av_seek_frame(context, mainStream, av_rescale_q(StartTime() + second, graphTime, base), AVSEEK_FLAG_BACKWARD)
        >= 0;
}

bool Container::ListsUnreadSubtitles() const
{
    return std::ranges::any_of(Streams(), [&](AVStream* stream) {
        const AVIndexEntry* last = avformat_index_get_entry(stream, avformat_index_get_entries_count(stream) - 1);
        return stream->codecpar->codec_type == AVMEDIA_TYPE_SUBTITLE && last && last->pos > furthestByte;
    });
}

bool Container::JumpToSubtitle(AVStream& stream, int entry)
{
    const int64_t time = avformat_index_get_entry(&stream, entry)->timestamp;
    // For a stream's last entry libavformat would read on to the file's end, in search of another.
    if (entry + 1 == avformat_index_get_entries_count(&stream))
        return Jump(av_rescale_q(time, stream.time_base, graphTime) - StartTime(), KeyFrame::Before);
    ForgetRead();
    return av_seek_frame(context, stream.index, time, AVSEEK_FLAG_BACKWARD | AVSEEK_FLAG_ANY) >= 0;
}

std::unique_ptr<Container> Container::Twin() const
{
    Result result = S_OK;
    auto twin = Open(reader, {}, result);
    return twin && twin->Streams().size() == Streams().size() ? std::move(twin) : nullptr;
}

void Container::Follow(const Container& other)
{
    for (size_t i = 0; i < std::min(Streams().size(), other.Streams().size()); i++)
        Streams()[i]->discard = other.Streams()[i]->discard;
    mainStream = other.mainStream;
    timeLine = other.timeLine;
    marks = other.marks;
}

bool Container::Reopen()
{
    const auto fresh = Twin();
    if (!fresh)
        return false;
    fresh->Follow(*this);
    std::swap(context, fresh->context);
    std::swap(bytes, fresh->bytes);
    std::swap(at, fresh->at);
    std::swap(bytes->opaque, fresh->bytes->opaque);
    ForgetRead();
    return true;
}

// By the time line, where Jump goes by the file's own times.
bool Container::MoveTo(Time position, KeyFrame which)
{
    constexpr Time nearEnough = 15 * second; // to be read from there
    const auto behind = marks.upper_bound(position);
    if (!timeLine.HasJumped() || behind == marks.begin() || NeedsPieces()) {
        timeLine.Restart(comesInOrder ? std::nullopt : std::optional(position), 0);
        return Jump(position, which);
    }
    const bool takesNext = which == KeyFrame::After && behind != marks.end() && behind->first - position <= nearEnough;
    const auto& [time, mark] = takesNext ? *behind : *std::prev(behind);
    timeLine.Restart(position, mark.Shift);
    ForgetRead();
    const bool isNear = takesNext || (which == KeyFrame::Before && position - time <= nearEnough);
    return (isNear && av_seek_frame(context, -1, mark.Byte, AVSEEK_FLAG_BYTE) >= 0)
        || Jump(position - mark.Shift, which);
}

std::optional<Time> Container::Seek(Time position, KeyFrame which)
{
    hasCome = true;
    returns = answeredReturns = 0;
    if (!CanSeek() || mainStream < 0)
        return {};
    const Time latest = LastArrived(position);
    if (IsFlash() && !address) // it has no key frames, and is decoded from its start
        return Reopen() ? std::optional(position) : std::nullopt;
    if (which == KeyFrame::After && hasCome && MoveTo(position, which)) {
        if (const auto found = ReadToKeyFrame(pieces ? position : noTime))
            return found;
    }
    // Containers without an index lead to any packet thereabouts. The first key frame from there may come too
    // late; then it is looked for further back.
    Time missing = 0; // from there on the file has nothing yet, whatever its index lists
    for (Time back = 0;; back = back ? back * 3 : second) {
        const bool isStart = back >= latest;
        const Time from = std::max<Time>(latest - back, 0);
        if (!MoveTo(from, KeyFrame::Before))
            return {};
        auto found = ReadToKeyFrame();
        if (isStart && found > position && GoToFirstByte())
            return ReadToKeyFrame().value_or(position);
        const bool isBefore = found && *found <= position;
        if (isBefore && missing - from > nearItsEnd)
            found = SeekLast(from, missing);
        if (isStart || isBefore)
            return found && comesInOrder ? SkimTo(*found, position) : found.value_or(position);
        if (!found)
            missing = from;
    }
}

// Nobody can look at its end, so what some formats don't state is told by the share of the bytes.
void Container::GuessDuration(Time time, int64_t byte)
{
    const auto method = context->duration_estimation_method;
    if (time < nextGuess || byte <= 0 || (method != AVFMT_DURATION_FROM_BITRATE && Duration() >= time))
        return;
    nextGuess = time * 2;
    context->duration = av_rescale_q(av_rescale(time, total, byte), graphTime, microseconds);
    context->duration_estimation_method = AVFMT_DURATION_FROM_BITRATE;
}

// `position`, or the last key frame that can be read, where an index lists what is still to come.
Time Container::LastArrived(Time position)
{
    AVStream* const stream = context->streams[mainStream];
    const int64_t arrived = ArrivedInOrder(*reader);
    int last = avformat_index_get_entries_count(stream) - 1;
    const auto entry = [&] { return avformat_index_get_entry(stream, last); };
    const auto time = [&] { return av_rescale_q(entry()->timestamp, stream->time_base, graphTime) - StartTime(); };
    if (last < 0 || entry()->pos < arrived)
        return position;
    while (last > 0 && entry()->pos + entry()->size > arrived)
        last--;
    hasCome = position <= time();
    while (last > 0 && !(entry()->flags & AVINDEX_KEYFRAME))
        last--;
    return hasCome ? position : std::max<Time>(time(), 0);
}

// Where only what was read is listed, the last key frame may lie far ahead. What is passed over here needs no decoder.
Time Container::SkimTo(Time from, Time position)
{
    const int64_t arrived = visible;
    LookAround(false);
    std::deque<PacketPtr> packets = std::exchange(ready, {});
    Time front = from;
    while (front <= position && avio_tell(bytes) + readSize < arrived) {
        PacketPtr packet = ReadNext();
        if (!packet)
            break;
        const bool isMain = packet->stream_index == mainStream;
        const Time time = TimeOf(*packet);
        if (isMain && time <= position && packet->flags & AV_PKT_FLAG_KEY) {
            packets.clear();
            from = time;
        }
        if (isMain)
            front = std::max(front, time);
        packets.push_back(std::move(packet));
    }
    hasCome = front + second > position;
    ready = std::move(packets);
    return from;
}

// The last key frame that can be read, about: it lies between these places.
std::optional<Time> Container::SeekLast(Time there, Time missing)
{
    while (missing - there > nearItsEnd) {
        const Time middle = there + (missing - there) / 2;
        (MoveTo(middle, KeyFrame::Before) && ReadToKeyFrame() ? there : missing) = middle;
    }
    return MoveTo(there, KeyFrame::Before) ? ReadToKeyFrame() : std::nullopt;
}

// Where times are only sampled here and there, the search for the earliest one passes the first picture.
bool Container::GoToFirstByte()
{
    if (!(context->iformat->flags & AVFMT_TS_DISCONT) || IsInPieces())
        return false;
    timeLine.Restart(0, 0);
    ForgetRead();
    return av_seek_frame(context, -1, 0, AVSEEK_FLAG_BYTE) >= 0;
}

// Keeps what it reads for Read.
std::optional<Time> Container::ReadToKeyFrame(Time from)
{
    std::deque<PacketPtr> packets;
    std::optional<Time> found;
    while (!found) {
        PacketPtr packet = ReadNext();
        if (!packet)
            break;
        const Time time = TimeOf(*packet);
        if (time < from)
            continue;
        if (packet->stream_index == mainStream && packet->flags & AV_PKT_FLAG_KEY)
            found = time;
        packets.push_back(std::move(packet));
    }
    ready = std::move(packets);
    return found;
}

void Container::GoOn()
{
    ForgetEnd();
    const bool listsParts = av_match_name("mov", context->iformat->name); // those that were there when it was opened
    PacketPtr packet = listsParts ? nullptr : Read();
    if (!packet && CanSeek() && mainStream >= 0 && lastTime[size_t(mainStream)] != AV_NOPTS_VALUE) {
        // Some formats stay at their end. From a key frame before it, what is known is left out.
        const auto known = lastTime;
        const Time last = av_rescale_q(known[size_t(mainStream)], context->streams[mainStream]->time_base, graphTime);
        if (listsParts)
            (void)Reopen();
        Jump(std::max<Time>(last - StartTime(), 0), KeyFrame::Before);
        lastTime = known;
        skipsKnown = true;
        packet = Read();
    }
    if (packet)
        ready.push_back(std::move(packet));
}
