#include "skin/picture/PictureInfo.h"
#include "skin/SkinOptions.h"
#include "tests/engine/Bench.h"

// What stands in the upper right corner, and whether the upper left one has anything.
TEST(PictureInfo, TheOptionsSayWhatStandsInThePicture)
{
    Bench bench;
    const QString film = Film("film.mkv", 20);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->PausePlayback();
    TPictureInfo info(bench.Player);
    TOptionGroups& options = bench.Settings.Options();
    (void)options.Get<TSkinOptions>();
    TNowPlaying& now = bench.Player.Now;
    now.Duration = 600 * second;

    enum { Never, ScrollLock, Always };
    const struct {
        std::map<QString, int> Options;
        QStringList Times;
        bool HasLines = false;
        Time Position = 150 * second;
        Time RepeatEnd = 0;
    } cases[] = {
        { {}, {} },
        { { { "TimeDisplayCond", Always } }, { "00:02:30/00:10:00(25.00%)" } },
        { { { "TimeDisplayCond", Always }, { "DisplayPercent", 0 } }, { "00:02:30/00:10:00" } },
        { { { "TimeDisplayCond", Always }, { "TimeDisplay", 0 } }, { "00:07:30(75.00%)" } },
        { { { "TimeDisplayCond", Always }, { "TimeDisplay", 1 } }, { "00:02:30(25.00%)" } },
        { { { "TimeDisplayCond", Always }, { "TimeDisplay", 3 } }, {} },
        { { { "TimeDisplayCond", Always } }, { "00:01:40 - 00:03:20(1/1000)" }, false, 150 * second, 200 * second },
        { { { "PlayInfoOnScreen", 1 } }, {}, true },
        { { { "PlayInfoOnScreen", 1 }, { "TimeDisplayCond", Always } }, { "00:00:00/00:10:00(0.00%)" }, true, 0 },
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        for (const auto& [name, value] : one.Options)
            options.Find(name)->Take(value);
        now.Position = one.Position;
        now.IsRepeating = one.RepeatEnd > 0;
        now.RepeatStart = 100 * second;
        now.RepeatEnd = one.RepeatEnd;
        const TPlaybackInfo shown = info.Gather();
        EXPECT_EQ(shown.Times.join('|').toStdString(), one.Times.join('|').toStdString());
        EXPECT_EQ(!shown.Lines.empty(), one.HasLines);
        for (const auto& [name, value] : one.Options)
            options.Find(name)->Take(options.Find(name)->Standard());
    }
}
