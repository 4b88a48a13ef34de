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

// The beep after 2 s belongs to pictures that are stepped over, the one after 8 s to a flash that is seen. Before the
// film goes on, it rests for so many moments.
static void StepAndCompare(const QString& name, double rate, int steppedTo, int rest)
{
    const QString file = Media("stepped-" + name + ".mkv",
        QString(
            "-f lavfi -i \"color=s=64x36:r=%1:d=10,geq=lum='if(eq(N,%2),255,16+N)':cb=128:cr=128\" -f lavfi -i "
            "\"aevalsrc='sin(3000*t)*(between(t,2,2.2)+between(t,8,8.2))':d=10:s=8000\" -c:v ffv1 -c:a mp2 -ar 32000")
            .arg(rate)
            .arg(8 * rate));
    const QString heard = Folder() + "/" + name + QString::number(rest) + ".wav";
    const Time origin = 1000 * second;
    SetTestTime(origin);
    const auto screen = std::make_shared<Screen>(nullptr, QSize(64, 36));
    const auto number = [&] { return screen->Shown().plane[0] ? screen->Shown().plane[0][0] - 16 : -1; };
    Time flash = 0;
    {
        RegisterMachineFilters();
        FilterGraph graph;
        ASSERT_EQ(RenderFile(graph, file), S_OK);
        for (const auto& filter : graph.Filters()) {
            if (const auto target = Query<ISoundTarget>(filter))
                target->SetDevice("file:" + heard);
            if (const auto target = Query<IPictureTarget>(filter))
                target->SetScreen(screen);
        }
        Time now = origin;
        const auto pass = [&] {
            SetTestTime(now += 5 * millisecond);
            SettleSound();
            // The picture of this moment, however long it takes to decode.
            const int isShown = int((graph.Position() - 30 * millisecond) * rate / second);
            for (int i = 0; i < 5 || (i < 200000 && number() < isShown); i++)
                std::this_thread::sleep_for(std::chrono::microseconds(100));
        };
        (void)graph.Run();
        ASSERT_TRUE(graph.Settle());
        while (graph.Position() < second)
            pass();
        (void)graph.Pause();
        ASSERT_TRUE(graph.Settle());
        for (int next = number() + 1; next <= steppedTo; next++) {
            (void)graph.StepTo(Time(next * second / rate) + millisecond);
            ASSERT_TRUE(graph.Settle());
            ASSERT_EQ(number(), next);
            pass();
        }
        for (int i = 0; i < rest; i++)
            pass();
        (void)graph.Run();
        ASSERT_TRUE(graph.Settle());
        for (; !flash && graph.Position() < 9 * second; pass())
            flash = number() > 200 ? screen->GetStats().lastDue : 0;
        while (graph.Position() < 9 * second)
            pass();
    }
    EndTestTime();
    const auto beeps = Beeps(heard, origin);
    ASSERT_EQ(beeps.size(), 1u) << name.toStdString() << rest;
    EXPECT_NEAR(double(flash - beeps[0]) / millisecond, 0, 20) << name.toStdString() << rest;
}

TEST(Sync, PictureAndSoundGoOnTogetherAfterAPersonHasSteppedThroughTheFilm)
{
    StepAndCompare("film", 25, 6 * 25, 0);
    StepAndCompare("slides", 1.25, 3, 0); // more sound belongs to each than is kept in hand
    StepAndCompare("slides", 1.25, 3, 100);
}
