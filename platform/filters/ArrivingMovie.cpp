// ISO/IEC 14496-12 section 8.3.3; "QuickTime File Format", "Chapter Lists".
#include "platform/filters/ArrivingMovie.h"

#include <QtEndian>

#include <algorithm>

namespace {

// The values of the boxes to which these names lead.
std::vector<QByteArrayView> Boxes(QByteArrayView parent, std::span<const QByteArrayView> names)
{
    constexpr int64_t headerSize = 8;
    std::vector<QByteArrayView> found;
    while (parent.size() >= headerSize) {
        const int64_t size = qFromBigEndian<uint32_t>(parent.data());
        if (size < headerSize || size > parent.size())
            break;
        const QByteArrayView value = parent.sliced(headerSize, size - headerSize);
        if (parent.sliced(4, 4) == names[0]) {
            const auto inner = names.size() > 1 ? Boxes(value, names.subspan(1)) : std::vector { value };
            found.insert(found.end(), inner.begin(), inner.end());
        }
        parent = parent.sliced(size);
    }
    return found;
}

QByteArray ReadBytes(IAsyncReader& reader, int64_t position, int64_t size)
{
    QByteArray bytes(size, 0);
    size_t actual = 0;
    (void)reader.SyncRead(position, std::as_writable_bytes(std::span(bytes.data(), size_t(size))), actual);
    return bytes.first(qsizetype(actual));
}

// The identifiers of the tracks that others name as their chapters.
std::vector<uint32_t> ChapterTracks(const AVFormatContext& film, IAsyncReader& reader)
{
    constexpr QByteArrayView names[] = { "moov", "trak", "tref", "chap" };
    int64_t tableEnd = avio_tell(film.pb);
    for (AVStream* stream : std::span(film.streams, film.nb_streams)) {
        if (const AVIndexEntry* first = avformat_index_get_entry(stream, 0))
            tableEnd = std::min(tableEnd, first->pos);
    }
    const QByteArray table = ReadBytes(reader, 0, tableEnd);
    std::vector<uint32_t> tracks;
    for (const QByteArrayView numbers : Boxes(table, names)) {
        for (qsizetype at = 0; at + 4 <= numbers.size(); at += 4)
            tracks.push_back(qFromBigEndian<uint32_t>(numbers.data() + at));
    }
    return tracks;
}

// Each packet is a name, behind its length. Those that are still to come stay without one.
void AddChapters(AVFormatContext& film, AVStream& track, IAsyncReader& reader)
{
    constexpr int64_t near = 64 << 10, longestName = 1024;
    int64_t total = 0, arrived = 0;
    (void)reader.Length(total, arrived);
    for (int i = 0; i < avformat_index_get_entries_count(&track); i++) {
        const AVIndexEntry& entry = *avformat_index_get_entry(&track, i);
        auto* chapter = static_cast<AVChapter*>(av_mallocz(sizeof(AVChapter)));
        chapter->id = i;
        chapter->time_base = track.time_base;
        chapter->start = chapter->end = entry.timestamp;
        if (entry.size > 2 && entry.pos < arrived + near) {
            const QByteArray name = ReadBytes(reader, entry.pos, std::min<int64_t>(entry.size, longestName));
            const qsizetype length = name.size() > 2 ? qFromBigEndian<uint16_t>(name.constData()) : 0;
            av_dict_set(&chapter->metadata, "title", name.mid(2, length).constData(), 0);
        }
        av_dynarray_add(&film.chapters, reinterpret_cast<int*>(&film.nb_chapters), chapter);
    }
}

} // namespace

bool LiesInOrder(const AVFormatContext& film, int64_t size)
{
    constexpr int places = 100;
    constexpr Time farApart = 5 * second; // as the film's average goes
    const Time length = av_rescale_q(film.duration, { 1, AV_TIME_BASE }, graphTime);
    for (int i = 0; i < places && length > 0; i++) {
        int64_t first = size, last = 0;
        for (AVStream* stream : std::span(film.streams, film.nb_streams)) {
            const AVMediaType kind = stream->codecpar->codec_type;
            const int64_t time = av_rescale_q(length * i / places, graphTime, stream->time_base);
            const AVIndexEntry* entry =
                avformat_index_get_entry_from_timestamp(stream, time, AVSEEK_FLAG_BACKWARD | AVSEEK_FLAG_ANY);
            const bool goesOn = entry && av_rescale_q(time - entry->timestamp, stream->time_base, graphTime) < second;
            if (goesOn && (kind == AVMEDIA_TYPE_VIDEO || kind == AVMEDIA_TYPE_AUDIO)) {
                first = std::min(first, entry->pos);
                last = std::max(last, entry->pos);
            }
        }
        if (last - first > av_rescale(size, farApart, length))
            return false;
    }
    return true;
}

void TakeOutChapters(AVFormatContext& film, IAsyncReader& reader)
{
    const std::vector<uint32_t> tracks = ChapterTracks(film, reader);
    for (AVStream* stream : std::span(film.streams, film.nb_streams)) {
        if (!std::ranges::count(tracks, uint32_t(stream->id)))
            continue;
        if (film.nb_chapters == 0 && stream->codecpar->codec_type == AVMEDIA_TYPE_SUBTITLE)
            AddChapters(film, *stream, reader);
        stream->codecpar->codec_type = AVMEDIA_TYPE_DATA;
        stream->codecpar->codec_id = AV_CODEC_ID_BIN_DATA;
        stream->discard = AVDISCARD_ALL;
    }
}
