// Discs as the engine opens them: lists of songs and films, single titles, and what doesn't play.
#include "Bench.h"

#include "engine/OpenRoutes.h"
#include "engine/discs/DvdOpening.h"
#include "engine/discs/DvdState.h"
#include "engine/renderers/TransformSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/text/FileName.h"
#include "tests/disc/Cds.h"
#include "tests/disc/Discs.h"

namespace {

struct DiscBench : Bench {
    explicit DiscBench(const std::function<void(TSettingsKey)>& prepare = {})
        : Bench(prepare)
    {
        Opening->AddOpener(MakeDvdJob);
        SetFoldersForTests(ProgramFolder(), Folder()); // where a disc stood is kept for one disc at a time
    }

    QStringList Entries() const
    {
        QStringList names;
        for (int i = 0; i < List.Count(); i++)
            names += List.GetEntryFileName(i);
        return names;
    }
};

} // namespace

TEST(Discs, ASheetOfAnAudioCDIsTheListOfItsSongs)
{
    const QString disc = SmallCd();
    DiscBench bench;
    bench.Opening->OpenFileList({ disc });
    ASSERT_TRUE(bench.Plays(disc + "/Track01.cda"));
    ASSERT_EQ(bench.Entries(), QStringList({ disc + "/Track01.cda", disc + "/Track02.cda", disc + "/Track03.cda" }));
    EXPECT_EQ(bench.List.GetTitleOfFile(disc + "/Track02.cda"), "Singer - Song 2");
    EXPECT_EQ(bench.List.GetLengthOfFile(disc + "/Track02.cda"), 4000);
    EXPECT_TRUE(bench.Title.endsWith("Singer - Song 1")) << bench.Title.toStdString();
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 3 * second);
    bench.Playback->SeekTo(2500 * millisecond, { true, false });
    EXPECT_TRUE(bench.Plays(disc + "/Track02.cda")); // by itself
}

TEST(Discs, AVideoCDPlaysAsAList)
{
    for (const char* kind : { "vcd", "svcd" }) {
        const QString disc = VideoCd(kind);
        DiscBench bench;
        bench.Opening->OpenFileList({ disc });
        ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; })) << kind;
        ASSERT_EQ(bench.List.Count(), 2);
        EXPECT_EQ(bench.Player.Now.FileName, bench.Entries().front());
        EXPECT_TRUE(bench.Player.Now.IsFilm && !bench.Player.Now.IsDisc);
        EXPECT_NEAR(double(bench.Playback->GetMediaDuration()) / second, 4, 0.3) << kind;
        bench.Playback->SeekTo(2 * second, { true, false });
        EXPECT_TRUE(bench.IsAtLeast(2500 * millisecond));
        EXPECT_LT(bench.Playback->GetMediaPosition(), 4 * second);
    }
}

TEST(Discs, ATitlePlaysAndSeeksWithoutMenus)
{
    const QString disc = SmallDvd(), one = Folder() + "/one", set = one + "/VIDEO_TS/VTS_01_0.IFO";
    Shell("export VIDEO_FORMAT=PAL; cd '" + Folder() + "' && dvdauthor -o one -t lines.mpg && dvdauthor -o one -T");
    DiscBench bench([&](TSettingsKey area) {
        area.WriteInteger("DVDUsingPath", 1);
        area.WriteString("DVDPathName", disc);
        area.WriteInteger("DVDContinuePlay", 0);
    });
    bench.Opening->PlayEntry(set);
    ASSERT_TRUE(bench.Plays(set));
    EXPECT_FALSE(bench.Player.Now.IsDisc);
    bench.Playback->SeekTo(9 * second, { true, false });
    EXPECT_TRUE(bench.IsAtLeast(9 * second));
    EXPECT_LT(bench.Playback->GetMediaPosition(), 11 * second);

    bench.Opening->PlayEntry("dvd://D:2");
    ASSERT_TRUE(bench.Plays("dvd://D:2"));
    ASSERT_TRUE(bench.Until([&] { return FindDvd(bench.Player)->Place().TitleNumber == 2; }));
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 8 * second);
    bench.Playback->SeekTo(6 * second, { true, false });
    EXPECT_TRUE(bench.IsAtLeast(6 * second));
    // A menu would go on.
    EXPECT_TRUE(bench.Until([&] { return !bench.Player.Now.IsRunning && bench.Playback->GetMediaPosition() == 0; }));
}

TEST(Discs, ADvdWithoutMenusEndsAndBeginsLikeAFilm)
{
    const QString disc = Folder() + "/plain";
    (void)SmallDvd();
    Shell("export VIDEO_FORMAT=PAL; cd '" + Folder() + "' && dvdauthor -o plain -t lines.mpg && dvdauthor -o plain -T");
    DiscBench bench;
    const TDvdState state(bench.Player);
    const auto playToItsEnd = [&] {
        bench.Playback->SeekTo(11 * second, { true, false });
        return bench.Until([&] { return !bench.Player.Now.IsRunning; });
    };
    bench.Opening->OpenFileList({ disc });
    ASSERT_TRUE(bench.IsAtLeast(second));
    ASSERT_TRUE(playToItsEnd());
    bench.Playback->SeekTo(5 * second, { true, false });
    bench.Playback->ResumePlayback();
    EXPECT_TRUE(bench.IsAtLeast(6 * second));

    bench.Playback->SetAlbumPlayMode(TPlayback::CloseAtEnd);
    ASSERT_TRUE(playToItsEnd());
    EXPECT_FALSE(bench.Playback->Graph());
    bench.Opening->OpenFileList({ disc });
    ASSERT_TRUE(bench.IsAtLeast(millisecond));
    EXPECT_LT(bench.Playback->GetMediaPosition(), 5 * second);
}

TEST(Discs, AButtonIsTakenAlsoWhileTheMenuHasntBegunToRun)
{
    DiscBench bench;
    bench.Opening->PlayEntry(SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO");
    const auto isChosen = [&](int button) {
        const auto disc = FindDvd(bench.Player);
        return disc && disc->Place().Button == button;
    };
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning && isChosen(1); }));
    FilterGraph& graph = *bench.Playback->Graph();
    ASSERT_TRUE(graph.Settle());
    (void)graph.Pause();
    FindDvd(bench.Player)->MoveButton(IDvdControl::Down);
    (void)graph.Run();
    EXPECT_TRUE(graph.Settle());
    EXPECT_TRUE(isChosen(2));
}

TEST(Discs, TheMenuStaysThatIsCalledFromAChosenChapter)
{
    DiscBench bench;
    bench.Opening->PlayEntry(SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO");
    ASSERT_TRUE(bench.Until([&] { return FindDvd(bench.Player) && FindDvd(bench.Player)->Place().Button == 1; }));
    const auto disc = FindDvd(bench.Player);
    disc->PlayTitle(1, 2);
    disc->ShowMenu(IDvdControl::RootMenu); // before the chapter has been read to its end
    const auto hasEnded = [&] { return FindDvd(bench.Player) != disc || disc->Place().Domain == DvdPlace::End; };
    EXPECT_FALSE(bench.Until(hasEnded, 1500));
    EXPECT_TRUE(bench.Until([&] { return disc->Place().Domain == DvdPlace::Menu; }));
}

TEST(Discs, AFolderOfDvdsHoldsDvds)
{
    const QString shelf = Folder() + "/shelf";
    Shell("mkdir -p '" + shelf + "' && cp -r '" + SmallDvd() + "' '" + shelf + "/one' && cp -r '" + SmallDvd() + "' '"
        + shelf + "/two'");
    DiscBench bench;
    bench.Opening->OpenFileList({ shelf });
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
    EXPECT_EQ(
        bench.Entries(), QStringList({ shelf + "/one/VIDEO_TS/VIDEO_TS.IFO", shelf + "/two/VIDEO_TS/VIDEO_TS.IFO" }));
    EXPECT_TRUE(bench.Player.Now.IsDisc);
}

TEST(Discs, EachTitleOfADvdHasItsLength)
{
    DiscBench bench([](TSettingsKey area) { area.WriteInteger("DVDContinuePlay", 0); });
    const TDvdState state(bench.Player);
    bench.Opening->OpenFileList({ SmallDvd() });
    const auto is = [&](Time length) {
        return bench.Until([&] {
            bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
            return bench.Player.Now.IsRunning && bench.Player.Now.Duration == length
                && bench.Player.Now.CanSeek == (length > 0);
        });
    };
    ASSERT_TRUE(is(0));
    bench.Playback->PausePlayback(); // a menu would take no button then
    EXPECT_TRUE(bench.Player.Now.IsRunning);
    FindDvd(bench.Player)->PlayTitle(1, 1);
    EXPECT_TRUE(is(12 * second));
    FindDvd(bench.Player)->PlayTitle(2, 1);
    EXPECT_TRUE(is(8 * second));
    bench.Opening->ReopenMedia(); // as some options need it
    EXPECT_TRUE(is(8 * second));
}

TEST(Discs, ThePlaceInADvdOutlivesACrash)
{
    const auto restore = qScopeGuard([before = TOpening::NotesPlaceEvery] { TOpening::NotesPlaceEvery = before; });
    TOpening::NotesPlaceEvery = std::chrono::milliseconds(50);
    DiscBench bench([](TSettingsKey area) { area.WriteInteger("DVDContinuePlay", 0); });
    const TDvdState state(bench.Player);
    bench.Opening->OpenFileList({ SmallDvd() });
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
    FindDvd(bench.Player)->PlayTitle(2, 1);
    EXPECT_TRUE(bench.Until(
        [&] { return ReadFile(UserFolder() + "BookMark.DVD").value_or(QByteArray()).contains("title=2\n"); }));
}

TEST(Discs, ADvdIsTheLastFileToo)
{
    DiscBench bench;
    const QString disc = SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO";
    for (const QString& name : { Song("before.mp3", 9), disc }) {
        bench.List.AddEntry({ name });
        bench.Opening->PlayEntry(name);
        ASSERT_TRUE(bench.Plays(name));
        bench.Opening->EnterIdleState();
    }
    EXPECT_EQ(
        bench.Settings.OpenIdentity().ReadString("LastFileName"), Folder() + "/before.mp3"); // dialogs begin there
    ASSERT_TRUE(PlayLastFile(bench.Player));
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 3; }));
    EXPECT_EQ(bench.Player.Now.FileName, disc);
}

// Its menu isn't shown first, and the place where the disc was left last time doesn't count.
TEST(Discs, ADvdBeginsWhereItIsToldWithSubtitlesOfAFile)
{
    DiscBench bench;
    const TDvdState state(bench.Player);
    TOpenRequest request;
    request.FileName = SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO";
    request.Start = 9 * second;
    request.SubtitleFile = Text("disc.srt", "1\n00:00:08,000 --> 00:00:12,000\nnow\n");
    bench.Opening->Open(request);
    ASSERT_TRUE(bench.IsAtLeast(9 * second));
    bench.Playback->PausePlayback();
    EXPECT_EQ(FindDvd(bench.Player)->Place().TitleNumber, 1);

    const auto showsLine = [&] {
        constexpr QSize size(720, 576);
        const Time now = bench.Playback->Graph()->Position(); // runs on from the disc's start
        return !bench.Subtitles->CaptionSource()->CaptionsAt(now, { size, QRect({}, size) }).empty();
    };
    EXPECT_TRUE(bench.Until(showsLine, 5000));
    bench.Playback->SeekTo(second, { true, false });
    EXPECT_TRUE(bench.Until([&] { return !showsLine(); }, 5000));
}

TEST(Discs, JumpsThatFollowAtOnceAddUpOnADvd)
{
    DiscBench bench;
    bench.Opening->OpenFileList({ SmallDvd() });
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
    FindDvd(bench.Player)->PlayTitle(1, 1);
    ASSERT_TRUE(bench.IsAtLeast(second));
    for (int i = 0; i < 3; i++) // a key is held
        bench.Playback->SeekBy(2 * second, {});
    ASSERT_TRUE(bench.IsAtLeast(3 * second));
    EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 7, 0.5);
}

TEST(Discs, ADvdThatCameTooLateIsSteppedThrough)
{
    Media("late.mpg",
        "-f lavfi -i testsrc=s=720x576:r=25:d=6 -f lavfi -i sine=r=48000:d=6 -c:v mpeg2video -bf 2 -c:a ac3 -f dvd ");
    Shell("export VIDEO_FORMAT=PAL; cd '" + Folder() + "' && dvdauthor -o late -t late.mpg && dvdauthor -o late -T");
    DiscBench bench;
    bench.Opening->OpenFileList({ Folder() + "/late" });
    ASSERT_TRUE(bench.IsAtLeast(2 * second));
    bench.Playback->SeekTo(0); // the graph runs on from the disc's start
    ASSERT_TRUE(bench.Until([&] { return bench.Playback->GetMediaPosition() < second; }));
    const auto decoder = FindFilterByInterface<PictureDecoder>(*bench.Playback->Graph());
    decoder->SetSampleHook([](const Sample&) { std::this_thread::sleep_for(std::chrono::milliseconds(80)); });
    ASSERT_TRUE(bench.IsAtLeast(2 * second));
    bench.Playback->PausePlayback();
    decoder->SetSampleHook({});
    ASSERT_TRUE(bench.Playback->Graph()->Settle());
    const auto shown = [&] { return GetVideoTransform(bench.Player)->ShownPosition(); };
    for (int i = 0; i < 5; i++) {
        const auto before = shown();
        bench.Playback->StepFrames(1);
        ASSERT_TRUE(bench.Until([&] { return shown() > before; }, 5000));
        EXPECT_LT(*shown(), *before + second / 2);
    }
}

TEST(Discs, AnEncryptedDvdSaysSo)
{
    const QString disc = Folder() + "/encrypted", film = disc + "/VIDEO_TS/VTS_01_1.VOB";
    Shell("cp -r '" + SmallDvd() + "' '" + disc + "'");
    QFile file(film);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    constexpr int sector = 2048, flags = 20;
    for (qint64 at = 0; at + sector <= file.size(); at += sector) {
        file.seek(at + 17);
        char stream = 0, mark = 0;
        file.getChar(&stream);
        file.seek(at + flags);
        file.getChar(&mark);
        file.seek(at + flags);
        if (uint8_t(stream) >= 0xBD && uint8_t(stream) != 0xBF)
            file.putChar(char(mark | 0x10));
    }
    file.close();
    DiscBench bench;
    bench.Opening->OpenFileList({ disc });
    ASSERT_TRUE(bench.Until([&] { return !bench.Reports.isEmpty(); }));
    EXPECT_TRUE(bench.Reports[0].contains("8004027d")) << bench.Reports[0].toStdString();
}
