#include "tags/Id3v2.h"

#include "core/streams/ByteReader.h"
#include "tags/TagText.h"

#include <QBuffer>
#include <QHash>

// https://id3.org/id3v2-00, https://id3.org/id3v2.3.0, https://id3.org/id3v2.4.0-structure

namespace {

constexpr int64_t headerSize = 10;
constexpr int64_t longestText = 10'000;
constexpr int64_t largestRewritten = 16 << 20;
constexpr int mostFrames = 10'000;

enum THeaderFlag { IsUnsynchronised = 0x80, HasExtendedHeader = 0x40, HasFooter = 0x10 };
enum TEncoding { Latin, Utf16, Utf16BigEndian, Utf8 };

// The frames that are read: as version 2.2 names them, and as the later ones do.
const QHash<QByteArray, QByteArray> shortNames {
    { "TT2", "TIT2" },
    { "TT1", "TIT1" },
    { "TP1", "TPE1" },
    { "TOA", "TOPE" },
    { "TAL", "TALB" },
    { "TOT", "TOAL" },
    { "TRK", "TRCK" },
    { "TYE", "TYER" },
    { "TOR", "TDRC" },
    { "TCO", "TCON" },
    { "COM", "COMM" },
    { "TCM", "TCOM" },
    { "TEN", "TENC" },
    { "TCR", "TCOP" },
    { "TLA", "TLAN" },
    { "WXX", "WXXX" },
    { "TMP", "USLT" },
    { "ULT", "USLT" },
};

// Seven bits count in each byte, so that a size never looks like the start of audio.
uint32_t SyncSafe(uint32_t value)
{
    return (value & 0x7F) | (value >> 1 & 0x3F80) | (value >> 2 & 0x1FC000) | (value >> 3 & 0xFE00000);
}

// Takes out the zero that was put behind each 0xFF for the same reason.
QByteArray Resynchronised(QByteArrayView bytes)
{
    QByteArray plain;
    plain.reserve(bytes.size());
    for (qsizetype i = 0; i < bytes.size(); i++) {
        if (bytes[i] != 0 || i == 0 || uchar(bytes[i - 1]) != 0xFF)
            plain += bytes[i];
    }
    return plain;
}

struct TFrame {
    QByteArray Id;
    int64_t Size = 0; // of the data behind the header
    int Flags = 0;
};

class TFrameWalk {
public:
    TFrameWalk(QIODevice& source, int version, int64_t start, int64_t end)
        : source(source)
        , version(version)
        , position(start)
        , end(end)
    {
    }

    int Version() const { return version; }

    std::optional<TFrame> Next()
    {
        position = next;
        if (position >= end || count++ >= mostFrames)
            return {};
        TFrame frame = HeaderAt(position);
        if (frame.Id.isEmpty() || frame.Id[0] < 'A' || frame.Id[0] > 'Z') // padding
            return {};
        if (version == 4) { // some programs write plain sizes: what follows shows which it is
            const int64_t safe = SyncSafe(uint32_t(frame.Size));
            if (StartsFrame(position + HeaderSize() + safe) || !StartsFrame(position + HeaderSize() + frame.Size))
                frame.Size = safe;
        }
        next = position + HeaderSize() + frame.Size;
        return frame;
    }

    // Without what the flags put around it; empty when it is compressed or encrypted.
    QByteArray Data(const TFrame& frame, bool isUnsynchronised) const
    {
        const int64_t longest = version == 2 ? 500 : longestText;
        QByteArray data = ReadAt(source, position + HeaderSize(), std::min(frame.Size, longest));
        if (version == 3) {
            if (frame.Flags & 0xC0)
                return {};
            return data.sliced(std::min<qsizetype>(frame.Flags & 0x20 ? 1 : 0, data.size()));
        }
        if (version == 4) {
            if (frame.Flags & 0x0C)
                return {};
            const qsizetype before = (frame.Flags & 0x40 ? 1 : 0) + (frame.Flags & 0x01 ? 4 : 0);
            data = data.sliced(std::min(before, data.size()));
            return isUnsynchronised || (frame.Flags & 0x02) ? Resynchronised(data) : data;
        }
        return data;
    }

private:
    int64_t HeaderSize() const { return version == 2 ? 6 : 10; }

    TFrame HeaderAt(int64_t at) const
    {
        const QByteArray block = ReadAt(source, at, std::min(HeaderSize(), end - at));
        TByteReader bytes(block);
        TFrame frame;
        if (block.size() < HeaderSize())
            return frame;
        frame.Id = bytes.View(version == 2 ? 3 : 4).toByteArray();
        frame.Size = int64_t(bytes.ReadBE(version == 2 ? 3 : 4));
        frame.Flags = version == 2 ? 0 : int(bytes.ReadBE(2)) & 0xFF;
        return frame;
    }

    // Whether a frame, the padding or the end is there.
    bool StartsFrame(int64_t at) const
    {
        if (at >= end)
            return at == end;
        const QByteArray id = ReadAt(source, at, std::min<int64_t>(4, end - at));
        return id.count('\0') == id.size() || std::all_of(id.begin(), id.end(), [](char letter) {
            return (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9');
        });
    }

    QIODevice& source;
    const int version;
    int64_t position;
    int64_t next = position;
    const int64_t end;
    int count = 0;
};

bool IsWide(int encoding) { return encoding == Utf16 || encoding == Utf16BigEndian; }

// Where the text ends that starts here, in bytes: before a zero of its encoding.
qsizetype TextLength(int encoding, QByteArrayView bytes)
{
    if (!IsWide(encoding)) {
        const qsizetype zero = bytes.indexOf('\0');
        return zero < 0 ? bytes.size() : zero;
    }
    qsizetype at = 0;
    while (at + 1 < bytes.size() && (bytes[at] != 0 || bytes[at + 1] != 0))
        at += 2;
    return at;
}

QString Decoded(int encoding, QByteArrayView bytes)
{
    const QByteArrayView text = bytes.first(TextLength(encoding, bytes));
    switch (encoding) {
    case Latin:
        return TagText(text); // that is what it is called; people's programs write their own code page
    case Utf16:
    case Utf16BigEndian:
        return TagTextUtf16(text, encoding == Utf16BigEndian);
    case Utf8:
        return TagTextUtf8(text);
    default:
        return {};
    }
}

// From version 2.4 on a text may be several: artists, for instance.
QString AllDecoded(int encoding, QByteArrayView bytes)
{
    QString all;
    while (!bytes.isEmpty()) {
        const qsizetype length = TextLength(encoding, bytes);
        AddToTag(all, Decoded(encoding, bytes.first(length)));
        bytes = bytes.sliced(std::min<qsizetype>(length + (IsWide(encoding) ? 2 : 1), bytes.size()));
    }
    return all;
}

// A comment, a link and lyrics have a description before the text, and mostly a language before that.
QString FrameText(const QByteArray& id, QByteArrayView data, bool isList, QString* description)
{
    TByteReader bytes(data);
    const int encoding = bytes.ReadByte();
    const bool hasLanguage = id == "COMM" || id == "USLT";
    if (hasLanguage)
        bytes.Skip(3);
    if (hasLanguage || id == "WXXX") {
        QByteArrayView rest = bytes.View(bytes.Left());
        const qsizetype length = TextLength(encoding, rest);
        *description = Decoded(encoding, rest.first(length));
        rest = rest.sliced(std::min<qsizetype>(length + (IsWide(encoding) ? 2 : 1), rest.size()));
        return Decoded(id == "WXXX" ? int(Latin) : encoding, rest); // an address never has the encoding's
    }
    const QByteArrayView text = bytes.View(bytes.Left());
    return isList ? AllDecoded(encoding, text) : Decoded(encoding, text);
}

QHash<QByteArray, QString> ReadFrames(TFrameWalk walk, bool isUnsynchronised)
{
    QHash<QByteArray, QString> texts;
    while (const std::optional<TFrame> frame = walk.Next()) {
        const QByteArray id = shortNames.value(frame->Id, frame->Id);
        if (std::find(shortNames.begin(), shortNames.end(), id) == shortNames.end())
            continue;
        QString description;
        const QString text = FrameText(id, walk.Data(*frame, isUnsynchronised), walk.Version() == 4, &description);
        // Programs keep their own notes in comments with a description.
        if (id != "COMM" || description.isEmpty() || texts.value(id).isEmpty())
            texts[id] = text;
    }
    return texts;
}

} // namespace

int64_t SizeOfId3v2(QIODevice& file, int64_t position)
{
    const QByteArray header = ReadAt(file, position, headerSize);
    TByteReader bytes(header);
    if (header.size() < headerSize || bytes.View(3) != "ID3")
        return 0;
    bytes.Skip(2);
    const int flags = bytes.ReadByte();
    const int64_t size = headerSize + SyncSafe(uint32_t(bytes.ReadBE(4))) + (flags & HasFooter ? headerSize : 0);
    return position + size > file.size() ? 0 : size;
}

void TID3v2::ReadFromFile(QIODevice& file)
{
    *this = {};
    const QByteArray header = ReadAt(file, 0, headerSize);
    if (header.size() < headerSize || !header.startsWith("ID3"))
        return;
    Exists = true;
    VersionID = uchar(header[3]);
    Size = SizeOfId3v2(file);
    const int flags = uchar(header[5]);
    if (VersionID < 2 || VersionID > 4 || Size == 0)
        return;

    const int64_t end = Size - (flags & HasFooter ? headerSize : 0);
    QHash<QByteArray, QString> texts;
    QBuffer rewritten;
    const bool isRewritten = VersionID < 4 && (flags & IsUnsynchronised); // from 2.4 on it is done frame by frame
    if (isRewritten) {
        rewritten.setData(Resynchronised(ReadAt(file, 0, std::min(end, largestRewritten))));
        rewritten.open(QIODevice::ReadOnly);
    }
    QIODevice& source = isRewritten ? rewritten : file;
    int64_t start = headerSize;
    if (VersionID > 2 && (flags & HasExtendedHeader)) {
        const QByteArray size = ReadAt(source, start, 4);
        const uint32_t length = uint32_t(TByteReader(size).ReadBE(4));
        start += VersionID == 3 ? 4 + int64_t(length) : int64_t(SyncSafe(length));
    }
    texts = ReadFrames(
        TFrameWalk(source, VersionID, start, std::min<int64_t>(end, source.size())), flags & IsUnsynchronised);

    const auto either = [&](const char* first, const char* second) {
        return texts.value(first).isEmpty() ? texts.value(second) : texts.value(first);
    };
    Title = either("TIT2", "TIT1");
    Artist = either("TPE1", "TOPE");
    Album = either("TALB", "TOAL");
    TrackString = texts.value("TRCK");
    Track = TagNumber(TrackString, -1);
    Year = texts.value("TYER").isEmpty() ? texts.value("TDRC").first(std::min<qsizetype>(4, texts.value("TDRC").size()))
                                         : texts.value("TYER");
    const QString genre = texts.value("TCON");
    Genre = genre.sliced(genre.lastIndexOf(u')') + 1); // "(17)Rock" is Rock
    Comment = texts.value("COMM");
    Composer = texts.value("TCOM");
    Encoder = texts.value("TENC");
    Copyright = texts.value("TCOP");
    Language = texts.value("TLAN");
    Link = texts.value("WXXX");
    Lyrics = texts.value("USLT");
}
