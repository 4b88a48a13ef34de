// The list itself, and which entry comes next.
#include "playlist/PlayList.h"
#include "playlist/FolderFiles.h"

#include "core/AppPaths.h"
#include "platform/text/Compare.h"
#include "platform/text/Files.h"

#include <QDir>
#include <QElapsedTimer>
#include <QImage>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>

#include <fcntl.h>
#include <unistd.h>

namespace {

// A player that opens at once whatever it is asked to.
struct TPlaying {
    TPlayListSettings Settings;
    TPlayList List;
    QStringList Started;
    bool IsOpen = false;

    explicit TPlaying(const QStringList& names = {})
    {
        Settings.MediaFileMask = "*.MP3;*.RA;*.WM;*.M3U";
        List.Settings = [this] { return Settings; };
        List.IsOpen = [this] { return IsOpen; };
        List.Play = [this](const TPlayListEntry& entry) {
            Started += entry.FileName;
            IsOpen = true;
            List.RememberPlayedFile(entry.FileName);
        };
        for (const QString& name : names)
            List.AddEntry({ name });
    }
    void Start(int index)
    {
        List.SelectRow(index);
        List.PlaySelected();
    }
    bool End() // as the engine does at the end of an item
    {
        List.SetEntryState(List.LastPlayedFile(), true);
        return List.PlayNext(true);
    }
    void Next() // as the engine does when a person asks for it
    {
        if (List.PlayNextForward(true, true))
            return;
        List.ClearEntryStates();
        List.PlayNextForward(true, false);
    }
};

QStringList Names(const TPlayList& list)
{
    QStringList names;
    for (int i = 0; i < list.Count(); i++)
        names += DisplayNameOfPath(list.GetEntryFileName(i));
    return names;
}

void Touch(const QTemporaryDir& folder, const QStringList& names)
{
    for (const QString& name : names)
        ASSERT_TRUE(MakeFolders(QFileInfo(folder.filePath(name)).path()) && WriteFile(folder.filePath(name), "x"));
}

} // namespace

TEST(PlayList, TwinsAreListedOnce)
{
    TPlaying player({ "/a.mp3", "/A.mp3", "http://H/;/stream.nsv" });
    player.List.SetEntryState("/a.mp3", true);
    EXPECT_EQ(player.List.AddEntry({ "/a.mp3" }), 0);
    EXPECT_EQ(player.List.AddEntry({ "HTTP://h/;stream.nsv" }), 2);
    EXPECT_EQ(player.List.Count(), 3);
    EXPECT_FALSE(player.List.At(0).Played);

    int position = 7;
    EXPECT_EQ(player.List.InsertEntry(position, { "/d.mp3" }), 3);
    EXPECT_EQ(position, 4);
    EXPECT_EQ(player.List.AddEntries({ { "/e.mp3" }, { "/a.mp3" }, { "/e.mp3" } }, 0), (std::vector { 0, 1, 0 }));
    EXPECT_EQ(Names(player.List), (QStringList { "e.mp3", "a.mp3", "A.mp3", "http://H/;/stream.nsv", "d.mp3" }));
}

TEST(PlayList, ManyTwinsHoldUpNobody)
{
    TPlaying player;
    const std::vector<TPlayListEntry> twins(200'000, { "/a.mp3" });
    player.List.SetEntries(twins);
    QElapsedTimer timer;
    timer.start();
    player.List.AddEntries(twins);
    EXPECT_LT(timer.elapsed(), 10'000);
    EXPECT_EQ(player.List.Count(), 200'000);
}

TEST(PlayList, OfTwinsTheStartedOneIsMeant)
{
    TPlaying player;
    player.Settings.CheckPlayListDuplicate = false;
    player.List.AddEntries({ { "/a.mp3", "first" }, { "/b.mp3" }, { "/a.mp3", "last", false, 5 } });
    EXPECT_EQ(player.List.IndexOfFile("/a.mp3"), 0);
    EXPECT_EQ(player.List.GetCurrentIndex(), -1);
    player.Start(2);
    EXPECT_EQ(player.List.GetCurrentIndex(), 2);
    EXPECT_EQ(player.List.GetTitleOfFile("/a.mp3"), "last");
    EXPECT_EQ(player.List.GetLengthOfFile("/a.mp3"), 5);
}

TEST(PlayList, ATitleThatOnlyRepeatsTheAddressGivesWayToTheSongs)
{
    TPlaying player;
    player.List.SetEntries({ { "http://me:secret@host/%EB%B0%94.mp3", "http://me@host/%EB%B0%94.mp3" },
        { "http://host/b%20c.mp3", "100%" }, { "http://host/c.mp3", "http://me:secret@host/c.mp3" } });
    EXPECT_EQ(player.List.GetEntryTitle(0), "http://me@host/바.mp3");
    EXPECT_EQ(player.List.GetEntryTitle(2), "http://me@host/c.mp3");
    EXPECT_FALSE(player.List.At(0).HasOwnTitle());
    EXPECT_TRUE(player.List.At(1).HasOwnTitle());
}

TEST(PlayList, BeginsAtItsTopWhenNobodyHasChosen)
{
    TPlaying player({ "/a.mp3", "/b.mp3" });
    player.List.PlaySelected();
    EXPECT_EQ(player.Started, QStringList("/a.mp3"));
}

// Whatever is done to the list, a name is found where it stands, and rows stay selected.
TEST(PlayList, FindsNamesAfterEveryChange)
{
    TPlaying player;
    std::mt19937 random(7);
    const auto any = [&](int below) { return int(random() % uint(std::max(below, 1))); };
    player.List.AddEntry({ "/Selected 9.mp3" });
    player.List.SelectRow(0);
    for (int step = 0; step < 2000; step++) {
        const int at = any(player.List.Count());
        const bool isLastOne = player.List.GetEntryFileName(at).startsWith("/Selected");
        switch (any(6)) {
        case 0:
        case 1:
            player.List.AddEntries({ { QString("/%1.mp3").arg(any(500)) }, { QString("/x%1").arg(any(500)) } }, at);
            break;
        case 2:
            player.List.MoveEntry(at, any(player.List.Count()));
            break;
        case 3:
            if (!isLastOne)
                player.List.RemoveEntries({ at });
            break;
        case 4:
            if (!isLastOne)
                player.List.SetEntryFileName(at, QString("/new%1").arg(step));
            break;
        default:
            if (step % 20 == 0)
                player.List.Sort(TTextList::TSortMode(any(7)));
        }
        const int asked = any(player.List.Count());
        ASSERT_EQ(player.List.IndexOfFile(player.List.GetEntryFileName(asked)), asked) << step;
    }
    EXPECT_EQ(player.List.GetEntryFileName(player.List.Focused()), "/Selected 9.mp3");
    EXPECT_EQ(player.List.Selected(), std::vector { player.List.Focused() });
}

TEST(PlayList, SortsAsPeopleCount)
{
    TPlaying player;
    std::mt19937 random(3);
    for (int i = 0; i < 2000; i++) {
        QString name = "/m/";
        for (int k = int(random() % 8); k >= 0; k--)
            name += QStringView(u"aB0019_ 가é")[random() % 10];
        player.List.AddEntry({ name });
    }
    player.List.Sort(TTextList::ByText);
    for (int i = 1; i < player.List.Count(); i++)
        ASSERT_LE(CompareNatural(player.List.GetEntryFileName(i - 1), player.List.GetEntryFileName(i)), 0) << i;
}

TEST(PlayList, SortsAlbumsAndWhatHasNoTitle)
{
    const QStringList songs { "<0,60>/a/cd.flac", "<60,100.5>/a/cd.flac", "<100.5,0>/a/cd.flac", "<0,70>/b/cd.flac",
        "<70,0>/b/cd.flac" };
    const QStringList names { "/c/a.mp3", "/b/b.mp3", "/a/c.mp3" };
    for (const auto& [mode, sorted] : { std::pair(TTextList::ByText, songs), std::pair(TTextList::ByFileName, songs),
             std::pair(TTextList::ByValue, names) }) {
        std::vector<TPlayListEntry> mixed; // as a list without titles is read
        for (const QString& name : sorted)
            mixed.insert(mixed.begin() + ptrdiff_t(mixed.size() / 2), { name });
        TPlaying player;
        player.List.SetEntries(mixed);
        player.List.Sort(mode);
        for (int row = 0; row < player.List.Count(); row++)
            EXPECT_EQ(player.List.GetEntryFileName(row), sorted[row]) << "mode " << mode;
    }
}

TEST(NextEntry, ModesDecideTheOrder)
{
    using S = TPlayListSettings;
    struct TCase {
        const char* Name;
        S::TDirPlayMode Mode;
        TPlayList::TAlbumPlayMode Album;
        bool Repeat;
        int Start;
        QStringList Next;
    } const cases[] = {
        { "forward", S::Forward, TPlayList::ByFolderMode, false, 1, { "/b", "/c" } },
        { "and around", S::Forward, TPlayList::ByFolderMode, true, 1, { "/b", "/c", "/a", "/b" } },
        { "backward goes around", S::Backward, TPlayList::ByFolderMode, false, 1, { "/b", "/a", "/c", "/b" } },
        { "an album in order", S::Random, TPlayList::AlbumSequential, false, 0, { "/a", "/b", "/c" } },
        { "repeating, with nothing to repeat", S::RepeatItem, TPlayList::ByFolderMode, false, 0, { "/a", "/b", "/c" } },
    };
    for (const TCase& tried : cases) {
        TPlaying player({ "/a", "/b", "/c" });
        player.Settings.DirPlayMode = tried.Mode;
        player.Settings.RepeatAlbum = tried.Repeat;
        player.List.AlbumPlayMode = tried.Album;
        player.Start(tried.Start);
        while (player.Started.size() < 4 && player.End()) { }
        EXPECT_EQ(player.Started, tried.Next) << tried.Name;
    }
}

TEST(NextEntry, RandomPlaysEachOnceAndRemembersTheWayBack)
{
    for (const bool isAlbum : { false, true }) {
        TPlaying player({ "/a", "/b", "/c", "/d", "/e" });
        player.Settings.DirPlayMode = isAlbum ? TPlayListSettings::Forward : TPlayListSettings::Random;
        player.List.AlbumPlayMode = isAlbum ? TPlayList::AlbumRandom : TPlayList::ByFolderMode;
        while (player.End()) { }
        QStringList once = player.Started;
        once.sort();
        EXPECT_EQ(once, (QStringList { "/a", "/b", "/c", "/d", "/e" }));
        player.List.RemoveEntryOfFile(player.Started[3]);
        player.List.PlayNextBackward(true, true);
        EXPECT_EQ(player.Started.last(), player.Started[2]);

        player.List.ClearEntryStates();
        for (int i = 0; i < 50; i++) { // who presses "next" hears something else
            player.List.PlayNextForward(true, true);
            EXPECT_NE(player.Started.last(), player.Started[player.Started.size() - 2]);
        }
    }
}

// However people leave a song, the others come before it returns.
TEST(NextEntry, RandomGivesEachATurn)
{
    const QStringList songs { "/0", "/1", "/2", "/3", "/4", "/5", "/6", "/7" };
    for (int seed = 0; seed < 30; seed++) {
        TPlaying player(songs);
        player.Settings.DirPlayMode = TPlayListSettings::Random;
        player.Settings.RepeatAlbum = true;
        player.Start(seed % 8);
        for (int i = 1; i < 24; i++) {
            if (i % 3 != seed % 3)
                player.Next();
            else if (!player.End())
                player.Next();
            if (i % 8 == 4) // back to what was heard, and on: that is no turn
                player.List.PlayNextBackward(true, true);
        }
        QStringList heard;
        for (qsizetype i = 0; i < player.Started.size() && heard.size() < 8; i++) {
            if (!heard.contains(player.Started[i]))
                heard += player.Started[i];
            else // only the command to go back repeats one
                EXPECT_EQ(player.Started[i], player.Started[i - 2]) << player.Started.join(' ').toStdString();
        }
    }
}

// No round begins with the song that has just been heard, either.
TEST(NextEntry, EveryRandomRoundHasAllSongs)
{
    QStringList songs { "/0", "/1", "/2", "/3" };
    for (int seed = 0; seed < 30; seed++) {
        TPlaying player(songs);
        player.Settings.DirPlayMode = TPlayListSettings::Random;
        player.Start(seed % 4);
        while (player.Started.size() < 16) {
            if (!player.End())
                player.Next(); // as a repeated list does
        }
        for (qsizetype i = 4; i < 16; i += 4) {
            EXPECT_NE(player.Started[i], player.Started[i - 1]);
            QStringList round = player.Started.sliced(i, 4);
            round.sort();
            EXPECT_EQ(round, songs);
        }
    }
}

// The next song may be opened ahead of time.
TEST(NextEntry, AskingAheadTellsWhatComes)
{
    using S = TPlayListSettings;
    for (const S::TDirPlayMode mode : { S::Forward, S::Backward, S::Random, S::RepeatItem }) {
        TPlaying player({ "/a", "/b", "/c", "/d", "/e" });
        player.Settings.DirPlayMode = mode;
        player.Settings.RepeatAlbum = true;
        player.List.Restart = [&] { return mode == S::RepeatItem; };
        player.Start(1);
        for (int i = 0; i < 12; i++) {
            if (i == 3)
                player.List.QueueEntry(0);
            const QString next = player.List.NextEntry().FileName;
            EXPECT_EQ(player.List.NextEntry().FileName, next);
            const qsizetype before = player.Started.size();
            if (!player.End())
                player.Next(); // as a repeated list does
            EXPECT_EQ(player.Started.size() > before ? player.Started.last() : QString(), next) << mode << ' ' << i;
        }
    }
}

TEST(NextEntry, TheListGoesOnWhereTheQueueCameBetween)
{
    struct TCase {
        const char* Name;
        bool Chosen; // by a double click in the queue
        bool Back;
        QStringList Started;
    } const cases[] = {
        { "ends", false, false, { "/1", "/4", "/0", "/2", "/3", "/4" } },
        { "a person chooses from the queue", true, false, { "/1", "/0", "/4", "/0", "/2", "/3" } },
        { "back to what was left", false, true, { "/1", "/4", "/1", "/0", "/2", "/3" } },
    };
    for (const TCase& tried : cases) {
        TPlaying player({ "/0", "/1", "/2", "/3", "/4" });
        player.Start(1);
        player.List.QueueEntry(4);
        player.List.QueueEntry(0);
        if (tried.Chosen) {
            player.List.ShowPlayQueue(true);
            player.Start(1);
        }
        while (player.Started.size() < tried.Started.size()) {
            if (tried.Back && player.Started.size() == 2)
                player.List.PlayNextBackward(true, true);
            else
                ASSERT_TRUE(player.End());
        }
        EXPECT_EQ(player.Started, tried.Started) << tried.Name;
    }
}

TEST(NextEntry, LeavesTheMarksToWhoeverWorksInTheList)
{
    for (const bool isInUse : { false, true }) {
        TPlaying player({ "/0", "/1", "/2", "/3" });
        player.Start(0);
        player.List.IsInUse = [&] { return isInUse; };
        player.List.Select({ 2, 3 });
        player.List.Focus(3);
        for (int i = 1; i < 3; i++) {
            ASSERT_TRUE(player.End());
            player.List.ShowPlaying();
        }
        EXPECT_EQ(player.Started, QStringList({ "/0", "/1", "/2" }));
        EXPECT_EQ(player.List.Selected(), isInUse ? std::vector({ 2, 3 }) : std::vector({ 2 }));
        EXPECT_EQ(player.List.Focused(), isInUse ? 3 : 2);
    }
}

TEST(NextEntry, LeavesTheRowThatWasChosenWhileASlowOneOpened)
{
    TPlaying player({ "/0", "/1", "/2" });
    player.Start(0);
    player.List.SelectRow(2);
    player.List.ShowPlaying();
    player.List.PlaySelected();
    EXPECT_EQ(player.Started, QStringList({ "/0", "/2" }));
}

TEST(NextEntry, PlayAfterStopGoesOnWithWhatPlayedLast)
{
    for (const bool isOtherChosen : { false, true }) {
        TPlaying player({ "/0", "/1", "/2", "/3", "/4" });
        player.List.IsInUse = [] { return true; }; // so the mark stays on the first
        player.Start(0);
        player.End();
        player.End();
        player.IsOpen = false;
        player.List.SelectRow(3);
        player.List.RemoveEntries({ 3 });
        player.List.Focus(3); // as the window does; nobody has chosen it
        if (isOtherChosen)
            player.List.SelectRow(3);
        ASSERT_TRUE(player.List.PlayLoadedAlbum());
        EXPECT_EQ(player.Started.last(), isOtherChosen ? "/4" : "/2");
    }
}

TEST(NextEntry, AnAlbumThatIsChosenBeginsAtItsStartThoughWhatPlaysStandsInIt)
{
    TPlaying player({ "/a", "/b" });
    player.Settings.DirPlayMode = TPlayListSettings::RepeatItem;
    player.List.Restart = [] { return true; };
    player.Start(1);
    player.List.SetEntries({ { "/c" }, { "/b" }, { "/d" } });
    ASSERT_TRUE(player.List.PlayLoadedAlbum());
    EXPECT_EQ(player.Started, QStringList({ "/b", "/c" }));
}

TEST(NextEntry, AnAlbumThatHasEndedBeginsAtItsStartOrWhereAPersonWants)
{
    for (const auto& [chosen, begins] : { std::pair(2, "/a"), std::pair(1, "/b") }) {
        TPlaying player({ "/a", "/b", "/c" });
        player.Start(2);
        player.List.SelectRow(chosen);
        player.List.GoToStart();
        ASSERT_TRUE(player.List.PlayLoadedAlbum());
        EXPECT_EQ(player.Started.last(), begins);
    }
}

TEST(NextEntry, TheQueueGoesFirst)
{
    TPlaying player({ "/a", "/b", "/c" });
    player.Settings.DirPlayMode = TPlayListSettings::RepeatItem;
    player.List.Restart = [] { return true; };
    player.Start(0);
    player.List.QueueEntry(2);
    player.List.QueueEntry(1);
    player.List.ShowPlayQueue(true);
    EXPECT_EQ(Names(player.List), (QStringList { "c", "b" }));
    for (int i = 0; i < 3; i++)
        EXPECT_TRUE(player.End());
    EXPECT_EQ(player.Started, (QStringList { "/a", "/c", "/b" })); // and the last is repeated
    EXPECT_FALSE(player.List.IsPlayQueueShown());
    player.List.QueueEntry(0);
    EXPECT_TRUE(player.List.PlayNextForward(true, true));
    EXPECT_EQ(player.Started.last(), "/a");
}

TEST(NextEntry, FailuresSkipWhatWasPlayed)
{
    TPlaying player({ "/a", "/b", "/c" });
    player.Start(0);
    player.List.SetEntryState("/b", true);
    EXPECT_TRUE(player.List.PlayNext(false));
    EXPECT_EQ(player.Started.last(), "/c");
    player.List.SetEntryState("/c", true);
    EXPECT_FALSE(player.List.PlayNext(false));
}

// The engine asks for another one two seconds after an entry that doesn't play.
TEST(NextEntry, NobodyIsHeldByABrokenEntry)
{
    using S = TPlayListSettings;
    struct TCase {
        S::TDirPlayMode Mode;
        int Start;
        bool Back;
        QStringList Tried;
    } const cases[] = {
        { S::Forward, 4, true, { "/e", "/bad d", "/bad c", "/b" } },
        { S::Forward, 1, false, { "/b", "/bad c", "/bad d", "/e" } },
        { S::Backward, 1, false, { "/b", "/bad c", "/bad d", "/e" } },
        { S::RepeatItem, 1, false, { "/b", "/bad c", "/bad d", "/e" } },
        { S::Forward, 1, true, { "/b", "/bad a", "/b" } }, // nothing stands before it
    };
    for (const TCase& tried : cases) {
        TPlaying player({ "/bad a", "/b", "/bad c", "/bad d", "/e" });
        player.Settings.DirPlayMode = tried.Mode;
        player.List.Restart = [] { return true; }; // what was there before a missing file still plays
        player.Start(tried.Start);
        tried.Back ? player.List.PlayNextBackward(true, true) : player.List.PlayNextForward(true, true);
        for (int i = 0; i < 5 && player.Started.last().startsWith("/bad"); i++) {
            player.List.SetEntryState(player.Started.last(), true);
            player.List.PlayPastFailure([] {});
        }
        EXPECT_EQ(player.Started, tried.Tried) << "mode " << tried.Mode;
    }
}

// What plays plays on then, and comes no second time. The same command passes the missing file by.
TEST(NextEntry, AMissingFileIsNoPlaceToGoOnFrom)
{
    const std::pair<const char*, QStringList> cases[] = {
        { "previous, end", { "/gone c", "/gone e" } },
        { "previous, next", { "/gone c", "/gone e" } },
        { "previous, previous", { "/gone c", "/b" } },
        { "next, end", { "/gone e", "/f" } },
        { "next, next", { "/gone e", "/f" } },
        { "next, previous", { "/gone e", "/gone c" } },
    };
    for (const auto& [commands, started] : cases) {
        TPlaying player({ "/a", "/b", "/gone c", "/d", "/gone e", "/f" });
        player.Start(3);
        player.Started.clear();
        player.List.Play = [&](const TPlayListEntry& entry) {
            player.Started += entry.FileName;
            player.List.TryFile(entry.FileName);
        };
        for (const QString& command : QString(commands).split(", ")) {
            EXPECT_EQ(player.List.GetCurrentIndex(), 3);
            const QString prepared = player.List.NextEntry().FileName;
            command == u"next"           ? player.Next()
                : command == u"previous" ? void(player.List.PlayNextBackward(true, true))
                                         : void(player.End());
            EXPECT_TRUE(command != u"end" || prepared.isEmpty() || prepared == player.Started.last()) << commands;
        }
        EXPECT_EQ(player.Started, started) << commands;
    }
}

TEST(NextEntry, NothingPlaysAnewForAMissingFileAtTheTop)
{
    TPlaying player({ "/gone", "/b" });
    player.Start(1);
    player.List.Play = [&](const TPlayListEntry& entry) {
        player.Started += entry.FileName;
        player.List.TryFile(entry.FileName);
    };
    player.List.PlayNextBackward(true, true);
    player.List.SetEntryState("/gone", true);
    player.List.PlayPastFailure([] {});
    EXPECT_EQ(player.Started, QStringList({ "/b", "/gone" }));
    EXPECT_EQ(player.List.GetCurrentIndex(), 1);
}

// However it is played, and whatever was heard earlier.
TEST(NextEntry, ABrokenEntryEndsTheListWhereAnyOtherWould)
{
    using S = TPlayListSettings;
    struct TCase {
        const char* Name;
        S::TDirPlayMode Mode;
        bool Repeat;
        int Broken;
        QString Next; // empty: the list has ended
    } const cases[] = {
        { "last", S::Forward, false, 2, "" },
        { "last of a repeated list", S::Forward, true, 2, "/0" },
        { "in the middle", S::Forward, false, 1, "/2" },
        { "first, backward", S::Backward, false, 0, "/2" },
        { "last at random", S::Random, false, 1, "" },
    };
    for (const TCase& tried : cases) {
        TPlaying player({ "/0", "/1", "/2" });
        player.Settings.DirPlayMode = tried.Mode;
        player.Settings.RepeatAlbum = tried.Repeat;
        for (int i = 0; i < 3; i++)
            player.List.SetEntryState(player.List.GetEntryFileName(i), true);
        player.Start(tried.Broken);
        bool hasEnded = false;
        player.List.PlayPastFailure([&] { hasEnded = true; });
        EXPECT_EQ(hasEnded, tried.Next.isEmpty()) << tried.Name;
        EXPECT_EQ(player.Started.value(1), tried.Next) << tried.Name;
    }
}

TEST(NextEntry, BehindAnArchiveOrDiscComesTheNextFileOfItsFolder)
{
    const QTemporaryDir folder;
    const QString place = folder.path() + '/';
    for (const char* name : { "a.mp3", "b.cue", "b.zip", "c.mp3" })
        ASSERT_TRUE(WriteFile(place + name, "x"));
    TPlaying playing;
    for (const QString& entry : { "zip://" + place + "b.zip,3", place + "b.cue/Track03.cda" }) {
        playing.Settings.RepeatAlbum = false;
        EXPECT_EQ(FolderNeighbour(entry, false, playing.Settings), place + "c.mp3") << entry.toStdString();
        playing.Settings.RepeatAlbum = true; // it goes round
        EXPECT_EQ(FolderNeighbour(entry, false, playing.Settings), QString()) << entry.toStdString();
    }
}

TEST(NextEntry, BehindABrokenEntryComesItsNeighbourHeardOrNot)
{
    TPlaying player({ "/a", "/bad", "/heard", "/d" });
    player.List.SetEntryState("/heard", true);
    player.Start(1);
    player.List.PlayPastFailure([] {});
    EXPECT_EQ(player.Started.last(), "/heard");
}

// What plays while a missing entry is tried doesn't begin anew in its place.
TEST(NextEntry, ABrokenEntryRepeatsNothing)
{
    TPlaying player({ "/a", "/bad", "/c" });
    player.Settings.DirPlayMode = TPlayListSettings::RepeatItem;
    player.List.Restart = [&] { return player.Started += "again", true; };
    player.Start(1);
    player.List.PlayPastFailure([] {});
    EXPECT_EQ(player.Started, (QStringList { "/bad", "/c" }));
    player.List.PlayPastFailure([] {});
    EXPECT_EQ(player.Started.size(), 2);
}

// Unless a person wants lists to be repeated, all day if need be.
TEST(NextEntry, OnlyBrokenEntriesComeToAnEnd)
{
    const QTemporaryDir folder;
    Touch(folder, { "1.mp3", "2.mp3", "3.mp3" });
    for (const bool back : { false, true }) {
        TPlaying player({ folder.filePath("3.mp3"), folder.filePath("2.mp3") }); // not as they stand in the folder
        player.Start(back ? 0 : 1);
        back ? player.List.PlayNextBackward(true, true) : player.List.PlayNextForward(true, true);
        qsizetype tried = 0;
        while (std::exchange(tried, player.Started.size()) != player.Started.size() && tried < 50) {
            player.List.SetEntryState(player.Started.last(), true);
            player.List.PlayPastFailure([] {});
        }
        EXPECT_LT(tried, 50) << back;
    }
}

TEST(NextEntry, TheListGoesOnWhereARemovedEntryStood)
{
    for (const auto& [back, isOpen] : { std::pair(false, true), { true, true }, { false, false }, { true, false } }) {
        TPlaying player({ "/a", "/b", "/c", "/d", "/e" });
        player.Start(2);
        player.IsOpen = isOpen; // a file that is deleted is closed before
        player.List.RemoveEntries({ 2, 3 });
        player.List.RemoveEntries({ 1 });
        player.List.AddEntries({ { "/new" } }, 0);
        back ? player.List.PlayNextBackward(true, false) : player.List.PlayNextForward(true, false);
        EXPECT_EQ(player.Started.last(), back ? "/a" : "/e");
    }
}

TEST(NextEntry, OfTwinsTheStartedOneIsMeantThoughRowsAboveItComeAndGo)
{
    for (const bool isAdded : { false, true }) {
        TPlaying player;
        player.Settings.CheckPlayListDuplicate = false;
        player.List.AddEntries({ { "/x" }, { "/y" }, { "/a" }, { "/b" }, { "/a" }, { "/c" } });
        player.Start(isAdded ? 4 : 2);
        if (isAdded)
            player.List.AddEntries({ { "/1" }, { "/2" }, { "/3" } }, 0);
        else
            player.List.RemoveEntries({ 0, 1 });
        player.End();
        EXPECT_EQ(player.Started.last(), isAdded ? "/c" : "/b");
    }
}

TEST(NextEntry, JoinedPartsWerePlayedTogether)
{
    TPlaying player({ "/1.avi", "/2.avi", "/3.avi", "/other.avi" });
    player.Start(0);
    player.List.JoinedParts = [] { return QStringList { "/1.avi", "/2.avi", "/3.avi" }; };
    player.End();
    EXPECT_EQ(player.Started.last(), "/other.avi");
}

TEST(NextEntry, TheFolderGoesOnBehindJoinedParts)
{
    const QTemporaryDir folder;
    Touch(folder, { "a1.ra", "a2.ra", "b.ra" });
    const QStringList parts { folder.filePath("a1.ra"), folder.filePath("a2.ra") };
    TPlaying player(parts);
    player.List.JoinedParts = [&] { return parts; };
    player.Start(0);
    player.Next();
    EXPECT_EQ(player.Started.last(), folder.filePath("b.ra"));
    EXPECT_EQ(Names(player.List), (QStringList { "a1.ra", "a2.ra", "b.ra" }));
}

TEST(NextEntry, JoinedPartsAreNotTheListsEndWhereOthersAreLeft)
{
    const QStringList parts { "/1.ra", "/2.ra" };
    TPlaying between({ "/1.ra", "/between.ra", "/2.ra" }), queued({ "/a.ra", "/b.ra", "/1.ra", "/2.ra" });
    between.Start(0);
    between.List.JoinedParts = [&] { return parts; };
    between.Next();
    EXPECT_EQ(between.Started.last(), "/between.ra");

    queued.Start(0);
    queued.List.QueueEntry(2);
    queued.Next();
    queued.List.JoinedParts = [&] { return parts; };
    queued.Next();
    EXPECT_EQ(queued.Started, QStringList({ "/a.ra", "/1.ra", "/b.ra" }));
}

TEST(NextEntry, TheFolderGoesOnWhereTheListEnds)
{
    const QTemporaryDir folder;
    Touch(folder, { "a2.mp3", "a10.mp3", "a1.mp3", "a3.m3u", "a4.txt", "a5.ra", "a6.wm" });
    TPlaying player({ folder.filePath("a2.mp3") });
    const auto next = [&] { return player.List.PlayNextForward(true, true); };
    player.Start(0);
    for (const char* name : { "a5.ra", "a6.wm", "a10.mp3" }) {
        EXPECT_TRUE(next());
        EXPECT_EQ(player.Started.last(), folder.filePath(name));
    }
    player.Start(0);
    EXPECT_TRUE(player.List.PlayNextBackward(true, true));
    EXPECT_EQ(Names(player.List), (QStringList { "a1.mp3", "a2.mp3", "a5.ra", "a6.wm", "a10.mp3" }));

    // The next file of the folder may be listed already, further up.
    player.List.MoveEntry(4, 0);
    player.Start(4);
    next();
    EXPECT_EQ(player.Started.last(), folder.filePath("a10.mp3"));
    EXPECT_EQ(player.List.Count(), 5);

    TPlaying repeated({ folder.filePath("a5.ra"), folder.filePath("a10.mp3") });
    repeated.Settings.RepeatAlbum = true;
    repeated.Start(1);
    EXPECT_TRUE(repeated.List.PlayNextForward(true, true)); // nothing more is in the folder
    EXPECT_EQ(repeated.Started.last(), folder.filePath("a5.ra"));

    for (const bool isListed : { true, false }) {
        TPlaying deleted({ folder.filePath("a7.mp3") });
        deleted.Start(0);
        if (!isListed) {
            deleted.IsOpen = false;
            deleted.List.RemoveEntry(0);
        }
        EXPECT_TRUE(deleted.List.PlayNextForward(true, true));
        EXPECT_EQ(deleted.Started.last(), folder.filePath("a10.mp3"));
    }
}

TEST(NextEntry, ABrokenLinkLeadsOn)
{
    const QTemporaryDir folder;
    Touch(folder, { "a.mp3", "c.mp3" });
    ASSERT_TRUE(QFile::link("/gone.mp3", folder.filePath("b.mp3")));
    TPlaying player({ folder.filePath("a.mp3") });
    player.Start(0);
    for (const char* name : { "b.mp3", "c.mp3" }) {
        player.List.PlayNextForward(true, true);
        EXPECT_EQ(player.Started.last(), folder.filePath(name));
    }
}

TEST(NextEntry, DamagedPhotosDontStandInTheWay)
{
    const QTemporaryDir folder;
    Touch(folder, { "b.jpg", "c.png" });
    ASSERT_TRUE(WriteFile(folder.filePath("d.jpg"), {}));
    for (const char* name : { "a.png", "e.webp" })
        ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(folder.filePath(name), "PNG"));

    for (const bool forward : { true, false }) {
        TPlaying player({ folder.filePath(forward ? "a.png" : "e.webp") });
        player.Start(0);
        forward ? player.List.PlayNextForward(true, true) : player.List.PlayNextBackward(true, true);
        EXPECT_EQ(player.Started.last(), folder.filePath(forward ? "e.webp" : "a.png"));
    }
}

TEST(NextEntry, APhotoWhoseDiskHangsHoldsUpNoOther)
{
    const QTemporaryDir folder;
    Touch(folder, { "b.jpg" });
    for (const char* name : { "a.tif", "c.png" })
        ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(folder.filePath(name), "PNG"));
    // Who opens a file with a lease waits until that is given back, or for 45 seconds.
    (void)std::signal(SIGIO, SIG_IGN);
    const int leased = open(qPrintable(folder.filePath("b.jpg")), O_RDONLY);
    ASSERT_EQ(fcntl(leased, F_SETLEASE, F_WRLCK), 0);

    TPlaying player({ folder.filePath("a.tif") });
    player.Start(0);
    for (const char* name : { "b.jpg", "c.png" }) {
        player.List.PlayNextForward(true, true);
        EXPECT_EQ(player.Started.last(), folder.filePath(name));
    }
    close(leased);
}

TEST(FolderFiles, WalksEachFolderOnce)
{
    const QTemporaryDir folder;
    Touch(folder,
        { "b.mp3", "a.mp3", "x.txt", "mp3", ".hidden.mp3", "sub/c.mp3", "sub/deep/d.mp3", ".trash/e.mp3",
            "$RECYCLE.BIN/S-1-5-21/$I7K2QXA.mp3" });
    ASSERT_TRUE(WriteFile(folder.filePath("sub/list.m3u"), "listed.mp3\n"));
    ASSERT_TRUE(QFile::link(folder.path(), folder.filePath("sub/up")));
    ASSERT_TRUE(QFile::link(folder.filePath("sub"), folder.filePath("again.mp3")));
    TPlaying player;
    player.List.AddFiles({ folder.path(), "/skin.vsf", "/plain.xyz" }, false);
    EXPECT_EQ(Names(player.List), (QStringList { "a.mp3", "b.mp3", "c.mp3", "listed.mp3", "d.mp3", "plain.xyz" }));
}

TEST(FolderFiles, ASheetStandsForItsSound)
{
    const QTemporaryDir folder;
    Touch(folder, { "album.mp3", "bonus.mp3" });
    ASSERT_TRUE(WriteFile(folder.filePath("album.cue"),
        "FILE \"album.wav\" WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nINDEX 01 01:00:00\n"));
    TPlaying player;
    player.Settings.MediaFileMask += ";*.CUE";
    player.List.AddFiles({ folder.path() }, false);
    const QString album = folder.filePath("album.mp3");
    ASSERT_EQ(player.List.Count(), 3);
    EXPECT_EQ(player.List.GetEntryFileName(0), "<0,60>" + album);
    EXPECT_EQ(player.List.GetEntryFileName(1), "<60,0>" + album);
    EXPECT_EQ(player.List.GetEntryFileName(2), folder.filePath("bonus.mp3"));
}

// As another system writes it: a head, a list and a block that are passed over, then texts behind their lengths.
QByteArray Shortcut(const QString& relativePath)
{
    QByteArray link = QByteArray::fromHex("4c000000") + QByteArray(16, 'c') + QByteArray::fromHex("8f000000");
    link +=
        QByteArray(0x4C - link.size(), 0) + QByteArray::fromHex("0300") + "ids" + QByteArray::fromHex("06000000aabb");
    for (const QString& text : { QString("a comment"), relativePath }) {
        const QByteArray bytes(reinterpret_cast<const char*>(text.utf16()), text.size() * 2);
        link += char(text.size()) + QByteArray(1, 0) + bytes;
    }
    return link;
}

TEST(FolderFiles, ADiscIsNamedAfterItsFolder)
{
    const QTemporaryDir folder;
    Touch(folder, { "My film/VIDEO_TS/VIDEO_TS.IFO" });
    for (const char* name : { "My film", "My film/", "My film/VIDEO_TS/" }) {
        for (const auto& entries : { FolderTree(folder.filePath(name), {}), FolderFiles(folder.filePath(name), {}) }) {
            ASSERT_EQ(entries.size(), 1u) << name;
            EXPECT_EQ(entries.front().Title, "My film") << name;
        }
    }
}

TEST(FolderFiles, ATableOfADvdStandsForItsFilms)
{
    const QTemporaryDir folder;
    for (const char* table : { "VTS_01_0.IFO", "VTS_02_0.IFO", "VTS_03_0.IFO" })
        ASSERT_TRUE(WriteFile(folder.filePath(table), "DVDVIDEO-VTS"));
    for (const char* film : { "VTS_01_1.VOB", "VTS_01_2.VOB", "VTS_02_2.VOB" }) // one lacks its first part
        ASSERT_TRUE(WriteFile(folder.filePath(film), QByteArray(2048, 'x')));
    Touch(folder, { "VTS_03_1.VOB" }); // cut off
    TPlaying player;
    player.Settings.MediaFileMask += ";*.IFO;*.VOB";
    player.List.AddFiles({ folder.path() }, false);
    EXPECT_EQ(Names(player.List), (QStringList { "VTS_01_0.IFO", "VTS_02_2.VOB", "VTS_03_1.VOB" }));
}

TEST(FolderFiles, WhatOnlyEndsLikeAFilmStaysOut)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(WriteFile(folder.filePath("a.dif"), "--- a.cpp\n+++ b.cpp\n"));
    ASSERT_TRUE(WriteFile(folder.filePath("b.dif"), QByteArray::fromHex("1F07003FFF787878")));
    ASSERT_TRUE(WriteFile(folder.filePath("VR_MANGR.IFO"), "DVD_RTR_VMG0"));
    TPlaying player;
    player.Settings.MediaFileMask += ";*.DIF;*.IFO";
    player.List.AddFiles({ folder.path() }, false);
    EXPECT_EQ(Names(player.List), QStringList("b.dif"));
}

TEST(FolderFiles, ShortcutsLeadToFilmsAndFolders)
{
    const QTemporaryDir folder;
    Touch(folder, { "Music/영화.MP3", "Music/b.mp3", "notes.txt" });
    TPlaying player;
    const auto listed = [&](const QByteArray& link) {
        EXPECT_TRUE(WriteFile(folder.filePath("links/x.LNK"), link));
        player.List.Clear();
        player.List.AddFiles({ folder.filePath("links/x.LNK") }, false);
        return Names(player.List);
    };
    ASSERT_TRUE(MakeFolders(folder.filePath("links")));
    EXPECT_EQ(listed(Shortcut("..\\music\\영화.mp3")), QStringList("영화.MP3"));
    EXPECT_EQ(listed(Shortcut("..\\Music")), (QStringList { "b.mp3", "영화.MP3" }));
    const QByteArray whole = Shortcut("..\\Music");
    for (const QByteArray& leadsNowhere : { Shortcut("..\\notes.txt"), Shortcut("..\\gone.mp3"), whole.chopped(1) })
        EXPECT_EQ(listed(leadsNowhere), QStringList("x.LNK"));
}

TEST(FolderFiles, PhotosCountWhereNothingElseDoes)
{
    const QTemporaryDir folder;
    Touch(folder, { "b.png", "notes.txt", "sub/a.JPG" });
    TPlaying player;
    player.List.AddFiles({ folder.path() }, false);
    EXPECT_EQ(Names(player.List), (QStringList { "b.png", "a.JPG" }));

    Touch(folder, { "sub/song.mp3" });
    player.List.Clear();
    player.List.AddFiles({ folder.path() }, false);
    EXPECT_EQ(Names(player.List), QStringList("song.mp3"));

    const QTemporaryDir scans;
    Touch(scans, { "1.tif", "2.heic", "sub/3.webp" });
    player.List.Clear();
    player.List.AddFiles({ scans.path() }, false);
    EXPECT_EQ(Names(player.List), (QStringList { "1.tif", "3.webp" }));

    Touch(scans, { "sub/4.jpg" }); // a slide show, which the others would end
    player.List.Clear();
    player.List.AddFiles({ scans.path() }, false);
    EXPECT_EQ(Names(player.List), QStringList("4.jpg"));
}

TEST(PlayList, RemembersThirtyFiles)
{
    TPlaying player;
    for (int i = 0; i < 32; i++)
        player.List.RememberPlayedFile(QString::number(i));
    player.List.RememberPlayedFile("5");
    EXPECT_EQ(player.List.LastViewFiles.size(), 30);
    EXPECT_EQ(player.List.LastViewFiles.first(), "2");
    EXPECT_EQ(player.List.LastViewFiles.count("5"), 1);
    EXPECT_EQ(player.List.LastViewFiles.last(), "5");
}
