// Items opened, replaced, paused, sought and closed in any rhythm. It takes minutes, so it runs only when asked for:
// ENGINE_RANDOM_ITEMS=200 test_engine --gtest_filter=Random.* (in a build with the address sanitizer).
#include "Bench.h"

#include <QDir>

#include <random>

static qsizetype Threads() { return QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(); }

TEST(Random, NothingIsLeftBehind)
{
    const int items = qEnvironmentVariableIntValue("ENGINE_RANDOM_ITEMS");
    if (items <= 0)
        GTEST_SKIP() << "set ENGINE_RANDOM_ITEMS";
    const QStringList files { Film("r.mkv", 20), Film("r.mp4", 20), Film("r.avi", 20), Film("r.ts", 20),
        Film("r.flv", 20), Song("r.mp3", 20), Song("r.wav", 20), Song("r.ogg", 20), Song("r.flac", 20),
        Text("r.srt", "no film"), Text("r.m3u", "r.mp3\nr.mkv\n"), Folder() + "/gone.mkv",
        Media("r.png", "-f lavfi -i testsrc -frames 1") };
    const unsigned seed = std::random_device()();
    std::cout << "seed " << seed << "\n";
    std::mt19937 random(seed);
    const auto any = [&](int count) { return std::uniform_int_distribution<int>(0, count - 1)(random); };

    qsizetype before = 0;
    for (int round = 0; round < 2; round++) { // the first starts what the libraries keep
        {
            Bench bench;
            TPlayback& playback = *bench.Playback;
            for (int item = 0; item < (round ? items : 3); item++) {
                const QString name = files[any(int(files.size()))];
                any(2) ? bench.Opening->PlayEntry(name) : bench.Opening->OpenFileList({ name });
                for (int step = any(8); step > 0; step--) {
                    bench.Until([] { return false; }, any(120));
                    switch (any(10)) {
                    case 0:
                    case 1:
                        playback.ExecutePlayControl(TPlayback::PlayPauseControl);
                        break;
                    case 2:
                        playback.SeekTo(any(21) * second, { any(2) == 0, any(2) == 0 });
                        break;
                    case 3:
                        playback.SeekBy((any(20) - 10) * second, {});
                        break;
                    case 4:
                        playback.ChangePlaybackRate(any(3) * 500 - 500);
                        break;
                    case 5:
                        bench.Renderers->ChooseKind(any(19));
                        break;
                    case 6:
                        playback.StepFrames(any(3) - 1);
                        break;
                    case 7:
                        bench.Opening->ReopenMedia();
                        break;
                    case 8:
                        playback.ExecutePlayControl(any(2) ? TPlayback::NextControl : TPlayback::PreviousControl);
                        break;
                    case 9:
                        playback.ExecutePlayControl(TPlayback::StopControl);
                        break;
                    }
                }
            }
        }
        std::this_thread::sleep_for(std::chrono::seconds(1));
        if (!round)
            before = Threads();
    }
    EXPECT_LE(Threads(), before);
}
