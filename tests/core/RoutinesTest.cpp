// The small routines about files, addresses and languages.
#include "core/AppPaths.h"
#include "core/Browser.h"
#include "core/CompanionFiles.h"
#include "core/Extensions.h"
#include "core/texts/CharacterSets.h"
#include "core/texts/LanguageFile.h"
#include "platform/text/Files.h"
#include "tests/FreshMachine.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

class PlayerFolders : public testing::Test {
protected:
    PlayerFolders()
    {
        SetFoldersForTests(Program, User);
        MakeFolders(User);
    }

    void Make(const QString& name, QByteArrayView content = "")
    {
        MakeFolders(name.left(name.lastIndexOf('/')));
        ASSERT_TRUE(WriteFile(name, content));
    }

    QTemporaryDir folder;
    QString Program = folder.path() + "/program/";
    QString User = folder.path() + "/user/";
};

} // namespace

TEST_F(PlayerFolders, PathsOfThePlayersOwnFilesMoveWithIt)
{
    Make(Program + "data/Skin/Dark.vsf");
    Make(User + "Albums/mine.vpl");
    EXPECT_EQ(MakeAppRelativePath(Program + "data/Skin/Dark.vsf"), "Skin/Dark.vsf");
    EXPECT_EQ(MakeAppRelativePath(User + "Albums/mine.vpl"), "Albums/mine.vpl");
    EXPECT_EQ(MakeAppRelativePath("/home/me/film.mkv"), "/home/me/film.mkv");

    const struct {
        QString Stored, Expanded;
    } cases[] = {
        { "Skin/Dark.vsf", Program + "data/Skin/Dark.vsf" },
        { "./skin\\dark.vsf", Program + "data/Skin/Dark.vsf" },
        { "Albums/mine.vpl", User + "Albums/mine.vpl" },
        { "new.vpl", User + "new.vpl" },
        { "/home/me/film.mkv", "/home/me/film.mkv" },
        { "http://radio.example/a.m3u", "http://radio.example/a.m3u" },
        { "", "" },
    };
    for (const auto& test : cases)
        EXPECT_EQ(ExpandAppRelativePath(test.Stored), test.Expanded) << test.Stored.toStdString();

    EXPECT_EQ(DisplayNameOfPath("/films/a:b\\c.mkv"), "a:b\\c.mkv");
    EXPECT_EQ(DisplayNameOfPath("/films/Trip/VIDEO_TS/VIDEO_TS.IFO"), "Trip");
    EXPECT_EQ(DisplayNameOfPath("zip:///films/trip.zip,2"), "trip.zip (3)");
    EXPECT_EQ(DisplayNameOfPath("http://radio.example/a.m3u"), "http://radio.example/a.m3u");
    EXPECT_EQ(DisplayNameOfPath("http://me:a%2Fb@host/%EB%B0%94%EB%8B%A4%20%0A.mp4"), "http://me@host/바다 %0A.mp4");
}

TEST_F(PlayerFolders, ALocaleWithoutAFileGetsEnglish)
{
    const QString languages = Program + "data/Language/";
    Make(languages + "English.ini", "[Info]\nGlobalFontSize=0\n");
    Make(languages + "Spanish.ini", "[Info]\nGlobalFontSize=0\n");
    Make(languages + "Thai.ini");
    EXPECT_EQ(LanguageFileFor(QLocale(QLocale::Korean)), "");
    EXPECT_EQ(LanguageFileFor(QLocale(QLocale::Spanish, QLocale::Mexico)), languages + "Spanish.ini");
    EXPECT_EQ(LanguageFileFor(QLocale(QLocale::German)), languages + "English.ini");
    EXPECT_EQ(LanguageFileFor(QLocale(QLocale::Thai)), languages + "English.ini");
    Make(User + "Language/default.ini", "[Info]\nGlobalFontSize=0\n");
    EXPECT_EQ(LanguageFileFor(QLocale(QLocale::Spanish)), User + "Language/default.ini");
}

TEST(Extensions, WholeEntriesCount)
{
    const struct {
        QString Mask, Extension;
        bool Matches;
    } cases[] = {
        { "MP3;AAC", "*.mp3", true },
        { "*.avi; *.mkv", ".MKV", true },
        { "MP?", "mp3", true },
        { "M*", "mka", true },
        { "MP4;MKV", "m", false },
        { "MP", "MP3", false },
        { "*", "", false },
        { ";;", "", false },
    };
    for (const auto& test : cases)
        EXPECT_EQ(MatchesExtensionMask(test.Mask, test.Extension), test.Matches)
            << test.Mask.toStdString() << " " << test.Extension.toStdString();
}

TEST_F(PlayerFolders, AFileOfASeriesBringsTheOthers)
{
    const QString films = folder.path() + "/films/";
    for (const char* name : { "Show 10.avi", "Show 9.avi", "show_1.mkv", "Show 1.smi", "Show 1.avi", "Other 2.avi",
             "Show 2.zip", "Show 5.m3u", "Show 6.m3u", "._Show 3.avi", "7.avi", "8.avi" })
        Make(films + name);
    MakeFolders(films + "Show 4.avi");

    const auto companions = [&](const QString& name, bool wholeFolder) {
        TTextList list;
        list.Add(films + name);
        AddFolderFilesFor(list, wholeFolder, "*.avi;*.ifo;*.mkv;*.vob;*.zip;*.m3u", "smi;srt");
        QStringList names;
        for (int i = 0; i < list.GetCount(); i++)
            names << list.Get(i).mid(films.size());
        return names.join('|').toStdString();
    };
    EXPECT_EQ(companions("Show 1.avi", false), "Show 1.avi|Show 9.avi|Show 10.avi|show_1.mkv");
    EXPECT_EQ(companions("7.avi", false), "7.avi");
    EXPECT_EQ(companions("Show 5.m3u", false), "Show 5.m3u"); // a list names its own films
    EXPECT_EQ(companions("Show 1.smi", true), "Show 1.smi");
    EXPECT_EQ(companions("VIDEO_TS.IFO", true), "VIDEO_TS.IFO"); // the disc, of which the others are pieces
    EXPECT_EQ(companions("Show 4.avi", true), "Show 4.avi");     // a folder holds its own films
    EXPECT_EQ(companions("7.avi", true),
        "7.avi|8.avi|Other 2.avi|Show 1.avi|Show 5.m3u|Show 6.m3u|Show 9.avi|Show 10.avi|show_1.mkv");

    const QString second = QString("나무 2.avi").normalized(QString::NormalizationForm_D); // as a Mac writes it
    Make(films + "나무 1.avi");
    Make(films + second);
    EXPECT_EQ(companions("나무 1.avi", false), "나무 1.avi|" + second.toStdString());
    for (const char* name : { "旅　第９話.avi", "旅　第１０話.avi" })
        Make(films + name);
    EXPECT_EQ(companions("旅　第９話.avi", false), "旅　第９話.avi|旅　第１０話.avi");

    for (const char* name : { "VTS_01_0.IFO", "VTS_01_1.VOB", "VTS_02_0.IFO", "VTS_02_1.VOB" })
        Make(films + name);
    EXPECT_EQ(companions("VTS_01_1.VOB", false), "VTS_01_1.VOB|VTS_02_1.VOB"); // each film once
    EXPECT_EQ(companions("VTS_01_0.IFO", false), "VTS_01_0.IFO|VTS_02_0.IFO");
}

TEST_F(PlayerFolders, TheBrowserGetsOneWebAddress)
{
    const QString log = folder.path() + "/opened";
    Make(Program + "xdg-open", "#!/bin/sh\nprintf '%s|' $# \"$@\" > \"" + log.toUtf8() + "\"\n");
    QFile::setPermissions(Program + "xdg-open", QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", Program.toUtf8() + ':' + path);

    EXPECT_FALSE(OpenUrlInBrowser("file:///etc/passwd"));
    EXPECT_FALSE(OpenUrlInBrowser("--version"));
    EXPECT_FALSE(OpenUrlInBrowser("http:"));
    EXPECT_TRUE(OpenUrlInBrowser("https://a.example/?q=$(id)&r=;ls"));
    Until([&] { return !ReadFile(log).value_or("").isEmpty(); });
    EXPECT_EQ(ReadFile(log).value_or(""), "1|https://a.example/?q=$(id)&r=;ls|");

    // A desktop without a browser says so when it has looked everywhere.
    Make(Program + "xdg-open", "#!/bin/sh\nexit 3\n");
    QString unopened;
    NothingOpens = [&](const QString& name) { unopened = name; };
    OpenOnDesktop("/film 1.html");
    Until([&] { return !unopened.isEmpty(); });
    EXPECT_EQ(unopened, "/film 1.html");
    NothingOpens = {};
    qputenv("PATH", path);
}

TEST(CharacterSets, CodePages)
{
    EXPECT_EQ(CharsetToCodePage(204), "CP1251");
    EXPECT_EQ(CharsetToCodePage(1), CodePageOfLocale());
    EXPECT_EQ(CodePageOfLocale(QLocale(QLocale::Chinese, QLocale::Taiwan)), "CP950");
    EXPECT_EQ(CodePageOfLocale(QLocale(QLocale::Russian)), "CP1251");
    EXPECT_EQ(CodePageOfLocale(QLocale(QLocale::French)), "CP1252");
}
