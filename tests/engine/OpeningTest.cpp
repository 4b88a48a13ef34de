// What can be opened and what can't, and requests that overtake each other.
#include "Bench.h"

#include "engine/OpenJob.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/Sources.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/Albums.h"
#include "subtitles/CaptionOptions.h"
#include "subtitles/SubtitleTrack.h"

#include <QDir>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

static const QByteArray subtitle = "1\n00:00:01,000 --> 00:00:02,000\nHello\n";

TEST(Opening, AFolderOfFilmsSaysHowManyPhotosItLeavesOut)
{
    Film("holiday/clip.mkv", 2);
    Song("sleeve/song.mp3", 2);
    for (const char* photo : { "holiday/a.jpg", "holiday/b.png", "holiday/clip-poster.jpg", "sleeve/cover.jpg" })
        Text(photo, "photo");
    for (const auto& [folder, count] : { std::pair("/holiday", 1), std::pair("/sleeve", 0) }) {
        Bench bench;
        bench.Opening->OpenFileList({ Folder() + folder });
        ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
        EXPECT_EQ(bench.Messages.filter(": 2").size(), count) << folder;
    }
}

TEST(Opening, WhatDoesNotPlaySaysWhy)
{
    const QString broken = Text("broken.avi", "This is no film.");
    Bench bench;
    std::optional<bool> opened;
    TOpenRequest request;
    request.FileName = broken;
    request.Then = [&](bool plays) { opened = plays; };
    bench.Opening->Open(request);
    EXPECT_TRUE(bench.Player.Now.IsOpening);
    ASSERT_TRUE(bench.Until([&] { return opened.has_value(); }));
    EXPECT_EQ(opened, false);
    ASSERT_EQ(bench.Reports.size(), 1);
    EXPECT_TRUE(bench.Reports[0].contains(broken) && bench.Reports[0].contains("Error Num:8004022f"))
        << bench.Reports[0].toStdString();
    EXPECT_TRUE(bench.Player.Now.FileName.isEmpty());

    // Its index would have come last. With a phone's photo FFmpeg may be too old.
    for (const auto& [name, says] :
        { std::pair("/cut.mp4", "끝까지 저장되지"), std::pair("/cut.heic", "지원하지 않는 사진 형식") }) {
        const QString cut = Folder() + name;
        Shell("head -c 3000 '" + Film("whole.mp4", 1) + "' >'" + cut + "'");
        bench.Opening->PlayEntry(cut);
        ASSERT_TRUE(bench.Until([&] { return bench.Reports.size() == 2; }));
        EXPECT_TRUE(bench.Reports[1].contains(says)) << bench.Reports[1].toStdString();
        bench.Reports.removeLast();
    }

    bench.Opening->PlayEntry(Folder() + "/gone.avi");
    ASSERT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
    EXPECT_TRUE(bench.Problems[0].startsWith(Folder() + "/gone.avi\n"));
    EXPECT_EQ(bench.Reports.size(), 1);

    const QString empty = Folder() + "/empty";
    QDir().mkdir(empty);
    bench.List.AddEntries({ { broken } });
    bench.Opening->OpenFileList({ empty });
    ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == 2; }));
    EXPECT_TRUE(bench.Problems[1].startsWith(empty + '\n'));
    EXPECT_NE(bench.Problems[1].section('\n', 1), bench.Problems[0].section('\n', 1));

    bench.Opening->OpenFileList({ Folder() + "/gone.avi" }); // as from a list of recent files
    ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == 3; }));
    EXPECT_EQ(bench.Problems[2], bench.Problems[0]);
    EXPECT_EQ(bench.List.IndexOfFile(broken), 0);
}

TEST(Opening, AFilmNamesOnceWhatNobodyCanDecodeAndPlaysTheRest)
{
    const QString twice = "-i '" + Film("known.mkv", 3) + "' -map 0:v -map 0:a -map 0:a -c copy -c:a:0 libmp3lame";
    const QByteArrayList picture { "V_MPEG4/ISO/AVC", "V_FUTURE/NEWVID" }, sound { "A_AAC", "A_XYZ" };
    const auto tag = [](char flags) { return QByteArray(3, '\0') + flags; }; // of a key frame, and of others
    const QByteArrayList newPictureTags { tag(0x17), tag(0x1D), tag(0x27), tag(0x2D) };
    const struct {
        QString Known;
        QByteArrayList Changes; // in pairs
        QStringList Names;
        bool Plays = true;
    } cases[] = {
        { Film("known.mp4", 3), { "avc1", "zzzz" }, { "zzzz" } },
        { Film("known.mp4", 3), { "mp4a", "ac-4", "esds", "dac4" }, { "ac-4" } },
        { Film("known.mkv", 3), picture, { "V_FUTURE/NEWVID" } }, { Film("known.mkv", 3), sound, { "A_XYZ" } },
        { Media("known.flv", "-i '" + Film("known.mkv", 3) + "' -c:v copy -ar 44100"), newPictureTags, { "0xd" } },
        { Film("known.mkv", 3), picture + sound, { "V_FUTURE/NEWVID", "A_XYZ" }, false },
        { Media("twice.mkv", twice), { "A_MPEG/L3", "A_FUTURE1" }, {} }, // the other track is heard
        { Media("known.avi", "-i '" + Film("known.mkv", 3) + "' -c:v mpeg4"), { "FMP4", "WMV3" }, {} }, // it's refused
    };
    for (const auto& [known, changes, names, plays] : cases) {
        QByteArray bytes = *ReadFile(known);
        for (qsizetype i = 0; i < changes.size(); i += 2)
            bytes.replace(changes[i], changes[i + 1]);
        const QString film = Text("unknown" + ExtensionOfFile(known), bytes);
        Bench bench;
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning || !bench.Reports.isEmpty(); }));
        if (plays) {
            EXPECT_TRUE(bench.Player.Now.IsFilm);
            bench.Opening->ReopenMedia();
            ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 2; }));
        }
        const QStringList& said = plays ? bench.Messages : bench.Reports;
        EXPECT_EQ(said.size(), names.isEmpty() ? 0 : 1) << said.join('\n').toStdString();
        for (const QString& name : names) // newer FFmpegs write "AC-4"
            EXPECT_TRUE(said.join(' ').contains(name + " 코덱이 없습니다", Qt::CaseInsensitive))
                << said.join('\n').toStdString();
        EXPECT_FALSE(said.join(' ').contains("손상"));
    }
}

TEST(Opening, WhatAPersonMayNotReadSaysSo)
{
    const QString folder = Folder() + "/closed", film = folder + "/film.avi";
    Shell("mkdir '" + folder + "'; : >'" + film + "'; chmod 0 '" + folder + "'");
    Bench bench;
    const uid_t person = geteuid();
    const auto opens = qScopeGuard([&] {
        EXPECT_EQ(seteuid(person), 0);
        Shell("chmod 700 '" + folder + "'");
    });
    if (person == 0) { // who may read everything
        constexpr uid_t nobody = 65534;
        Shell("chmod a+x '" + Folder() + "' '" + Folder() + "/..'");
        ASSERT_EQ(seteuid(nobody), 0);
    }
    bench.Opening->OpenFileList({ folder });
    ASSERT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
    EXPECT_TRUE(bench.Problems[0].contains("권한")) << bench.Problems[0].toStdString();
    OpenFolder(bench.Player, folder, true, TFolderUse::PlayByMode); // from the open dialog
    ASSERT_TRUE(bench.Until([&] { return bench.Problems.size() == 2; }));
    EXPECT_EQ(bench.Problems[1], bench.Problems[0]);
    bench.Opening->OpenFileList({ film });
    ASSERT_TRUE(bench.Until([&] { return !bench.Reports.isEmpty(); }));
    EXPECT_TRUE(bench.Reports[0].contains("권한")) << bench.Reports[0].toStdString();
}

TEST(Opening, AFolderPlaysFromItsTopAlsoWhileOneOfItsSongsIsOpen)
{
    const QString folder = Folder() + "/album";
    QDir().mkdir(folder);
    const QString first = Song("album/1.mp3", 5), second = Song("album/2.mp3", 5);
    for (const char* type : { "dsf", "mod", "tak" })
        Text("album/3." + QString(type), "not looked at");
    Bench bench;
    bench.Opening->PlayEntry(second);
    ASSERT_TRUE(bench.Plays(second));
    OpenFolder(bench.Player, folder, false, TFolderUse::PlayByMode);
    EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.FileName == first; }));
    EXPECT_EQ(bench.List.Count(), 5);
}

TEST(Opening, AfterEachBrokenSongTheNextOnePlaysTwoSecondsLater)
{
    const QString broken = Text("broken.mp3", "no song"), gone = Folder() + "/gone.mp3", next = Song("next.mp3", 5);
    const QString station = "http://127.0.0.1:1/radio";
    Bench bench([](TSettingsKey area) { area.WriteBool("AutoPlayNextFile", true); });
    bench.List.AddEntries({ { station }, { broken }, { gone }, { next } });
    bench.Opening->PlayEntry(station);
    ASSERT_TRUE(bench.Until([&] { return bench.IdleCount == 3; }));
    QElapsedTimer timer;
    timer.start();
    ASSERT_TRUE(bench.Plays(next));
    EXPECT_GE(timer.elapsed(), 1900);

    // Nobody waits for a stop to be taken back.
    bench.Opening->PlayEntry(broken);
    ASSERT_TRUE(bench.Until([&] { return bench.IdleCount > 2; }));
    bench.Playback->ExecutePlayControl(TPlayback::StopControl);
    EXPECT_FALSE(bench.Until([&] { return bench.Player.Now.IsOpening; }, 2500));
    EXPECT_TRUE(bench.Reports.isEmpty());
}

// It has no length, like a station.
TEST(Opening, AnEmptySongGivesWayToTheNext)
{
    const QString empty = Media("empty.flac", "-f lavfi -i sine=d=1 -t 0"), next = Song("next.mp3", 5);
    Bench bench([](TSettingsKey area) { area.WriteBool("AutoPlayNextFile", true); });
    bench.List.AddEntries({ { empty }, { next } });
    bench.Opening->PlayEntry(empty);
    EXPECT_TRUE(bench.Plays(next));
    EXPECT_TRUE(bench.Problems.isEmpty() && bench.Reports.isEmpty());
}

TEST(Opening, ASilentStationGivesWayToTheNextUnlessItIsAlone)
{
    const QString station = "http://127.0.0.1:1/live.ts?key=1", next = Song("next.mp3", 5);
    for (const bool isAlone : { false, true }) {
        Bench bench([](TSettingsKey area) { area.WriteBool("AutoPlayNextFile", true); });
        bench.List.AddEntries({ { station } });
        if (!isAlone)
            bench.List.AddEntries({ { next } });
        bench.Opening->PlayEntry(station);
        EXPECT_TRUE(isAlone ? bench.Until([&] { return !bench.Reports.isEmpty(); }) : bench.Plays(next));
        EXPECT_EQ(bench.Reports.size(), isAlone);
    }
}

TEST(Opening, ABrokenLastSongEndsTheListLikeAnyOther)
{
    const QString song = Song("one.mp3", 1), broken = Text("broken.mp3", "no song"), gone = Folder() + "/gone.mp3";
    for (const int mode : { TPlayback::RepeatAlbum, TPlayback::ExitAtEnd }) {
        Bench bench([mode](TSettingsKey area) {
            area.WriteBool("AutoPlayNextFile", true);
            area.WriteInteger("AudioCompOperation", mode);
        });
        bench.List.AddEntries({ { song }, { broken }, { gone } });
        bench.Opening->PlayEntry(song);
        EXPECT_TRUE(bench.Until([&] { return bench.Closed || bench.Opened.size() == 2; }, 15'000)) << mode;
        EXPECT_EQ(bench.Closed.has_value(), mode == TPlayback::ExitAtEnd);
        EXPECT_TRUE(bench.Problems.isEmpty() && bench.Reports.isEmpty());
    }
}

TEST(Opening, WhatBrokeAnEarlierListDoesntCountInTheNext)
{
    const QString song = Song("one.mp3", 1), broken = Text("broken.mp3", "no song"), gone = Folder() + "/gone.mp3";
    Bench bench([](TSettingsKey area) { area.WriteBool("AutoPlayNextFile", true); });
    bench.List.AddEntries({ { song }, { broken }, { gone } });
    for (const int ends : { 4, 8 }) {
        bench.Opening->PlayEntry(broken);
        EXPECT_TRUE(bench.Until([&] { return bench.IdleCount == ends; }));
    }
    EXPECT_TRUE(bench.Problems.isEmpty() && bench.Reports.isEmpty());
}

// As when a server goes away.
TEST(Opening, ASongThatBreaksOffGivesWayToTheNextUnlessAllOfThemDo)
{
    const QStringList songs { Song("long.mp3", 60), Song("chosen.mp3", 60) };
    Bench bench([](TSettingsKey area) {
        area.WriteBool("AutoPlayNextFile", true);
        area.WriteInteger("AudioCompOperation", TPlayback::RepeatAlbum);
    });
    bench.List.AddEntries({ { songs[0] }, { songs[1] } });
    bench.Opening->PlayEntry(songs[0]);
    for (const QString& song : songs) {
        ASSERT_TRUE(bench.Plays(song));
        EXPECT_TRUE(bench.Problems.isEmpty());
        bench.Playback->Graph()->Notify({ EC_ERRORABORT, int32_t(VFW_E_TIMEOUT) });
        ASSERT_TRUE(bench.Until([&] { return !bench.Player.Now.IsRunning; }));
    }
    EXPECT_EQ(bench.Problems.size(), 1);
    EXPECT_FALSE(bench.Opening->IsRetrying());
}

// A machine that is to go down mustn't stay on all night behind a message.
TEST(Opening, WhatShallEndWithItsListWaitsForNobody)
{
    const QuickClock clock(4);
    const QString broken = Text("broken.avi", "This is no film."), gone = Folder() + "/gone.mkv",
                  film = Film("short.mkv", 2);
    for (const QStringList& names : { QStringList { broken, film }, { broken }, { gone } }) {
        Bench bench([](TSettingsKey area) { area.WriteInteger("OpenWithFileMode", 0); });
        TOption<int>& atEnd = bench.Playback->Options.VideoCompOperation;
        atEnd.Use(TPlayback::PowerOffAtEnd);
        atEnd.Hold();
        bench.Opening->OpenFileList(names);
        EXPECT_TRUE(bench.Until([&] { return bench.Closed.has_value(); }, 20'000)) << names.join(' ').toStdString();
        EXPECT_EQ(bench.Opened.size(), names.contains(film));
        EXPECT_TRUE(bench.Problems.isEmpty() && bench.Reports.isEmpty());
    }
}

TEST(Opening, ARepeatedListWithoutAnySongThatPlaysComesToAnEnd)
{
    const QString broken = Text("broken.mp3", "no song"), gone = Folder() + "/gone.mp3";
    Bench bench([](TSettingsKey area) {
        area.WriteBool("AutoPlayNextFile", true);
        area.WriteInteger("AudioCompOperation", TPlayback::RepeatAlbum);
    });
    bench.List.AddEntries({ { broken }, { gone } });
    bench.Opening->PlayEntry(broken);
    EXPECT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty() || !bench.Reports.isEmpty(); }, 15'000));
    EXPECT_FALSE(bench.Opening->IsRetrying());
}

// Nobody may be there to start them again.
TEST(Opening, RepeatedFilmsPlayOnOnceTheirDiskIsBack)
{
    const QString film = Film("hall.mkv", 20), away = film + ".away";
    Bench bench([](TSettingsKey area) {
        area.WriteBool("AutoPlayNextFile", true);
        area.WriteBool("UseAutoPlayAudio", false);
        area.WriteInteger("VideoCompOperation", TPlayback::RepeatAlbum);
    });
    bench.List.AddEntries({ { film } });
    ASSERT_TRUE(QFile::rename(film, away));
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Until([&] { return bench.Opening->IsRetrying(); }));
    ASSERT_TRUE(QFile::rename(away, film));
    ASSERT_TRUE(bench.Plays(film));

    ASSERT_TRUE(bench.IsAtLeast(second));
    bench.Playback->Graph()->Notify({ EC_ERRORABORT, int32_t(VFW_E_TIMEOUT) });
    ASSERT_TRUE(bench.Until([&] { return bench.Opening->IsRetrying(); }));
    EXPECT_TRUE(bench.Plays(film));
    EXPECT_TRUE(bench.Problems.isEmpty() && bench.Reports.isEmpty());
}

TEST(Opening, RepeatedPhotosWaitQuietlyForTheirDisk)
{
    const QString away = Folder() + "/away/";
    for (const bool isOneShown : { false, true }) {
        Bench bench([](TSettingsKey area) {
            area.WriteBool("AutoPlayNextFile", true);
            area.WriteBool("UseAutoPlayAudio", false);
            area.WriteInteger("VideoCompOperation", TPlayback::RepeatAlbum);
        });
        if (isOneShown) {
            const QString shown = Media("away/0.png", "-f lavfi -i color=s=64x48 -frames 1");
            bench.List.AddEntry({ shown });
            bench.Opening->PlayEntry(shown);
            ASSERT_TRUE(bench.Plays(shown));
            ASSERT_TRUE(QDir(away).removeRecursively());
        }
        bench.List.AddEntries({ { away + "1.jpg" }, { away + "2.jpg" } });
        bench.List.PlayNextForward(true, true);
        bench.Until([] { return false; }, 1000);
        EXPECT_TRUE(bench.Opening->IsRetrying());
        EXPECT_LE(bench.Messages.size(), 4);
    }
}

// Their first bytes are those of films.
TEST(Opening, SongsAreListedByTheirTagsBeforeTheyPlay)
{
    const QString tagged = "-f lavfi -i sine=d=1 -metadata title=Song -metadata artist=Band ";
    Bench bench;
    for (const QString& song : { Media("listed.mka", tagged), Media("listed.m4a", tagged + "-f mp4") }) {
        bench.List.SetEntries({ { song } });
        bench.List.ReadEntryTag(0);
        EXPECT_TRUE(bench.Until([&] { return bench.List.GetEntryTitle(0) == "Band - Song"; }, 10'000))
            << bench.List.GetEntryTitle(0).toStdString();
    }
}

TEST(Opening, FileNamesStayTitlesUnlessAPersonAsksForTags)
{
    const QString song = Media("named.mp3", "-f lavfi -i sine=d=1 -metadata title=Tagged");
    Bench bench([](TSettingsKey area) {
        area.WriteBool("CannotGetTitleInfo", true);
        area.WriteBool("AutoGetPlayListTitle", true);
    });
    bench.List.AddEntry({ song });
    EXPECT_TRUE(bench.Until([&] { return bench.List.At(0).LengthMs > 0; }, 10'000));
    EXPECT_EQ(bench.List.GetEntryTitle(0), "named.mp3");
    bench.List.ReadEntryTag(0);
    EXPECT_TRUE(bench.Until([&] { return bench.List.GetEntryTitle(0) == "Tagged"; }, 10'000));
}

TEST(Opening, TagsReplaceNoTitleInAnotherList)
{
    const QString song = Media("tagged.mp3", "-f lavfi -i sine=d=1 -metadata title=Tagged");
    Bench bench;
    TAlbums albums(bench.List, bench.Settings);
    bench.Player.Albums = &albums;
    albums.NewAlbum("Added", {});
    bench.List.AddEntry({ song });
    bench.List.ReadEntryTag(0);
    albums.NewAlbum("Own", {}); // before they are read
    bench.List.SetEntries({ { song, "My title" }, { song } });
    EXPECT_TRUE(bench.Until([&] { return bench.List.GetEntryTitle(1) == "Tagged"; }, 10'000));
    EXPECT_EQ(bench.List.GetEntryTitle(0), "My title");
}

TEST(Opening, TagsReplaceNoTitleThatWasTypedMeanwhile)
{
    Bench bench;
    bench.List.SetEntries({ { Media("typed.mp3", "-f lavfi -i sine=d=1 -metadata title=Tagged") } });
    bench.List.ReadEntryTag(0);
    bench.List.RetitleEntry(0, "My title");
    EXPECT_TRUE(bench.Until([&] { return bench.List.At(0).LengthMs > 0; }, 10'000));
    EXPECT_EQ(bench.List.GetEntryTitle(0), "My title");
}

TEST(Opening, ANewerRequestTakesThePlaceOfOneThatHangs)
{
    const QString pipe = Folder() + "/pipe.mkv", song = Song("song.mp3", 60);
    ASSERT_EQ(mkfifo(pipe.toLocal8Bit().constData(), 0600), 0);
    Bench bench;
    std::optional<bool> opened;
    TOpenRequest request;
    request.FileName = pipe; // nobody writes into it
    request.Then = [&](bool plays) { opened = plays; };
    bench.Opening->Open(request);
    EXPECT_FALSE(bench.Until([&] { return opened.has_value(); }, 300));
    bench.Opening->PlayEntry(song);
    EXPECT_EQ(opened, false);
    EXPECT_TRUE(bench.Plays(song));
    EXPECT_TRUE(bench.Reports.isEmpty());
    const int writer = open(pipe.toLocal8Bit().constData(), O_WRONLY | O_NONBLOCK);
    close(writer);
}

TEST(Opening, WhatAPersonHasChosenComesAlsoWhenTheItemBeforeEndsMeanwhile)
{
    const QString song = Song("one.mp3", 1), chosen = Song("chosen.mp3", 60), gone = Folder() + "/gone.mp3",
                  last = Song("last.mp3", 60);
    for (const auto& [opened, plays] : { std::pair(chosen, "chosen.mp3"), std::pair(gone, "last.mp3") }) {
        Bench bench;
        bench.List.AddEntries({ { song }, { opened }, { last } });
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Plays(song));
        const FilterGraph& graph = *bench.Playback->Graph();
        while (graph.Position() < graph.Duration()) // the news of the end waits for the interface
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        bench.Opening->PlayEntry(opened);
        ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 2; }));
        EXPECT_EQ(bench.Opened[1].toStdString(), plays);
    }
}

TEST(Opening, AMissingFileLeavesTheListWhereItPlays)
{
    const QuickClock clock(4);
    const QString film = Film("short.mkv", 2), next = Film("long.mkv", 60);
    Bench bench;
    bench.List.AddEntries({ { Folder() + "/gone.mkv" }, { film }, { next } });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->ExecutePlayControl(TPlayback::PreviousControl);
    ASSERT_TRUE(bench.Plays(next));
    EXPECT_EQ(bench.Problems.size(), 1);
    EXPECT_EQ(bench.Opened, QStringList({ "short.mkv", "long.mkv" }));
}

TEST(Opening, AListThatLeadsToItselfEnds)
{
    const QString list = Text("circle.m3u", "circle.m3u\n");
    Bench bench;
    bench.Opening->PlayEntry(list);
    ASSERT_TRUE(bench.Until([&] { return !bench.Reports.isEmpty(); }));
    EXPECT_EQ(bench.Player.Now.FileName, QString());
}

TEST(Opening, AShortcutOpensAlsoWhileAFilmPlays)
{
    Bench bench;
    const QString film = Film("film.mp4", 60), song = Song("song.mp3", 30);
    bench.Opening->OpenFileList({ film });
    ASSERT_TRUE(bench.Plays(film));
    bench.Opening->OpenFileList({ Text("gone.url", "[InternetShortcut]\r\nURL=file:///gone.mp3\r\n") });
    ASSERT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
    EXPECT_EQ(bench.Player.Now.FileName, film);
    bench.Opening->OpenFileList({ Text("song.url", "[InternetShortcut]\r\nURL=file://" + song.toUtf8() + "\r\n") });
    EXPECT_TRUE(bench.Plays(song));
}

TEST(Opening, ASkinIsPutOnByAPersonAndByNoList)
{
    const QString skin = Text("mine.vsf", "skin"), list = Text("skins.m3u", "mine.vsf\n");
    Bench bench;
    bench.Opening->OpenFileList({ list });
    ASSERT_TRUE(bench.Until([&] { return !bench.Reports.isEmpty(); }));
    EXPECT_EQ(bench.Skins, QStringList());
    bench.Opening->OpenFileList({ skin });
    EXPECT_EQ(bench.Skins, QStringList(skin));
}

TEST(Opening, ASubtitleFindsItsFilm)
{
    const QString tenth = Film("sub/10.mkv", 2), first = Film("sub/1.mkv", 2);
    const QString chosen = Text("sub/10.kor.srt", subtitle);
    Text("sub/10.ac3", "its sound");
    Bench bench([](TSettingsKey area) {
        area.WriteInteger("OpenWithFileMode", 0);
        area.WriteBool("CaptionVisible", false);
    });
    bench.Opening->OpenFileList({ chosen });
    ASSERT_TRUE(bench.Plays(tenth));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, chosen);
    TOption<bool>& isVisible = bench.Player.Options<TCaptionOptions>().Visible;
    EXPECT_TRUE(isVisible);
    bench.Opening->PlayEntry(first);
    ASSERT_TRUE(bench.Plays(first));
    EXPECT_FALSE(isVisible) << "for that film only";

    // While a film plays it joins that one, and is seen.
    const QString other = Text("sub/other.srt", subtitle);
    bench.Playback->PausePlayback();
    bench.Opening->OpenFileList({ other });
    ASSERT_TRUE(bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == other; }));
    EXPECT_TRUE(isVisible);
    EXPECT_EQ(bench.Player.Now.FileName, first);
}

TEST(Opening, AReopenedFilmKeepsItsPlaceAndSubtitlesAndStaysPaused)
{
    const QString film = Film("sub/film.mkv", 30), own = Text("sub/film.srt", subtitle);
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, own);
    const auto* document = bench.Subtitles->GetSubtitleTrack();
    bench.Playback->SeekTo(20 * second, { true, false });
    bench.Playback->PausePlayback();
    bench.Opening->ReopenMedia();
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 2; }));
    EXPECT_TRUE(bench.Player.Now.IsPaused);
    EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 20, 1);
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack(), document);
}

TEST(Opening, AReopenedFilmGoesByNewOptionsOfItsSubtitles)
{
    const QString film = Film("sub/two.mkv", 30);
    const QString english = Text("sub/two.en.srt", subtitle), korean = Text("sub/two.ko.srt", subtitle);
    Bench bench([](TSettingsKey area) { area.WriteString("CaptionDefLang2", "EN"); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, english);
    bench.Player.Options<TCaptionOptions>().DefLang2.Set("KO");
    bench.Opening->ReopenMedia();
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 2; }));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, korean);
}

TEST(Opening, TheSeriesComesWithAFile)
{
    const QString second = Song("series/Show 02.mp3", 5);
    Song("series/Show 01.mp3", 5);
    Song("series/Else.mp3", 5);
    Bench bench;
    bench.Opening->OpenFileList({ second });
    ASSERT_TRUE(bench.Plays(second));
    EXPECT_EQ(bench.List.Count(), 2);
    EXPECT_EQ(bench.List.GetCurrentIndex(), 1);

    for (const char* name : { "series/Show 03.png", "series/Show 04.webp", "series/Show 05.png" }) {
        const QString photo = Media(name, "-f lavfi -i color=red:s=40x20 -frames 1");
        bench.Opening->OpenFileList({ photo });
        ASSERT_TRUE(bench.Plays(photo));
        EXPECT_EQ(bench.List.Count(), 1) << name;
        bench.Opening->Options.OpenWithFileMode.Set(TOpeningOptions::WholeFolder);
    }
}

TEST(Opening, ATextThatEndsLikeAFilmComesWithNone)
{
    const QString song = Song("patches/a.mp3", 5);
    Text("patches/b.dif", "--- a.cpp\n+++ b.cpp\n");
    Song("patches/c.mp3", 5);
    Bench bench;
    bench.Opening->Options.OpenWithFileMode.Set(TOpeningOptions::WholeFolder);
    bench.Opening->OpenFileList({ song });
    ASSERT_TRUE(bench.Plays(song));
    EXPECT_EQ(bench.List.Count(), 2);
}

TEST(Opening, PresetsAreChosenByTheItemAndEndWithIt)
{
    const QString film = Film("short.mkv", 2), song = Song("song.mp3", 60);
    Bench bench;
    bench.Opening->Presets.RestoreAutoConfig.Set(true);
    const TSettingsKey presets = bench.Settings.OpenIdentity().Open("OptionList");
    presets.Open("Small").WriteBool("__AfterOptionRestore", true);
    presets.Open("Small").WriteInteger("__AfterOptionCondi", 1); // 320 x 240 at most
    presets.Open("Small").WriteInteger("VolumeLevel", 30);
    presets.Open("Songs").WriteBool("__BeforeOptionRestore", true);
    presets.Open("Songs").WriteString("__BeforeOptionString", ".ogg .MP3");
    presets.Open("Songs").WriteInteger("VolumeLevel", 60);

    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(bench.Playback->Options.VolumeLevel, 30);
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));
    EXPECT_EQ(bench.Playback->Options.VolumeLevel, 60);
    bench.Opening->EnterIdleState();
    EXPECT_EQ(bench.Playback->Options.VolumeLevel, 100);
}

TEST(Opening, AddressesAreRememberedWithoutPasswords)
{
    Bench bench;
    TUrlHistory& addresses = bench.Opening->Addresses;
    for (int i = 0; i < 30; i++)
        addresses.AddUrlHistory(QStringLiteral("http://host/%1").arg(i));
    addresses.AddUrlHistory("/home/me/film.mkv");
    addresses.AddUrlHistory("http://host/25");
    addresses.AddUrlHistory("http_proxy://me:secret@proxy/http://me:secret@host/a:b@c");
    addresses.AddUrlHistory("http://me:secret@host/a:b@c");
    const QStringList list = addresses.List();
    EXPECT_EQ(list.size(), 21);
    EXPECT_EQ(list.mid(0, 4),
        QStringList({ "http://me@host/a:b@c", "http_proxy://me@proxy/http://me@host/a:b@c", "http://host/25",
            "http://host/29" }));
}

TEST(Opening, OfTwoWindowsTheLastToCloseLeavesItsFilmAndItsPlaceThere)
{
    const QString film = Film("long.mkv", 60), other = Folder() + "/other.mkv";
    Bench bench;
    const auto playUntil = [&](Time end) {
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        bench.Playback->SeekTo(end, { true, false });
        bench.Opening->EnterIdleState();
        ASSERT_TRUE(bench.Settings.Flush());
    };
    playUntil(10 * second);
    {
        TSettingsStore otherWindow(bench.SettingsFile);
        otherWindow.OpenIdentity().WriteString("LastFileName", other);
        otherWindow.OpenIdentity().WriteString("LastDisc", "/dvd/VIDEO_TS.IFO");
        otherWindow.OpenIdentity().WriteInteger("LastPosition", 1);
        otherWindow.OpenIdentity().WriteBool("LastIsMusic", true);
    }
    playUntil(30 * second);
    TSettingsStore tomorrow(bench.SettingsFile);
    EXPECT_EQ(tomorrow.OpenIdentity().ReadString("LastFileName"), film);
    EXPECT_EQ(tomorrow.OpenIdentity().ReadString("LastDisc"), QString());
    EXPECT_GE(tomorrow.OpenIdentity().ReadInteger("LastPosition"), 3000);
    EXPECT_FALSE(tomorrow.OpenIdentity().ReadBool("LastIsMusic"));
}

TEST(Opening, AnotherOpenerBringsItsOwnSourceAndPositionAndListenersHearOfAll)
{
    struct TDisc : ITransport {
        Time Position() const override { return place; }
        Time Duration() const override { return 900 * second; }
        bool CanSeek() const override { return true; }
        void Seek(Time position, FilterGraph::SeekTo) override { place = position; }
        Time place = 0;
    };
    struct TDiscJob : TOpenJob {
        void Build() override
        {
            const auto builder = MakeGraphBuilder(*Graph, { Request.FileName }, Context);
            Built.Outcome =
                builder->RenderOutputs(*Graph, *SystemSource(*Graph, *builder, Film("long.mkv", 60)).Reader);
            Transport = std::make_unique<TDisc>();
            IsDisc = true;
        }
    };
    struct TLog : TPlayerListener {
        using TPlayerListener::TPlayerListener;
        void ItemOpened() override { Lines += "opened"; }
        void Seeks(Time position) override { Lines += QString::number(position / second); }
        void ItemCloses() override { Lines += "closes"; }
        QStringList Lines;
    };
    Film("long.mkv", 60);
    Bench bench;
    TLog log(bench.Player.Listeners);
    bench.Opening->AddOpener(
        [](const QString& name) { return name == u"//disc" ? std::make_shared<TDiscJob>() : nullptr; });
    bench.Opening->PlayEntry("//disc");
    ASSERT_TRUE(bench.Plays("//disc"));
    EXPECT_TRUE(bench.Player.Now.IsDisc && bench.Player.Now.IsFilm);
    bench.Playback->SeekMedia(TPlayback::InMiddle);
    EXPECT_EQ(bench.Playback->GetMediaPosition(), 450 * second);
    bench.Playback->RestartItem();
    bench.Opening->EnterIdleState();
    EXPECT_EQ(log.Lines, (QStringList { "opened", "450", "0", "closes" }));
}

TEST(Opening, SubtitlesThatCountPicturesGoByTheirOwnFilm)
{
    const QString film = Media("ten.avi", "-f lavfi -i testsrc=s=160x120:r=10:d=30");
    Text("ten.sub", "{20}{40}Hello");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const std::scoped_lock hold(SubtitleLock());
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->Classes.at(0).Lines.at(0).Start, 2000);
}

TEST(Opening, PhotosThatNobodyCanDecodeStopNoShow)
{
    const QString good = Media("phone/5.png", "-f lavfi -i color=s=64x48 -frames 1");
    Bench bench;
    for (const char* name : { "phone/1.heic", "phone/2.heic", "phone/3.heic" })
        bench.List.AddEntry({ Text(name, "no photo") });
    for (const char* name : { "a", "b", "c", "d" })
        bench.List.AddEntry({ Folder() + "/phone/deleted-" + name + ".jpg" });
    bench.List.AddEntry({ good });
    bench.Opening->PlayEntry(bench.List.GetEntryFileName(0));
    EXPECT_TRUE(bench.Plays(good));
}

TEST(Opening, AFewMissingPhotosArePassedButNotThoseOfADiskThatIsAway)
{
    const QString away = Folder() + "/away/";
    Bench bench;
    for (int i = 0; i < 9; i++)
        bench.List.AddEntry({ away + QString::number(i) + ".jpg" });
    bench.Opening->PlayEntry(away + "0.jpg");
    EXPECT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }, 10'000));
    EXPECT_TRUE(bench.List.At(1).Played);
    EXPECT_FALSE(bench.List.At(6).Played);
}

TEST(Opening, OfAllThatADownloadsFolderHoldsTheFilmsPlay)
{
    const QString film = Song("downloads/film.wav", 60), unnamed = Song("downloads/x.wav", 5) + ".old";
    Shell("mv '" + Folder() + "/downloads/x.wav' '" + unnamed + "'");
    const QString toy = Text("downloads/y.amv", "RIFF\1\1\1\1AMV LIST"), inFolder = Song("downloads/z.zip/song.wav", 5);
    const QString photo = Text("downloads/w.webp", "RIFFsizeWEBPVP8Xsize\x10"),
                  page = Text("downloads/Visit.html", "<html>");
    const QStringList others { Text("downloads/CV.pdf", "%PDF-1.4"), Text("downloads/a.torrent", "d4:infod"),
        Text("downloads/film.r00", "Rar!\x1a\x07"), Text("downloads/film.sfv", "film.rar 0123abcd"),
        Text("downloads/Folder.jpg", "a cover"), Text("downloads/IMG_1.HEIC", "a phone's photo"),
        Text("downloads/sticker.webp", "RIFFsizeWEBPVP8Xsize\x12"), Text("downloads/Thumbs.db", "\xd0\xcf\x11\xe0"),
        Text("downloads/desktop.ini", "[.ShellClassInfo]"), page };
    Bench bench;
    TOpenQueue queue(bench.Player);
    queue.Open({ QStringList { film, photo, unnamed, toy, Folder() + "/downloads/z.zip" } + others });
    EXPECT_TRUE(bench.Plays(film));
    ASSERT_EQ(bench.List.Count(), 5);
    EXPECT_EQ(bench.List.GetEntryFileName(1), photo);
    EXPECT_EQ(bench.List.GetEntryFileName(2), unnamed);
    EXPECT_EQ(bench.List.GetEntryFileName(3), toy);
    EXPECT_EQ(bench.List.GetEntryFileName(4), inFolder);

    queue.Add(others + QStringList(film));
    queue.Add({ page }); // chosen by itself
    ASSERT_TRUE(bench.Until([&] { return bench.List.IndexOfFile(page) >= 0; }));
    EXPECT_EQ(bench.List.Count(), 6);
}

TEST(Opening, ArchivesOfPapersArentPlayed)
{
    const QString film = Song("papers/film.wav", 60), folder = Folder() + "/papers", archive = folder + "/essay.zip";
    Text("papers/essay.docx", "a paper");
    Shell("cd '" + folder + "' && zip -qm essay.zip essay.docx");
    for (const QStringList& chosen : { QStringList { folder }, QStringList { archive, film } }) {
        Bench bench;
        TOpenQueue queue(bench.Player);
        queue.Open({ chosen });
        EXPECT_TRUE(bench.Plays(film)) << chosen.join(' ').toStdString();
        EXPECT_EQ(bench.List.Count(), 1);
    }
}
