#include "forms/playlist/EntryFiles.h"
#include "forms/playlist/DeleteConfirmForm.h"
#include "playlist/Albums.h"
#include "tests/FreshMachine.h"
#include "tests/engine/Bench.h"

#include <QApplication>
#include <QCheckBox>
#include <QPushButton>

using EntryFiles = FreshMachine;

TEST_F(EntryFiles, ReplaceAListOfTheSameNameInOtherLettersOnlyWhenAPersonWantsIt)
{
    Bench bench;
    const QString list = QDir::homePath() + "/mine.pls";
    ASSERT_TRUE(WriteFile(list, "old"));
    QString written;
    UnlessKept(bench.Player, QDir::homePath() + "/mine.PLS", [&](const QString& name) { written = name; });
    ASSERT_TRUE(Until([] { return QApplication::activeModalWidget() != nullptr; }));
    EXPECT_EQ(written, "");
    QApplication::activeModalWidget()->findChild<QPushButton*>()->click();
    EXPECT_EQ(written, list);
}

TEST_F(EntryFiles, AreDeletedByEnterOnlyWhereTheyComeBack)
{
    for (const bool toTrash : { true, false }) {
        Bench bench([&](TSettingsKey area) { area.WriteBool("DeleteRecycleBin", toTrash); });
        AskToDelete(bench.Player, { QDir::homePath() + "/film.mkv" }, nullptr);
        QWidget* question = QApplication::activeModalWidget();
        ASSERT_NE(question, nullptr);
        const auto* ok = question->findChild<QPushButton*>("OkButton");
        EXPECT_EQ(question->focusWidget() == ok, toTrash);
        auto* trash = question->findChild<QCheckBox*>("TntCheckBox2");
        trash->setFocus();
        trash->click();
        EXPECT_EQ(ok->isDefault(), !toTrash);
        question->close();
    }
}

// Cameras and drones write DRON_0011.MP4 and DRON_0011.SRT.
TEST_F(EntryFiles, TakeSubtitlesWithThemWhoseExtensionIsInCapitals)
{
    Bench bench([](TSettingsKey area) { area.WriteBool("DeleteWithSubtitle", true); });
    const QString film = QDir::homePath() + "/flight.MP4", subtitles = QDir::homePath() + "/flight.SRT";
    for (const QString& name : { film, subtitles })
        ASSERT_TRUE(WriteFile(name, "x"));
    MoveToTrash(bench.Player, { film }, nullptr);
    EXPECT_TRUE(Until([&] { return !FileExists(film) && !FileExists(subtitles); }));
}

// The rest of the disc would stay, and play no more.
TEST_F(EntryFiles, ADiscKeepsItsTable)
{
    Bench bench;
    const QString table = QDir::homePath() + "/VIDEO_TS.IFO";
    ASSERT_TRUE(WriteFile(table, "x"));
    TPlayList& list = *bench.Player.PlayList;
    list.AddEntry({ table });
    MoveToTrash(bench.Player, { table }, nullptr);
    EXPECT_TRUE(Until([&] { return list.Count() == 0; }));
    EXPECT_TRUE(FileExists(table));
}

TEST_F(EntryFiles, OfSongsOfAnAlbumLeaveNoEntryBehind)
{
    Bench bench;
    const QString song = QDir::homePath() + "/02.flac";
    ASSERT_TRUE(WriteFile(song, "x"));
    TPlayList& list = *bench.Player.PlayList;
    list.AddEntry({ "<0,0>" + song });
    MoveToTrash(bench.Player, { song }, nullptr);
    EXPECT_TRUE(Until([&] { return list.Count() == 0; }));
}

// Else a second deletion would hit a film that was kept.
TEST_F(EntryFiles, TheNextOneOfTheFolderPlaysBehindADeletedOne)
{
    struct TFullScreenBench : Bench {
        using Bench::Bench;
        bool IsFullScreen() const override { return true; }
        void BecameIdle(bool restoreWindow) override { isLeft |= restoreWindow; }
        bool isLeft = false;
    } bench([](TSettingsKey area) { area.WriteBool("AutoPlayDeleteFile", true); });
    const QString kept = QDir::homePath() + "/a.mp3", deleted = QDir::homePath() + "/b.mp3";
    TPlayList& list = *bench.Player.PlayList;
    QString started;
    list.Play = [&](const TPlayListEntry& entry) { started = entry.FileName; };
    for (const QString& entry : { deleted, "<0,0>" + deleted }) { // as a CUE sheet has it
        for (const char* name : { "/a.mp3", "/b.mp3", "/c.mp3" })
            ASSERT_TRUE(WriteFile(QDir::homePath() + name, "x"));
        list.SetEntries({ { kept }, { entry } });
        list.RememberPlayedFile(entry);
        bench.Player.Now.FileName = deleted;
        started.clear();
        MoveToTrash(bench.Player, { deleted }, nullptr);
        ASSERT_TRUE(Until([&] { return !started.isEmpty(); }));
        EXPECT_EQ(started, QDir::homePath() + "/c.mp3");
    }
    EXPECT_FALSE(bench.isLeft) << "the next one leaves full screen";
}

TEST_F(EntryFiles, OfADiskThatIsAwayAreNotMissing)
{
    Bench bench;
    TAlbums albums(*bench.Player.PlayList, Settings);
    bench.Player.Albums = &albums;
    const QString there = QDir::homePath() + "/a.mp3", away = "/media/nobody/NO-STICK/b.mp3";
    const QString share = "/run/user/1/gvfs/smb-share:server=none,share=music/c.mp3";
    const QString kde = "/run/user/1/kio-fuse-abcdef/smb/none/music/e.mp3"; // of an earlier session
    ASSERT_TRUE(WriteFile(there, "x"));
    TPlayList& list = *bench.Player.PlayList;
    const QString disc = "/Track01.cda"; // as a list from Windows says "E:\\Track01.cda"
    list.AddEntries({ { there }, { away }, { share }, { kde }, { disc }, { QDir::homePath() + "/gone/d.mp3" },
        { "zip://" + QDir::homePath() + "/gone.zip,1" }, { QDir::homePath() + "/gone.cue/Track02.cda" } });
    RemoveMissingEntries(bench.Player);
    ASSERT_TRUE(Until([&] { return list.Count() == 5; }));
    EXPECT_EQ(list.IndexOfFile(away), 1);
    EXPECT_EQ(list.IndexOfFile(share), 2);
    EXPECT_EQ(list.IndexOfFile(kde), 3);
    EXPECT_EQ(list.IndexOfFile(disc), 4);
}
