// Tags as other programs write them, byte by byte.
#include "platform/text/CodePage.h"
#include "tags/ApeTag.h"
#include "tags/Id3v1.h"
#include "tags/Id3v2.h"
#include "tags/OggVorbis.h"
#include "tags/TagText.h"

#include <QBuffer>
#include <gtest/gtest.h>

namespace {

QByteArray Big(uint32_t value) { return QByteArray::fromHex(QByteArray::number(value, 16).rightJustified(8, '0')); }

QByteArray Little(uint32_t value)
{
    QByteArray bytes = Big(value);
    std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

uint32_t SevenBits(uint32_t value)
{
    return (value & 0x7F) | (value & 0x3F80) << 1 | (value & 0x1FC000) << 2 | (value & 0xFE00000) << 3;
}

QByteArray Frame(const QByteArray& id, QByteArray data, bool isSafe = false, char flags = 0)
{
    const uint32_t size = uint32_t(data.size());
    return id + Big(isSafe ? SevenBits(size) : size) + QByteArray("\0", 1) + flags + data;
}

QByteArray Tag(char version, const QByteArray& frames, char flags = 0)
{
    const QByteArray padded = frames + QByteArray(20, '\0');
    return "ID3" + QByteArray(1, version) + QByteArray("\0", 1) + flags + Big(SevenBits(uint32_t(padded.size())))
        + padded;
}

template <class Reader> Reader Read(const QByteArray& bytes)
{
    QBuffer file;
    file.setData(bytes);
    file.open(QIODevice::ReadOnly);
    Reader tag;
    tag.ReadFromFile(file);
    return tag;
}

QByteArray Utf16(const QString& text)
{
    return "\xFF\xFE" + QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * 2);
}

} // namespace

TEST(Id3v2, TitlesOfAllVersions)
{
    const QString korean = "봄날은 간다";
    const QByteArray utf8 = '\3' + korean.toUtf8(), wide = '\1' + Utf16("ÿ" + korean);
    const QByteArray longComment = Frame("COMM", "\3eng" + QByteArray("\0", 1) + QByteArray(200, 'x'), true);
    const QByteArray plainSized = Frame("COMM", "\3eng" + QByteArray("\0", 1) + QByteArray(200, 'x'));
    QByteArray escaped = Frame("TIT2", wide);
    escaped.replace("\xFF", QByteArray("\xFF\0", 2));

    struct TCase {
        const char* Name;
        QByteArray Bytes;
        QString Title;
    } const cases[] = {
        { "2.2", Tag(2, QByteArray("TT2\0\0\6\0Spring", 12)), "Sprin" },
        { "2.3 in the code page", Tag(3, Frame("TIT2", QByteArray("\0\xBA\xBD", 3))), "봄" },
        { "2.3 unsynchronised", Tag(3, escaped, char(0x80)), "ÿ" + korean },
        { "2.3 extended header", Tag(3, Big(6) + QByteArray(6, '\0') + Frame("TIT2", utf8), 0x40), korean },
        { "2.4 behind a long frame", Tag(4, longComment + Frame("TIT2", utf8, true)), korean },
        { "2.4 with plain sizes", Tag(4, plainSized + Frame("TIT2", utf8)), korean },
        { "2.4 big-endian", Tag(4, Frame("TIT2", QByteArray("\2\xBD\x04", 3), true)), "봄" },
        { "2.4 with a length before", Tag(4, Frame("TIT2", Big(1) + utf8, true, 1)), korean },
        { "without a title, the group", Tag(3, Frame("TIT1", utf8)), korean },
    };
    for (const TCase& tried : cases)
        EXPECT_EQ(Read<TID3v2>(tried.Bytes).Title, tried.Title) << tried.Name;
}

TEST(Id3v2, FieldsAreTakenApart)
{
    const QByteArray notes = "\1eng" + Utf16("notes") + QByteArray("\0\0", 2) + Utf16("0000");
    const TID3v2 tag = Read<TID3v2>(Tag(3,
        Frame("TRCK",
            QByteArray("\0"
                       "5/12",
                5))
            + Frame("TCON", QByteArray("\0(17)Rock", 9))
            + Frame("COMM", "\1eng" + Utf16("") + QByteArray("\0\0", 2) + Utf16("Nice")) + Frame("COMM", notes)
            + Frame("TDRC",
                "\3"
                "2024-05-01")
            + Frame("USLT",
                "\3"
                "kor"
                    + QByteArray("\0", 1) + "하나\n둘")));
    EXPECT_EQ(tag.Track, 5);
    EXPECT_EQ(tag.TrackString, "5/12");
    EXPECT_EQ(tag.Genre, "Rock");
    EXPECT_EQ(tag.Comment, "Nice");
    EXPECT_EQ(tag.Year, "2024");
    EXPECT_EQ(tag.Lyrics, "하나\n둘");
}

// Each kind of tag has its own way to list them.
TEST(Tags, ShowEveryArtist)
{
    const QByteArray none(1, '\0'), both = "누구" + none + "Other";
    EXPECT_EQ(Read<TID3v2>(Tag(4, Frame("TPE1", '\3' + both + none, true))).Artist, "누구, Other");
    const QByteArray wide = Utf16("누구") + QByteArray(2, '\0') + Utf16("Other");
    EXPECT_EQ(Read<TID3v2>(Tag(4, Frame("TPE1", '\1' + wide, true))).Artist, "누구, Other");

    const QByteArray item = Little(uint32_t(both.size())) + Little(0) + "Artist" + none + both;
    const QByteArray footer = "APETAGEX" + Little(2000) + Little(uint32_t(item.size() + 32)) + Little(1);
    EXPECT_EQ(Read<TAPEtag>(item + footer + QByteArray(12, '\0')).Artist, "누구, Other");

    const QByteArray start = "\1vorbis" + Little(0) + '\2' + Little(44100) + QByteArray(14, '\0');
    QByteArray comments = "\3vorbis" + Little(0) + Little(3);
    for (const QByteArray text : { "ARTIST=누구", "TITLE=Song", "artist=Other" })
        comments += Little(uint32_t(text.size())) + text;
    const QByteArray page =
        "OggS" + QByteArray(22, '\0') + '\2' + char(start.size()) + char(comments.size()) + start + comments;
    EXPECT_EQ(Read<TOggVorbis>(page).Artist, "누구, Other");
}

TEST(Id3v2, TagLongerThanItsFileIsNoneToRead)
{
    const TID3v2 tag = Read<TID3v2>(Tag(3, Frame("TIT2", "\3Cut")).chopped(5));
    EXPECT_TRUE(tag.Exists);
    EXPECT_EQ(tag.Size, 0);
    EXPECT_EQ(tag.Title, "");
}

TEST(Id3v1, TrackTakesTheEndOfTheComment)
{
    const QByteArray start = "TAG" + QByteArray("Title").leftJustified(94, ' ') + QByteArray(28, 'c');
    const TID3v1 withTrack = Read<TID3v1>(start + QByteArray("\0\7\21", 3));
    EXPECT_EQ(withTrack.Title, "Title");
    EXPECT_EQ(withTrack.Track, 7);
    EXPECT_EQ(withTrack.Comment, QString(28, 'c'));
    EXPECT_EQ(withTrack.GenreID, 17);
    const TID3v1 without = Read<TID3v1>(start + "dd\21");
    EXPECT_EQ(without.Track, -1);
    EXPECT_EQ(without.Comment, QString(28, 'c') + "dd");
}

TEST(ApeTag, StandsBeforeTheOldTag)
{
    const auto item = [](const QByteArray& key, const QByteArray& value) {
        return Little(uint32_t(value.size())) + Little(0) + key + '\0' + value;
    };
    // 250 bytes end inside a character of three.
    const QByteArray items =
        item("ARTIST", "누구") + item("Album", QString(100, u'가').toUtf8()) + item("Track", "3/9");
    const QByteArray footer =
        "APETAGEX" + Little(2000) + Little(uint32_t(items.size() + 32)) + Little(3) + QByteArray(12, '\0');
    const QByteArray file = QByteArray(500, 'x') + items + footer;
    for (const QByteArray& end : { QByteArray(), "TAG" + QByteArray(125, ' ') }) {
        const TAPEtag tag = Read<TAPEtag>(file + end);
        EXPECT_EQ(tag.Artist, "누구");
        EXPECT_EQ(tag.Album, QString(83, u'가'));
        EXPECT_EQ(tag.Track, 3);
    }
}

// Where the machine's own letters are Western ones.
TEST(TagText, IsReadInTheCodePageOfItsWords)
{
    const QByteArray usual = ProcessCodePage();
    SetProcessCodePage("CP1252");
    const std::pair<const char*, const char*> songs[] = {
        { "CP949", "사랑의 노래" },
        { "CP949", "김가수 (Live)" },
        { "CP949", "첫눈" },
        { "CP932", "さくらさくら" },
        { "CP932", "日本の歌手" },
        { "CP932", "ラブ・ストーリー 2" },
        { "CP1252", "Über Wälder" },
        { "CP1252", "ÇÃO ÀÉ" },
        { "CP1252", "¿Ávila? ¿Él? ¡Ñu!" },
        { "CP1252", "‚Über den Wäldern‘" },
        { "CP1252", "“Où est-elle ?” Ça m’étonne…" },
        { "CP1252", "9½ Wochen à 20°, 5³" },
        { "CP1252", "SMØRREBRØD ÆØÅ" },
    };
    for (const auto& [page, title] : songs)
        EXPECT_EQ(TagText(BytesInCodePage(QString(title), page) + QByteArray(3, '\0')).toStdString(), title);
    const QByteArray cut = BytesInCodePage(u"어느 봄날의 사랑 노래", "CP949").chopped(1);
    EXPECT_TRUE(TagText(cut).startsWith("어느 봄날의 사랑 노"));

    const QByteArray hindi = QByteArray("वैष्णव जन तो तेने").first(30); // ends inside a letter
    EXPECT_EQ(TagText(hindi + QByteArray(1, '\0')).toStdString(), "वैष्णव जन त");
    SetProcessCodePage("CP1251");
    EXPECT_EQ(TagText(BytesInCodePage(u"Ліс", "CP1251")).toStdString(), "Ліс"); // begins like UTF-8 that is cut
    SetProcessCodePage(usual);
}
