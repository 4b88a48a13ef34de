// Items as a person plays them: one after the other, again from where they were left, in part.
#include "Bench.h"
#include "engine/OpenRoutes.h"
#include "engine/PlaybackOptions.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/PictureDecoder.h"
#include "video/VideoOptions.h"

#include <QScopeGuard>

#include <thread>

TEST(Playing, FilesFoldersAndListsPlayInTurnAndThenTheEndModeActs)
{
    const QuickClock clock(4);
    const QString first = Film("turn/1.mkv", 2), second = Song("turn/2.mp3", 1), third = Song("turn/sub/3.wav", 1);
    Song("listed.ogg", 1);
    const QString list = Text("more.m3u", "#EXTINF:1,Listed\nlisted.ogg\n");
    Bench bench;
    bench.Playback->SetAlbumPlayMode(TPlayback::ExitAtEnd);
    bench.Playback->Options.AudioCompOperation.Set(TPlayback::ExitAtEnd);
    bench.Opening->OpenFileList({ Folder() + "/turn", list });
    ASSERT_TRUE(bench.Until([&] { return bench.Closed.has_value(); }));
    EXPECT_EQ(bench.Opened, QStringList({ "listed.ogg", "1.mkv", "2.mp3", "3.wav" }));
    EXPECT_EQ(bench.List.Count(), 4);
    EXPECT_EQ(bench.Closed, false);
    EXPECT_TRUE(bench.Player.Now.FileName.isEmpty());
    EXPECT_TRUE(bench.Problems.isEmpty());
}

// Else a player that begins with the last file could never be started again.
TEST(Playing, AnItemThatIsOpenedAtItsEndDoesntEndTheProgram)
{
    const QString song = Song("seen.mp3", 2);
    Bench bench([](TSettingsKey area) { area.WriteInteger("AudioCompOperation", TPlayback::ExitAtEnd); });
    bench.Opening->PlayEntry(song, 2 * second);
    ASSERT_TRUE(bench.Until([&] { return bench.Closed || bench.Player.Now.IsPaused; }));
    EXPECT_FALSE(bench.Closed);
    bench.Playback->ExecutePlayControl(TPlayback::PlayPauseControl);
    EXPECT_TRUE(bench.Until([&] { return bench.Closed.has_value(); }));
}

TEST(Playing, AtTheEndOfTheListTheLastPictureStaysAndPlayStartsAgain)
{
    const QuickClock clock(4);
    const QString film = Film("short.mkv", 2);
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused; }));
    bench.Playback->SeekBy(5 * second, {}); // leads nowhere
    EXPECT_EQ(bench.Playback->GetMediaPosition(), 0);
    EXPECT_EQ(bench.Player.Now.FileName, film);
    bench.Playback->ExecutePlayControl(TPlayback::PlayPauseControl);
    EXPECT_TRUE(bench.IsAtLeast(second));
}

TEST(Playing, AListThatComesRoundAgainBeginsAtItsStart)
{
    struct TOneAlbum : Bench {
        using Bench::Bench;
        bool PlayNextAlbum() override { return List.PlayLoadedAlbum(); }
    } bench([](TSettingsKey area) { area.WriteInteger("AudioCompOperation", TPlayback::NextAlbum); });
    const QString songs[] { Song("round1.mp3", 1), Song("round2.mp3", 1) };
    bench.List.AddEntries({ { songs[0] }, { songs[1] } });
    bench.List.IsInUse = [] { return true; }; // somebody looks at the top while the last one plays
    bench.Opening->PlayEntry(songs[0]);
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 3; }));
    EXPECT_EQ(bench.Opened.last(), "round1.mp3");
}

TEST(Playing, BackFromTheEndLeadsToWhatWasSeenLast)
{
    const QuickClock clock(4);
    Bench bench;
    bench.Opening->PlayEntry(Film("short.mkv", 2));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused; }));
    bench.Playback->SeekBy(-second / 2, { true, false });
    EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 1.5, 0.1);
    EXPECT_TRUE(bench.Player.Now.IsPaused);
}

TEST(Playing, AFilmGoesOnWhereItWasLeft)
{
    const QString film = Media("long.mka", "-i '" + Film("long.mkv", 60) + "' -map 0 -c copy"); // named like music
    const QString other = Film("short.mkv", 2);
    Bench bench([](TSettingsKey area) { area.WriteBool("SaveFilePosition", true); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->SeekTo(30 * second, { true, false });
    bench.Opening->PlayEntry(other);
    ASSERT_TRUE(bench.Plays(other));
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 30, 1);

    // One that was seen to its end starts afresh.
    bench.Playback->SeekTo(60 * second - 1, { true, false });
    bench.Opening->EnterIdleState();
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_LT(bench.Playback->GetMediaPosition(), 5 * second);
}

// The place that is kept is one in the whole file.
TEST(Playing, ASongOfACueSheetGoesOnInItsList)
{
    const QString side = Song("side.wav", 60);
    const QStringList songs { "<0,20.005>" + side, "<20.005,40>" + side, "<40,0>" + side,
        "<0,0>" + Song("other.wav", 1) };
    for (const Time place : { Time(0), 5 * second }) {
        Bench bench;
        bench.List.AddFiles(songs, true);
        bench.Opening->PlayEntry(songs[1], place);
        ASSERT_TRUE(bench.Plays(side));
        bench.Playback->PausePlayback();
        bench.Opening->EnterIdleState();
        ASSERT_TRUE(PlayLastFile(bench.Player));
        ASSERT_TRUE(bench.Plays(side));
        EXPECT_EQ(bench.List.Count(), songs.size());
        EXPECT_EQ(bench.List.LastPlayedFile(), songs[1]);
        EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, double(place) / second, 1);
        bench.Opening->PlayEntry(songs[2]);
        EXPECT_EQ(bench.List.GetLengthOfFile(songs[2]), 20000);
    }
}

TEST(Playing, NoSeekSkipsTheStartOfTheNextSongOfAnAlbum)
{
    const QString side = Song("side.wav", 60);
    Bench bench;
    bench.Opening->PlayEntry("<0,20>" + side);
    ASSERT_TRUE(bench.Plays(side));
    EXPECT_EQ(bench.Playback->SeekTo(35 * second, { true, false }), 20 * second);
}

// A hundred places are kept, and an evening of music would push those of films out.
TEST(Playing, APlaceThatNobodyAsksForIsNotKept)
{
    const QString song = Song("long.mp3", 60);
    for (const bool isAsked : { false, true }) {
        Bench bench([isAsked](TSettingsKey area) {
            area.WriteBool("SaveFilePosition", true);
            area.WriteBool("SaveFilePositionWithAudio", isAsked);
        });
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Plays(song));
        bench.Playback->SeekTo(30 * second, { true, false });
        bench.Opening->EnterIdleState();
        EXPECT_EQ(bench.Settings.OpenIdentity().Open("LastPosition").ValueExists(song), isAsked);
    }
}

TEST(Playing, ARenamedFilmGoesOnWhereItWasLeft)
{
    const QString film = Film("long.mkv", 60), renamed = Folder() + "/renamed.mkv";
    Bench bench([](TSettingsKey area) { area.WriteBool("SaveFilePosition", true); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->SeekTo(30 * second, { true, false });
    bench.Opening->EnterIdleState();
    const TSettingsKey identity = bench.Settings.OpenIdentity(), places = identity.Open("LastPosition");
    const int place = places.ReadInteger(film);
    ASSERT_GE(place, 3000);
    bench.Opening->FileWasRenamed(film, renamed);
    EXPECT_EQ(places.ReadInteger(renamed), place);
    EXPECT_EQ(identity.ReadString("LastFileName"), renamed);
}

TEST(Playing, ThePlaceInAFilmOutlivesACrash)
{
    const auto restore = qScopeGuard([before = TOpening::NotesPlaceEvery] { TOpening::NotesPlaceEvery = before; });
    TOpening::NotesPlaceEvery = std::chrono::milliseconds(50);
    const QString film = Film("long.mkv", 60);
    Bench bench([](TSettingsKey area) { area.WriteBool("SaveFilePosition", true); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->SeekTo(30 * second, { true, false });
    const TSettingsKey places = bench.Settings.OpenIdentity().Open("LastPosition");
    EXPECT_TRUE(bench.Until([&] { return places.ReadInteger(film) >= 3000; }));
}

static TPlayback& RepeatThrice(Bench& bench, Time start, Time end)
{
    const QString film = Film("long.mkv", 60);
    bench.Opening->PlayEntry(film);
    EXPECT_TRUE(bench.Plays(film));
    TPlayback& playback = *bench.Playback;
    playback.ABRepeatCommand(TPlayback::SetRepeatStart, start);
    playback.ABRepeatCommand(TPlayback::SetRepeatEnd, end);
    playback.RepeatCount = 3;
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
    return playback;
}

TEST(Playing, APartIsRepeated)
{
    const QuickClock clock(4);
    Bench bench;
    TPlayback& playback = RepeatThrice(bench, 11 * second, 12 * second);
    int passes = 0;
    ASSERT_TRUE(bench.Until([&] {
        const Time position = playback.GetMediaPosition();
        EXPECT_GE(position, 11 * second);
        passes = std::max(passes, playback.RepeatPasses);
        return !bench.Player.Now.IsRepeating;
    }));
    EXPECT_EQ(passes, 2); // and the third is the last
    EXPECT_TRUE(bench.IsAtLeast(13 * second));

    playback.ABRepeatCommand(TPlayback::SetRepeatStart, 20 * second); // the old end lies before it
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
    EXPECT_TRUE(bench.IsAtLeast(22 * second));
}

TEST(Playing, TheNextSongOfAnAlbumDoesNotRepeatAPartOfTheLast)
{
    const QString album = Film("long.mkv", 60);
    Bench bench;
    bench.Opening->PlayEntry("<0,20>" + album);
    ASSERT_TRUE(bench.Plays(album));
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatStart, 5 * second);
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatEnd, 8 * second);
    bench.Playback->ABRepeatCommand(TPlayback::ToggleRepeat);
    bench.Opening->PlayEntry("<20,40>" + album);
    EXPECT_FALSE(bench.Player.Now.IsRepeating);
    EXPECT_EQ(bench.Player.Now.RepeatStart, 0);
}

TEST(Playing, ARepeatedPartDoesNotWaitForTheHeartbeat)
{
    Bench bench;
    TPlayback& playback = RepeatThrice(bench, 10 * second, 12 * second);
    playback.SeekTo(11'850 * millisecond, { true, false });
    EXPECT_TRUE(playback.Graph()->Settle());
    playback.CheckPosition(); // the last one
    QElapsedTimer timer;
    timer.start();
    while (playback.RepeatPasses == 0 && !timer.hasExpired(20000))
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
    EXPECT_EQ(playback.RepeatPasses, 1);
}

TEST(Playing, AVeryShortPartIsHeardBeforeItIsRepeated)
{
    const QString film = Film("long.mkv", 60);
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const QuickClock standing(0);
    TPlayback& playback = *bench.Playback;
    playback.ABRepeatCommand(TPlayback::SetRepeatStart, 10 * second);
    playback.ABRepeatCommand(TPlayback::SetRepeatEnd, 10 * second + 40 * millisecond);
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
    playback.CheckPosition();
    EXPECT_EQ(playback.RepeatPasses, 0);
}

TEST(Playing, TheLastPictureOfARepeatedPartIsSeen)
{
    const QString film = Media("silent.mkv", "-f lavfi -i testsrc=s=160x120:r=25:d=10 -c:v libx264 -preset ultrafast");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const QuickClock standing(0);
    TPlayback& playback = *bench.Playback;
    playback.ABRepeatCommand(TPlayback::SetRepeatStart, 5 * second);
    playback.ABRepeatCommand(TPlayback::SetRepeatEnd, 6 * second);
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
    playback.SeekTo(5'960 * millisecond, { true, false });
    EXPECT_TRUE(playback.Graph()->Settle());
    playback.CheckPosition();
    EXPECT_EQ(playback.GetMediaPosition(), 5'960 * millisecond);
    EXPECT_EQ(playback.RepeatPasses, 0);
}

TEST(Playing, StartsAndEndsAreSkipped)
{
    const QuickClock clock(4);
    const QString film = Film("ten.mkv", 10), next = Film("short.mkv", 2);
    Bench bench([](TSettingsKey area) {
        area.WriteInteger("SkipStarModet", 1);
        area.WriteInteger("SkipStartPos", 5);
        area.WriteBool("UseSkipEnd", true);
        area.WriteInteger("SkipEndPos", 3);
    });
    bench.List.AddEntries({ { film }, { next } });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_GE(bench.Playback->GetMediaPosition(), 5 * second);
    Time last = 0;
    ASSERT_TRUE(bench.Until([&] {
        if (bench.Player.Now.FileName == film)
            last = std::max(last, bench.Playback->GetMediaPosition());
        return bench.Player.Now.FileName == next;
    }));
    EXPECT_NEAR(double(last) / second, 7, 0.7);
    EXPECT_TRUE(bench.Until([&] { // nothing would be left of it
        const Time position = bench.Playback->GetMediaPosition();
        return position > 0 && position < 1.5 * second;
    }));
}

TEST(Playing, ATrackOfACueSheetIsAPartOfItsFile)
{
    const QuickClock clock(4);
    Song("album.wav", 30);
    const QString sheet = Text("album.cue",
        "PERFORMER \"Who\"\nFILE \"album.wav\" WAVE\nTRACK 01 AUDIO\nTITLE \"One\"\nINDEX 01 00:05:00\n"
        "TRACK 02 AUDIO\nTITLE \"Two\"\nINDEX 01 00:07:00\n");
    Bench bench;
    bench.Opening->OpenFileList({ sheet });
    const QString album = Folder() + "/album.wav";
    ASSERT_TRUE(bench.Plays(album));
    EXPECT_EQ(bench.Player.Now.Title, "[1/2] Who - One");
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 2 * second);
    EXPECT_LT(bench.Playback->GetMediaPosition(), second);
    // The next one needs no new graph.
    const auto graph = bench.Playback->Graph();
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.Title == "[2/2] Who - Two"; }));
    EXPECT_EQ(bench.Playback->Graph(), graph);
    EXPECT_EQ(bench.Playback->GetMediaDuration(), 23 * second);
    EXPECT_GE(graph->Position(), 7 * second);
}

TEST(Playing, StartsAndEndsOfTheSongsOfAnAlbumAreSkipped)
{
    const QString side = Song("side.wav", 60);
    Bench bench([](TSettingsKey area) {
        area.WriteInteger("SkipStarModet", 1);
        area.WriteInteger("SkipStartPos", 5);
        area.WriteBool("UseSkipEnd", true);
        area.WriteInteger("SkipEndPos", 3);
        area.WriteBool("UseSkipOnlyVideo", false);
    });
    bench.List.AddFiles({ "<0,20>" + side, "<20,40>" + side }, true);
    bench.Opening->PlayEntry("<0,20>" + side);
    ASSERT_TRUE(bench.Plays(side));
    EXPECT_GE(bench.Playback->Graph()->Position(), 5 * second);
    bench.Playback->SeekTo(16'500 * millisecond, { true, false });
    ASSERT_TRUE(bench.Until([&] { return bench.List.LastPlayedFile().startsWith("<20"); }));
    EXPECT_GE(bench.Playback->Graph()->Position(), 25 * second);
}

TEST(Playing, AFilmOfOnePictureStandsAsLongAsAPhoto)
{
    const QString still = Media("still/a.webp", "-f lavfi -i testsrc=s=64x48 -frames 1"),
                  next = Film("still/b.mkv", 10);
    Bench bench;
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(1);
    bench.Opening->OpenList({ { still, next }, still });
    ASSERT_TRUE(bench.Plays(still));
    bench.Playback->PausePlayback();
    EXPECT_FALSE(bench.Until([&] { return bench.Player.Now.FileName != still; }, 1500));
    bench.Playback->ResumePlayback();
    EXPECT_FALSE(bench.Until([&] { return bench.Player.Now.FileName != still; }, 700));
    EXPECT_TRUE(bench.Plays(next));
}

TEST(Playing, SeeksSnapToKeyFramesAndStepsDoNot)
{
    Bench bench;
    for (const char* name : { "long.mkv", "long.mp4", "long.avi" }) {
        const QString film = Film(name, 60);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.HasKeyFrames; })) << name;
        TPlayback& playback = *bench.Playback;
        playback.PausePlayback();
        const auto positionAfter = [&](Time target, bool back) {
            playback.SeekTo(target, { back, true });
            EXPECT_TRUE(playback.Graph()->Settle());
            playback.CheckPosition();
            return double(playback.GetMediaPosition()) / second;
        };
        EXPECT_NEAR(positionAfter(22 * second, true), 20, 0.05) << name;
        EXPECT_NEAR(positionAfter(22 * second, false), 25, 0.05) << name;
        EXPECT_NEAR(positionAfter(40 * second, true), 35, 0.05) << name;  // on one already
        EXPECT_NEAR(positionAfter(58 * second, false), 58, 0.05) << name; // behind the last
        playback.SeekTo(2 * second, { true, false });
        playback.SeekTo(22 * second, { false, true });
        EXPECT_TRUE(playback.PositionTitleText().contains("00:00:25")) << name;
        const auto comesTo = [&](double place) { // or half a picture beside it, where the sound begins first
            return bench.Until(
                [&] { return std::abs(double(playback.GetMediaPosition()) / second - place) < 0.025; }, 20000);
        };
        playback.SeekTo(22 * second, { true, false });
        playback.StepFrames(1);
        EXPECT_TRUE(comesTo(22.04)) << name;
        playback.StepFrames(-2);
        EXPECT_TRUE(comesTo(21.96)) << name;
    }
}

// Its list says when the key frames are decoded. They are shown some pictures later.
TEST(Playing, ASeekBackInAnAviFilmWithBFramesPassesNoKeyFrame)
{
    const QString film =
        Media("ordered.avi", "-f lavfi -i testsrc=s=64x48:r=25:d=30 -c:v libx264 -bf 3 -g 125 -sc_threshold 0");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.HasKeyFrames; }));
    bench.Playback->PausePlayback();
    for (const auto& [place, keyFrame] : { std::pair(22, 20), { 27, 25 } }) {
        bench.Playback->SeekTo(28 * second, { true, false });
        bench.Playback->SeekTo(place * second, { true, true });
        EXPECT_TRUE(bench.Playback->Graph()->Settle());
        EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, keyFrame, 0.2);
    }
}

TEST(Playing, AFastFilmThatIsPausedCanBeSoughtIn)
{
    const QString film = Media("fast600.mkv", "-f lavfi -i testsrc2=s=320x240:r=600:d=5 -preset ultrafast");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.Until([&] { return bench.Playback->GetMediaPosition() > second / 2; }));
    bench.Playback->PausePlayback();
    std::this_thread::sleep_for(std::chrono::milliseconds(300)); // more pictures are decoded than fit
    bench.Playback->SeekTo(3 * second, { true, false });
    EXPECT_TRUE(bench.Playback->Graph()->Settle());
}

TEST(Playing, NothingMovesAgainstTheDirectionOfASeek)
{
    Bench bench;
    const QString film = Film("long.mkv", 60);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.HasKeyFrames; }));
    TPlayback& playback = *bench.Playback;
    playback.PausePlayback();
    const auto rests = [&] {
        EXPECT_TRUE(playback.Graph()->Settle());
        playback.CheckPosition();
        return double(playback.GetMediaPosition()) / second;
    };
    const auto steps = [&](int seconds) { playback.SeekBy(seconds * second, { seconds < 0, true }); };
    for (int i = 0; i < 2; i++) {
        playback.SeekMedia(TPlayback::AtStart);
        EXPECT_NEAR(rests(), 0, 0.05);
    }
    steps(-5);
    EXPECT_NEAR(rests(), 0, 0.05);

    // Clicks on the bar. Where no key frame lies on the way, they lead to the place itself.
    for (const auto& [click, place] : { std::pair(22, 20), { 23, 23 }, { 24, 24 }, { 21, 20 }, { 31, 30 } }) {
        playback.SeekTo(click * second, { true, true });
        EXPECT_NEAR(rests(), place, 0.05) << click;
    }

    // Faster than the film follows.
    playback.SeekMedia(TPlayback::AtStart);
    (void)rests();
    for (const int seconds : { 7, 7, 7, -7 })
        steps(seconds);
    EXPECT_NEAR(rests(), 20, 0.05);
}

TEST(Playing, AfterADriveHasWokenUpAClickLeadsToItsPlaceAgain)
{
    Bench bench;
    const QString film = Film("long.mkv", 60);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.HasKeyFrames; }));
    TPlayback& playback = *bench.Playback;
    playback.PausePlayback();
    const auto comesTo = [&](int place) {
        return bench.Until([&] {
            return playback.Graph()->Settle(0) && std::abs(playback.GetMediaPosition() - place * second) < second / 20;
        });
    };
    playback.Graph()->Later([](FilterGraph&) { std::this_thread::sleep_for(std::chrono::seconds(1)); });
    playback.SeekTo(22 * second);
    EXPECT_TRUE(comesTo(20));
    playback.SeekTo(34 * second);
    EXPECT_TRUE(comesTo(34));
}

// Their times begin a little behind the film's start, and may lie unevenly apart.
TEST(Playing, FrameStepsGoFromPictureToPictureAndBack)
{
    const QString pictures = "-f lavfi -i \"color=s=64x48:r=30:d=3,geq=lum='16+2*N':cb=128:cr=128%1\" "
                             "-f lavfi -i sine=d=3 -fps_mode vfr %2";
    const QString few = ",select='lt(mod(n\\,20)\\,8)+not(mod(n\\,5))'";
    const QString coding = "-c:v libx264 -qp 1 -bf 2 -c:a aac";
    const struct {
        const char* Name;
        QString What;
        bool IsEven;
    } films[] = {
        { "steps.mkv", pictures.arg("", coding), true },
        { "steps.ts", pictures.arg("", coding), true },
        { "steps.webm", pictures.arg("", "-c:v libvpx -b:v 4M -deadline realtime -cpu-used 8 -c:a libopus"), true },
        { "uneven.mkv", pictures.arg(few, coding), false },
    };
    Bench bench;
    struct : TPlayerListener {
        using TPlayerListener::TPlayerListener;
        void Seeks(Time) override { Count++; }
        void StepsOn(Time) override { }
        int Count = 0;
    } seeks { bench.Player.Listeners };
    TPlayback& playback = *bench.Playback;
    const auto number = [&] {
        const Frame shown = bench.Renderers->PictureScreen->Shown();
        return shown.plane[0] ? qRound((shown.plane[0][0] - 16) / 2.0) : -1;
    };
    for (const auto& film : films) {
        const QString file = Media(film.Name, film.What);
        bench.Opening->PlayEntry(file);
        ASSERT_TRUE(bench.Plays(file));
        playback.PausePlayback();
        playback.SeekTo(1450 * millisecond, { true, false });
        ASSERT_TRUE(playback.Graph()->Settle());
        int at = number();
        const auto step = [&](int by, int wanted) {
            playback.StepFrames(by);
            EXPECT_TRUE(bench.Until([&] { return number() == wanted; }, 5000))
                << film.Name << ": " << by << " from " << at << " to " << number() << ", not " << wanted;
            at = number();
        };
        const auto neighbour = [&](int by) {
            int next = at + by;
            while (!film.IsEven && next % 20 >= 8 && next % 5)
                next += by;
            return next;
        };
        for (const int by : { 1, 1, -1, -1, -1, 1, -1, -1, 1, 1 })
            step(by, neighbour(by));
        // Where it has gone back to, it stands at the picture's beginning.
        const int before = neighbour(-1), next = neighbour(1);
        step(-1, before);
        EXPECT_TRUE(bench.Until([&] { return playback.Graph()->Position() < (before + 1) * second / 30; }, 5000));
        step(1, neighbour(1));
        step(1, next);
        for (seeks.Count = 0; at < 70;)
            step(1, neighbour(1));
        EXPECT_EQ(seeks.Count, 0) << film.Name;
    }
}

// Of a pipe the pictures that were left out can't be read again.
TEST(Playing, AFilmThatCameTooLateIsSteppedThroughPictureByPicture)
{
    const QString film = Media("slow.mkv",
        "-f lavfi -i \"color=s=64x48:r=30:d=3,geq=lum='16+2*N':cb=128:cr=128\" -c:v libx264 -qp 1 -bf 2 -g 30");
    const QString pipe = Folder() + "/slow-pipe";
    Shell("mkfifo '" + pipe + "' && cat '" + film + "' > '" + pipe + "' &");
    for (const QString& name : { film, pipe }) {
        Bench bench;
        bench.Opening->PlayEntry(name);
        ASSERT_TRUE(bench.Plays(name));
        const auto decoder = FindFilterByInterface<PictureDecoder>(*bench.Playback->Graph());
        ASSERT_TRUE(decoder);
        decoder->SetSampleHook([](const Sample&) { std::this_thread::sleep_for(std::chrono::milliseconds(45)); });
        ASSERT_TRUE(bench.IsAtLeast(3 * second / 2));
        bench.Playback->PausePlayback();
        decoder->SetSampleHook({});
        ASSERT_TRUE(bench.Playback->Graph()->Settle());
        const auto number = [&] { return (bench.Renderers->PictureScreen->Shown().plane[0][0] - 16) / 2; };
        for (const int first = number(), last = first + 12; number() < last;) {
            const int at = number();
            bench.Playback->StepFrames(1);
            ASSERT_TRUE(bench.Until([&] { return number() != at; }, 5000)) << name.toStdString();
            ASSERT_TRUE(number() == at + 1 || name == pipe) << number() << " from " << first;
        }
    }
}

TEST(Playing, AClickOnAKeyFrameLeadsThereHoweverSlowTheFilmIs)
{
    const QString film = Media("fives.mkv", "-f lavfi -i testsrc=s=64x48:r=5:d=20 -c:v libx264 -g 25 -sc_threshold 0");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->PausePlayback();
    bench.Playback->SetKeyFrames({ 0, 5 * second, 10 * second, 15 * second });
    std::atomic<bool> hasWaited = false;
    const auto decoder = FindFilterByInterface<PictureDecoder>(*bench.Playback->Graph());
    decoder->SetSampleHook([&](const Sample&) {
        if (!hasWaited.exchange(true))
            std::this_thread::sleep_for(std::chrono::milliseconds(800));
    });
    bench.Playback->SeekTo(10 * second);
    ASSERT_TRUE(bench.Until([&] { return hasWaited && bench.Playback->Graph()->Settle(0); }));
    decoder->SetSampleHook({});
    EXPECT_EQ(bench.Playback->Graph()->Position(), 10 * second);
}
