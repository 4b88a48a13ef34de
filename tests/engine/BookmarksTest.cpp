#include "engine/Bookmarks.h"
#include "core/settings/IniFile.h"
#include "engine/OpenQueue.h"
#include "engine/discs/DvdOpening.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "tests/disc/Discs.h"
#include "tests/engine/Bench.h"

class Bookmarks : public testing::Test {
protected:
    Bookmarks()
    {
        SetFoldersForTests(folder.path() + "/program", folder.path());
        bench.Player.Queue = &queue;
    }

    void PauseAt(const QString& name, Time position)
    {
        bench.Opening->PlayEntry(name);
        ASSERT_TRUE(bench.Plays(name));
        bench.Playback->PausePlayback();
        bench.Playback->SeekTo(position, { true, false });
    }
    static QString Path() { return UserFolder() + "BookMark.ini"; }
    static TIniFile Stored() { return TIniFile(Path()); }

    QTemporaryDir folder;
    Bench bench;
    TOpenQueue queue { bench.Player };
};

TEST_F(Bookmarks, AreOnTheDiskAtOnceBesideThoseOfAnotherWindow)
{
    const QString song = Song("a [live]=1.wav", 60);
    TBookmarks marks(bench.Player);
    PauseAt(song, 12 * second + 700 * millisecond);
    ASSERT_TRUE(WriteFile(Path(), "[/other.avi]\n00:00:05=5\n"));
    marks.AddBookmark();
    marks.SetLabel(marks.MarksOf(song).at(0), "2 * 3");
    marks.AddBookmark();
    EXPECT_EQ(bench.Player.Now.BookMarks, std::vector { 12 * second });
    EXPECT_TRUE(bench.Until([&] { return Stored().ReadString(song, u"00:00:12") == "12*2 * 3"; }));
    EXPECT_TRUE(Stored().SectionExists(u"/other.avi"));

    bench.Opening->EnterIdleState();
    EXPECT_TRUE(bench.Player.Now.BookMarks.empty());
    TBookmarks later(bench.Player);
    const TBookmark mark = later.MarksOf(song).at(0);
    EXPECT_EQ(mark.Label, "2 * 3");
    later.GoToBookmark(mark);
    ASSERT_TRUE(bench.Plays(song));
    EXPECT_GE(bench.Playback->GetMediaPosition(), 12 * second);
    later.Remove(mark);
    EXPECT_EQ(later.Files(), QStringList("/other.avi"));
}

TEST_F(Bookmarks, LeadToAnotherSongOfTheAlbumThatIsListed)
{
    const QString file = Song("album.wav", 20), first = "<0,10>" + file, second = "<10,0>" + file;
    bench.List.AddFiles({ first, second }, true);
    TBookmarks marks(bench.Player);
    bench.Opening->PlayEntry(first);
    ASSERT_TRUE(bench.Plays(file));
    marks.AddBookmark();
    bench.Opening->PlayEntry(second);
    ASSERT_TRUE(bench.Until([&] { return marks.CurrentFile() == second; }));

    marks.GoToBookmark(marks.MarksOf(first).at(0));
    EXPECT_TRUE(bench.Until([&] { return marks.CurrentFile() == first; }));
    EXPECT_EQ(bench.Player.PlayList->Count(), 2);
}

TEST_F(Bookmarks, OfADvdLeadIntoTheTitleInWhichTheyWereMade)
{
    const QString disc = SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO";
    ASSERT_TRUE(WriteFile(Path(), "[" + disc.toUtf8() + "]\n00:00:06=6\n")); // as earlier versions made them
    TBookmarks marks(bench.Player);
    const auto is = [&](int title, Time from) {
        return bench.Until([&] {
            bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
            const Time place = bench.Playback->GetMediaPosition();
            return PlayingTitle(bench.Player) == title && place >= from && place < from + 2 * second;
        });
    };
    bench.Opening->PlayEntry(disc);
    ASSERT_TRUE(bench.Plays(disc));
    FindDvd(bench.Player)->PlayTitle(2, 2);
    ASSERT_TRUE(is(2, 4 * second));
    marks.AddBookmark();
    EXPECT_EQ(bench.Player.Now.BookMarks, (std::vector { 4 * second, 6 * second }));

    FindDvd(bench.Player)->PlayTitle(1, 1);
    ASSERT_TRUE(is(1, 0));
    EXPECT_EQ(bench.Player.Now.BookMarks, std::vector { 6 * second });
    const std::vector<TBookmark> made = marks.MarksOf(disc);
    ASSERT_EQ(made.size(), 2u);
    EXPECT_EQ(made[1].Key, "Title 2, 00:00:04");
    marks.GoToBookmark(made[0]);
    EXPECT_TRUE(is(1, 6 * second));
    marks.GoToBookmark(made[1]);
    EXPECT_TRUE(is(2, 4 * second));

    bench.Opening->EnterIdleState();
    marks.GoToBookmark(made[1]);
    EXPECT_TRUE(is(2, 4 * second));
}

TEST_F(Bookmarks, FilesWhoseNamesDifferInCaseHaveTheirOwn)
{
    const QString small = Song("song.wav", 60), capital = Song("SONG.wav", 60);
    TBookmarks marks(bench.Player);
    for (const QString& song : { small, capital }) {
        PauseAt(song, song == small ? 3 * second : 7 * second);
        marks.AddBookmark();
    }
    EXPECT_EQ(bench.Player.Now.BookMarks, std::vector { 7 * second });
    ASSERT_TRUE(bench.Until([&] { return Stored().ReadSections() == QStringList { small, capital }; }));

    TBookmarks later(bench.Player);
    later.DeleteFileBookmarks(capital);
    ASSERT_EQ(later.MarksOf(small).size(), 1u);
    EXPECT_EQ(later.MarksOf(small).at(0).Position, 3 * second);
    EXPECT_TRUE(bench.Until([&] { return Stored().ReadSections() == QStringList(small); }));
}

TEST_F(Bookmarks, AFileMayHaveALineBreakInItsName)
{
    const QString song = Song("two\nlines.wav", 60), other = Song("song.wav", 60);
    for (const QString& name : { song, other }) { // the second window reads what the first has written
        TBookmarks marks(bench.Player);
        PauseAt(name, 3 * second);
        marks.AddBookmark();
        ASSERT_TRUE(bench.Until([&] { return TextFromFile(ReadFile(Path()).value_or("")).contains(name.last(8)); }));
    }
    TBookmarks later(bench.Player);
    EXPECT_EQ(later.Files(), QStringList({ song, other }));
    EXPECT_EQ(later.MarksOf(song).size(), 1u);
}

TEST_F(Bookmarks, GoWithARenamedFile)
{
    const QString song = Song("song.wav", 60), renamed = Folder() + "/renamed.wav";
    TBookmarks marks(bench.Player);
    PauseAt(song, 3 * second);
    marks.AddBookmark();
    marks.FileWasRenamed(song, renamed);
    EXPECT_EQ(marks.Files(), QStringList(renamed));
    EXPECT_TRUE(bench.Until([&] { return Stored().ReadString(renamed, u"00:00:03") == "3"; }));
}

TEST_F(Bookmarks, StayInHoweverManyFiles)
{
    const QString song = Song("song.wav", 60);
    PauseAt(song, 3 * second);
    QString text;
    for (int i = 0; i < 40; i++)
        text += QStringLiteral("[/%1.avi]\n00:00:01=1\n").arg(i);
    ASSERT_TRUE(WriteFile(Path(), text.toUtf8()));
    TBookmarks marks(bench.Player);
    marks.AddBookmark();
    EXPECT_EQ(marks.Files().size(), 41);
    EXPECT_TRUE(bench.Until([&] { return Stored().ReadSections() == marks.Files(); }));
}

// Menus have room for the youngest alone.
TEST_F(Bookmarks, MakeTheirFilmTheYoungest)
{
    const QString song = Song("song.wav", 60);
    PauseAt(song, 3 * second);
    ASSERT_TRUE(WriteFile(Path(), ("[" + song + "]\n00:00:01=1\n[/other.avi]\n00:00:01=1\n").toUtf8()));
    TBookmarks marks(bench.Player);
    marks.AddBookmark();
    EXPECT_EQ(marks.Files(), QStringList({ "/other.avi", song }));
    EXPECT_EQ(marks.MarksOf(song).size(), 2u);
    EXPECT_TRUE(bench.Until([&] { return Stored().ReadSections() == marks.Files(); }));
}

TEST_F(Bookmarks, ThatCouldNotBeSavedAreSavedWhenTheItemCloses)
{
    const QString song = Song("song.wav", 60);
    TBookmarks marks(bench.Player);
    PauseAt(song, 3 * second);
    ASSERT_TRUE(MakeFolders(Path())); // nobody can write a file there
    marks.AddBookmark();
    ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == 1; }));
    ASSERT_TRUE(QDir().rmdir(Path()));
    bench.Opening->EnterIdleState();
    EXPECT_TRUE(bench.Until([&] { return Stored().ValueExists(song, u"00:00:03"); }));
}

TEST_F(Bookmarks, OnlyLocalFilesCanBeMissing)
{
    const QString song = Song("song.wav", 60);
    const QString music = FolderOfFile(song) + "linked";
    ASSERT_TRUE(QFile::link("/media/none/Music", music)); // of a disk that is away
    const QStringList there { "http://host/a.avi", song, "<1,2>" + song, "/dev/none/Track02.cda",
        "<1,2>" + music + "/a.flac", "zip://" + music + "/a.zip,1", "zip://" + FolderOfFile(song) + "SONG.WAV,1",
        FolderOfFile(song).toUpper() + "song.wav", FolderOfFile(song) + "Track02.cda" };
    const QStringList gone { "/gone.avi", "<1,2>/gone.flac", "zip:///gone.zip,1", "/gone.cue/Track02.cda" };
    const QString text = "[" + (gone + there).join("]\na=1\n[") + "]\na=1\n";
    ASSERT_TRUE(WriteFile(Path(), text.toUtf8()));
    TBookmarks marks(bench.Player);
    bool isDone = false;
    marks.RemoveMissing([&] { isDone = true; });
    ASSERT_TRUE(bench.Until([&] { return isDone; }));
    EXPECT_EQ(marks.Files(), there);
}

TEST_F(Bookmarks, ADamagedFileGivesWhatCanBeRead)
{
    QString text;
    for (int i = 0; i < 40; i++)
        text += QStringLiteral("[/%1.avi]\n00:00:01=1*one\n00:00:02=x\n00:00:03=99999999999\n").arg(i);
    const QByteArray wide(reinterpret_cast<const char*>(text.utf16()), text.size() * 2);
    const QByteArray kinds[] = { text.toUtf8(), "\xFF\xFE" + wide, "\xFB\xFE" + wide };
    for (int seed = 0; seed < 20; seed++) {
        ASSERT_TRUE(WriteFile(Path(), Shell(QStringLiteral("zzuf -s %1 -r 0.01").arg(seed), kinds[seed % 3])));
        TBookmarks marks(bench.Player);
        int found = 0;
        for (const QString& file : marks.Files()) {
            for (const TBookmark& mark : marks.MarksOf(file)) {
                EXPECT_GE(mark.Position, 0);
                found += mark.Position == second;
            }
        }
        EXPECT_GT(found, 0) << seed;
    }
}
