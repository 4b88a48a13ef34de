// What plain AAC and Windows Media files are, and the lyrics in their headers.
#include "tags/AacFile.h"
#include "tags/Asf.h"
#include "tags/MediaTags.h"

#include <QBuffer>
#include <gtest/gtest.h>

namespace {

struct TFile : QBuffer {
    explicit TFile(const QByteArray& bytes)
    {
        setData(bytes);
        open(ReadOnly);
    }
};

// 44,100 Hz, stereo, variable.
QByteArray AdtsFrame(int length)
{
    QByteArray frame(std::max(length, 7), '\0');
    const uchar header[] = { 0xFF, 0xF1, 0x50, uchar(0x80 | length >> 11), uchar(length >> 3),
        uchar(length << 5 | 0x1F), 0xFC };
    std::copy(std::begin(header), std::end(header), frame.begin());
    return frame;
}

QByteArray MpegFrames(int count) { return QByteArray("\xFF\xFB\x90").leftJustified(417, '\0').repeated(count); }

QByteArray Little(uint64_t value, int size)
{
    QByteArray bytes;
    for (; size > 0; size--, value >>= 8)
        bytes += char(value);
    return bytes;
}

QByteArray Object(const Guid& id, const QByteArray& data)
{
    return Little(id.a, 4) + Little(id.b, 2) + Little(id.c, 2)
        + QByteArray(reinterpret_cast<const char*>(id.d.data()), 8) + Little(uint64_t(data.size()) + 24, 8) + data;
}

QByteArray Utf16(const QString& text)
{
    return QByteArray(reinterpret_cast<const char*>(text.utf16()), (text.size() + 1) * 2);
}

QByteArray AsfHeader(const QByteArray& objects) { return Object(Asf::Header, Little(1, 4) + "\1\2" + objects); }

} // namespace

TEST(Aac, EveryFrameOfAVariableStreamCounts)
{
    TFile file(AdtsFrame(300) + AdtsFrame(500) + AdtsFrame(400));
    TAACfile aac;
    aac.ReadFromFile(file);
    EXPECT_TRUE(aac.IsValid());
    EXPECT_EQ(aac.TotalFrames, 3);
    EXPECT_EQ(aac.BitRate, 137813); // 400 bytes for 1024 samples
    EXPECT_EQ(aac.Channels, 2);

    TFile endless(AdtsFrame(0) + QByteArray(100, '\0')); // a frame of no length
    aac.ReadFromFile(endless);
    EXPECT_FALSE(aac.IsValid());
    TFile mpeg(QByteArray::fromHex("FFFB9064") + QByteArray(100, '\0'));
    aac.ReadFromFile(mpeg);
    EXPECT_FALSE(aac.IsValid());
}

TEST(Asf, CompleteFilesCanBeSoughtIn)
{
    constexpr Guid data = "{75B22636-668E-11CF-A6D9-00AA0062CE6C}"_guid;
    const QByteArray header = AsfHeader(Object(Asf::CodecList, QByteArray(16, '\0') + Little(1, 4)));
    const QByteArray whole = header + Object(data, QByteArray(1000, 'x'));
    const std::pair<QByteArray, int> cases[] = {
        { whole, 2 },
        { whole.chopped(1), 1 },
        { AsfHeader({}) + Object(data, "xxx"), 1 },
        { AsfHeader({}) + Object(data, "xxx") + Object(Asf::SimpleIndex, "xxx"), 2 },
        { Object(data, "xxx"), 0 },
        { {}, 0 },
    };
    for (const auto& [bytes, answer] : cases) {
        TFile file(bytes);
        EXPECT_EQ(ProbeAsfStream(file), answer) << bytes.size();
    }
}

TEST(Asf, LyricsAndCommandsBecomeLines)
{
    const QByteArray name = Utf16("WM/Lyrics"), value = Utf16("100%\r\n둘");
    const QByteArray timed = Utf16("WM/Lyrics_Synchronised");
    const QByteArray described = Little(2, 2) + Little(uint64_t(timed.size()), 2) + timed + Little(1, 2) + Little(4, 2)
        + "\2\1ab" + Little(uint64_t(name.size()), 2) + name + Little(1, 2) + Little(uint64_t(value.size()), 2) + value;
    const QByteArray commands = QByteArray(16, '\0') + Little(1, 2) + Little(1, 2) + Little(4, 2)
        + Utf16("TEXT").first(8) + Little(10'000, 4) + Little(0, 2) + Little(2, 2) + Utf16("자막").first(4);
    const QByteArray extension =
        QByteArray(18, '\0') + Little(uint64_t(name.size()) + 5, 4) + 'x' + name + Utf16("셋").first(4);
    TFile file(AsfHeader(Object(Asf::ExtendedContentDescription, described) + Object(Asf::HeaderExtension, extension)
        + Object(Asf::ScriptCommand, commands)));
    QStringList lines;
    ReadAsfLyrics(file, lines);
    const QStringList expected {
        "<SYNC Start=1572864000><P Class=KRCC>\r100%",
        "<SYNC Start=1572864001><P Class=KRCC>\r둘",
        "<SYNC Start=1572864000><P Class=KRCC>\r셋",
        "<SYNC Start=7000><P Class=KRCC>\r자막",
    };
    EXPECT_EQ(lines, expected);
}

TEST(Tags, OfWindowsMediaNameEveryArtist)
{
    const auto sized = [](const QByteArray& bytes) { return Little(uint64_t(bytes.size()), 2); };
    const QByteArray name = Utf16("Author"), one = Utf16("누구"), other = Utf16("Other");
    const QByteArray library =
        Little(1, 2) + Little(0, 4) + sized(name) + Little(0, 2) + Little(uint64_t(other.size()), 4) + name + other;
    const QByteArray extension = Object(Asf::MetadataLibrary, library);
    const QByteArray stream =
        QByteArray(54, '\0') + Little(0x161, 2) + Little(2, 2) + Little(44100, 4) + Little(16000, 4);
    const QByteArray sound = Object(Asf::AudioMedia, {}).first(16) + stream.sliced(16);
    TFile file(AsfHeader(Object(Asf::FileProperties, QByteArray(76, '\0') + Little(128'000, 4))
        + Object(Asf::HeaderExtension, QByteArray(18, '\0') + Little(uint64_t(extension.size()), 4) + extension)
        + Object(Asf::StreamProperties, sound)
        + Object(Asf::ContentDescription, Little(0, 2) + sized(one) + Little(0, 6) + one)));
    EXPECT_EQ(ReadMediaTags(file).value_or(TMediaTags()).Artist, "누구, Other");
}

TEST(Tags, FilesWithoutAnyAreUnknown)
{
    for (const QByteArray& bytes :
        { QByteArray(), QByteArray("ID3"), QByteArray("OggS"), QByteArray(100'000, '\xFF') }) {
        TFile file(bytes);
        EXPECT_FALSE(ReadMediaTags(file)) << bytes.size();
    }
}

TEST(Tags, SoundInAFilmMakesNoSong)
{
    const QByteArray other(40'000, '\0');
    TFile film((other + MpegFrames(100) + other).repeated(3));
    EXPECT_FALSE(ReadMediaTags(film));
    TFile lateSong(other + MpegFrames(1000));
    EXPECT_TRUE(ReadMediaTags(lateSong));
}

TEST(Tags, TwoHeadersByChanceMakeNoSong)
{
    const QByteArray other(40'000, '\0');
    TFile chance(other.first(100) + MpegFrames(2) + other);
    EXPECT_FALSE(ReadMediaTags(chance));
    TFile cutSong(MpegFrames(1).sliced(100) + MpegFrames(100));
    EXPECT_TRUE(ReadMediaTags(cutSong));
}

TEST(Tags, TagThatNamesNoSongHidesNoOther)
{
    const QByteArray onlyEncoder =
        "ID3\3" + QByteArray(5, '\0') + '\x10' + "TSSE" + QByteArray("\0\0\0\6\0\0\0Lavf5", 12);
    TFile file(onlyEncoder + MpegFrames(100) + QByteArray("TAGSong").leftJustified(128, '\0'));
    const auto tags = ReadMediaTags(file);
    ASSERT_TRUE(tags);
    EXPECT_EQ(tags->Title, "Song");
}

TEST(Tags, ATitleThatTheOldTagCutsIsWhole)
{
    const QByteArray title = "A title that is longer than thirty letters";
    const QByteArray item = Little(uint64_t(title.size()), 4) + Little(0, 4) + "Title" + '\0' + title;
    const QByteArray ape =
        item + "APETAGEX" + Little(2000, 4) + Little(uint64_t(item.size()) + 32, 4) + Little(1, 4) + Little(0, 12);
    TFile file(MpegFrames(100) + ape + ("TAG" + title.first(30) + "Singer").leftJustified(128, '\0'));
    const auto tags = ReadMediaTags(file);
    ASSERT_TRUE(tags);
    EXPECT_EQ(tags->Title, QString(title));
    EXPECT_EQ(tags->Artist, "Singer"); // whom only the old tag names
}
