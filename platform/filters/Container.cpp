#include "platform/filters/Container.h"

#include "platform/filters/ArrivingFilm.h"
#include "platform/filters/DistantSound.h"
#include "platform/filters/FilmInPieces.h"
#include "platform/filters/FilmWithoutTimes.h"
#include "platform/filters/FlvFilm.h"
#include "platform/filters/MatroskaLength.h"
#include "platform/filters/MjpegCamera.h"
#include "platform/filters/MpegFilm.h"
#include "platform/filters/OggSongs.h"
#include "platform/filters/OpenedFilm.h"
#include "platform/filters/RtspCamera.h"
#include "platform/filters/SplitterBase.h"
#include "platform/filters/StreamTitle.h"
#include "platform/filters/SwfFilm.h"
#include "platform/text/CodePage.h"

#include <algorithm>

namespace {

constexpr Time nearItsEnd = 5 * second; // of a file that isn't whole yet
constexpr AVRational microseconds { 1, AV_TIME_BASE };
constexpr int64_t varyingRate = 0x3FFFF * 400; // bits a second: how MPEG-1 says that it has no fixed one

// Bare streams have no times, and the clock of DV may pass for its rate. Their pictures state it.
bool IsRateMeasured(const AVFormatContext& context, const AVStream& stream)
{
    return !(context.iformat->flags & AVFMT_NOTIMESTAMPS) && stream.codecpar->codec_id != AV_CODEC_ID_DVVIDEO;
}

// Some programs state the rate of plain sound in WAV files of ADPCM, and libavformat seeks by that.
void MendRate(AVCodecParameters& sound)
{
    if (sound.codec_id != AV_CODEC_ID_ADPCM_IMA_WAV && sound.codec_id != AV_CODEC_ID_ADPCM_MS)
        return;
    if (const int samples = av_get_audio_frame_duration2(&sound, sound.block_align); samples > 0)
        sound.bit_rate = int64_t(sound.block_align) * 8 * sound.sample_rate / samples;
}

// Asked again, a recording would begin anew. It states which hours it holds, and libavformat makes some length of them.
bool IsRtspCamera(const OpenedFilm& film)
{
    return film.Address && !film.Context->pb && film.Context->duration == AV_NOPTS_VALUE;
}

// Behind a spot that can't be read, libavformat takes anything for the next block.
bool FindWavPackBlock(AVIOContext& bytes)
{
    constexpr uint32_t mark = 0x7776706B; // "wvpk"
    for (uint32_t last = 0; !avio_feof(&bytes);) {
        last = last << 8 | uint32_t(avio_r8(&bytes));
        if (last == mark)
            return avio_seek(&bytes, -int64_t(sizeof mark), SEEK_CUR) >= 0;
    }
    return false;
}

std::unique_ptr<Container> MakeFor(std::unique_ptr<OpenedFilm> film)
{
    const bool lacksTimes = film->Is("h264") || film->Is("hevc") || film->Is("vvc");
    if (film->Is("hls") || film->Is("dash"))
        return std::make_unique<FilmInPieces>(std::move(film));
    if (film->Is("swf") && !film->Address)
        return std::make_unique<SwfFilm>(std::move(film));
    if (film->ComeInOrder && lacksTimes)
        return std::make_unique<FilmWithoutTimes<ArrivingFilm>>(std::move(film));
    if (lacksTimes)
        return std::make_unique<FilmWithoutTimes<Container>>(std::move(film));
    if (film->ComeInOrder)
        return std::make_unique<ArrivingFilm>(std::move(film));
    if (film->Is("flv") && film->AreAtHand && !film->Address && film->Reader->CanSeek())
        return std::make_unique<FlvFilm>(std::move(film));
    if (film->AreAtHand && (film->Is("mpegts") || film->Is("mpeg")))
        return std::make_unique<MpegFilm>(std::move(film));
    if (film->Is("ogg") && film->AreAtHand && film->Reader->CanSeek() && NextOggSong(*film->Reader, 0))
        return std::make_unique<OggSongs>(std::move(film));
    if (!film->AreAtHand && (film->Is("mp3") || film->Is("aac")))
        return std::make_unique<DistantSound>(std::move(film));
    if (IsRtspCamera(*film))
        return std::make_unique<RtspCamera>(std::move(film));
    if (film->Address && film->Is("mpjpeg"))
        return std::make_unique<MjpegCamera>(std::move(film));
    return std::make_unique<Container>(std::move(film));
}

} // namespace

std::unique_ptr<Container> Container::Open(std::shared_ptr<IAsyncReader> reader, const QString& name, Result& result)
{
    auto container = OpenPlain(std::move(reader), name, result);
    if (container)
        container->FindJumps();
    return container;
}

std::unique_ptr<Container> Container::OpenPlain(
    std::shared_ptr<IAsyncReader> reader, const QString& name, Result& result)
{
    auto film = std::make_unique<OpenedFilm>(std::move(reader));
    if (const int error = film->Open(name); error < 0) {
        result = error == AVERROR_EXIT           ? E_ABORT
            : error == AVERROR_HTTP_UNAUTHORIZED ? E_ACCESSDENIED
                                                 : VFW_E_INVALID_FILE_FORMAT;
        return nullptr;
    }
    result = S_OK;
    auto container = MakeFor(std::move(film));
    if (container->IsLive()) // a station has no pauses: its clock began before this did
        container->timeLine = TimeLine(false);
    return container;
}

Container::Container(std::unique_ptr<OpenedFilm> film)
    : source(std::move(film))
    , context(source->Context)
{
    for (AVStream* stream : Streams()) {
        if (!IsRateMeasured(*context, *stream))
            stream->avg_frame_rate = av_guess_frame_rate(context, stream, nullptr);
        if (source->Is("wav"))
            MendRate(*stream->codecpar);
        if (source->Is("mpegvideo") && stream->codecpar->bit_rate == varyingRate)
            context->duration = AV_NOPTS_VALUE;
    }
    if (context->duration >= av_rescale_q(unendedSubtitle, graphTime, microseconds) && source->Is("matroska"))
        context->duration = AV_NOPTS_VALUE;
    const bool hasEnd = source->Reader->CanSeek(); // on the disk, or a server that gives any part
    if (context->duration == AV_NOPTS_VALUE && hasEnd && source->Is("matroska") && context->nb_streams > 0) {
        const int64_t most = source->AreAtHand ? 64 << 20 : 1 << 20; // bytes, which a film on a server waits for
        if (const auto last = LastMatroskaTime(*source->Reader, most)) {
            const Time end = av_rescale_q(*last, context->streams[0]->time_base, graphTime);
            context->duration = av_rescale_q(end - StartTime(), graphTime, microseconds);
        }
    }
    lacksLength = context->duration == AV_NOPTS_VALUE;
    lastTime.resize(context->nb_streams, AV_NOPTS_VALUE);
}

Container::~Container() = default;

bool Container::IsNamedLater(const AVStream& stream) const
{
    return !source->Address && unsigned(stream.index) >= source->StreamsAtStart;
}

std::vector<int> Container::ProgrammesOf(const AVStream& stream) const
{
    std::vector<int> programmes;
    for (AVProgram* one = nullptr; !IsInPieces() && (one = av_find_program_from_stream(context, one, stream.index));)
        programmes.push_back(one->id);
    return programmes;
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

const QString& Container::ReadStreamTitle()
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

bool Container::IsFile(const char* format) const
{
    return !source->Address && !source->ComeInOrder && source->Is(format);
}

bool Container::CanSeek() const
{
    if (!context->pb || context->pb->seekable == AVIO_SEEKABLE_TIME) // RTSP, RTMP: what is live has no length
        return Duration() > 0;
    return !(context->ctx_flags & AVFMTCTX_UNSEEKABLE) && (context->pb->seekable || source->ComeInOrder);
}

bool Container::IsLive() const { return source->Address && !CanSeek() && !Duration(); }

bool Container::CanReadAhead() const { return source->Address && Duration() > 0; }

int64_t Container::ReadUpTo() const { return std::max<int64_t>(source->At, 1); }

bool Container::HasLostServer() const { return source->IsLost; }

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
    CountFromProgramme();
}

bool Container::HoldsSeveralStations() const
{
    const auto isThere = [this](unsigned index) { return context->streams[index]->start_time != AV_NOPTS_VALUE; };
    return std::ranges::count_if(std::span(context->programs, context->nb_programs), [&](const AVProgram* one) {
        return std::ranges::any_of(std::span(one->stream_index, one->nb_stream_indexes), isThere);
    }) > 1;
}

// Each has a clock of its own, and the container's start is that of the earliest.
void Container::CountFromProgramme()
{
    std::optional<int64_t> start;
    const auto count = mainStream < 0 || IsInPieces() ? 0 : context->nb_programs;
    for (AVProgram* one = nullptr; count > 1 && (one = av_find_program_from_stream(context, one, mainStream));) {
        for (const unsigned index : std::span(one->stream_index, one->nb_stream_indexes)) {
            const AVStream& stream = *context->streams[index];
            const auto kind = stream.codecpar->codec_type;
            if (stream.start_time != AV_NOPTS_VALUE && (kind == AVMEDIA_TYPE_VIDEO || kind == AVMEDIA_TYPE_AUDIO)) {
                const int64_t own = av_rescale_q(stream.start_time, stream.time_base, microseconds);
                start = std::min(start.value_or(own), own);
            }
        }
    }
    context->start_time = start.value_or(context->start_time);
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
    source->AwaitsWriter = !isShort; // else it goes as far as there is something
    PacketPtr packet = ReadNext();
    source->AwaitsWriter = false;
    isShort &= !packet || TimeOf(*packet) + second < soughtPlace;
    return packet;
}

PacketPtr Container::ReadNext()
{
    if (!ready.empty()) {
        PacketPtr packet = std::move(ready.front());
        ready.pop_front();
        return packet;
    }
    if (source->Servers)
        source->Servers->WaitFor(OpenedFilm::ToGoOn);
    PacketPtr packet(av_packet_alloc());
    int error = 0;
    while ((error = ReadPacket(*packet)) >= 0) {
        lastTime.resize(context->nb_streams, AV_NOPTS_VALUE); // some containers announce streams on the way
        furthestByte = std::max(furthestByte, packet->pos);
        auto& last = lastTime[size_t(packet->stream_index)];
        const bool isKnown = skipsKnown && last != AV_NOPTS_VALUE && packet->dts <= last;
        if (!isKnown) {
            if (packet->dts != AV_NOPTS_VALUE)
                last = packet->dts;
            MendTimes(*packet);
            if (source->ComeInOrder || lacksLength)
                GuessDuration(TimeOf(*packet), packet->pos);
            if (NoteProgress(*packet))
                return packet;
        }
        av_packet_unref(packet.get());
    }
    source->NoteEnd(error);
    return nullptr;
}

int Container::ReadPacket(AVPacket& packet)
{
    const bool mayComeWhole = source->Is("dash") || (source->Is("mov") && !source->Address);
    constexpr int mostSearches = 1024; // for a stream that goes on behind a hole, in 64 KB each
    for (int searches = 0;; searches++) {
        const int error = av_read_frame(context, &packet);
        if (error == AVERROR(EAGAIN) && source->Is("mpegts") && searches < mostSearches)
            continue;
        if (error == AVERROR_INVALIDDATA && source->Is("wv") && FindWavPackBlock(*context->pb))
            continue;
        if (error < 0 || !(packet.flags & AV_PKT_FLAG_CORRUPT) || !mayComeWhole)
            return error;
        av_packet_unref(&packet); // the file or piece ends within it: one may grow, the other is asked for again
    }
}

// What some formats don't state, and nobody can look up at the end, is told by the share of the bytes.
void Container::GuessDuration(Time time, int64_t byte)
{
    const auto method = context->duration_estimation_method;
    if (time < nextGuess || byte <= 0 || (method != AVFMT_DURATION_FROM_BITRATE && Duration() >= time))
        return;
    nextGuess = time * 2;
    int64_t total = source->Total, arrived = 0;
    if (!source->ComeInOrder && (Failed(source->Reader->Length(total, arrived)) || total < byte))
        return;
    context->duration = av_rescale_q(av_rescale(time, total, byte), graphTime, microseconds);
    context->duration_estimation_method = AVFMT_DURATION_FROM_BITRATE;
}

bool Container::MayTimesJump() const { return context->iformat->flags & AVFMT_TS_DISCONT; }

void Container::MendTimes(AVPacket& packet)
{
    constexpr Time longestDelay = 60 * second; // from decoding to showing
    const int64_t stamp = packet.dts != AV_NOPTS_VALUE ? packet.dts : packet.pts;
    if (!MayTimesJump() || stamp == AV_NOPTS_VALUE)
        return;
    const AVStream& stream = *context->streams[packet.stream_index];
    const auto inGraph = [&](int64_t time) { return av_rescale_q(time, stream.time_base, graphTime); };
    const auto kind = stream.codecpar->codec_type;
    // To the last packet of an Ogg song libavformat may give the length of the whole, or nearly 2^32 samples.
    if (kind == AVMEDIA_TYPE_AUDIO && inGraph(packet.duration) > second && source->Is("ogg"))
        packet.duration = 0;
    // Some Ogg files pad their sound with empty packets. Each is given a length, so the times of every page reach back
    // into the page before: those are no jumps.
    isPadded |= kind == AVMEDIA_TYPE_AUDIO && packet.size == 0 && source->Is("ogg");
    if (isPadded)
        return;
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

// An interrupted read is forgotten too.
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
    skipsKnown = false;
    ForgetEnd();
    lastTime.assign(lastTime.size(), AV_NOPTS_VALUE);
}

// The position counts in the file's own times.
bool Container::Jump(Time position, KeyFrame which)
{
    ForgetRead();
    const int64_t time = av_rescale_q(position + StartTime(), graphTime, context->streams[mainStream]->time_base);
    const bool isThere =
        av_seek_frame(context, mainStream, time, which == KeyFrame::Before ? AVSEEK_FLAG_BACKWARD : 0) >= 0
        || avformat_seek_file(
               context, mainStream, std::numeric_limits<int64_t>::min(), time, std::numeric_limits<int64_t>::max(), 0)
            >= 0;
    if (isThere && !listsSubtitles) // the first jump has read the index, and what is read later is added to it
        listsSubtitles = ListsUnreadSubtitles();
    return isThere;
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
    auto twin = OpenPlain(source->Reader, {}, result);
    return twin && twin->Streams().size() == Streams().size() ? std::move(twin) : nullptr;
}

void Container::Follow(const Container& other)
{
    for (size_t i = 0; i < std::min(Streams().size(), other.Streams().size()); i++)
        Streams()[i]->discard = other.Streams()[i]->discard;
    mainStream = other.mainStream;
    CountFromProgramme();
    timeLine = other.timeLine;
    marks = other.marks;
    hasJumps = other.hasJumps;
}

bool Container::Reopen()
{
    const auto fresh = Twin();
    if (!fresh)
        return false;
    fresh->Follow(*this);
    std::swap(source, fresh->source);
    std::swap(context, fresh->context);
    ForgetRead();
    return true;
}

bool Container::GoTo(Time position, KeyFrame which)
{
    constexpr Time nearEnough = 15 * second; // to be read from there
    const auto behind = marks.upper_bound(position);
    if (!(hasJumps || timeLine.HasJumped()) || behind == marks.begin()) {
        timeLine.Restart(source->ComeInOrder ? std::nullopt : std::optional(position), 0);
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
    hasCome = isShort = true;
    soughtPlace = position;
    if (source->Servers)
        source->Servers->WaitFor(OpenedFilm::ToGoOn);
    if (!CanSeek() || mainStream < 0)
        return {};
    const Time latest = LastArrived(position);
    if (which == KeyFrame::After && hasCome && GoTo(position, which)) {
        if (const auto found = ReadToKeyFrame())
            return found;
    }
    return LookBack(latest, position);
}

// Containers without an index lead to any packet thereabouts. The first key frame from there may come too late; then it
// is looked for further back.
std::optional<Time> Container::LookBack(Time latest, Time position)
{
    Time missing = 0; // from there on the file has nothing yet, whatever its index lists
    for (Time back = 0;; back = back ? back * 3 : second) {
        const bool isStart = back >= latest;
        const Time from = std::max<Time>(latest - back, 0);
        if (!GoTo(from, KeyFrame::Before)) {
            if (isStart || source->Address || source->IsLost)
                return {};
            continue; // libavformat finds some places of RealMedia without an index, and only the start of bare MJPEG
        }
        auto found = ReadToKeyFrame();
        if (isStart && found > position && GoToFirstByte())
            return ReadToKeyFrame().value_or(position);
        const bool isBefore = found && *found <= position && IsShownBy(position);
        if (isBefore && missing - from > nearItsEnd)
            found = SeekLast(from, missing);
        if (isStart || isBefore)
            return found ? SkimTo(position, *found) : position;
        if (!found)
            missing = from;
    }
}

// `position`, or the last key frame that can be read, where an index lists what is still to come.
Time Container::LastArrived(Time position)
{
    AVStream* const stream = context->streams[mainStream];
    const int64_t arrived = ArrivedInOrder(*source->Reader);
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

// The last key frame that can be read, about: it lies between these places.
std::optional<Time> Container::SeekLast(Time there, Time missing)
{
    while (missing - there > nearItsEnd) {
        const Time middle = there + (missing - there) / 2;
        (GoTo(middle, KeyFrame::Before) && ReadToKeyFrame() ? there : missing) = middle;
    }
    return GoTo(there, KeyFrame::Before) ? ReadToKeyFrame() : std::nullopt;
}

// Where times are only sampled here and there, the search for the earliest one passes the first picture.
bool Container::GoToFirstByte()
{
    if (!(context->iformat->flags & AVFMT_TS_DISCONT) || context->iformat->flags & AVFMT_NO_BYTE_SEEK)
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

// Of the key frame that was just found. Where packets have only decoding times, as in AVI, it may be shown after the
// place: the decoder holds back that many pictures. B frames have a time, and aren't among them.
bool Container::IsShownBy(Time position)
{
    constexpr Time longestWait = 5 * second; // the film may end there, and its sound go on
    constexpr int longestRepeat = 19;        // bytes: in MPEG-4 it stands for a B frame that came with another packet
    const AVCodecParameters& film = *context->streams[mainStream]->codecpar;
    std::deque<PacketPtr> packets = std::exchange(ready, {});
    const AVPacket& keyFrame = *packets.back();
    const Time latest = TimeOf(keyFrame) + longestWait;
    int awaited = keyFrame.pts == AV_NOPTS_VALUE && keyFrame.dts != AV_NOPTS_VALUE ? film.video_delay : 0;
    bool isLater = false;
    for (Time time = 0; awaited > 0 && !isLater && time < latest;) {
        PacketPtr packet = ReadNext();
        if (!packet)
            break;
        time = TimeOf(*packet);
        if (packet->stream_index == mainStream) {
            isLater = time > position;
            const bool isRepeat = film.codec_id == AV_CODEC_ID_MPEG4 && packet->size <= longestRepeat;
            awaited -= packet->pts == AV_NOPTS_VALUE && !isRepeat;
        }
        packets.push_back(std::move(packet));
    }
    ready = std::move(packets);
    return !isLater;
}

void Container::GoOn()
{
    ForgetEnd();
    const bool listsParts = source->Is("mov"); // those that were there when it was opened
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
