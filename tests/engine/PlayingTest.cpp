// Items as a person plays them: one after the other, again from where they were left, in part.
#include "Bench.h"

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

TEST(Playing, AtTheEndOfTheListTheLastPictureStaysAndPlayStartsAgain)
{
    const QuickClock clock(4);
    const QString film = Film("short.mkv", 2);
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused; }));
    EXPECT_EQ(bench.Playback->GetMediaPosition(), 0);
    EXPECT_EQ(bench.Player.Now.FileName, film);
    bench.Playback->ExecutePlayControl(TPlayback::PlayPauseControl);
    EXPECT_TRUE(bench.IsAtLeast(second));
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

TEST(Playing, APartIsRepeated)
{
    const QuickClock clock(4);
    const QString film = Film("long.mkv", 60);
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    TPlayback& playback = *bench.Playback;
    playback.ABRepeatCommand(TPlayback::SetRepeatStart, 11 * second);
    playback.ABRepeatCommand(TPlayback::SetRepeatEnd, 12 * second);
    playback.RepeatCount = 3;
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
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
        playback.SeekTo(22 * second, { true, false });
        playback.StepFrames(1);
        EXPECT_NEAR(double(playback.GetMediaPosition()) / second, 22.04, 0.01) << name;
        playback.StepFrames(-2);
        EXPECT_NEAR(double(playback.GetMediaPosition()) / second, 21.96, 0.01) << name;
    }
}
