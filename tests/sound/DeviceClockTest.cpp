#include "platform/sound/MixedStream.h"
#include "platform/sound/SoundOutput.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

// A card whose crystal is wrong and whose reports jump about: the sound stays on the machine's clock.
TEST(DeviceClock, KeepsSoundOnTheClockOfADriftingCard)
{
    constexpr int rate = 48000, piece = 480;
    constexpr double risePerSecond = 0.01; // what is heard tells which sample it is
    for (const double partsPerMillion : { -300.0, 100.0 }) {
        std::mt19937 random(1);
        std::uniform_real_distribution<double> jitter(-0.003, 0.003);
        DeviceClock clock(rate);
        MixedStream stream({ SoundFormat::Sample::Float, false, rate, 1 });
        const double cardRate = rate * (1 + partsPerMillion * 1e-6);
        constexpr double latency = 0.15;
        double worst = 0;
        int64_t written = 0, filled = 0;
        SetTestTime(second);
        stream.Start(2 * second, 0);
        for (; written < 60 * rate; written += piece) {
            std::vector<float> samples(stream.Room() / sizeof(float));
            for (float& sample : samples)
                sample = float(double(filled++) / rate * risePerSecond);
            stream.Write(std::as_bytes(std::span(samples)));

            const double heard = 1 + latency + double(written) / cardRate;
            SetTestTime(Time((heard - latency) * second));
            const Time heardAt = clock.Next(Time((heard + jitter(random)) * second));
            std::vector<float> mixed(piece * 2);
            stream.Mix(mixed, { rate }, heardAt);
            clock.Wrote(piece);
            if (heard > 10) {
                const double position = mixed[0] / risePerSecond;
                worst = std::max(worst, std::abs(position - (heard - 2)));
            }
        }
        EXPECT_LT(worst, 0.002) << partsPerMillion;
    }
    EndTestTime();
}

// A sleeping card takes nothing for a while; what comes afterwards is heard that much later.
TEST(DeviceClock, FollowsACardThatStoodStill)
{
    constexpr int rate = 48000;
    SetTestTime(10 * second);
    DeviceClock clock(rate);
    EXPECT_EQ(clock.Next(10 * second + 200 * millisecond), 10 * second + 200 * millisecond);
    clock.Wrote(rate / 5);
    SetTestTime(12 * second);
    EXPECT_EQ(clock.Next(12 * second + 180 * millisecond), 12 * second + 180 * millisecond);
    EndTestTime();
}

// The pitch would swing with the turns. They get shorter while another program wants it so, a busy machine is late with
// some, and another card may play earlier.
TEST(TurnReports, StandStillThroughTheTurns)
{
    constexpr Time pause = 59 * millisecond, change = 100 * millisecond;
    for (const int frames : { 2048, 1024, 512 }) {
        const Time longTurn = frames * second / 48000;
        Time origin = 10 * second;
        TurnReports reports;
        reports.Latest(origin);
        for (int i = 1; i < 1500; ++i) {
            const Time turn = i < 500 ? longTurn : longTurn / 4, late = i % 100 == 0 ? 8 * millisecond : 0;
            if (i == 1050)
                origin -= change;
            const double error = double(reports.Latest(origin - turn + i * pause % turn + late) - origin) / millisecond;
            if (i < 1050 || i > 1070) {
                ASSERT_NEAR(error, -2, 2) << frames << ' ' << i;
            }
        }
    }
}

// A device that tells late when its first sound is heard: who follows it hears all, in one piece; others stay on time.
TEST(MixedStream, BeginsWholeOnADeviceThatWasWrongAboutItself)
{
    constexpr int rate = 48000, piece = 480, pieces = 60;
    for (const bool isWhole : { true, false }) {
        SetTestTime(second);
        MixedStream stream({ SoundFormat::Sample::Float, false, rate, 1 });
        std::vector<float> rising(rate);
        for (size_t i = 0; i < rising.size(); ++i)
            rising[i] = float(i + 1) / rate;
        stream.Write(std::as_bytes(std::span(rising)));
        if (isWhole)
            stream.BeginWhole();
        stream.Start(second, 0);
        const Time planned = stream.End();
        stream.TakeChange();
        std::vector<float> heard;
        for (int i = 0; i < pieces; ++i) {
            const Time late = i < 10 ? 60 * millisecond : i < 30 ? 300 * millisecond : 100 * millisecond;
            std::vector<float> mixed(piece * 2);
            stream.Mix(mixed, { rate }, second + late + i * 10 * millisecond);
            for (size_t frame = 0; frame < piece; ++frame)
                heard.push_back(mixed[frame * 2]);
        }
        float widest = heard[0];
        for (size_t i = 1; i < heard.size(); ++i)
            widest = std::max(widest, std::abs(heard[i] - heard[i - 1]));
        EXPECT_NEAR(widest, isWhole ? 0 : 0.24, 0.001);
        EXPECT_NEAR(double(stream.End() - planned) / millisecond, isWhole ? 100 : 0, 1);
    }
    EndTestTime();
}

// The picture would stand still for as long.
TEST(MixedStream, DoesNotWaitForADeviceThatSleptForLong)
{
    constexpr int rate = 48000, piece = 480;
    for (const int piecesBefore : { 0, 20 }) {
        SetTestTime(second);
        MixedStream stream({ SoundFormat::Sample::Float, false, rate, 1 });
        stream.Write(std::vector<std::byte>(rate * sizeof(float)));
        stream.BeginWhole();
        stream.Start(second, 0);
        const Time planned = stream.End();
        stream.TakeChange();
        for (int i = 0; i <= piecesBefore; ++i) {
            SetTestTime(second + i * 10 * millisecond + (i == piecesBefore ? 5 * second : 0));
            std::vector<float> mixed(piece * 2);
            stream.Mix(mixed, { rate }, MachineTime());
        }
        EXPECT_EQ(stream.End(), planned);
    }
    EndTestTime();
}

// As those over the network have. A store of a few seconds must do, however many they are.
TEST(MixedStream, AllIsHeardThroughLoudspeakersThatHaveSecondsInHand)
{
    constexpr int rate = 48000, piece = 480;
    constexpr float step = 1.f / (10 * rate);
    SetTestTime(second);
    MixedStream stream({ SoundFormat::Sample::Float, false, rate, 1 });
    stream.SetLead(400 * millisecond);
    stream.BeginWhole();
    stream.Start(second, 0);
    stream.TakeChange();
    int written = 0;
    for (int i = 0; i < 500; ++i) {
        SetTestTime(second + i * 10 * millisecond);
        std::vector<float> samples(stream.Room() / sizeof(float));
        for (float& sample : samples)
            sample = float(++written) * step;
        stream.Write(std::as_bytes(std::span(samples)));
        std::vector<float> mixed(piece * 2);
        stream.Mix(mixed, { rate }, MachineTime() + 3 * second);
        ASSERT_NEAR(mixed[0] / step, i * piece + 1, 2) << i;
    }
    EndTestTime();
}

TEST(MixedStream, SaysHowMuchTooLateLiveSoundComes)
{
    constexpr int rate = 48000, piece = 480;
    constexpr Time ahead = 300 * millisecond;
    for (const auto& [inHand, missed] : { std::pair { 200, 0 }, { 2500, 2210 } }) {
        SetTestTime(second);
        MixedStream stream({ SoundFormat::Sample::Float, false, rate, 1 });
        stream.Write(std::vector<std::byte>(ahead * rate / second * sizeof(float)));
        stream.Start(second, 0);
        stream.TakeChange();
        for (int i = 0; i < 100; ++i) {
            SetTestTime(second + i * 10 * millisecond);
            std::vector<float> mixed(piece * 2);
            stream.Mix(mixed, { rate }, MachineTime() + inHand * millisecond);
            EXPECT_NEAR(double(stream.TooLateBy()) / millisecond, missed, 1);
            stream.Write(std::vector<std::byte>(piece * sizeof(float)));
        }
    }
    EndTestTime();
}

TEST(MixedStream, GoesOnAsToldWhileAPauseStillFades)
{
    constexpr int rate = 48000, piece = 480;
    SetTestTime(second);
    MixedStream stream({ SoundFormat::Sample::Float, false, rate, 1 });
    stream.Write(std::vector<std::byte>(rate * sizeof(float)));
    stream.Start(second, 0);
    std::vector<float> mixed(piece * 2);
    stream.Mix(mixed, { rate }, second);
    SetTestTime(second + 10 * millisecond);
    stream.Hold(20);
    stream.Start(2 * second, 0);
    EXPECT_NEAR(double(stream.End() - 2 * second) / millisecond, 990, 1);
    EndTestTime();
}
