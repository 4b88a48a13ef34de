#include "playlist/Albums.h"
#include "platform/threads/Background.h"
#include "playlist/ClipboardList.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "tests/FreshMachine.h"

using namespace std::chrono_literals;

namespace {

std::string Described(const std::vector<TPlayListEntry>& entries)
{
    QStringList texts;
    for (const TPlayListEntry& entry : entries)
        texts += QString("%1|%2|%3|%4").arg(entry.FileName, entry.Title).arg(entry.LengthMs).arg(entry.Played);
    return texts.join(' ').toStdString();
}

class Albums : public FreshMachine {
protected:
    Albums()
    {
        MakeFolders(PlayListFolder());
        Restart();
    }
    ~Albums() override
    {
        albums.reset();
        BackgroundEnded(60s);
    }

    void Restart(bool waits = true)
    {
        albums.reset();
        list.emplace();
        list->Play = [this](const TPlayListEntry& entry) { played = entry.FileName; };
        albums.emplace(*list, Settings);
        albums->SaveFailed = [this](const QString&) { failures++; };
        if (waits)
            Rest();
    }

    void Rest()
    {
        bool isOver = false;
        albums->WhenLoaded([&] { isOver = true; });
        ASSERT_TRUE(Until([&] { return isOver; }));
        for (int round = 0; round < 3; round++) { // an answer may start another worker
            ASSERT_TRUE(BackgroundEnded(60s));
            QCoreApplication::processEvents();
        }
    }

    void Refresh()
    {
        albums->RefreshAlbumList();
        Rest();
    }

    void Make(const QString& name, const QString& file, const QString& entry)
    {
        albums->NewAlbum(name, file);
        Rest();
        if (!entry.isEmpty())
            list->AddEntry({ entry });
    }

    std::string Files() const
    {
        QStringList names;
        for (int i = 0; i < list->Count(); i++)
            names += list->GetEntryFileName(i);
        return names.join(' ').toStdString();
    }

    std::string Names() const { return albums->BoxNames().sliced(1).join(',').toStdString(); }

    const QString folder = PlayListFolder();
    std::optional<TPlayList> list;
    std::optional<TAlbums> albums;
    QString played;
    int failures = 0;
};

} // namespace

TEST_F(Albums, TheSettingsKeepEveryEntry)
{
    const std::vector<TPlayListEntry> entries { { "/a*b*1.mkv", "1917", true, 5 }, { "/c", "Same" }, { "/d", "same" },
        { "/e", "" }, { "/f", "**\\/PlayMode/\\**" }, { "/g", "a=b\nc" } };
    const QString name = "AC\\DC/100%5C";
    Make(name, {}, {});
    list->SetEntries(entries);
    albums->SetPlayMode(TPlayList::AlbumRandom);
    Restart();
    EXPECT_EQ(Names(), name.toStdString());
    EXPECT_EQ(Described(list->Entries().Copy()), Described(entries));
    EXPECT_EQ(list->AlbumPlayMode, TPlayList::AlbumRandom);

    const TSettingsKey key = Settings.OpenRoot().Open("WideAlbum\\Plain");
    key.WriteString("3", "/x.avi*2000*1");
    key.WriteString("Why", "/y.avi");
    albums->LoadAlbum("Plain");
    EXPECT_EQ(Described(list->Entries().Copy()), "/x.avi||2000|1 /y.avi|Why|0|0");
}

TEST_F(Albums, AChangeReachesTheDiskByItself)
{
    list->AddEntry({ "/one.mkv" });
    EXPECT_TRUE(Until([&] { return EntriesOfListFile(folder + "Default.vpl").size() == 1; }));
}

TEST_F(Albums, WhatIsAddedWhileTheyLoadJoinsThem)
{
    list->AddEntry({ "/old" });
    Restart(false);
    list->AddEntry({ "/early" });
    Restart(false); // before the file was even read
    list->AddEntry({ "/new" });
    Rest();
    EXPECT_EQ(Files(), "/old /early /new");

    Settings.Options().Get<TPlayListOptions>().EmptyPlayList.Set(true);
    Restart();
    EXPECT_EQ(Files(), "");
}

TEST_F(Albums, PlayAfterARestartGoesOnWithWhatPlayedLast)
{
    list->AddEntries({ { "/a" }, { "/b" }, { "/c" } });
    list->SelectRow(0);
    list->RememberPlayedFile("/b"); // the mark stays where it was put
    Restart();
    EXPECT_TRUE(list->PlayLoadedAlbum());
    EXPECT_EQ(played, "/b");

    for (const bool isOpen : { true, false }) { // else it was stopped, and the other song chosen for the next start
        list->RememberPlayedFile("/b");
        list->IsOpen = [isOpen] { return isOpen; };
        list->SelectRow(2);
        list->StayWithOpen();
        Restart();
        EXPECT_TRUE(list->PlayLoadedAlbum());
        EXPECT_EQ(played, isOpen ? "/b" : "/c");
    }
}

TEST_F(Albums, OpeningLeavesAnotherAlbumAsItWas)
{
    Make("Mine", folder + "Mine.m3u", "/mine");
    albums->ResetToDefaultAlbum();
    list->AddEntry({ "/opened" });
    albums->LoadAlbum("Mine"); // at once: the reading must wait for the writing
    Rest();
    EXPECT_EQ(Files(), "/mine");
    albums->LoadAlbum(TAlbum::DefaultName);
    Rest();
    EXPECT_EQ(Files(), "/opened");
}

TEST_F(Albums, FollowTheFolderAndTheLibrary)
{
    Make("Rock", {}, "/stored");
    WriteFile(folder + "Rock.m3u", "# mine\n/found\n");
    Ship("PlugIns/gen_ml.ini",
        "[gen_ml_config]\nquery_num=2\nquery1_mode=1\nquery2_mode=32\nquery2_name=L\nquery2_val=l.m3u");
    Ship("PlugIns/ml/l.m3u", "/listed\n");
    Refresh();
    EXPECT_EQ(Names(), "Rock,Rock(1),*L");
    for (const auto& [name, files] : { std::pair("Rock(1)", "/found"), std::pair("*L", "/listed") }) {
        albums->LoadAlbum(name);
        Rest();
        EXPECT_EQ(Files(), files);
    }
    EXPECT_EQ(ReadFile(folder + "Rock.m3u"), "# mine\n/found\n") << "it wasn't changed";
    RemoveFile(folder + "Rock.m3u");
    Restart();
    EXPECT_EQ(Names(), "Rock,*L");
    EXPECT_EQ(Files(), "/listed");
    for (const char* taken : { "rock", "*New", "(Default Album)", "" })
        EXPECT_FALSE(albums->IsNameFree(taken)) << taken;
}

TEST_F(Albums, WaitForADiskThatIsAway)
{
    const QString disk = folder + "disk/", away = folder + "away";
    MakeFolders(disk);
    Make("A", disk + "a.m3u", "/one");
    albums->SaveAlbum();
    Rest();
    ASSERT_TRUE(QDir().rename(disk, away));
    Restart();
    Refresh();
    EXPECT_EQ(Names(), "A");
    list->AddEntry({ "/two" });
    Restart();
    ASSERT_TRUE(QDir().rename(away, disk));
    Restart();
    EXPECT_EQ(Files(), "/one /two");

    albums->SaveAlbum();
    Rest();
    RemoveFile(disk + "a.m3u");
    WriteFile(disk + "other", "");
    Restart();
    Refresh();
    EXPECT_EQ(Names(), "") << "somebody has deleted it";
}

TEST_F(Albums, AFileThatWasNotReadIsNeverWritten)
{
    const QByteArray damaged = QByteArray(300, '\0');
    WriteFile(folder + "Bad.vpl", damaged);
    Make("Bad", folder + "Bad.vpl", "/added");
    albums->RenameAlbum("Worse", folder + "Worse.vpl");
    Restart();
    EXPECT_EQ(ReadFile(folder + "Bad.vpl"), damaged);
    EXPECT_EQ(Files(), "/added");
}

TEST_F(Albums, AreMadeCopiedRenamedAndDeleted)
{
    WriteFile(folder + "a.m3u", "/one\n/two\n");
    Make("A", folder + "a.m3u", {});
    EXPECT_EQ(Files(), "/one /two");
    list->SelectRow(1);
    albums->CopyAlbum("B", folder + "b.pls", list->AlbumEntries().Copy(true));
    albums->RenameAlbum("C", folder + "c.vpl");
    Rest();
    Restart();
    EXPECT_EQ(Names(), "A,C");
    EXPECT_EQ(Files(), "/two");
    EXPECT_FALSE(FileExists(folder + "b.pls"));

    albums->DeleteAlbum();
    Refresh();
    EXPECT_EQ(Names(), "A");
    EXPECT_FALSE(FileExists(folder + "c.vpl"));
}

TEST_F(Albums, LoseNothingToAFileThatCannotBeWritten)
{
    Make("A", folder + "a.m3u", "/one");
    albums->SaveAlbum();
    Rest();
    albums->RenameAlbum("A", folder + "nowhere/a.m3u");
    Rest();
    EXPECT_EQ(failures, 1);
    EXPECT_TRUE(FileExists(folder + "a.m3u"));
    Restart();
    EXPECT_EQ(Files(), "/one");
}

TEST_F(Albums, NobodyIsToldThatTheDefaultListWentIntoTheSettings)
{
    MakeFolders(folder + "Default.vpl"); // no file can take its place
    list->AddEntry({ "/one" });
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(failures, 0);
    Restart();
    EXPECT_EQ(Files(), "/one");
}

TEST_F(Albums, KeepWhatSomebodyElseAddedToTheirFile)
{
    WriteFile(folder + "a.m3u", "/one\n");
    Make("A", folder + "a.m3u", {});
    WriteFile(folder + "a.m3u", "/one\n/theirs\n");
    list->AddEntry({ "/mine" });
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(Files(), "/one /mine /theirs");

    list->RemoveEntry(2); // it doesn't come back
    Restart();
    EXPECT_EQ(Files(), "/one /mine");
}

TEST_F(Albums, PlayingReplacesNoListOfSomebodyElse)
{
    const QByteArray theirs = "#EXTM3U\n# mine\n/one\n/two\n", changed = "/two\n/three\n/one\n";
    WriteFile(folder + "a.m3u", theirs);
    Make("A", folder + "a.m3u", {});
    const auto plays = [&](int length) {
        list->RememberPlayedFile("/one");
        list->SetEntryLength(0, length);
        list->SetEntryState("/one", true);
        list->SetEntryTitle("/one", "Tag");
        albums->SaveAlbum();
        Rest();
    };
    plays(1000);
    EXPECT_EQ(ReadFile(folder + "a.m3u"), theirs);
    WriteFile(folder + "a.m3u", changed);
    plays(2000);
    EXPECT_EQ(ReadFile(folder + "a.m3u"), changed);
    EXPECT_EQ(Described(list->Entries().Copy()), "/two||0|0 /three||0|0 /one|Tag|2000|1");

    int behind = 3;
    list->InsertEntry(behind, { .FileName = "/neighbour", .CameAlong = true });
    plays(4000);
    EXPECT_EQ(ReadFile(folder + "a.m3u"), changed);
    list->AddEntries({ { "/neighbour" }, { "/mine" } }); // now it is wanted
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(EntriesOfListFile(folder + "a.m3u").size(), 5u);

    for (const char* own : { "b.vpl", "b.pls" }) { // which keep what was played
        Make(own, folder + own, "/one");
        albums->SaveAlbum();
        Rest();
        plays(3000);
        Restart();
        EXPECT_EQ(Described(list->Entries().Copy()), "/one|Tag|3000|1") << own;
    }
}

TEST_F(Albums, AStationWithSeveralServersStaysInAListOfSomebodyElse)
{
    const QByteArray theirs = "#EXTM3U\n#EXTINF:-1 group-title=\"Mine\",Jazz\nhttp://o/jazz.pls\n#EXTINF:9,Two\n/two\n";
    WriteFile(folder + "a.m3u", theirs + "/three\n");
    Make("A", folder + "a.m3u", {});
    list->IsOpen = [] { return true; };
    list->Unfold("http://o/jazz.pls", { { "http://o/1" }, { "http://o/2" } });
    EXPECT_EQ(Files(), "http://o/1 http://o/2 /two /three");
    list->RememberPlayedFile("http://o/1");
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(ReadFile(folder + "a.m3u"), theirs + "/three\n");
    list->RemoveEntryOfFile("/three");
    albums->ReloadAlbum();
    Rest();
    EXPECT_STREQ(ReadFile(folder + "a.m3u")->replace("\r", "").constData(), theirs.constData());
    EXPECT_EQ(list->GetCurrentIndex(), 0);
    list->PlayNext(true);
    EXPECT_EQ(played, "/two");

    list->Unfold("http://o/1", { { "http://o/1.mp3" }, { "http://o/2.mp3" } });
    list->RememberPlayedFile("http://o/2.mp3");
    list->SetEntryLength(1, 9000);
    albums->ReloadAlbum();
    Rest();
    EXPECT_EQ(Files(), "http://o/1.mp3 http://o/2.mp3 /two") << "the place in a list of songs is lost";
    list->Unfold("http://o/1.mp3", { { "http://o/3", "News" }, { "http://o/4", "Films" } });
    albums->ReloadAlbum();
    Rest();
    EXPECT_EQ(Files(), "http://o/3 http://o/4 http://o/2.mp3 /two") << "nobody finds the other channels again";
}

TEST_F(Albums, TagsThatASlowDiskHadNotToldAreAskedForAgain)
{
    const QString song = folder + "a.mp3", titled = folder + "b.mp3";
    for (const QString& name : { song, titled })
        ASSERT_TRUE(WriteFile(name, "x"));
    list->Settings = [] {
        TPlayListSettings settings;
        settings.AutoGetPlayListTitle = true;
        settings.IsSong = [](const QString&) { return true; };
        return settings;
    };
    QStringList asked;
    list->ReadTags = [&](const QString& name, bool) { asked += name; };
    for (const char* file : { "own.vpl", "theirs.m3u" }) {
        Make(file, folder + file, {});
        list->SetEntries({ { song }, { titled, "My title" } });
        albums->ReloadAlbum();
        Rest();
    }
    EXPECT_EQ(asked, QStringList { song });
}

TEST_F(Albums, TagsThatAnotherListHasAskedForRewriteNoListOfSomebodyElse)
{
    const QString file = folder + "theirs.m3u";
    WriteFile(file, "/a.mp3\n");
    Make("theirs", file, {});
    list->TakeTags("/a.mp3", "Its title", 9000, false, false);
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(list->GetEntryTitle(0), "Its title");
    EXPECT_EQ(ReadFile(file), "/a.mp3\n");
}

TEST_F(Albums, WhatPlaysWhileAnotherWindowChangesTheListIsMarkedThere)
{
    QString file = folder + "a.vpl";
    Make("A", file, "/one");
    list->AddEntry({ "/two" });
    albums->SaveAlbum();
    Rest();
    const std::vector<TPlayListEntry> theirs { { "/newer" }, { "/two" } };
    ASSERT_TRUE(WriteListFile(TListFormat::ByExtension, file, theirs, -1));
    list->RememberPlayedFile("/two");
    list->SetEntryState("/two", true);
    Restart(); // at once
    EXPECT_EQ(Described(list->Entries().Copy()), "/newer|newer|0|0 /two|two|0|1");
    EXPECT_EQ(list->Focused(), 1);
}

TEST_F(Albums, WhatIsAddedWhileTheyAreReadAgainStays)
{
    WriteFile(folder + "a.m3u", "/one\n");
    Make("A", folder + "a.m3u", {});
    WriteFile(folder + "a.m3u", "/one\n/theirs\n");
    list->SetEntryState("/one", true);
    albums->SaveAlbum();
    list->AddEntry({ "/mine" }); // before the worker has answered
    Rest();
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(Files(), "/one /mine /theirs");
    EXPECT_EQ(EntriesOfListFile(folder + "a.m3u").size(), 3u);
}

TEST_F(Albums, WhatPlaysIsFoundAgainBehindItsArchive)
{
    Make("A", {}, "/a.zip");
    list->AddEntry({ "/b.zip" });
    for (const int row : { 0, 1 }) {
        const QString song = list->GetEntryFileName(row) + "/song";
        list->LeadOn(row, { song });
        list->RememberPlayedFile(song);
    }
    list->RememberPlayedFile("/a.zip/song");
    albums->ReloadAlbum();
    EXPECT_EQ(Files(), "/a.zip/song /b.zip");
}

TEST_F(Albums, AMarkThatCannotBeWrittenMovesNoList)
{
    const QString disk = folder + "disk/";
    MakeFolders(disk);
    Make("A", disk + "a.vpl", "/one");
    albums->SaveAlbum();
    Rest();
    ASSERT_TRUE(QDir().rename(disk, folder + "away"));
    list->SetEntryState("/one", true);
    albums->SaveAlbum();
    Rest();
    EXPECT_EQ(failures, 0);
    EXPECT_EQ(albums->Album().File, disk + "a.vpl");
}

TEST_F(Albums, ASheetThatWasChangedComesOnce)
{
    WriteFile(folder + "disc.cue", "FILE \"a.flac\" WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\n");
    Refresh();
    albums->LoadAlbum("disc");
    Rest();
    list->AddEntry({ "/mine" });
    albums->SaveAlbum();
    Rest();
    Refresh();
    EXPECT_EQ(Names(), "disc");
}

TEST_F(Albums, APipeLeavesTheDefaultListAsItWas)
{
    list->AddEntry({ "/one" });
    Restart();
    list->SetEntries({ { "/dev/stdin" } });
    Restart();
    EXPECT_EQ(Files(), "/one");
}

TEST_F(Albums, AMoveToAnotherNameOfTheSameFileDeletesNothing)
{
    ASSERT_TRUE(QFile::link(folder, folder + "linked"));
    Make("A", folder + "a.m3u", "/one");
    albums->RenameAlbum("A", folder + "linked/a.m3u");
    Rest();
    EXPECT_EQ(EntriesOfListFile(folder + "a.m3u").size(), 1u);
}

TEST_F(Albums, DoNotShareFiles)
{
    Make("Old", folder + "Old.vpl", "/one");
    albums->RenameAlbum("New", folder + "Old.vpl");
    for (const char* taken : { "Old.vpl", "./Old.vpl", "Default.vpl" })
        EXPECT_FALSE(albums->IsFileFree(folder + taken)) << taken;
    EXPECT_TRUE(albums->IsFileFree(folder + "New.vpl"));
}

TEST_F(Albums, OnlyThoseThatAPersonMadeStorePasswords)
{
    const QString whole = "http://me:secret@host/a.mp3", bare = "http://me@host/a.mp3";
    list->AddEntry({ whole, whole });
    Make("Radio", folder + "Radio.vpl", whole);
    EXPECT_EQ(Described(EntriesOfListFile(folder + "Default.vpl")), Described({ { bare, bare } }));
    albums->LoadAlbum(TAlbum::DefaultName);
    Rest();
    EXPECT_EQ(Files(), whole.toStdString());

    Restart();
    EXPECT_EQ(Files(), bare.toStdString());
    QString stored;
    albums->LookInto("Radio", [&](const auto& entries) { stored = entries.at(0).FileName; });
    Rest();
    EXPECT_EQ(stored, whole);
}

TEST_F(Albums, TheNextOnePassesEmptyOnes)
{
    EXPECT_FALSE(albums->PlayNeighbour(1));
    Make("A", folder + "a.vpl", "/a");
    Make("B", folder + "b.vpl", {});
    Make("C", {}, "/c");
    for (const auto& [step, expected] : { std::pair(1, "/a"), std::pair(1, "/c"), std::pair(-1, "/a") }) {
        played.clear();
        EXPECT_TRUE(albums->PlayNeighbour(step));
        EXPECT_TRUE(Until([&] { return !played.isEmpty(); }));
        EXPECT_EQ(played, expected);
    }
}

TEST_F(Albums, TheChosenOnePlaysAlsoWhenItIsReadAgainMeanwhile)
{
    Make("Chosen", folder + "Chosen.m3u", "/a.mkv");
    Make("Other", {}, "/b.mkv");
    albums->SelectAlbumAndPlay("Chosen");
    albums->ReloadAlbum();
    EXPECT_TRUE(Until([&] { return played == "/a.mkv"; }));
}

TEST_F(Albums, TheQueueIsOfferedWhileItHoldsEntries)
{
    list->AddEntries({ { "/a" }, { "/b" } });
    list->QueueEntry(1);
    albums->LoadAlbum(albums->BoxNames().first());
    EXPECT_EQ(Files(), "/b");
    albums->SaveAlbum();
    list->RemoveEntry(0);
    EXPECT_EQ(albums->BoxNames(), QStringList(TAlbum::DefaultName));
    Restart();
    EXPECT_EQ(Files(), "/a /b");
}

TEST(ClipboardList, KeepsEveryName)
{
    const std::vector<TPlayListEntry> entries { { "/a b.mkv", "Title" }, { QString("/x\n") + QChar(0xDCB0) } };
    TEntryList list;
    list.Insert(0, entries, false);
    list.Focus(0);
    EXPECT_EQ(ClipboardText(list), "_VTL_LIST\r\n/a b.mkv\x01Title\r\n");
    list.Select({ 1 });
    EXPECT_EQ(Described(EntriesOfClipboard(QString::fromUtf8(ClipboardText(list).toUtf8()))), Described(entries));
    EXPECT_TRUE(EntriesOfClipboard("LIST\r\n/a\x01t\r\n").empty());
}
