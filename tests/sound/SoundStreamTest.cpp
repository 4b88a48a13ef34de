#include "platform/sound/SoundStream.h"
#include "tests/Media.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace {

constexpr int deviceRate = 48000;

// A stream's samples rise evenly from 0, so what is heard tells which sample it is.
constexpr double risePerSecond = 0.1;

std::vector<float> Rise(double from, double seconds, int rate, int channels = 2)
{
    std::vector<float> samples;
    for (int i = 0; i < int(seconds * rate); ++i)
        samples.insert(samples.end(), size_t(channels), float((from + double(i) / rate) * risePerSecond));
    return samples;
}

// Plays into a file on the turned clock, and looks at what was heard when.
class SoundTest : public testing::Test {
protected:
    SoundTest()
    {
        SetTestTime(start);
        device = "file:" + folder.filePath("heard.wav");
    }

    ~SoundTest() override
    {
        CloseSoundDevice(device);
        EndTestTime();
    }

    std::shared_ptr<SoundStream> Open(SoundFormat format = { SoundFormat::Sample::Float })
    {
        Result result = E_FAIL;
        auto stream = SoundStream::Open(device, format, result);
        EXPECT_EQ(result, S_OK);
        return stream;
    }

    static void Fill(SoundStream& stream, const std::vector<float>& samples)
    {
        const auto bytes = std::as_bytes(std::span(samples));
        ASSERT_GE(stream.Room(), bytes.size());
        ASSERT_EQ(stream.Write(bytes), bytes.size());
    }

    // The clock goes on in steps, as a player's day does.
    void PlayUntil(double seconds)
    {
        while (now < seconds) {
            now = std::min(now + 0.05, seconds);
            SetTestTime(start + Time(now * second));
            SettleSound();
        }
    }

    struct Heard {
        float left, right;
    };

    Heard At(double seconds)
    {
        constexpr qint64 headerBytes = 44;
        QFile file(folder.filePath("heard.wav"));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        file.seek(headerBytes + qint64(std::lround(seconds * deviceRate)) * qint64(sizeof(Heard)));
        const QByteArray bytes = file.read(sizeof(Heard));
        Heard heard { -9, -9 };
        if (bytes.size() == sizeof heard)
            memcpy(&heard, bytes.constData(), sizeof heard);
        return heard;
    }

    // Which second of the stream is heard.
    double PositionAt(double seconds) { return At(seconds).left / risePerSecond; }

    static constexpr Time start = 100 * second;
    QTemporaryDir folder;
    QString device;
    double now = 0;
};

constexpr double oneSample = 1.0 / deviceRate;

} // namespace

TEST_F(SoundTest, IsHeardAtItsTime)
{
    auto stream = Open();
    Fill(*stream, Rise(0, 1.5, deviceRate));
    stream->Start(start + second / 2, 0);
    EXPECT_EQ(stream->End(), start + 2 * second);
    PlayUntil(1.5);
    EXPECT_EQ(At(0.4).left, 0);
    EXPECT_NEAR(PositionAt(0.6), 0.1, oneSample);
    EXPECT_NEAR(PositionAt(1.4), 0.9, oneSample);
}

TEST_F(SoundTest, BeginsInTimeAndSoftlyWhenItIsStartedTooLate)
{
    auto stream = Open();
    Fill(*stream, Rise(0, 1.5, deviceRate));
    PlayUntil(0.5);
    stream->Start(start + Time(0.47 * second), 20);
    PlayUntil(1);
    EXPECT_LT(At(0.501 + 0.01).left, 0.002);
    EXPECT_NEAR(PositionAt(0.55), 0.08, oneSample);
}

TEST_F(SoundTest, GoesOnFromWhereItWasHeld)
{
    auto stream = Open();
    Fill(*stream, Rise(0, 1.9, deviceRate));
    stream->Start(start, 0);
    PlayUntil(0.5);
    stream->Hold(100);
    PlayUntil(1.5);
    EXPECT_EQ(At(1.0).left, 0);
    EXPECT_EQ(stream->End(), start + Time(2.9 * second));
    stream->Start(start + 2 * second, 0);
    PlayUntil(3);
    EXPECT_EQ(At(1.9).left, 0);
    EXPECT_NEAR(PositionAt(2.1), 0.6, 2 * oneSample);

    // Held and started again while it still fades.
    stream->Hold(500);
    PlayUntil(3.1);
    stream->Start(start + Time(3.2 * second), 0);
    PlayUntil(3.5);
    EXPECT_NEAR(PositionAt(3.4), 1.7, 2 * oneSample);
}

TEST_F(SoundTest, FadesAreEvenToTheEar)
{
    auto stream = Open();
    Fill(*stream, std::vector<float>(2 * deviceRate * 2, 0.5f));
    stream->Start(start, 500);
    PlayUntil(1);
    const auto decibel = [&](double at) { return 20 * std::log10(At(at).left / 0.5); };
    EXPECT_NEAR(decibel(0.05), -25, 0.5);
    EXPECT_NEAR(decibel(0.25), -7.5, 0.2);
    EXPECT_NEAR(decibel(0.6), 0, 0.01);
    stream->Finish(500);
    stream.reset(); // it fades on by itself
    PlayUntil(1.6);
    EXPECT_NEAR(decibel(1.25), -7.5, 0.2);
    EXPECT_NEAR(decibel(1.45), -25, 0.5);
    EXPECT_EQ(At(1.52).left, 0);
}

TEST_F(SoundTest, PlaysToItsEndWhileTheNextBegins)
{
    auto first = Open();
    Fill(*first, std::vector<float>(deviceRate * 2, 0.25f));
    first->Start(start, 0);
    first->Finish(0, first->End());
    EXPECT_EQ(first->Room(), 0u);
    first.reset();
    auto second = Open();
    Fill(*second, std::vector<float>(deviceRate * 2, 0.5f));
    second->Start(start + Time(0.8 * ::second), 0);
    PlayUntil(1.3);
    EXPECT_NEAR(At(0.5).left, 0.25, 0.001);
    EXPECT_NEAR(At(0.9).left, 0.75, 0.001);
    EXPECT_NEAR(At(0.998).left, 0.75, 0.001);
    EXPECT_NEAR(At(1.1).left, 0.5, 0.001);
}

TEST_F(SoundTest, VolumeAndBalanceAreHeardAtOnce)
{
    auto stream = Open();
    Fill(*stream, std::vector<float>(2 * deviceRate * 2, 0.5f));
    stream->Start(start, 900);
    PlayUntil(0.1);
    stream->SetVolume(-2000); // ends the fade, too
    PlayUntil(0.2);
    stream->SetVolume(0);
    stream->SetBalance(2000);
    PlayUntil(0.3);
    stream->SetBalance(-10000);
    PlayUntil(0.4);
    EXPECT_NEAR(At(0.12).left, 0.05, 0.001);
    EXPECT_NEAR(At(0.22).left, 0.05, 0.001);
    EXPECT_NEAR(At(0.22).right, 0.5, 0.001);
    EXPECT_NEAR(At(0.32).left, 0.5, 0.001);
    EXPECT_EQ(At(0.32).right, 0);
}

TEST_F(SoundTest, SpeedChangesWithoutALeap)
{
    auto stream = Open();
    Fill(*stream, Rise(0, 2, deviceRate));
    stream->Start(start, 0);
    PlayUntil(0.5);
    stream->SetSpeed(2);
    PlayUntil(1);
    EXPECT_NEAR(PositionAt(0.495), 0.495, 2 * oneSample);
    EXPECT_NEAR(PositionAt(0.6), 0.7, 0.001);
    EXPECT_NEAR(PositionAt(0.9), 1.3, 0.001);
    EXPECT_EQ(stream->End(), start + Time(1.25 * second));
}

// Data that comes too late is skipped, so that what follows is in time again.
TEST_F(SoundTest, CatchesUpAfterAGap)
{
    auto stream = Open();
    Fill(*stream, Rise(0, 0.3, deviceRate));
    stream->Start(start, 0);
    PlayUntil(0.6);
    Fill(*stream, Rise(0.3, 1, deviceRate));
    PlayUntil(1);
    EXPECT_EQ(At(0.5).left, 0);
    EXPECT_NEAR(PositionAt(0.8), 0.8, 0.001);
}

TEST_F(SoundTest, HurriesWithoutALeap)
{
    auto stream = Open();
    Fill(*stream, Rise(0, 1.9, deviceRate));
    stream->Start(start, 0);
    PlayUntil(0.2);
    EXPECT_TRUE(stream->Hurry(30 * millisecond));
    EXPECT_EQ(stream->End(), start + Time(1.87 * second));
    EXPECT_FALSE(stream->Hurry(30 * millisecond));
    PlayUntil(1.8);
    for (double place = 0.01; place < 1.7; place += 0.01)
        ASSERT_NEAR(PositionAt(place + 0.01) - PositionAt(place), 0.01, 0.0001) << place;
    EXPECT_NEAR(PositionAt(1.7), 1.7075, 0.001);
}

TEST_F(SoundTest, IsWhatItWasWhereTheDeviceHasItsRate)
{
    auto stream = Open();
    std::vector<float> highest; // that the rate can hold
    for (int i = 0; i < deviceRate / 4; ++i)
        highest.insert(highest.end(), { 0.5f, 0.5f, -0.5f, -0.5f });
    Fill(*stream, highest);
    stream->Start(start, 0);
    PlayUntil(0.4);
    EXPECT_EQ(std::abs(At(0.3).left), 0.5f);
}

TEST_F(SoundTest, ReadsEveryFormat)
{
    using Sample = SoundFormat::Sample;
    const auto first = Open(); // the device keeps its format
    struct Case {
        SoundFormat format;
        std::vector<uint8_t> loud; // one sample at half of the full swing
    };
    const Case cases[] = {
        { { Sample::U8, false, 22050, 1 }, { 0xC0 } },
        { { Sample::S16, false, 44100, 2 }, { 0, 0x40 } },
        { { Sample::S24, false, 96000, 2 }, { 0, 0, 0x40 } },
        { { Sample::S24, true, 48000, 2 }, { 0, 0, 0x40 } },
        { { Sample::S32, false, 48000, 2 }, { 0, 0, 0, 0x40 } },
        { { Sample::Float, true, 44100, 2 }, { 0, 0, 0, 0x3F } },
        { { Sample::Double, true, 192000, 2 }, { 0, 0, 0, 0, 0, 0, 0xE0, 0x3F } },
    };
    double at = 0;
    for (const Case& one : cases) {
        auto stream = Open(one.format);
        std::vector<uint8_t> bytes;
        for (int i = 0; i < one.format.rate / 5 * one.format.channels; ++i)
            bytes.insert(bytes.end(), one.loud.begin(), one.loud.end());
        ASSERT_EQ(stream->Write(std::as_bytes(std::span(bytes))), bytes.size());
        stream->Start(start + Time(at * second), 0);
        stream->Finish(0, stream->End());
        PlayUntil(at + 0.2);
        EXPECT_NEAR(At(at + 0.1).left, 0.5, 0.005) << at;
        EXPECT_NEAR(At(at + 0.1).right, 0.5, 0.005) << at;
        at += 0.2;
    }
}

TEST_F(SoundTest, ChannelsKeepTheirSideWhenMixedDown)
{
    constexpr int channels = 6; // front left and right, centre, deep, back left and right
    const double loud[channels][2] = { { 1, 0 }, { 0, 1 }, { 0.7, 0.7 }, { 0, 0 }, { 0.7, 0 }, { 0, 0.7 } };
    const auto first = Open(); // the device stays stereo
    auto stream = Open({ SoundFormat::Sample::Float, true, deviceRate, channels });
    for (int channel = 0; channel < channels; ++channel) {
        std::vector<float> planes(size_t(deviceRate / 10 * channels));
        std::fill_n(planes.begin() + deviceRate / 10 * channel, deviceRate / 10, 0.5f);
        Fill(*stream, planes);
    }
    stream->Start(start, 0);
    PlayUntil(0.6);
    const double unit = At(0.05).left;
    EXPECT_GT(unit, 0.15);
    for (int channel = 0; channel < channels; ++channel) {
        const Heard heard = At(0.1 * channel + 0.05);
        EXPECT_NEAR(heard.left / unit, loud[channel][0], 0.02) << channel;
        EXPECT_NEAR(heard.right / unit, loud[channel][1], 0.02) << channel;
    }
}

TEST_F(SoundTest, IsTurnedDownInsteadOfCut)
{
    std::vector<std::shared_ptr<SoundStream>> streams;
    for (int i = 0; i < 3; ++i) {
        streams.push_back(Open());
        Fill(*streams.back(), std::vector<float>(deviceRate * 2, i == 0 ? 0.4f : 0.8f));
        streams.back()->Start(start, 0);
    }
    PlayUntil(0.5);
    EXPECT_NEAR(At(0.3).left, 1, 0.001);
    streams.resize(1);
    PlayUntil(0.9);
    EXPECT_LT(At(0.6).left, 0.3); // comes back slowly
    EXPECT_GT(At(0.85).left, At(0.6).left * 1.1);
}

TEST_F(SoundTest, AnInfiniteSampleSilencesNothingThatFollows)
{
    const auto stream = Open();
    std::vector<float> samples(deviceRate * 2, 0.4f);
    samples[deviceRate / 5] = INFINITY;
    Fill(*stream, samples);
    stream->Start(start, 0);
    PlayUntil(0.5);
    EXPECT_NEAR(At(0.4).left, 0.4, 0.01);
}

TEST_F(SoundTest, RefusesWhatCannotBeHeard)
{
    for (const SoundFormat& format : { SoundFormat { SoundFormat::Sample::S16, false, 0, 2 },
             SoundFormat { SoundFormat::Sample::S16, false, 48000, 0 } }) {
        Result result = S_OK;
        EXPECT_EQ(SoundStream::Open("null", format, result), nullptr);
        EXPECT_FALSE(Succeeded(result));
    }
}

TEST_F(SoundTest, HighRatesAndChannelsWithoutPlacesAreHeard)
{
    const auto first = Open();
    for (const auto& [rate, channels] : { std::pair(705600, 2), std::pair(48000, 10) }) {
        const auto stream = Open({ SoundFormat::Sample::Float, false, rate, channels });
        ASSERT_TRUE(stream) << rate;
        Fill(*stream, std::vector<float>(size_t(rate / 5 * channels), 0.25f));
        stream->Start(MachineTime(), 0);
        PlayUntil(now + 0.3);
        EXPECT_GT(std::min(At(now - 0.2).left, At(now - 0.2).right), 0.24) << rate;
    }
}

TEST_F(SoundTest, AnotherFormatOpensTheDeviceAnewWhenItIsAlone)
{
    constexpr int rate = 44100, channels = 6;
    auto first = Open();
    const auto next = Open({ SoundFormat::Sample::Float, false, rate, channels, 0x60F });
    PlayUntil(0.2);
    const QString nextFile = folder.filePath("heard.wav.2.wav");
    EXPECT_FALSE(QFile::exists(nextFile));

    first.reset();
    std::vector<float> samples;
    for (int i = 0; i < rate * channels; ++i)
        samples.push_back(float(i % channels + 1) / 10);
    Fill(*next, samples);
    next->SetBalance(-10000);
    next->Start(MachineTime() + 100 * millisecond, 0);
    PlayUntil(0.8);
    EXPECT_EQ(
        Shell("ffprobe -v error -of csv=p=0 -show_entries stream=sample_rate,channel_layout " + nextFile).trimmed(),
        "44100,5.1(side)");
    const QByteArray last = Shell("tail -c 24 " + nextFile);
    const float expected[channels] = { 0.1f, 0, 0.3f, 0.4f, 0.5f, 0 }; // the right side is turned off
    for (int channel = 0; channel < channels; ++channel)
        EXPECT_NEAR(reinterpret_cast<const float*>(last.constData())[channel], expected[channel], 0.002) << channel;
}
