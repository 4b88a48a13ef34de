// Compressed sound reaches the device as it is, and only a device that takes it.
#include "platform/sound/Receivers.h"
#include "platform/sound/SoundStream.h"
#include "tests/Media.h"

#include <gtest/gtest.h>

namespace {

constexpr int burstFrames = 1536, rate = 48000;
constexpr SoundFormat ac3 { SoundFormat::Sample::Ac3Bursts, false, rate, 2 };

// Each is full of its number.
std::vector<std::byte> Burst(int number) { return std::vector(size_t(burstFrames) * 4, std::byte(number)); }

QByteArray Heard(const QString& name)
{
    QFile file(name);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll();
}

// What came, and how often, without silence.
std::vector<std::pair<int, int>> RunsIn(const QByteArray& heard)
{
    std::vector<std::pair<int, int>> runs;
    for (const char byte : heard) {
        if (runs.empty() || runs.back().first != uint8_t(byte))
            runs.emplace_back(uint8_t(byte), 0);
        runs.back().second++;
    }
    std::erase_if(runs, [](const auto& run) { return run.first == 0; });
    return runs;
}

} // namespace

TEST(BurstStream, IsWholeAndInOrderAndBeginsAnewWithTheBurstThatAPauseCut)
{
    const Time start = 1000 * second;
    SetTestTime(start);
    const QString name = Folder() + "/bursts.ac3";
    Result result = E_FAIL;
    auto stream = SoundStream::Open("file:" + name, ac3, result);
    ASSERT_EQ(result, S_OK);
    for (int number = 1; number <= 20; number++)
        ASSERT_EQ(stream->Write(Burst(number)), size_t(burstFrames) * 4);
    const auto playUntil = [&](int ms) {
        for (Time now = MachineTime(); now < start + ms * millisecond; SettleSound())
            SetTestTime(now += 5 * millisecond);
    };
    stream->Start(start + 100 * millisecond, 500);
    playUntil(250); // the fifth is heard
    EXPECT_NEAR(double(stream->End() - start), 740 * millisecond, 11 * millisecond);
    stream->Hold(500);
    playUntil(400);
    stream->SetVolume(-3000);
    stream->Start(start + 400 * millisecond, 500);
    stream->Finish(0, stream->End());
    playUntil(1200);
    stream.reset();
    CloseSoundDevice("file:" + name);
    EndTestTime();

    const QByteArray heard = Heard(name);
    EXPECT_NEAR(heard.indexOf('\1') / 4.0 / rate, 0.1, 0.011);
    const auto runs = RunsIn(heard);
    ASSERT_EQ(runs.size(), 21u); // the fifth comes twice
    for (size_t i = 0; i < runs.size(); i++) {
        EXPECT_EQ(runs[i].first, int(i < 5 ? i + 1 : i));
        EXPECT_TRUE(i == 4 || runs[i].second == burstFrames * 4) << i;
    }
}

TEST(BurstStream, ADeviceThatIsLateGetsEveryBurstWhole)
{
    constexpr int count = 200, speed = 50; // time passes while it is fed
    SetTestTime(1000 * second, speed);
    const QString name = Folder() + "/late.ac3";
    Result result = E_FAIL;
    const auto stream = SoundStream::Open("file:" + name, ac3, result);
    stream->SetLead(10 * second);
    for (int number = 1; number <= count; number++)
        (void)stream->Write(Burst(number));
    stream->Start(MachineTime(), 0);
    for (const Time end = stream->End() + second; MachineTime() < end;)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    CloseSoundDevice("file:" + name);
    EndTestTime();

    const auto runs = RunsIn(Heard(name));
    ASSERT_EQ(runs.size(), size_t(count));
    for (int i = 0; i < count; i++)
        EXPECT_EQ(runs[size_t(i)], std::pair(i + 1, burstFrames * 4));
}

TEST(Receivers, SayWhatTheyTake)
{
    // A screen named "TV" that takes samples and AC-3, at 44.1 and 48 kHz.
    std::vector<uint8_t> eld(256);
    eld[4] = 3 << 5 | 2;
    eld[5] = 2 << 4;
    const uint8_t rest[] = { 'T', 'V', 1 << 3 | 1, 6, 7, 2 << 3 | 5, 6, 80 };
    std::ranges::copy(rest, eld.begin() + 20);
    EXPECT_TRUE(IsListedInEld(eld, { 48000, stereoSpeakers, SoundCoding::Ac3 }));
    EXPECT_FALSE(IsListedInEld(eld, { 32000, stereoSpeakers, SoundCoding::Ac3 }));
    EXPECT_FALSE(IsListedInEld(eld, { 48000, stereoSpeakers, SoundCoding::Dts }));
    EXPECT_FALSE(IsListedInEld(std::span(eld).first(25), { 48000, stereoSpeakers, SoundCoding::Ac3 }));
}
