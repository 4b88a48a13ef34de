#include "platform/text/FileName.h"
#include "platform/text/Compare.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

TEST(FileName, EveryByteSurvives)
{
    std::mt19937 random(1);
    for (int i = 0; i < 2000; i++) {
        QByteArray name = i % 2 ? "한글 😀 \xEF\xBB\xBF" : "\xEF\xBB\xBF";
        for (int k = 0; k < 12; k++)
            name.insert(qsizetype(random() % size_t(name.size() + 1)), char(random() % 255 + 1));
        EXPECT_EQ(NativeName(NameFromNative(name)), name);
    }
    EXPECT_EQ(NameFromNative("caf\xE9"), QString("caf") + QChar(0xDCE9));
    EXPECT_EQ(NameFromNative("\xED\xB2\x80").size(), 3);        // a surrogate in UTF-8 isn't UTF-8
    const QString korean = NameFromNative("/old/\xC7\xD1.avi"); // CP949
    EXPECT_EQ(ReadableNames(korean + "\n한국어"), "/old/한.avi\n한국어");
    EXPECT_EQ(ReadableNames("/새로" + korean), "/새로/old/한.avi");
}

TEST(FileName, NamesFromElsewhereBecomeNative)
{
    const struct {
        const char *name, *native;
    } cases[] = {
        { "a.avi", "/films/a.avi" },
        { "..\\b\\a.avi", "/b/a.avi" },
        { "C:\\Films\\a.avi", "/Films/a.avi" },
        { "c:/Films/a.avi", "/Films/a.avi" },
        { "/x/./y//a b.avi", "/x/y/a b.avi" },
        { "/x/AC\\DC.mp3", "/x/AC\\DC.mp3" },
        { "\\\\server\\share\\a.avi", "/server/share/a.avi" },
        { "file:///x/a%20%EA%B0%80#1.avi", "/x/a 가#1.avi" },
        { "FILE:///C:/x/a.avi", "/x/a.avi" },
        { "file://localhost/x/a.avi", "/x/a.avi" },
        { "http://host/a%20b.mp3?x=1", "http://host/a%20b.mp3?x=1" },
        { "zip:///x/a.zip,3", "zip:///x/a.zip,3" },
        { "Track 1: a.mp3", "/films/Track 1: a.mp3" },
        { "<30,61.5>/x/album.flac", "<30,61.5>/x/album.flac" },
    };
    for (const auto& each : cases)
        EXPECT_EQ(NameFromElsewhere(each.name, "/films/"), each.native) << each.name;

    EXPECT_EQ(NameFromElsewhere("sub\\a b.mp3", "http://host/x/list.m3u"), "http://host/x/sub/a%20b.mp3");
    EXPECT_EQ(NameFromElsewhere("/etc/passwd", "http://host/x/"), "http://host/etc/passwd");
}

TEST(FileName, Parts)
{
    const struct {
        const char *name, *folder, *inFolder, *extension, *asSmi;
    } cases[] = {
        { "/x.y/a.b.MKV", "/x.y/", "a.b.MKV", ".MKV", "/x.y/a.b.smi" },
        { "/x.y/a", "/x.y/", "a", "", "/x.y/a.smi" },
        { "/x/.hidden", "/x/", ".hidden", "", "/x/.hidden.smi" },
        { "a.avi", "", "a.avi", ".avi", "a.smi" },
        { "http://h.com/x/a.mp3?b=c.d", "http://h.com/x/", "a.mp3?b=c.d", ".mp3", "http://h.com/x/a.smi" },
        { "http://h.com", "http://h.com", "", "", "http://h.com.smi" },
    };
    for (const auto& each : cases) {
        EXPECT_EQ(FolderOfFile(QString(each.name)), each.folder) << each.name;
        EXPECT_EQ(NameInFolder(QString(each.name)), each.inFolder) << each.name;
        EXPECT_EQ(ExtensionOfFile(QString(each.name)), each.extension) << each.name;
        EXPECT_EQ(WithExtension(QString(each.name), u".smi"), each.asSmi) << each.name;
    }
}

TEST(FileName, Patterns)
{
    EXPECT_TRUE(MatchesPattern(u"Film.AVI", u"f*.avi"));
    EXPECT_TRUE(MatchesPattern(u"aab", u"a*ab"));
    EXPECT_TRUE(MatchesPattern(u"ÄÖ", u"ä?"));
    EXPECT_TRUE(MatchesPattern(u"😀.avi", u"?.avi"));
    EXPECT_TRUE(MatchesPattern(u"README", u"*.*"));
    EXPECT_FALSE(MatchesPattern(u"a.avi", u"a"));
    EXPECT_FALSE(MatchesPattern(u"a", u"a?"));
    EXPECT_FALSE(MatchesPattern(QString(20000, u'a'), u"*a*a*a*b")); // in no time
    EXPECT_TRUE(MatchesMask(u"a.mkv", u"*.avi; *.mkv"));
    EXPECT_FALSE(MatchesMask(u"a.m", u"*.avi;*.mkv;"));
    EXPECT_FALSE(MatchesMask(u"a.m", u""));
}

TEST(SearchKey, IsOneForEachCaseOfALetter)
{
    EXPECT_EQ(SearchKey(u"İstanbul IŞIK"), SearchKey(u"istanbul ışık"));
    EXPECT_EQ(SearchKey(QString("İSTANBUL").normalized(QString::NormalizationForm_D)), SearchKey(u"istanbul"));
    EXPECT_EQ(SearchKey(u"ISTANBUL"), SearchKey(u"istanbul"));
    EXPECT_EQ(SearchKey(u"أغنية قديمة"), SearchKey(u"اغنيه قديمه"));
    EXPECT_EQ(SearchKey(u"کتاب قدیمی"), SearchKey(u"كتاب قديمي")); // a Persian title, with Arabic letters in old tags
    EXPECT_EQ(SearchKey(u"Μαΐου, Ώρα"), SearchKey(u"ΜΑΙΟΥ, ωρα"));
    EXPECT_EQ(SearchKey(u"ＮＨＫ ガンダム～ｶﾞﾝﾀﾞﾑ"), SearchKey(u"nhk がんだむ〜がんだむ"));
    EXPECT_EQ(SearchKey(u"Édith Piaf, Mon Cœur"), SearchKey(u"edith piaf, mon coeur"));
    EXPECT_EQ(SearchKey(u"Tiếng Việt"), SearchKey(u"tieng viet"));
    EXPECT_EQ(SearchKey(u"Żółw, Łąka"), SearchKey(u"zolw, laka"));
    EXPECT_NE(SearchKey(u"ガ"), SearchKey(u"カ"));
}

TEST(CompareNatural, OrdersNamesAsPeopleDo)
{
    const QStringList sorted { "0 intro", "1.avi", "01b.avi", "2.avi", "10.avi", "a2", "A10", "Show 9", "show 10 (2)",
        "Show 10 (11)", "Show 10000000000000000000001", "Show x", "αγάπη", "Άγγελος", "Βράδυ", "έλα", "Ώρα", "第一集",
        "第二集", "第03集", "第九集", "第十集", "第十一集", "第二十集", "第一百零五集", "가2",
        QString("가9").normalized(QString::NormalizationForm_D), "가10" }; // as a Mac writes it
    QStringList names = sorted;
    std::shuffle(names.begin(), names.end(), std::mt19937(7));
    std::sort(names.begin(), names.end(), [](auto& first, auto& second) { return CompareNatural(first, second) < 0; });
    EXPECT_EQ(names, sorted);
    EXPECT_EQ(CompareNatural(u"Film 007", u"fILM 7"), 0);
    EXPECT_GT(CompareNatural(u"a1", u"a"), 0);
}

TEST(CompareNatural, HasNoCircles)
{
    std::mt19937 random(3);
    const QString alphabet = "019aB. ٣άΑ가第十二";
    const auto sign = [](int value) { return (value > 0) - (value < 0); };
    for (int i = 0; i < 50000; i++) {
        QString texts[3];
        for (QString& text : texts) {
            for (size_t length = random() % 5; length > 0; length--)
                text += alphabet[qsizetype(random() % size_t(alphabet.size()))];
        }
        const int first = sign(CompareNatural(texts[0], texts[1])), second = sign(CompareNatural(texts[1], texts[2]));
        ASSERT_EQ(first, -sign(CompareNatural(texts[1], texts[0])));
        ASSERT_EQ(first, sign(NaturalKey(texts[0]).compare(NaturalKey(texts[1]))))
            << qPrintable(texts[0] + '|' + texts[1]);
        if (first <= 0 && second <= 0) {
            ASSERT_EQ(sign(CompareNatural(texts[0], texts[2])), std::min(first, second))
                << qPrintable(texts[0] + '|' + texts[1] + '|' + texts[2]);
        }
    }
}
