#include "platform/text/CodePage.h"

#include <gtest/gtest.h>

namespace {

const QString hangul = QStringLiteral("가나 film 😀");

QByteArray Utf16(const QString& text, bool bigEndian)
{
    QByteArray bytes;
    for (const QChar unit : QChar(0xFEFF) + text) {
        bytes += char(bigEndian ? unit.row() : unit.cell());
        bytes += char(bigEndian ? unit.cell() : unit.row());
    }
    return bytes;
}

} // namespace

TEST(CodePage, FindsOutWhatAFileIsWrittenIn)
{
    EXPECT_EQ(TextFromFile("\xEF\xBB\xBF" + hangul.toUtf8()), hangul);
    EXPECT_EQ(TextFromFile(hangul.toUtf8()), hangul);
    EXPECT_EQ(TextFromFile(Utf16(hangul, false)), hangul);
    EXPECT_EQ(TextFromFile(Utf16(hangul, true)), hangul);
    EXPECT_EQ(TextFromFile("\xB0\xA1\xB3\xAA"), QStringLiteral("가나")); // CP949
    EXPECT_EQ(TextFromFile(""), QString());
}

TEST(CodePage, WhatCannotBeConvertedIsReplacedAndTheRestSurvives)
{
    EXPECT_EQ(TextFromCodePage("\xB0\xA1\xFF\x61\xB0", "CP949"), QStringLiteral("가\uFFFDa\uFFFD"));
    EXPECT_EQ(BytesInCodePage(hangul, "CP949"), "\xB0\xA1\xB3\xAA film ?");
    EXPECT_EQ(TextFromCodePage("caf\xE9", "no such page"), QStringLiteral("café"));
    // A page with states has to end in its first one.
    EXPECT_EQ(BytesInCodePage(QStringLiteral("あ"), "ISO-2022-JP"), "\x1B$B$\"\x1B(B");
    EXPECT_EQ(TextFromCodePage(QByteArray(100000, '\xFF'), "CP949").size(), 100000);
}

TEST(CodePage, WesternTextIsReadableEverywhere)
{
    const struct {
        const char* Page;
        QByteArray Bytes;
        QString Text;
    } cases[] = {
        { "CP949", "Caf\xE9", "Café" },
        { "CP949", "\xC1ngel Jos\xE9", "Ángel José" }, // the first two bytes alone would be a Korean letter
        { "CP949", "It\x92s Mot\xF6rhead", "It’s Motörhead" },
        { "CP949", "\xB0\xA1\xB3\xAA \xB0", "가나 \uFFFD" }, // cut inside a letter
        { "CP932", "Bj\xF6rk", "Björk" },
        { "CP932", "\x89\xCC \x82\xA0", "歌 あ" },
        { "CP1251", "C'\xE8 Beyonc\xE9", "C'è Beyoncé" },
        { "CP1253", "Sigur R\xF3s - \xC1g\xE6tis byrjun", "Sigur Rós - Ágætis byrjun" },
        { "CP1255", "Beyonc\xE9", "Beyoncé" },
        { "CP1256", "El Ni\xF1o", "El Niño" },
        { "CP874", "Bj\xF6rk", "Björk" },
        { "CP1251", "Sting \xE8 Cher", "Sting и Cher" },
        { "CP1251", "DJ\xF8\xEA\xE0", "DJшка" },
        { "CP1253", "\xC7 \xE6\xF9\xDE (live)", "Η ζωή (live)" },
        { "CP1255", "\xF9\xEC\xE5\xED (DJ mix)", "שלום (DJ mix)" },
        { "CP1255", "Eminem \xE5Rihanna", "Eminem וRihanna" },
        { "CP1256", "\xE3\xD1\xCD\xC8\xC7 MP3", "مرحبا MP3" },
        { "CP874", "\xE0\xBE\xC5\xA7 (Live)", "เพลง (Live)" },
    };
    const QByteArray usual = ProcessCodePage();
    for (const auto& [page, bytes, text] : cases) {
        SetProcessCodePage(page);
        EXPECT_EQ(TextFromBytes(bytes), text) << page;
    }
    SetProcessCodePage(usual);
}

TEST(CodePage, BothKindsOfChineseAreReadable)
{
    const QByteArray usual = ProcessCodePage();
    for (const char* desktop : { "CP936", "CP950" }) {
        SetProcessCodePage(desktop);
        for (const QString text : { "第一集.mkv", "月亮代表我的心", "邓丽君 - 甜蜜蜜 (老歌)" })
            EXPECT_EQ(TextFromBytes(BytesInCodePage(text, "CP936")), text) << desktop;
        for (const QString text : { "第一集.mkv", "月亮代表我的心", "鄧麗君 - 島國之情歌" })
            EXPECT_EQ(TextFromBytes(BytesInCodePage(text, "CP950")), text) << desktop;
    }
    SetProcessCodePage("CP936");
    EXPECT_EQ(TextFromBytes(BytesInCodePage(u"紅樓夢", "CP936")), "紅樓夢"); // rare letters are no reason to leave it
    SetProcessCodePage(usual);
}

TEST(CodePage, LanguageFilesNumberThem)
{
    EXPECT_EQ(CodePageByNumber(949), "CP949");
    EXPECT_EQ(TextFromCodePage("\xC7", CodePageByNumber(1251)), QStringLiteral("З"));
    EXPECT_EQ(TextFromCodePage("\xA4\xA4", CodePageByNumber(950)), QStringLiteral("中"));
    EXPECT_EQ(TextFromCodePage("\xC7", CodePageByNumber(28595)), QStringLiteral("Ч"));
    EXPECT_TRUE(CodePageByNumber(-7).isEmpty());
}

TEST(CodePage, LongTextsAreCutBetweenCharacters)
{
    EXPECT_EQ(Shortened("ab😀", 4), "ab😀");
    EXPECT_EQ(Shortened("ab😀", 3), "ab");
}
