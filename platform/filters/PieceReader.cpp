/*
 * Plays a film that comes as lists of pieces, beginning at a wanted position. GoTo finds the piece
 * that holds the position; Open shortens a list to begin there and gives that text to a
 * libavformat context of its own, one for each list in use. Read merges the packets of these
 * contexts by time, after MendTimes has moved times that leap at a cut. A stream's id in the film
 * serves as the number of its list. Before and GoTo both replace the open parts, so GoTo has to
 * come after Before and ahead of Read.
 */
#include "platform/filters/PieceReader.h"

#include "platform/filters/FilmServers.h"
#include "platform/filters/TimeLine.h"

#include <QUrl>

#include <algorithm>
#include <map>
#include <set>

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/opt.h>
}

namespace {

constexpr qsizetype longestList = 16 << 20;

// The line break belongs to cutTag, or a search through a whole text would also find
// #EXT-X-DISCONTINUITY-SEQUENCE.
constexpr QByteArrayView pieceTag = "#EXTINF:", rangeTag = "#EXT-X-BYTERANGE:", numberTag = "#EXT-X-MEDIA-SEQUENCE:",
                         cutTag = "#EXT-X-DISCONTINUITY\n"; // then the times are others

// NAME="value" or NAME=value
QByteArray Attribute(const QByteArray& tag, const QByteArray& name)
{
    // The sign before the name keeps URI from matching the end of a longer name. A search that
    // finds nothing gives -1, so max takes the other. Quoted values may contain commas:
    // URI="a,b.m3u8" gives a,b.m3u8.
    const qsizetype at = std::max(tag.indexOf(':' + name + '='), tag.indexOf(',' + name + '='));
    if (at < 0)
        return {};
    const QByteArray value = tag.sliced(at + name.size() + 2);
    return value.startsWith('"') ? value.sliced(1).split('"').first() : value.split(',').first();
}

QByteArrayList LinesOf(const QByteArray& list)
{
    QByteArrayList lines = list.split('\n');
    std::ranges::for_each(lines, [](QByteArray& line) { line = line.trimmed(); });
    lines.removeAll({});
    return lines;
}

bool IsWhole(const QByteArray& list) { return list.contains("#EXT-X-ENDLIST"); }

// The numbers of the pieces that follow a cut.
std::vector<size_t> CutsIn(const QByteArray& list)
{
    std::vector<size_t> cuts;
    size_t number = 0;
    for (const QByteArray& line : LinesOf(list)) {
        // Three pieces, a cut and a fourth piece give { 3 }. Cuts ahead of the first piece aren't
        // noted, and several in a row count once.
        if (line + '\n' == cutTag && (cuts.empty() ? 0 : cuts.back()) < number)
            cuts.push_back(number);
        number += line.startsWith(pieceTag);
    }
    return cuts;
}

// The last piece that starts at or before the position: with starts at 0, 6 and 12, position 7
// gives 1 and 20 gives 2. A position before the first start gives 0, but so does an empty list,
// which callers rule out first.
size_t PieceAt(const std::vector<double>& starts, double position)
{
    return size_t(std::max<std::ptrdiff_t>(std::ranges::upper_bound(starts, position) - starts.begin(), 1) - 1);
}

} // namespace

// https://www.rfc-editor.org/rfc/rfc8216 section 4.3
std::vector<double> PiecesIn(const QByteArray& list)
{
    std::vector<double> starts;
    double at = 0;
    for (const QByteArray& line : LinesOf(list)) {
        if (!line.startsWith(pieceTag))
            continue;
        starts.push_back(at);
        at += line.sliced(pieceTag.size()).split(',').first().toDouble();
    }
    return starts;
}

// Drops the names, lengths and ranges of the pieces before the wanted one. Other tags stay even if
// they stood among those, since a key given early may still apply to the pieces that are kept.
QByteArray ListFrom(const QByteArray& list, size_t piece)
{
    QByteArray from;
    size_t number = 0;
    uint64_t first = 0, end = 0; // the first piece's number; where the range of the last one ends
    for (QByteArray line : LinesOf(list)) {
        const bool isName = !line.startsWith('#');
        if (line.startsWith(numberTag)) {
            first = line.sliced(numberTag.size()).toULongLong();
        } else if (line.startsWith(rangeTag)) {
            const QByteArrayList range = line.sliced(rangeTag.size()).split('@');
            // A range without a start goes on where the last one ended, and that one may be
            // dropped. So each start is written out: 1000@0 followed by 500 becomes 500@1000.
            const uint64_t start = range.size() > 1 ? range[1].toULongLong() : end;
            end = start + range[0].toULongLong();
            line = rangeTag.toByteArray() + range[0] + '@' + QByteArray::number(qulonglong(start));
        } else if (line.startsWith(pieceTag) && number == piece) { // some are encrypted by their number
            from += numberTag.toByteArray() + QByteArray::number(qulonglong(first + piece)) + '\n';
        }
        const bool isOfPiece = isName || line.startsWith(pieceTag) || line.startsWith(rangeTag);
        if (!isOfPiece || number >= piece)
            from += line + '\n';
        number += isName;
    }
    return from;
}

// The order counts, as FindLists makes it the numbering that stream ids refer to. Sound without an
// address of its own is inside another list and is passed over.
QByteArrayList ListsIn(const QByteArray& list, bool withSubtitles)
{
    QByteArrayList found;
    bool isQuality = false;
    for (const QByteArray& line : LinesOf(list)) {
        const QByteArray address = line.startsWith("#EXT-X-MEDIA:") ? Attribute(line, "URI") : QByteArray();
        const QByteArray type = address.isEmpty() ? QByteArray() : Attribute(line, "TYPE");
        if (type == "AUDIO" || type == "VIDEO" || (type == "SUBTITLES" && withSubtitles))
            found += address;
        if (isQuality && !line.startsWith('#')) {
            found += line;
            isQuality = false;
        }
        isQuality |= line.startsWith("#EXT-X-STREAM-INF:");
    }
    return found;
}

bool IsListOfSubtitles(const AVStream& stream)
{
    return stream.codecpar->codec_id == AV_CODEC_ID_WEBVTT && stream.codecpar->codec_tag == 0; // else it is in the film
}

struct PieceReader::List {
    QByteArray Address;
    QByteArray Text = {};  // empty: to be fetched
    QByteArray Place = {}; // behind all redirects; the pieces' names count from there
    Time Came = 0;
};

// One list that plays.
struct PieceReader::Part {
    ~Part()
    {
        // The context goes first, since it reads through Bytes and doesn't free it. The buffer is
        // taken from Bytes, as libavformat may have replaced the one that Open made.
        avformat_close_input(&Context);
        if (Bytes)
            av_freep(&Bytes->buffer);
        avio_context_free(&Bytes);
    }

    AVIOContext* Bytes = nullptr; // of the list
    AVFormatContext* Context = nullptr;
    std::vector<const AVStream*> Streams; // of the film, as Context counts them
    PacketPtr Next;
    double Early = 0; // so many seconds its first packet was, by its own time
    TimeLine Times { false };
    bool HasCuts = false;
    std::map<int, int64_t> Ends; // of the last packets, by their own times
};

PieceReader::PieceReader(AVFormatContext& film, decltype(AVFormatContext::io_open) openList)
    : film(film)
    , openList(openList ? openList : film.io_open)
{
}

PieceReader::~PieceReader() = default;

bool PieceReader::AskIfNeededFor(const AVStream& stream)
{
    const bool hasSoundApart =
        std::ranges::any_of(std::span(film.streams, film.nb_streams), [&](const AVStream* other) {
            return other->codecpar->codec_type == AVMEDIA_TYPE_AUDIO && other->discard < AVDISCARD_ALL
                && other->id != stream.id;
        });
    // TS has small numbers there, such as 0x1B for H.264, while avc1 fills all four bytes. Find
    // may have to fetch lists, so it is asked only if the first two tests don't settle it.
    const bool isMp4 = stream.codecpar->codec_tag > 0xFFFFFF; // only it has names for its codecs, in letters
    const List* const list = isMp4 || hasSoundApart ? nullptr : Find(size_t(stream.id));
    return isMp4 || hasSoundApart || (list && (HasGrown(*list) || list->Text.contains(cutTag)));
}

// The latest piece tells it. Behind a cut that is still to come times are others; then the last one before it is asked.
Time PieceReader::Before(const AVStream& stream, Time reached, Time shift)
{
    constexpr double longestPiece = 30, rounding = 0.5;
    const List* const list = Find(size_t(stream.id));
    const auto pieces = list && HasGrown(*list) ? PiecesIn(list->Text) : std::vector<double>();
    std::vector<size_t> cuts = list ? CutsIn(list->Text) : std::vector<size_t>();
    const double added = cuts.empty() ? 0 : double(shift) / second;
    // Goes back from the last stretch between cuts. With pieces at 0, 6, 12 and 18 and a cut
    // before the third, it opens the piece at 18 and accepts it if the place lies between 11.5 and
    // 48.5. Else it opens the one at 6, and this first stretch is accepted without a test.
    for (size_t end = pieces.size(); end > 0; end = cuts.back(), cuts.pop_back()) {
        const double last = pieces[end - 1], nextCut = end < pieces.size() ? pieces[end] : last + longestPiece;
        parts.clear();
        if (!Open(size_t(stream.id), last) || !parts[0]->Next)
            return 0;
        // Without cuts, a piece at 600 s in the list whose first packet says 20 s means that the
        // film's times began 580 s into the list. Early makes up for the shift with which Open
        // started the part's times.
        const double before = last + parts[0]->Early - double(TimeOfNext(*parts[0])) / second - added;
        const double place = double(reached) / second + before;
        if (cuts.empty() || (place > pieces[cuts.back()] - rounding && place < nextCut + rounding))
            return std::max<Time>(Time(before * second), 0);
    }
    return 0;
}

bool PieceReader::HasGrown(const List& list) const
{
    return film.duration == AV_NOPTS_VALUE || !IsWhole(list.Text); // the match may be over by now
}

void PieceReader::Fetch(List& list) const
{
    AVIOContext* from = nullptr;
    QByteArray text;
    list.Text.clear();
    if (openList(&film, &from, list.Address.constData(), AVIO_FLAG_READ, nullptr) < 0)
        return;
    const QByteArray place = OptionOf(from, "location");
    list.Place = place.isEmpty() ? list.Address : place;
    char bytes[4096];
    for (int got = 0;
         text.size() < longestList && (got = avio_read(from, reinterpret_cast<uint8_t*>(bytes), sizeof bytes)) > 0;)
        text.append(bytes, got);
    (void)film.io_close2(&film, from);
    list.Text = text.replace('\r', "");
    list.Came = MachineTime();
}

// Newer versions of libavformat count lists of subtitles, too, and each list once.
void PieceReader::FindLists()
{
    const std::span streams(film.streams, film.nb_streams);
    const bool countsSubtitles =
        std::ranges::any_of(streams, [](const AVStream* stream) { return IsListOfSubtitles(*stream); });
    List first { film.url };
    Fetch(first);
    QByteArrayList all, unique;
    for (const QByteArray& one : ListsIn(first.Text, countsSubtitles)) {
        all += QUrl::fromEncoded(first.Place).resolved(QUrl::fromEncoded(one)).toEncoded();
        if (!unique.contains(all.back()))
            unique += all.back();
    }
    // Ids count from 0. Three names with two different addresses and a stream with id 2 mean that
    // each mention was counted, so the repeated one has to stay in the numbering.
    const bool countsAll =
        std::ranges::any_of(streams, [&](const AVStream* stream) { return stream->id >= unique.size(); });
    for (const QByteArray& address : countsAll ? all : unique)
        lists.push_back({ address });
    // A film whose address names no other lists is itself the one list, and its text is kept
    // rather than fetched twice.
    if (lists.empty() && !first.Text.isEmpty())
        lists.push_back(std::move(first));
}

// What still grows is fetched for each jump.
const PieceReader::List* PieceReader::Find(size_t number)
{
    if (lists.empty())
        FindLists();
    if (number >= lists.size())
        return nullptr;
    List& list = lists[number];
    // The second of grace lets GoTo and Open, which both ask during one jump, work on the same
    // text if the jump is quick. After a failed fetch the text is empty, which callers see as a
    // list without pieces.
    if (list.Text.isEmpty() || (!IsWhole(list.Text) && MachineTime() > list.Came + second))
        Fetch(list);
    return &list;
}

QByteArray PieceReader::PieceBehind(const QByteArray& piece)
{
    const QUrl wanted = QUrl::fromEncoded(piece.sliced(piece.startsWith("crypto+") ? 7 : 0));
    for (size_t number = 0; const List* const list = Find(number); number++) {
        const QUrl place = QUrl::fromEncoded(list->Place);
        QUrl before;
        for (const QByteArray& line : LinesOf(list->Text)) {
            if (line.startsWith('#'))
                continue;
            const QUrl name = place.resolved(QUrl::fromEncoded(line));
            if (before == wanted && name != wanted) // else they are parts of one file
                return name.toEncoded();
            before = name;
        }
    }
    return {};
}

bool PieceReader::GoTo(double position, const AVStream& stream)
{
    // Kept before anything can fail, since Read tries this jump again when no part is open.
    wantedPosition = position;
    wantedStream = &stream;
    parts.clear();
    const List* const list = Find(size_t(stream.id));
    const auto pieces = list ? PiecesIn(list->Text) : std::vector<double>();
    if (pieces.empty())
        return false;
    latestPiece = pieces.back();
    // The other lists are opened at the start of this piece, not at the position, so that they
    // reach back as far: position 15 in pieces of 6 s gives 12, and sound in pieces of 10 s then
    // begins at 10.
    const double start = pieces[PieceAt(pieces, position)];
    std::set<int> others;
    for (const AVStream* other : std::span(film.streams, film.nb_streams)) {
        if (other->discard < AVDISCARD_ALL && other->id != stream.id)
            others.insert(other->id);
    }
    // The wanted stream's list is opened first, so parts[0] is its part, and it must have a
    // packet. The others may be at their end already, but one that fails closes them all.
    if (!Open(size_t(stream.id), start) || !parts[0]->Next
        || !std::ranges::all_of(others, [&](int number) { return Open(size_t(number), start); })) {
        parts.clear();
        return false;
    }
    return true;
}

bool PieceReader::Open(size_t number, double position)
{
    const List* const list = Find(number);
    const auto pieces = list ? PiecesIn(list->Text) : std::vector<double>();
    if (pieces.empty())
        return false;
    const size_t piece = PieceAt(pieces, position);
    const QByteArray text = ListFrom(list->Text, piece);

    auto part = std::make_unique<Part>();
    part->HasCuts = list->Text.contains(cutTag);
    auto* const buffer = static_cast<uint8_t*>(av_memdup(text.constData(), size_t(text.size())));
    part->Bytes = avio_alloc_context(buffer, int(text.size()), 0, nullptr, nullptr, nullptr, nullptr);
    // A new reading context takes its buffer as empty. Moving the end makes the whole text
    // readable, and there is no callback that would bring more.
    part->Bytes->buf_end = buffer + text.size();

    part->Context = avformat_alloc_context();
    part->Context->pb = part->Bytes;
    part->Context->opaque = film.opaque;
    part->Context->interrupt_callback = film.interrupt_callback;
    part->Context->io_open = film.io_open;
    part->Context->io_close2 = film.io_close2;
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", film.protocol_whitelist, 0);
    av_dict_set(&options, "extension_picky", "0", 0);
    // A list without an end tag would otherwise start near its latest piece, not at the first one
    // left in the text.
    av_dict_set(&options, "live_start_index", "0", 0);
    const int error = avformat_open_input(&part->Context, list->Place.constData(), film.iformat, &options);
    av_dict_free(&options);
    if (error < 0)
        return false;
    // Newer versions of libavformat would connect anew for each piece, as the list comes from memory.
    av_opt_set_int(part->Context, "http_persistent", 1, AV_OPT_SEARCH_CHILDREN);
    // Streams are matched by their order: the film's first stream with this id is the context's
    // first, and so on.
    for (const AVStream* stream : std::span(film.streams, film.nb_streams)) {
        const size_t at = part->Streams.size();
        if (size_t(stream->id) == number && at < part->Context->nb_streams) {
            part->Context->streams[at]->discard = stream->discard;
            part->Streams.push_back(stream);
        }
    }
    if (const int failure = ReadNext(*part); failure < 0 && failure != AVERROR_EOF)
        return false;
    if (part->Next && part->Next->dts != AV_NOPTS_VALUE) {
        // In a list with cuts, a piece at 12 s whose first packet says 3 s has its times moved by
        // 9 s. A difference below 1 s is left as it is.
        const double early = pieces[piece] - double(TimeOfNext(*part)) / second;
        part->Early = part->HasCuts && std::abs(early) >= 1 ? early : 0;
        part->Times.Restart({}, Time(part->Early * second));
        MendTimes(*part);
    }
    parts.push_back(std::move(part));
    return true;
}

int PieceReader::ReadNext(Part& part) const
{
    part.Next.reset(av_packet_alloc());
    const int error = av_read_frame(part.Context, part.Next.get());
    if (error < 0)
        part.Next.reset();
    return error;
}

Time PieceReader::TimeOfNext(const Part& part) const
{
    const AVRational base = part.Context->streams[part.Next->stream_index]->time_base;
    return av_rescale_q(part.Next->dts, base, graphTime)
        - av_rescale_q(film.start_time == AV_NOPTS_VALUE ? 0 : film.start_time, { 1, AV_TIME_BASE }, graphTime);
}

// An advertisement that was put in between has times of its own. Pictures and sound come to it at different moments.
void PieceReader::MendTimes(Part& part) const
{
    AVPacket& next = *part.Next;
    const AVRational base = part.Context->streams[next.stream_index]->time_base;
    const size_t index = size_t(next.stream_index);
    AVCodecParameters* const sound = index < part.Streams.size() ? part.Streams[index]->codecpar : nullptr;
    if (sound && sound->sample_rate > 0) { // TS gives several packets one time, and only the film knows their length
        // An AAC packet of 1024 samples at 48000 Hz lasts 1920 ticks of a 90 kHz clock, so after
        // one at 90000 the next two without a time get 91920 and 93840.
        if (next.duration <= 0)
            next.duration =
                av_rescale_q(av_get_audio_frame_duration2(sound, next.size), { 1, sound->sample_rate }, base);
        if (const auto end = part.Ends.find(next.stream_index); next.dts == AV_NOPTS_VALUE && end != part.Ends.end())
            next.pts = next.dts = end->second;
        // Noted before the shift below, as it fills in times that are still to be shifted.
        if (next.dts != AV_NOPTS_VALUE)
            part.Ends[next.stream_index] = next.dts + next.duration;
    }
    if (next.dts == AV_NOPTS_VALUE)
        return;
    if (!part.HasCuts) // then only what can't be had makes them leap
        part.Times.AllowGap();
    const Time shift =
        part.Times.ShiftOf(next.stream_index, TimeOfNext(part), av_rescale_q(next.duration, base, graphTime));
    for (int64_t* time : { &next.pts, &next.dts }) {
        if (*time != AV_NOPTS_VALUE)
            *time += av_rescale_q(shift, graphTime, base);
    }
}

int PieceReader::Read(AVPacket& packet)
{
    if (parts.empty() && !GoTo(wantedPosition, *wantedStream))
        return AVERROR(EIO);
    PacketPtr next;
    Part* first = nullptr;
    do {
        first = nullptr;
        for (const auto& part : parts) {
            // Each part keeps one packet ready, so that the earliest can be chosen; with equal
            // times the part opened first wins. A part at its end is asked again in the next
            // round, and the film ends when none has a packet.
            if (!part->Next) {
                if (const int error = ReadNext(*part); error < 0 && error != AVERROR_EOF)
                    return error;
                if (part->Next)
                    MendTimes(*part);
            }
            if (part->Next && (!first || TimeOfNext(*part) < TimeOfNext(*first)))
                first = part.get();
        }
        if (!first)
            return AVERROR_EOF;
        next = std::move(first->Next);
    } while (size_t(next->stream_index) >= first->Streams.size()); // of a stream that began on the way
    const AVStream& stream = *first->Streams[size_t(next->stream_index)];
    // The caller knows the film's streams, not those of the parts, so the time base and the index
    // become the film's.
    av_packet_rescale_ts(next.get(), first->Context->streams[next->stream_index]->time_base, stream.time_base);
    next->stream_index = stream.index;
    av_packet_move_ref(&packet, next.get());
    return 0;
}
