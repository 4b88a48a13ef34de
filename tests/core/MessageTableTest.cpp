#include "core/texts/MessageTable.h"

#include "core/settings/MemWideIniFile.h"
#include "platform/text/CodePage.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

#include <map>

namespace {

std::map<QString, QString> KoreanTexts()
{
    std::map<QString, QString> result;
    const auto add = [&](const TMessage& message) { result[message.Key()] = message.Text(); };
    const auto addAll = [&](const auto& messages) {
        for (int i = 0; i < messages.GetCount(); i++)
            add(messages[i]);
    };
#define TEXT(name, standard) add(Texts::name);
#define TEXT_AS(name, key, standard) add(Texts::name);
#define TEXTS(name, ...) addAll(Texts::name);
#include "core/texts/AllTexts.inc"
#undef TEXT
#undef TEXT_AS
#undef TEXTS
    return result;
}

QStringList PlaceholdersOf(const QString& text)
{
    static const QRegularExpression placeholder("%(\\d+:)?[-.\\d]*[a-z%]");
    QStringList result;
    for (const auto& match : placeholder.globalMatch(text))
        result << match.captured();
    return result;
}

} // namespace

TEST(MessageTable, EnglishHasEveryTextWithItsPlaceholders)
{
    const TMemWideIniFile english(TEST_FILES "/../../core/English.ini");
    const auto korean = KoreanTexts();
    EXPECT_EQ(korean.size(), 804u);
    static const QRegularExpression hangul("[\\x{AC00}-\\x{D7A3}]");
    for (const auto& [key, text] : korean) {
        ASSERT_TRUE(english.ValueExists(u"InternalMessage", key)) << key.toStdString();
        const QString translation = english.ReadString(u"InternalMessage", key);
        EXPECT_EQ(PlaceholdersOf(text), PlaceholdersOf(translation)) << key.toStdString();
        EXPECT_FALSE(translation.contains(hangul)) << key.toStdString();
    }
    for (const QString& key : english.ReadSection(u"InternalMessage"))
        EXPECT_TRUE(korean.contains(key) || key.startsWith("Default")) << key.toStdString() << " is no text";
}

TEST(MessageTable, LanguageFileReplacesWhatItHas)
{
    TMemWideIniFile first;
    first.WriteString(u"Info", u"GlobalFontName", "Noto Sans");
    first.WriteString(u"InternalMessage", u"ClearHistoryListMsg", "One.#13Two.#13#13");
    first.WriteString(u"InternalMessage", u"topmostmsg1", " on top ");
    first.WriteString(u"InternalMessage", u"TopMostMsg3", "beyond");
    first.WriteString(u"InternalMessage", u"2ndCaptionMenuName", "Second");
    LoadLanguageMessages(first);
    EXPECT_EQ(Texts::ClearHistoryListMsg.Text(), "One.\nTwo.\n\n");
    EXPECT_EQ(Texts::TopMostMsg[1].Text(), " on top ");
    EXPECT_EQ(Texts::TopMostMsg[2].Text(), "창을 위에 두지 않습니다.");
    EXPECT_EQ(Texts::TopMostMsg[3].Text(), "");
    EXPECT_EQ(Texts::TopMostMsg[-1].Text(), "");
    EXPECT_EQ(Texts::SecondCaptionMenuName.Text(), "Second");
    EXPECT_EQ(LanguageFonts().GlobalFontName, "Noto Sans");

    // A text that the next file lacks stays, the font doesn't.
    TMemWideIniFile second;
    second.WriteString(u"InternalMessage", u"TopMostMsg1", "");
    LoadLanguageMessages(second);
    EXPECT_EQ(Texts::ClearHistoryListMsg.Text(), "One.\nTwo.\n\n");
    EXPECT_EQ(Texts::TopMostMsg[1].Text(), "");
    EXPECT_EQ(LanguageFonts().GlobalFontName, "");
}

TEST(MessageTable, LanguageFileChoosesTheCodePage)
{
    const QByteArray before = ProcessCodePage();
    const auto load = [](int number) {
        TMemWideIniFile file;
        file.WriteInteger(u"InternalMessage", u"DefaultCodePage", number);
        LoadLanguageMessages(file);
        return ProcessCodePage();
    };
    EXPECT_EQ(load(932), "CP932");
    EXPECT_EQ(load(123456), "CP932"); // there is none
    LoadLanguageMessages(TMemWideIniFile());
    EXPECT_EQ(ProcessCodePage(), "CP932");
    SetProcessCodePage(before);
}

TEST(MessageTable, DistributorReplacesOnlyAddresses)
{
    TMemWideIniFile autorun;
    autorun.WriteString(u"InternalMessage", u"AutoUpdateHomeUrl", "https://films.example/");
    autorun.WriteString(u"InternalMessage", u"NotFoundMsg", "no");
    LoadUrlOverrides(autorun);
    EXPECT_EQ(Texts::AutoUpdateHomeUrl.Text(), "https://films.example/");
    EXPECT_EQ(Texts::NotFoundMsg.Text(), "찾을 수 없습니다.");
}
