// Lists as people have them, and lists that we write, read back.
#include "playlist/PlayListReader.h"
#include "playlist/PlayListWriter.h"

#include "platform/text/CodePage.h"
#include "platform/text/Files.h"

#include <QTemporaryDir>
#include <QXmlStreamReader>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {

QStringList Shown(const std::optional<TListContent>& list)
{
    QStringList lines;
    for (const TPlayListEntry& entry : list.value_or(TListContent()).Entries)
        lines += entry.FileName + (entry.Title.isEmpty() ? "" : "|" + entry.Title);
    return lines;
}

} // namespace

TEST(ListReader, EveryFormat)
{
    struct TCase {
        QString List;
        QByteArray Text;
        QStringList Entries;
    } const cases[] = {
        { "/m/a.m3u",
            "#EXTM3U\r\n#EXTINF:213,Artist - Song\r\nsong.mp3 \r\n# a remark\r\n \r\nwith #EXT inside.mp3\r\n",
            { "/m/song.mp3|Artist - Song", "/m/with #EXT inside.mp3" } },
        { "/m/a.m3u", "#EXTINF:-1 tvg-name=\"A, B\",Radio\n#EXTVLCOPT:x=1,2\nhttp://h/s\n..\\b\\c.mp3\nC:\\x.mp3",
            { "http://h/s|Radio", "/b/c.mp3", "/x.mp3" } },
        { "/m/a.m3u", "#EXTINF:1,Gone\n#gone.mp3\nhere.mp3\n#EXTINF:1,One\n#KODIPROP:k=http://h/l\none.mp3\n",
            { "/m/here.mp3", "/m/one.mp3|One" } },
        { "/m/a.m3u", "#EXTINF:-1,Radio\n# http://h/about\nhttp://h/s\n", { "http://h/s|Radio" } },
        { "http://h/get.php", "\xEF\xBB\xBF#EXTM3U\n#EXTINF:-1,Radio\nhttp://h/s\n", { "http://h/s|Radio" } },
        { "/m/live.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:6\n#EXTINF:6,\n1.ts\n", {} },
        { "/m/a.pls", "[playlist]\nfile1=a.mp3\nTitle1=One\nFile2=/x/b.mp3\nFile4=d.mp3\n",
            { "/m/a.mp3|One", "/x/b.mp3", "/m/d.mp3" } },
        { "/m/a.pls", " File1=a.mp3\nFile2=b.mp3\n", { "/m/a.mp3", "/m/b.mp3" } },
        { "/m/a.ram", " rtsp://h/a.rm \n.RMF\nb.rm", { "rtsp://h/a.rm", "/m/b.rm" } },
        { "/m/a.cue",
            "PERFORMER \"Band\"\nTITLE \"Album\"\nFILE \"a.flac\" WAVE\n TRACK 01 AUDIO\n  TITLE \"One\"\n"
            "  INDEX 01 00:00:00\n TRACK 02 AUDIO\n  TITLE \"Two (12\" Mix)\"\n  PERFORMER \"Guest\"\n  INDEX 00 "
            "03:58:00\n"
            "  INDEX 01 04:00:00\nFILE \"b.flac\" WAVE\n TRACK 03 AUDIO\n  INDEX 01 00:00:00\n",
            { "<0,240>/m/a.flac|Band - One", "<240,0>/m/a.flac|Guest - Two (12\" Mix)", "<0,0>/m/b.flac|Band" } },
        { "/m/a.cue",
            "FILE my a.wav WAVE\nTRACK 01 AUDIO\nTITLE One more\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nINDEX 01 "
            "00:07:74\n",
            { "<0,7.987>/m/my a.wav|One more", "<7.987,0>/m/my a.wav" } },
        { "/m/a.cue", // the pause stands at the end of the file before, and is heard
            "FILE \"1.wav\" WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nINDEX 00 00:14:00\n"
            "FILE \"2.wav\" WAVE\nINDEX 01 00:00:00\nTRACK 03 AUDIO\nINDEX 00 00:09:00\nINDEX 01 00:10:00\n",
            { "<0,0>/m/1.wav", "<0,10>/m/2.wav", "<10,0>/m/2.wav" } },
        { "/m/a.asx",
            "<ASX version=\"3.0\"><Title>Station</Title>\n<Entry><title>\"A &amp; B\"</title>\n<ref href = "
            "\"\nhttp://h/a?x=1&amp;y=2\"/>"
            "<MoreInfo href=\"http://h/more\"/></Entry><entry><REF HREF='c.wma'><title>C</title></entry><!-- "
            "mms://h/no -->",
            { "http://h/a?x=1&y=2|A & B", "/m/c.wma|C" } },
        { "/m/a.wax", "[Reference]\nRef1=http://h/a.asf?MSWMExt=.asf\nRef2=mms://h/b\n",
            { "http://h/a.asf?MSWMExt=.asf", "mms://h/b" } },
        { "/m/a.url", "[InternetShortcut]\nURL=http://h/film.avi\nIconFile=http://h/i.ico\n", { "http://h/film.avi" } },
        { "/m/film.wmv", QByteArray("<ref href=\"a.wmv\">\0", 20), {} }, // media
    };
    for (const TCase& tried : cases) {
        const QString extension = tried.List.sliced(tried.List.lastIndexOf('.'));
        EXPECT_EQ(Shown(ReadList(tried.Text, tried.List, extension)), tried.Entries) << tried.Text.toStdString();
        for (qsizetype cut = 0; cut < tried.Text.size(); cut++) // whatever it holds: no fault, no hang
            ReadList(tried.Text.first(cut), tried.List, extension);
    }
}

TEST(ListReader, LengthsOfOtherPlayersAreSeconds)
{
    const auto length = [](const QByteArray& more) {
        return ReadList("File1=a\nLength1=213\n" + more, "/a.pls", ".PLS")->Entries[0].LengthMs;
    };
    EXPECT_EQ(length(""), 213'000);
    EXPECT_EQ(length("Played1=0"), 213);
}

TEST(ListReader, WebListsNameNothingOfThisMachine)
{
    const QByteArray list =
        "//VTL-WDM\n/etc/passwd\nfile:///etc/passwd\nzip:///home/x.zip,1\ncda://1\nsong.mp3\nhttps://o/x";
    EXPECT_EQ(Shown(ReadList(list, "http://h/radio/list.m3u", ".M3U")),
        (QStringList { "http://h/etc/passwd", "http://h/radio/song.mp3", "https://o/x" }));
    EXPECT_EQ(Shown(ReadList("//VTL-WDM\n", "/m/list.m3u", ".M3U")), QStringList("//VTL-WDM"));
}

TEST(ListReader, TheLoginOfAWebListServesItsServerAlone)
{
    const QByteArray list =
        "a.mp3\nhttp://H:81/b.mp3?x=1\nhttp://you@h:81/c\nhttp://h/d\nhttps://h:81/e\nhttp://o:81/f";
    EXPECT_EQ(Shown(ReadList(list, "http://me:p%40ss@h:81/x/list.m3u", ".M3U")),
        (QStringList { "http://me:p%40ss@h:81/x/a.mp3", "http://me:p%40ss@h:81/b.mp3?x=1", "http://you@h:81/c",
            "http://h/d", "https://h:81/e", "http://o:81/f" }));
}

// An entry takes a hundred times as much memory as the shortest line.
TEST(ListReader, AMillionLinesAreNoList)
{
    const auto entries = [](int lines) {
        return int(ReadList(QByteArray("a\n").repeated(lines), "/m/a.m3u", ".M3U")->Entries.size());
    };
    EXPECT_EQ(entries(100'000), 100'000);
    EXPECT_LT(entries(1'000'000), 1'000'000);
}

TEST(ListReader, BlankLinesCostNothing)
{
    const auto mostTaken = [] {
        rusage taken {};
        getrusage(RUSAGE_SELF, &taken);
        return taken.ru_maxrss / 1024; // MB
    };
    const auto before = mostTaken();
    EXPECT_EQ(Shown(ReadList("File1=a\n" + QByteArray(20 << 20, '\n'), "/m/a.pls", ".PLS")), QStringList("/m/a"));
    EXPECT_LT(mostTaken() - before, 300);
}

TEST(ListReader, TellsEncodingsApart)
{
    const QString name = "봄날은 간다.mp3";
    const QByteArray stray = "\xC7\xD1.mp3\n"; // in a UTF-8 list one name isn't
    EXPECT_EQ(Shown(ReadList(name.toUtf8(), "/m/a.m3u", ".M3U")), QStringList("/m/" + name));
    EXPECT_EQ(Shown(ReadList(BytesInCodePage(name, "CP949"), "/m/a.m3u", ".M3U")), QStringList("/m/" + name));
    EXPECT_EQ(Shown(ReadList(stray + name.toUtf8(), "/m/a.m3u", ".M3U")),
        (QStringList { QString("/m/") + QChar(0xDCC7) + QChar(0xDCD1) + ".mp3", "/m/" + name }));

    const QByteArray before = ProcessCodePage();
    SetProcessCodePage("CP1252");
    const std::pair<QString, const char*> others[] = { { "Кино - Группа крови.mp3", "CP1251" },
        { "千と千尋の神隠し.avi", "CP932" }, { "邓丽君 - 月亮代表我的心.mp3", "CP936" },
        { "Sigur Rós - Sæglópur.mp3", "CP1252" } }; // could be Polish
    for (const auto& [other, codePage] : others)
        EXPECT_EQ(Shown(ReadList(BytesInCodePage(other, codePage), "/m/a.m3u", ".M3U")), QStringList("/m/" + other));
    SetProcessCodePage(before);
}

// One or two letters make sense in many code pages.
TEST(ListReader, FilesThatAreThereTellTheCodePage)
{
    const QTemporaryDir folder;
    const QByteArray before = ProcessCodePage();
    const std::pair<QString, const char*> names[] = { { "Юг", "CP1251" }, { "涙", "CP932" }, { "英雄", "CP936" },
        { "강", "CP949" }, { "Łódź", "CP1250" }, { "Äpfel", "CP1252" } };
    for (const char* own : { "CP1252", "CP949", "CP1251" }) {
        SetProcessCodePage(own);
        for (const auto& [name, codePage] : names) {
            const QString file = folder.filePath(name + ".flac");
            ASSERT_TRUE(WriteFile(file, ""));
            EXPECT_EQ(Shown(ReadList(BytesInCodePage(name + ".flac", codePage), folder.filePath("a.m3u"), ".M3U")),
                QStringList(file));
            const QString sheet =
                "FILE \"" + name + ".wav\" WAVE\nTRACK 01 AUDIO\nTITLE \"" + name + "\"\nINDEX 01 00:00:00";
            const auto tracks = ReadList(BytesInCodePage(sheet, codePage), folder.filePath("a.cue"), ".CUE");
            EXPECT_EQ(tracks->Entries.at(0).Title, name) << own;
        }
    }
    SetProcessCodePage(before);
}

// Many players write names as addresses have them. Some files are called so, too.
TEST(ListReader, FindsFilesByEncodedNames)
{
    const QTemporaryDir folder;
    const QString here = folder.path() + '/';
    ASSERT_TRUE(MakeFolders(here + "sub dir"));
    for (const char* name : { "sub dir/100% 가.mp3", "a%20b.mp3", "a b.mp3", "50%.mp3" })
        ASSERT_TRUE(WriteFile(here + name, "x"));
    const QString other = "sub%20dir/100%25%20%ea%b0%80.mp3";
    const QStringList found { here + "sub dir/100% 가.mp3", here + "a%20b.mp3", here + "50%.mp3", here + "no%20.mp3" };
    const QString names[] = { other, "a%20b.mp3", "file://" + here + "50%.mp3", "no%20.mp3" };
    const struct {
        const char *Extension, *Entry;
    } formats[] = { { ".M3U", "%2\n" }, { ".PLS", "File%1=%2\n" }, { ".ASX", "<ref href=\"%2\"/>" },
        { ".RAM", "%2\n" } };
    for (const auto& [extension, entry] : formats) {
        QString text;
        int number = 0;
        for (const QString& name : names)
            text += QString(entry).replace("%1", QString::number(++number)).replace("%2", name);
        EXPECT_EQ(Shown(ReadList(text.toUtf8(), here + "list", extension)), found) << extension;
    }
    EXPECT_EQ(
        Shown(ReadList(QString(here + other).replace('/', '\\').toUtf8(), "/elsewhere/list", ".M3U")), found.first(1));
}

TEST(ListReader, FindsTheDisksOfAnotherSystem)
{
    const QTemporaryDir disk;
    const QString songs = disk.path() + "/Music/Old/";
    ASSERT_TRUE(MakeFolders(songs) && MakeFolders(disk.path() + "/Lists") && WriteFile(songs + "2.mp3", ""));
    const auto read = [&](const QByteArray& list) {
        return Shown(ReadList(list, disk.path() + "/Lists/a.m3u", ".M3U"));
    };
    EXPECT_EQ(read("D:\\Music\\Old\\2.mp3\nfile:///d:/Music/Old/3.mp3\nE:\\x.mp3"),
        (QStringList { songs + "2.mp3", songs + "3.mp3", "/x.mp3" }));
    EXPECT_EQ(read("\\music\\old\\2.MP3"), QStringList(disk.path() + "/music/old/2.MP3")); // opening ignores the case
}

// Programs write a sheet before they pack the sound, and people rename and move both.
TEST(ListReader, SheetsFindTheirSound)
{
    const QTemporaryDir folder;
    const QString here = folder.path() + '/';
    ASSERT_TRUE(MakeFolders(here + "CD1"));
    for (const char* name : { "disc.flac", "disc.txt", "CD1/Two.ape", "sheet.mp3", "x y.wav", "x y.flac" })
        ASSERT_TRUE(WriteFile(here + name, "x"));
    const struct {
        const char *Named, *Found;
    } cases[] = {
        { "disc.wav", "disc.flac" },
        { "C:\\EAC\\Disc.flac", "disc.flac" },
        { "D:\\rips\\disc.wav", "disc.flac" },
        { "CD1\\two.wav", "CD1/Two.ape" },
        { "x y.wav", "x y.wav" },
        { "CDImage.wav", "sheet.mp3" },
    };
    for (const auto& [named, found] : cases) {
        const QByteArray sheet = QByteArray("FILE \"") + named + "\" WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\n";
        EXPECT_EQ(Shown(ReadList(sheet, here + "sheet.cue", ".CUE")), QStringList("<0,0>" + here + found)) << named;
    }
}

TEST(ListWriter, WhatIsWrittenReadsBackTheSame)
{
    const QTemporaryDir folder;
    const QString here = folder.path() + '/';
    std::vector<TPlayListEntry> entries;
    for (const QString& name : { here + "노래.mp3", here + "Sub/b & <c> \"d\".mp3", here + "#1.mp3", here + "a\\b.mp3",
             here + " blank.mp3", here + "two\nlines.mp3", here + "~x.mp3", here + QChar(0xDCFF) + ".mp3",
             here + "50%20.mp3", QString("/elsewhere/e.mp3"), QString("http://h/s?a=1&amp=2"),
             QString("<30,95>/x/f.mp3"), QString("//VTL-DVD") })
        entries.push_back({ name, "Title & <" + QString::number(entries.size()), entries.size() % 2 == 1, 1500 });

    for (const char* extension : { ".asx", ".m3u", ".pls", ".vpl" }) {
        QString name = here + "list" + extension, error;
        ASSERT_TRUE(WriteListFile(TListFormat::ByExtension, name, entries, 2, &error)) << error.toStdString();
        const auto list = ReadListFile(name);
        ASSERT_TRUE(list) << extension;
        ASSERT_EQ(list->Entries.size(), entries.size()) << extension;
        const bool isPls = name.endsWith("ls") || name.endsWith("vpl");
        for (size_t i = 0; i < entries.size(); i++) {
            EXPECT_EQ(list->Entries[i].FileName, entries[i].FileName) << extension;
            EXPECT_EQ(list->Entries[i].Title, entries[i].Title) << extension;
            EXPECT_EQ(list->Entries[i].LengthMs, isPls ? 1500 : 0) << extension;
            EXPECT_EQ(list->Entries[i].Played, isPls && entries[i].Played) << extension;
        }
        EXPECT_EQ(list->CurrentIndex, name.endsWith("vpl") ? 2 : -1);
    }
    QXmlStreamReader xml(ReadFile(here + "list.asx").value());
    while (!xml.atEnd())
        xml.readNext();
    EXPECT_FALSE(xml.hasError()) << xml.errorString().toStdString();
}

TEST(ListWriter, ListsThatMoveTogetherWithTheirSongsStillDo)
{
    const QTemporaryDir folder;
    QString name = folder.filePath("Lists/a.m3u");
    ASSERT_TRUE(QDir(folder.path()).mkdir("Lists"));
    ASSERT_TRUE(WriteFile(name, "../Music/a.mp3\n/b.mp3\n./#1.mp3\n"));
    const std::vector<TPlayListEntry> entries = EntriesOfListFile(name);
    ASSERT_TRUE(WriteListFile(TListFormat::ByExtension, name, entries, -1));
    EXPECT_TRUE(ReadFile(name)->contains("\r\n../Music/a.mp3\r\n"));
    EXPECT_TRUE(ReadFile(name)->contains("\r\n/b.mp3\r\n"));
    EXPECT_TRUE(ReadFile(name)->contains("\r\n./#1.mp3\r\n"));
    EXPECT_EQ(Shown(ReadListFile(name)).first(), folder.filePath("Music/a.mp3|a.mp3"));
}

// Other programs know more of an entry than is read of it, and other disks come back.
TEST(ListWriter, WhatNobodyHasChangedIsWrittenAsItWasRead)
{
    const QTemporaryDir folder;
    QString name = folder.filePath("a.m3u"), elsewhere = folder.filePath("Other/b.m3u");
    ASSERT_TRUE(MakeFolders(folder.filePath("Other")) && MakeFolders(folder.filePath("Songs")));
    ASSERT_TRUE(WriteFile(folder.filePath("Songs/here.mp3"), ""));
    const QByteArray first = "#EXTINF:-1 group-title=\"A, B\",One\r\n#EXTVLCOPT:x=1\r\nhttp://h/1\r\n",
                     rest = "#EXTINF:214,Away\r\nD:\\a.mp3\r\n#EXTINF:9,Share\r\n\\\\nas\\b.mp3\r\n"
                            "#EXTINF:9,Here\r\nE:\\Songs\\here.mp3\r\n";
    const QByteArray head = "#EXTM3U url-tvg=\"http://h/e\"\r\n";
    ASSERT_TRUE(WriteFile(name, head + first + rest));
    TEntryList list;
    list.Insert(0, EntriesOfListFile(name), false);
    list.LearnTitle(1, "Tag");
    list.LeadOn(0, { "http://h/today", "Server 7" });
    ASSERT_TRUE(WriteListFile(TListFormat::ByExtension, name, list.Copy(), -1));
    EXPECT_EQ(ReadFile(name), head + first + rest);

    list.SetTitle(0, "Mine");
    list.Move(0, 3);
    ASSERT_TRUE(WriteListFile(TListFormat::ByExtension, name, list.Copy(), -1));
    EXPECT_EQ(ReadFile(name), head + rest + QByteArray(first).replace("One", "Mine"));

    ASSERT_TRUE(WriteListFile(TListFormat::ByExtension, elsewhere, list.Copy(), -1));
    const QByteArray copy = ReadFile(elsewhere).value();
    EXPECT_TRUE(copy.contains("\r\nD:\\a.mp3\r\n") && copy.contains("\r\n" + folder.path().toUtf8() + "/Songs/here"))
        << copy.toStdString();
}

TEST(ListWriter, FormatsToTheLetter)
{
    const QTemporaryDir folder;
    const std::vector<TPlayListEntry> entries { { folder.filePath("a.mp3"), {}, false, 61'500 } };
    const auto written = [&](TListFormat format, QString name, const QString& expectedName) {
        name = folder.filePath(name);
        EXPECT_TRUE(WriteListFile(format, name, entries, -1));
        EXPECT_EQ(name, folder.filePath(expectedName));
        return ReadFile(name).value_or(QByteArray());
    };
    const QByteArray pls =
        "[playlist]\r\nFile1=a.mp3\r\nTitle1=a.mp3\r\nLength1=61500\r\nPlayed1=0\r\nNumberOfEntries=1\r\n"
        "Version=2\r\n";
    EXPECT_EQ(written(TListFormat::Pls, "list", "list.PLS"), pls);
    EXPECT_EQ(written(TListFormat::ByExtension, "x.m3u8", "x.m3u8"), "#EXTM3U\r\n#EXTINF:61,a.mp3\r\na.mp3\r\n");
    const QByteArray own = written(TListFormat::ByExtension, "x.txt", "x.txt.VPL");
    EXPECT_TRUE(own.startsWith("\xFF\xFE"));
    EXPECT_EQ(TextFromFile(own), pls + "CurrentIndex=-1\r\n");
    EXPECT_EQ(written(TListFormat::Asx, "x", "x.ASX"),
        "<Asx Version = \"3.0\" >\r\n<Param Name = \"Name\" Value = \"PlayList\" "
        "/>\r\n<Entry>\r\n<Title>\"a.mp3\"</Title>\r\n"
        "<Ref href = \""
            + folder.filePath("a.mp3").toUtf8() + "\"/>\r\n</Entry>\r\n\r\n</Asx>\r\n");

    QString nowhere = folder.filePath("missing/x.pls"), error;
    EXPECT_FALSE(WriteListFile(TListFormat::Pls, nowhere, entries, -1, &error));
    EXPECT_FALSE(error.isEmpty());
}
