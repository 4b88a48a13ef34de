#include "tags/ContainerTags.h"

#include "core/streams/ByteReader.h"
#include "platform/filters/WavLength.h"
#include "tags/ApeTag.h"
#include "tags/Id3v2.h"
#include "tags/TagText.h"

#include <QIODevice>
#include <cmath>

extern "C" {
#include <libavformat/avformat.h>
}

namespace {

int Read(void* file, uint8_t* to, int count)
{
    auto& device = *static_cast<QIODevice*>(file);
    const bool isStart = device.pos() == 0;
    const qint64 got = device.read(reinterpret_cast<char*>(to), count);
    if (isStart && got > 0)
        MendWavLength({ to, size_t(got) }, device.size());
    return got > 0 ? int(got) : AVERROR_EOF;
}

int64_t Seek(void* file, int64_t to, int from)
{
    auto& device = *static_cast<QIODevice*>(file);
    if (from & AVSEEK_SIZE)
        return device.size();
    const int base = from & ~AVSEEK_FORCE;
    const int64_t place = to + (base == SEEK_CUR ? device.pos() : base == SEEK_END ? device.size() : 0);
    return place >= 0 && device.seek(place) ? place : AVERROR(EINVAL);
}

struct TClose {
    void operator()(AVIOContext* bytes) const
    {
        av_freep(&bytes->buffer);
        avio_context_free(&bytes);
    }
    void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
};

struct TContainer {
    explicit TContainer(QIODevice& file)
    {
        constexpr int bufferSize = 32 << 10;
        if (!file.seek(0))
            return;
        Bytes.reset(avio_alloc_context(
            static_cast<uint8_t*>(av_malloc(bufferSize)), bufferSize, 0, &file, &Read, nullptr, &Seek));
        AVFormatContext* opened = avformat_alloc_context();
        opened->pb = Bytes.get();
        if (avformat_open_input(&opened, nullptr, nullptr, nullptr) >= 0)
            Context.reset(opened);
    }
    std::span<AVStream* const> Streams() const
    {
        return Context ? std::span(Context->streams, Context->nb_streams) : std::span<AVStream*>();
    }

    std::unique_ptr<AVIOContext, TClose> Bytes;
    std::unique_ptr<AVFormatContext, TClose> Context; // null: libavformat doesn't know it
};

bool IsCover(const AVStream& stream) { return stream.disposition & AV_DISPOSITION_ATTACHED_PIC; }

bool IsFilm(const AVStream& stream) { return stream.codecpar->codec_type == AVMEDIA_TYPE_VIDEO && !IsCover(stream); }

TMediaTags TagsOf(const AVFormatContext& context)
{
    const auto text = [&](const char* key) {
        const AVDictionaryEntry* entry = av_dict_get(context.metadata, key, nullptr, 0);
        if (!entry && context.nb_streams > 0) // Ogg keeps them with the stream
            entry = av_dict_get(context.streams[0]->metadata, key, nullptr, 0);
        return entry ? TagText(entry->value) : QString();
    };
    const auto list = [&](const char* key) { // several stand there as "One;Another"
        QString all;
        for (const QString& each : text(key).split(u';'))
            AddToTag(all, each.trimmed());
        return all;
    };
    TMediaTags tags;
    tags.Title = text("title");
    tags.Artist = list("artist");
    tags.Album = text("album");
    tags.TrackText = text("track");
    tags.TrackNumber = tags.TrackText.section(u'/', 0, 0);
    tags.Year = text("date");
    tags.Genre = list("genre");
    tags.Comment = text("comment");
    tags.Lyrics = text("lyrics");
    if (tags.Lyrics.isEmpty())
        tags.Lyrics = text("unsyncedlyrics");
    return tags;
}

// ISO/IEC 14496-12; a tag has a "data" for each of its values.
QString Mp4Texts(QIODevice& file, std::span<const QByteArrayView> path, int64_t from, int64_t end)
{
    constexpr int64_t headSize = 8, dataHeadSize = 16, longestText = 64 << 10;
    QString all;
    for (int64_t size = 0; from + headSize <= end; from += size) {
        const QByteArray head = ReadAt(file, from, dataHeadSize);
        TByteReader fields(head);
        size = fields.ReadBE32();
        const bool isWanted = fields.View(4) == path.front();
        if (size == 1)
            size = int64_t(std::min<uint64_t>(fields.ReadBE64(), INT64_MAX));
        if (size < headSize || size > end - from)
            break;
        if (isWanted && path.size() > 1) {
            const bool hasVersion = path.front() == "meta" && PeekBE32(head, headSize) == 0;
            return Mp4Texts(file, path.subspan(1), from + headSize + (hasVersion ? 4 : 0), from + size);
        }
        if (isWanted)
            AddToTag(all, TagTextUtf8(ReadAt(file, from + dataHeadSize, std::min(size - dataHeadSize, longestText))));
    }
    return all;
}

QString ArtistsOfMp4(QIODevice& file)
{
    static constexpr QByteArrayView path[] = { "moov", "udta", "meta", "ilst", "\251ART", "data" };
    return Mp4Texts(file, path, 0, file.size());
}

} // namespace

bool BeginsLikeSong(QIODevice& file)
{
    constexpr struct {
        int At;
        QByteArrayView Text;
    } marks[] = { { 0, "fLaC" }, { 0, "OggS" }, { 0, "wvpk" }, { 0, "MAC " }, { 0, "MPCK" }, { 0, "MP+" },
        { 0, "TTA1" }, { 4, "ftypM4A" }, { 4, "ftypM4B" }, { 8, "WAVE" }, { 8, "AIFF" }, { 8, "AIFC" } };
    const QByteArray start = ReadAt(file, SizeOfId3v2(file), 16);
    return std::ranges::any_of(marks, [&](const auto& mark) {
        return QByteArrayView(start).sliced(std::min<qsizetype>(mark.At, start.size())).startsWith(mark.Text);
    });
}

std::optional<TMediaTags> ReadContainerTags(QIODevice& file)
{
    const TContainer song(file);
    const auto streams = song.Streams();
    if (streams.empty() || std::ranges::any_of(streams, [](const AVStream* stream) { return IsFilm(*stream); }))
        return {};

    const AVStream& sound = *streams.front();
    TMediaTags tags = TagsOf(*song.Context);
    TAPEtag ape;
    ape.ReadFromFile(file);
    for (const QString& artists : { ape.Artist, ArtistsOfMp4(file) }) {
        if (artists.startsWith(tags.Artist + ", ")) // of several, libavformat names the first
            tags.Artist = artists;
    }
    tags.Channels = sound.codecpar->ch_layout.nb_channels;
    const double seconds = sound.duration > 0 ? double(sound.duration) * av_q2d(sound.time_base) : 0;
    if (seconds > 0) {
        tags.Duration = int(std::min(seconds * 1000, 2147483647.));
        tags.BitRate = int(std::min(std::nearbyint(double(file.size()) * 8 / 1000 / seconds), 65535.));
    }
    return tags;
}

QByteArray ReadCover(QIODevice& file)
{
    const TContainer song(file);
    QByteArray cover;
    for (const AVStream* stream : song.Streams()) {
        const AVDictionaryEntry* const about = av_dict_get(stream->metadata, "comment", nullptr, 0);
        const bool isWanted = cover.isEmpty() || (about && QByteArrayView(about->value) == "Cover (front)");
        if (const AVPacket& picture = stream->attached_pic; IsCover(*stream) && picture.size > 0 && isWanted)
            cover = { reinterpret_cast<const char*>(picture.data), picture.size };
    }
    return cover;
}
