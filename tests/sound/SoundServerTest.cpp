// Against a sound server of the test's own.
#include "SoundServerTest.h"

#include "platform/sound/Receivers.h"
#include "platform/sound/SoundOutput.h"
#include "platform/sound/SoundStream.h"

#include <QDir>

#include <csignal>

// How often the threads of this process have fallen asleep.
static int Waits()
{
    int waits = 0;
    for (const QString& thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile status("/proc/self/task/" + thread + "/status");
        if (!status.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray& line : status.readAll().split('\n')) {
            if (line.startsWith("voluntary_ctxt_switches:"))
                waits += line.mid(line.indexOf(':') + 1).trimmed().toInt();
        }
    }
    return waits;
}

TEST_F(SoundServerTest, ASinkGetsTheStreamsRateAndTheSpeakersThatItHas)
{
    const struct {
        const char* device;
        int rate, channels;
        const char* opened;
    } cases[] = { { "pulse:six", 44100, 6, "6ch 44100Hz" }, { "pulse:six", 96000, 2, "2ch 96000Hz" },
        { "pulse:six", 48000, 8, "6ch 48000Hz" }, { "pulse:two", 32000, 6, "2ch 32000Hz" },
        { "pulse:gone", 22050, 6, "2ch 22050Hz" } };
    for (const auto& one : cases) {
        Result result = E_FAIL;
        const auto stream =
            SoundStream::Open(one.device, { SoundFormat::Sample::S16, false, one.rate, one.channels }, result);
        EXPECT_TRUE(Soon([&] { return Shell("pactl list short sink-inputs").contains(one.opened); })) << one.opened;
    }
    for (const auto& one : cases)
        CloseSoundDevice(one.device);
}

TEST_F(SoundServerTest, ASoundThatMovesGetsAllSpeakersOfTheNewSink)
{
    const auto isOpen = [](const char* with) { return Shell("pactl list short sink-inputs").contains(with); };
    Result result = E_FAIL;
    const auto stream = SoundStream::Open({}, { SoundFormat::Sample::S16, false, 48000, 6 }, result);
    ASSERT_TRUE(Soon([&] { return isOpen("2ch 48000Hz"); }));
    Shell("pactl set-default-sink six"); // which takes the sound along
    EXPECT_TRUE(Soon([&] { return isOpen("6ch 48000Hz"); }));
    CloseSoundDevice({});
}

TEST_F(SoundServerTest, BurstsGoOnlyToASinkThatTakesThem)
{
    const OutputFormat ac3 { 48000, stereoSpeakers, SoundCoding::Ac3 };
    EXPECT_FALSE(DeviceForBursts("pulse:two", ac3, false));
    EXPECT_FALSE(DeviceForBursts("", ac3, true));
    const QByteArray number = Shell("pactl list short sinks | grep two | cut -f1").trimmed();
    Shell("pactl set-sink-formats " + number + " 'ac3-iec61937, format.rate = \"[ 44100, 48000 ]\"; pcm'");
    EXPECT_EQ(DeviceForBursts("", ac3, false), "");
    EXPECT_EQ(DeviceForBursts("pulse:six", ac3, false), std::nullopt);
    EXPECT_FALSE(DeviceForBursts("", { 32000, stereoSpeakers, SoundCoding::Ac3 }, false));
    EXPECT_FALSE(DeviceForBursts("", { 48000, stereoSpeakers, SoundCoding::Dts }, false));
    Shell("pactl set-default-sink six");
    EXPECT_EQ(DeviceForBursts("", ac3, true), "pulse:two");

    QProcess other;
    other.start("pacat", { "--device=two", "/dev/zero" });
    EXPECT_TRUE(Soon([] { return IsSharedDevice("pulse:two"); }));
    EXPECT_FALSE(IsSharedDevice("pulse:six"));
    other.kill();
    other.waitForFinished();
    EXPECT_TRUE(Soon([] { return !IsSharedDevice("pulse:two"); }));

    Result result = E_FAIL;
    const auto mixed = SoundStream::Open("pulse:two", {}, result); // it is in the way, and ends
    EXPECT_TRUE(Soon([] { return Shell("pactl list short sink-inputs").contains("2ch 48000Hz"); }));
    const auto stream = SoundStream::Open("pulse:two", { SoundFormat::Sample::Ac3Bursts }, result);
    EXPECT_TRUE(Soon([] { return Shell("pactl list sink-inputs").contains("ac3-iec61937"); }));
    EXPECT_FALSE(IsSharedDevice("pulse:two")); // by the player itself
    stream->SetLead(400 * millisecond);
    const auto write = [&] { return stream->Write(std::vector(6144, std::byte(1))) > 0; };
    while (write()) { }
    stream->Start(MachineTime(), 0);
    for (int i = 0; i < 40; i++)
        ASSERT_TRUE(Soon(write)) << i; // it plays, however late the sink is at first
    CloseSoundDevice("pulse:two");
    EXPECT_TRUE(Soon([] { return Shell("pactl list short sink-inputs").isEmpty(); }));
}

TEST_F(SoundServerTest, ASuspendedSinkHoldsNobodyUp)
{
    constexpr size_t tenth = 48000 / 10 * 4;
    Shell("pactl suspend-sink two 1");
    Result result = E_FAIL;
    const auto stream = SoundStream::Open("pulse:two", {}, result);
    stream->SetLead(400 * millisecond);
    stream->Start(MachineTime(), 0);
    for (int i = 0; i < 20; i++)
        ASSERT_TRUE(Soon([&] { return stream->Write(std::vector(tenth, std::byte(1))) > 0; })) << i;
    CloseSoundDevice("pulse:two");
}

TEST_F(SoundServerTest, AHeldStreamWakesNobodyAndGoesOnAtOnce)
{
    using namespace std::chrono_literals;
    Result result = E_FAIL;
    const auto stream = SoundStream::Open("pulse:two", {}, result);
    stream->SetLead(400 * millisecond);
    const auto fills = [&] { return stream->Write(std::vector(1920, std::byte(1))) > 0; };
    while (fills()) { }
    stream->Start(MachineTime(), 0);
    ASSERT_TRUE(Soon(fills));
    stream->Hold(20);
    EXPECT_TRUE(Soon([] {
        const int before = Waits();
        std::this_thread::sleep_for(700ms);
        return Waits() - before < 6;
    }));
    while (fills()) { }
    const Time before = MachineTime();
    stream->Start(before, 0);
    EXPECT_TRUE(Soon(fills));
    EXPECT_LT(MachineTime() - before, 700 * millisecond); // it doesn't wait for the silence in the device to end
    stream->Hold(20);
    Shell("pactl suspend-sink two 1");
    EXPECT_TRUE(Soon([] { return Shell("pactl list short sink-inputs").isEmpty(); })) << "it would fill with silence";
    CloseSoundDevice("pulse:two");
}

TEST_F(SoundServerTest, AHeldStreamComesBackWithTheNextServer)
{
    using namespace std::chrono_literals;
    Result result = E_FAIL;
    const auto stream = SoundStream::Open("pulse:two", {}, result);
    const auto isThere = [] { return Shell("pactl list short sink-inputs").contains("2ch 48000Hz"); };
    ASSERT_TRUE(Soon(isThere));
    std::this_thread::sleep_for(2500ms); // the device has got silence for a second ahead
    server.kill();
    server.waitForFinished();
    std::this_thread::sleep_for(1500ms);
    StartServer();
    EXPECT_TRUE(Soon(isThere));
    CloseSoundDevice("pulse:two");
}

TEST_F(SoundServerTest, AStreamThatStoodStillNeverAsksForAllThatItMissed)
{
    const auto output = PulseOutput("two", {});
    const auto takes = [&] { return output->WaitForSpace(0); };
    ASSERT_TRUE(Soon([&] { return takes() > 0 && output->GetState() == SoundOutput::State::Ready; }));
    std::this_thread::sleep_for(std::chrono::seconds(2));
    EXPECT_EQ(takes(), 0);
    EXPECT_EQ(output->GetState(), SoundOutput::State::Gone) << "a new one goes on from now";
}

TEST_F(SoundServerTest, AStreamKnowsWhetherTheMachineHasADevice)
{
    Shell("pactl load-module module-null-sink sink_name=auto_null"); // as the server calls what it makes without one
    Shell("pactl set-default-sink auto_null");
    Result result = E_FAIL;
    const auto stream = SoundStream::Open({}, {}, result);
    EXPECT_TRUE(Soon([&] { return stream->IsUnheard(); }));
    Shell("pactl set-default-sink two"); // which takes the sound along
    EXPECT_TRUE(Soon([&] { return !stream->IsUnheard(); }));
    CloseSoundDevice({});
}

TEST_F(SoundServerTest, LinesAreItsVolumes)
{
    Shell("pactl set-sink-mute two 1");
    SetLineVolume(SoundLine::Speakers, 40);
    EXPECT_TRUE(Soon([] { return Shell("LC_ALL=C pactl get-sink-mute two").contains("no"); }));
    EXPECT_TRUE(Shell("pactl get-sink-volume two").contains("40%"));
    SetLineVolume(SoundLine::Microphone, 70); // there is none
    EXPECT_TRUE(Soon([] { return LineVolume(SoundLine::Speakers) == 70; }));

    SetLineVolume(SoundLine::Speakers, 30, "pulse:six");
    EXPECT_TRUE(Soon([] { return AskSpeakerVolume("pulse:six") == 30; }));
    EXPECT_EQ(AskSpeakerVolume(""), 70);
    EXPECT_EQ(AskSpeakerVolume("pulse:gone"), 70); // the default one plays in its place
}

TEST_F(SoundServerTest, ASinkThatComesBackGetsItsStreamBack)
{
    const auto sinkOfStream = [] {
        return Shell("pactl list short sinks | grep \"^$(pactl list short sink-inputs | cut -f2)\\b\" | cut -f2")
            .trimmed();
    };
    Shell("pactl load-module module-stream-restore");
    Result result = E_FAIL;
    auto stream = SoundStream::Open("pulse:late", {}, result);
    EXPECT_TRUE(Soon([&] { return sinkOfStream() == "two"; }));
    for (int time = 0; time < 2; time++) {
        const QByteArray module = Shell("pactl load-module module-null-sink sink_name=late").trimmed();
        EXPECT_TRUE(Soon([&] { return sinkOfStream() == "late"; })) << time;
        Shell("pactl load-module module-null-sink sink_name=other");
        Shell("pactl unload-module " + module);
        EXPECT_TRUE(Soon([&] { return sinkOfStream() == "two"; })) << time;
    }

    Shell("pactl load-module module-null-sink sink_name=late");
    EXPECT_TRUE(Soon([&] { return sinkOfStream() == "late"; }));
    CloseSoundDevice("pulse:late");
    stream = SoundStream::Open({}, {}, result);
    EXPECT_TRUE(Soon([&] { return !sinkOfStream().isEmpty(); }));
    EXPECT_EQ(sinkOfStream(), "two") << "the server mustn't think that all sound of the player belongs there";
    CloseSoundDevice({});
}

TEST_F(SoundServerTest, NobodyWaitsForOneThatHasStopped)
{
    ASSERT_TRUE(Soon([] { return SoundDevices().size() == 3; }));
    kill(pid_t(server.processId()), SIGSTOP);
    const QDeadlineTimer oneWait(900);
    for (int open = 0; open < 3; ++open)
        SoundDevices();
    EXPECT_FALSE(oneWait.hasExpired());
}
