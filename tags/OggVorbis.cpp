#include "tags/OggVorbis.h"

#include "core/streams/ByteReader.h"
#include "tags/Id3v2.h"
#include "tags/TagText.h"

#include <QHash>
#include <QIODevice>

#include <cmath>
#include <optional>

// Pages: https://www.rfc-editor.org/rfc/rfc3533 section 6. Vorbis: https://xiph.org/vorbis/doc/Vorbis_I_spec.html

namespace {

constexpr int pageHeaderSize = 27;
constexpr int largestPage = 65307;
constexpr qsizetype largestPacket = 16 << 20; // comments may hold a picture
constexpr uint64_t longestComment = 250;

struct TPage {
    int64_t Samples = -1; // up to its end; -1: no packet ends on it
    uint32_t Serial = 0;
    QByteArray Lengths; // of the segments; one below 255 ends a packet
    int64_t DataStart = 0;
};

std::optional<TPage> PageAt(QIODevice& file, int64_t position)
{
    const QByteArray header = ReadAt(file, position, pageHeaderSize + 255);
    TByteReader bytes(header);
    if (bytes.View(4) != "OggS")
        return {};
    bytes.Skip(2); // version, type
    TPage page;
    page.Samples = int64_t(bytes.ReadLE(8));
    page.Serial = uint32_t(bytes.ReadLE(4));
    bytes.Skip(8); // number, checksum
    page.Lengths = bytes.View(bytes.ReadByte()).toByteArray();
    page.DataStart = position + pageHeaderSize + page.Lengths.size();
    return bytes.HasRunOut() ? std::nullopt : std::optional(page);
}

// The first packets of the stream that starts at `position`.
std::vector<QByteArray> FirstPackets(QIODevice& file, int64_t position, size_t count)
{
    std::vector<QByteArray> packets(1);
    std::optional<uint32_t> serial;
    while (const std::optional<TPage> page = PageAt(file, position)) {
        position = page->DataStart;
        const bool isOurs = serial.value_or(page->Serial) == page->Serial;
        serial = serial.value_or(page->Serial);
        for (const char segment : page->Lengths) {
            if (isOurs)
                packets.back() += ReadAt(file, position, uchar(segment));
            position += uchar(segment);
            if (packets.back().size() > largestPacket)
                return packets;
            if (isOurs && uchar(segment) < 255) {
                if (packets.size() == count)
                    return packets;
                packets.emplace_back();
            }
        }
    }
    return packets;
}

int64_t LastSamples(QIODevice& file, uint32_t serial)
{
    const int64_t start = std::max<int64_t>(file.size() - largestPage, 0);
    const QByteArray end = ReadAt(file, start, largestPage);
    for (qsizetype at = end.lastIndexOf("OggS"); at >= 0; at = at > 0 ? end.lastIndexOf("OggS", at - 1) : -1) {
        const std::optional<TPage> page = PageAt(file, start + at);
        if (page && page->Serial == serial && page->Samples >= 0)
            return page->Samples;
    }
    return 0;
}

} // namespace

const char* ChannelModeName(int channels)
{
    static constexpr const char* names[] = { "Unknown", "Mono", "Stereo", "3Ch", "4Ch", "5Ch", "5.1Ch" };
    return names[channels >= 1 && channels <= 6 ? channels : 0];
}

bool TOggVorbis::ReadFromFile(QIODevice& file)
{
    *this = {};
    FileSize = file.size();
    ID3v2Size = SizeOfId3v2(file);
    const std::optional<TPage> page = PageAt(file, ID3v2Size);
    const std::vector<QByteArray> packets = FirstPackets(file, ID3v2Size, 2);
    TByteReader identification(packets[0]);
    if (!page || identification.View(7) != "\1vorbis")
        return false;
    identification.Skip(4); // version
    Channels = identification.ReadByte();
    SampleRate = uint32_t(identification.ReadLE(4));
    identification.Skip(4); // the highest bit rate
    BitRateNominal = int(std::lround(std::max(int32_t(identification.ReadLE(4)), 0) / 1000.));
    if (packets.size() > 1 && packets[1].startsWith("\3vorbis"))
        ReadComments(QByteArrayView(packets[1]).sliced(7));
    Samples = LastSamples(file, page->Serial);
    return true;
}

void TOggVorbis::ReadComments(QByteArrayView packet)
{
    TByteReader bytes(packet);
    const auto text = [&] {
        const QByteArrayView whole = bytes.View(bytes.ReadLE(4));
        const QByteArray start = whole.first(std::min<qsizetype>(whole.size(), 15)).toByteArray().toUpper();
        const bool isLong = start.startsWith("LYRICS=") || start.startsWith("UNSYNCEDLYRICS=");
        return isLong ? whole : whole.first(std::min(whole.size(), qsizetype(longestComment)));
    };
    Vendor = TagTextUtf8(text());

    QHash<QByteArray, QString> values;
    for (uint64_t left = bytes.ReadLE(4); left > 0 && bytes.Left() > 0; left--) {
        const QByteArrayView comment = text();
        const qsizetype equals = comment.indexOf('=');
        if (equals < 0)
            continue;
        const QByteArray key = comment.first(equals).toByteArray().trimmed().toUpper();
        if (key != "ARTIST" && key != "PERFORMER" && key != "GENRE") // of which there may be several
            values[key].clear();
        AddToTag(values[key], TagTextUtf8(comment.sliced(equals + 1)));
    }
    const auto either = [&](const char* first, const char* second) {
        return values.value(first).isEmpty() ? values.value(second) : values.value(first);
    };
    Title = values.value("TITLE");
    Artist = either("ARTIST", "PERFORMER");
    Album = values.value("ALBUM");
    Track = TagNumber(values.value("TRACKNUMBER"), 0);
    Date = values.value("DATE");
    Genre = values.value("GENRE");
    Comment = either("COMMENT", "DESCRIPTION");
    Lyrics = either("LYRICS", "UNSYNCEDLYRICS");
}

double TOggVorbis::GetDuration() const
{
    if (Samples > 0)
        return SampleRate > 0 ? double(Samples) / SampleRate : 0;
    return BitRateNominal > 0 ? double(FileSize - ID3v2Size) / BitRateNominal / 125 : 0;
}

int TOggVorbis::GetBitRate() const
{
    const double duration = GetDuration();
    return duration > 0 ? int(std::min(std::nearbyint(double(FileSize - ID3v2Size) / duration / 125), 65535.)) : 0;
}

bool TOggVorbis::IsValid() const
{
    return Channels >= 1 && Channels <= 6 && SampleRate > 0 && GetDuration() > 0.1 && GetBitRate() > 0;
}

const char* TOggVorbis::GetChannelModeName() const { return ChannelModeName(Channels); }
