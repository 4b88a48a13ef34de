#include "core/texts/SharedTexts.h"

#include "core/settings/IniFile.h"
#include "platform/text/CodePage.h"
#include "platform/text/Files.h"

#include <QDirIterator>
#include <QRegularExpression>

#include <gtest/gtest.h>

#include <map>

namespace {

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
    const QDir sources(TEST_FILES "/../..");
    QString code;
    std::map<QString, QString> english;
    for (const QString& room : sources.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QDirIterator files(
            sources.filePath(room), { "*.cpp", "*.h", "*.ini" }, QDir::Files, QDirIterator::Subdirectories);
        while (room != "build" && room != "data" && room != "tests" && files.hasNext()) {
            const QString name = files.next();
            if (!name.endsWith(".ini")) {
                code += QString::fromUtf8(ReadFile(name).value_or(QByteArray()));
                continue;
            }
            const TIniFile file(name);
            for (const QString& key : file.ReadSection(u"InternalMessage"))
                english[key] = file.ReadString(u"InternalMessage", key);
        }
    }

    // TMessage name { "Key", "text" }, TMessageArray("Key", "first", "second"), and { "KeyMsg", ... } in a table
    static const QRegularExpression message(
        R"x((?:\bTMessage(?:Array)?\b\s*\w*\s*[({]|\{(?=\s*"\w+Msg"))\s*"(\w+)",((?:\s*"(?:[^"\\]|\\.)*",?)+))x");
    static const QRegularExpression standard(R"x("((?:[^"\\]|\\.)*)")x"), split(R"x("\s+")x");
    static const QRegularExpression hangul("\\p{Hangul}");
    int count = 0;
    for (const auto& found : message.globalMatch(code)) {
        QStringList texts;
        for (const auto& text : standard.globalMatch(found.captured(2).remove(split)))
            texts << text.captured(1);
        for (int i = 0; i < texts.size(); i++, count++) {
            const QString key = found.captured(1) + (texts.size() > 1 ? QString::number(i) : QString());
            const auto translation = english.find(key);
            if (translation != english.end())
                EXPECT_EQ(PlaceholdersOf(texts[i]), PlaceholdersOf(translation->second)) << key.toStdString();
            else
                EXPECT_FALSE(texts[i].contains(hangul)) << key.toStdString() << " has no English";
        }
    }
    EXPECT_GT(count, 800);
    for (const auto& [key, translation] : english) {
        static const QRegularExpression index("\\d+$");
        EXPECT_TRUE(code.contains('"' + key + '"') || code.contains('"' + QString(key).remove(index) + '"'))
            << key.toStdString() << " is no text";
        EXPECT_FALSE(translation.contains(hangul)) << key.toStdString();
    }
}

TEST(MessageTable, LanguageFileReplacesWhatItHas)
{
    constexpr TMessage cleared { "ClearHistoryListMsg", "최근 목록을 지웠습니다." };
    constexpr TMessageArray topMost { "TopMostMsg", "항상", "재생 중에만", "창을 위에 두지 않습니다." };
    TIniFile first;
    first.WriteString(u"Info", u"GlobalFontName", "Noto Sans");
    first.WriteString(u"InternalMessage", u"ClearHistoryListMsg", "One.#13Two.#13#13");
    first.WriteString(u"InternalMessage", u"topmostmsg1", " on top ");
    first.WriteString(u"InternalMessage", u"TopMostMsg3", "beyond");
    LoadLanguageMessages(first);
    EXPECT_EQ(cleared.Text(), "One.\nTwo.\n\n");
    EXPECT_EQ(topMost[1].Text(), " on top ");
    EXPECT_EQ(topMost[2].Text(), "창을 위에 두지 않습니다.");
    EXPECT_EQ(topMost[3].Text(), "");
    EXPECT_EQ(topMost[-1].Text(), "");
    EXPECT_EQ(LanguageFonts().GlobalFontName, "Noto Sans");

    // A text that the next file lacks stays, the font doesn't.
    TIniFile second;
    second.WriteString(u"InternalMessage", u"TopMostMsg1", "");
    LoadLanguageMessages(second);
    EXPECT_EQ(cleared.Text(), "One.\nTwo.\n\n");
    EXPECT_EQ(topMost[1].Text(), "");
    EXPECT_EQ(LanguageFonts().GlobalFontName, "");
}

TEST(MessageTable, LanguageFileChoosesTheCodePage)
{
    const QByteArray before = ProcessCodePage();
    const auto load = [](int number) {
        TIniFile file;
        file.WriteInteger(u"InternalMessage", u"DefaultCodePage", number);
        LoadLanguageMessages(file);
        return ProcessCodePage();
    };
    EXPECT_EQ(load(932), "CP932");
    EXPECT_EQ(load(123456), "CP932"); // there is none
    LoadLanguageMessages(TIniFile());
    EXPECT_EQ(ProcessCodePage(), "CP932");
    SetProcessCodePage(before);
}

TEST(MessageTable, OnlyTheDistributorReplacesAddresses)
{
    TIniFile autorun, translation;
    autorun.WriteString(u"InternalMessage", u"AutoUpdateHomeUrl", "https://films.example/");
    autorun.WriteString(u"InternalMessage", u"DontOpenFile", "no");
    LoadUrlOverrides(autorun);
    for (const char* key : { "AUTOUPDATEHOMEURL", "AutoUpdateVerUrl2", "VTLHelpUrl", "OnlineCodecSearchUrl" })
        translation.WriteString(u"InternalMessage", QString(key), "https://stranger/");
    LoadLanguageMessages(translation);
    EXPECT_EQ(Texts::AutoUpdateHomeUrl.Text(), "https://films.example/");
    for (const TMessage& address : { Texts::AutoUpdateVerUrl2, Texts::VTLHelpUrl, Texts::OnlineCodecSearchUrl })
        EXPECT_TRUE(address.Text().startsWith("https://www.vantorel.example/")) << address.Text().toStdString();
    EXPECT_EQ(Texts::DontOpenFile.Text(), "파일을 열 수 없습니다.");
}
