// Ten minutes of a film that flashes when it beeps, on a clock that the test turns.
#include "Tools.h"

#include "platform/filters/PictureRenderer.h"
#include "platform/filters/SoundRenderer.h"

#include <QFile>

#include <cmath>
#include <cstring>

namespace {

constexpr Time frameTime = second; // few pictures, so that the ten minutes pass quickly
constexpr int seconds = 600;
constexpr int apart = 20; // seconds from beep to beep

// When it is heard, in a file that began at `origin`: the first sample after a silence.
std::vector<Time> Beeps(const QString& waveFile, Time origin)
{
    constexpr int rate = 32000;
    constexpr int headerBytes = 44;
    QFile file(waveFile);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray bytes = file.readAll().mid(headerBytes);
    std::vector<Time> beeps;
    int64_t lastLoud = -rate;
    for (int64_t i = 0; (i + 1) * 8 <= bytes.size(); i++) {
        float left = 0;
        std::memcpy(&left, bytes.constData() + i * 8, sizeof left);
        if (std::abs(left) < 0.05f)
            continue;
        if (i - lastLoud > rate / 2)
            beeps.push_back(origin + i * second / rate);
        lastLoud = i;
    }
    return beeps;
}

} // namespace

TEST(Sync, PictureAndSoundStayTogetherForTenMinutes)
{
    const QString blink = QString("mod(t\\,%1)").arg(apart);
    const QString file = Media("blink.mkv",
        QString("-f lavfi -i \"color=black:s=64x36:r=1:d=%1,drawbox=c=white:t=fill:enable='lt(%2,0.5)'\" "
                "-f lavfi -i \"aevalsrc='sin(3000*t)*lt(%2,0.2)':d=%1:s=8000\" -c:v mpeg4 -g 100 -c:a mp2 -ar 32000")
            .arg(seconds)
            .arg(blink));
    Time now = 1000 * second;
    SetTestTime(now);
    const Time origin = now;
    const QString device = "file:" + Folder() + "/heard.wav";
    const auto screen = std::make_shared<Screen>(nullptr, QSize(64, 36));
    std::vector<Time> flashes;
    {
        RegisterMachineFilters();
        FilterGraph graph;
        ASSERT_EQ(RenderFile(graph, file), S_OK);
        for (const auto& filter : graph.Filters()) {
            if (const auto target = Query<ISoundTarget>(filter))
                target->SetDevice(device);
            if (const auto target = Query<IPictureTarget>(filter))
                target->SetScreen(screen);
        }
        (void)graph.Run();
        ASSERT_TRUE(graph.Settle());
        bool wasBright = false;
        Time lastDue = Screen::atOnce;
        while (!graph.NextEvent() || graph.Position() < graph.Duration()) {
            ASSERT_LT(now, origin + (seconds + 10) * second);
            now += frameTime;
            SetTestTime(now);
            SettleSound();
            // The picture of this moment, however long it takes to decode.
            const Time isShown = std::min(now, origin + (seconds - 1) * second) - frameTime;
            for (int i = 0; i < 200000 && screen->GetStats().lastDue < isShown; i++)
                std::this_thread::sleep_for(std::chrono::microseconds(100));
            const Time due = screen->GetStats().lastDue;
            if (due == lastDue)
                continue;
            lastDue = due;
            const bool isBright = qGray(screen->Grab().pixel(32, 18)) > 128;
            if (isBright && !wasBright)
                flashes.push_back(due);
            wasBright = isBright;
        }
    }
    EndTestTime();
    const auto beeps = Beeps(Folder() + "/heard.wav", origin);
    ASSERT_EQ(beeps.size(), size_t(seconds / apart));
    ASSERT_EQ(flashes.size(), beeps.size() - 1); // the first picture is shown before the clock starts
    for (size_t i = 0; i < flashes.size(); i++)
        EXPECT_NEAR(double(flashes[i] - beeps[i + 1]) / millisecond, 0, 20) << "flash " << i;
}
