// Watching television on the real engine, with devices that stand in files.
#include "capture/television/Television.h"
#include "capture/television/ChannelScan.h"
#include "capture/television/StreamRecorder.h"
#include "capture/television/TelevisionJob.h"
#include "core/texts/MessageTable.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/BuildGraph.h"
#include "platform/filters/MachineFilters.h"
#include "tests/capture/Probes.h"
#include "tests/capture/StandInDevices.h"
#include "tests/engine/Bench.h"
#include "tests/standins/DeviceFolder.h"

#include <csignal>
#include <sys/resource.h>

namespace {

struct TelevisionBench : Bench {
    TelevisionBench()
        : Television(Player)
    {
        StandInDevices();
    }

    bool Watches(const QString& device)
    {
        Opening->PlayEntry(device);
        return Until([&] { return Player.Now.IsRunning || !Problems.isEmpty(); }) && Problems.isEmpty();
    }
    int Channel() const { return Television.Find<IAMTuner>()->Channel(); }
    void Beats() { Player.Listeners.Tell(&::TPlayerListener::Heartbeat, true); }

    TTelevision Television;
    TDeviceChoice& Choice = Player.Options<TDeviceChoice>();
};

void ChooseTuner(TelevisionBench& bench)
{
    bench.Choice.IsDigital.Set(true);
    ChooseTuner(bench.Choice);
}

// Nothing is missing: it is a piece of what the tuner sends, which begins anew after its end.
bool WasSent(const QByteArray& kept)
{
    const QByteArray sent = *ReadFile(StandInDevices() + "/adapter0/first.ts");
    return (sent + sent).contains(kept);
}

} // namespace

TEST(Television, AScanFindsTheChannelsAndTheLastOneComesBack)
{
    TelevisionBench bench;
    constexpr int palB = 4;
    bench.Choice.TVFormat.Set(palB);
    bench.Choice.IsCableInput.Set(false);        // it has fewer channels
    ASSERT_TRUE(bench.Watches(Devices::Analog)); // nobody has chosen a device: the first is taken
    bench.Television.TuneChannel(9);

    std::vector<int> found;
    int ended = 0;
    const auto then = [&](const std::vector<int>& channels) {
        found = channels;
        ended++;
    };
    auto scan = std::make_unique<TChannelScan>(bench.Television.Find<IAMTuner>(), then);
    ASSERT_TRUE(bench.Until([&] { return scan->Progress().Current > 3; }));
    scan = std::make_unique<TChannelScan>(bench.Television.Find<IAMTuner>(), then); // the first one is stopped
    ASSERT_TRUE(bench.Until([&] { return ended > 0; }, 60'000));
    scan.reset();
    EXPECT_EQ(ended, 1);
    EXPECT_EQ(found, (std::vector { 7, 11 }));

    bench.Television.TakeScanned(found);
    EXPECT_EQ(bench.Channel(), 7); // nothing is on 9
    bench.Television.TuneRecentChannel();
    EXPECT_EQ(bench.Channel(), 9); // and not the last one that the scan looked at
    bench.Television.TuneRecentChannel();
    EXPECT_EQ(bench.Television.Channels(), (std::vector<TChannel> { { 7 }, { 11 } }));
    bench.Television.SetChannels({ { 7 }, { 11, "Films", 1 } });
    bench.Television.StepInList(-1);
    EXPECT_EQ(bench.Messages.last(), "채널: 11 - Films [NTSC_M]");
    EXPECT_EQ(bench.Title, "Films");
    const auto format = [&] { return bench.Television.Find<IAMAnalogVideoDecoder>()->TVFormat(); };
    EXPECT_EQ(format(), 1);
    bench.Television.TuneRecentChannel(); // it has no standard of its own
    EXPECT_EQ(format(), 1 << palB);
    EXPECT_EQ(bench.Television.ItemName(), "채널: 7");
    bench.Television.TuneRecentChannel();

    bench.Opening->EnterIdleState();
    ASSERT_TRUE(bench.Watches(Devices::Last));
    EXPECT_EQ(bench.Channel(), 11);
    EXPECT_EQ(bench.Title, "Films");
}

TEST(Television, DigitsHoldAfterAWhileAndTheRecentChannelComesBack)
{
    TelevisionBench bench;
    ASSERT_TRUE(bench.Watches(Devices::Analog));
    bench.Television.TuneChannel(7);
    bench.Television.TypeChannelDigit(1);
    bench.Television.TypeChannelDigit(1);
    bench.Beats();
    EXPECT_EQ(bench.Channel(), 7);
    EXPECT_TRUE(bench.Until([&] { return bench.Beats(), bench.Channel() == 11; }));
    bench.Television.TuneRecentChannel();
    EXPECT_EQ(bench.Channel(), 7);
    bench.Television.TuneRecentChannel();
    EXPECT_EQ(bench.Channel(), 11);

    const auto [lowest, highest] = bench.Television.Find<IAMTuner>()->ChannelMinMax();
    bench.Television.TuneChannel(highest);
    bench.Television.StepChannel(1);
    EXPECT_EQ(bench.Channel(), lowest);
}

TEST(Television, HasOneSpeedAlsoAfterAFilmThatWasPlayedFaster)
{
    TelevisionBench bench;
    bench.Playback->ChangePlaybackRate(500);
    ASSERT_TRUE(bench.Watches(Devices::Analog));
    EXPECT_EQ(bench.Playback->Graph()->Rate(), 1);
    bench.Playback->ChangePlaybackRate(500);
    EXPECT_EQ(bench.Playback->Graph()->Rate(), 1);
    EXPECT_EQ(bench.Playback->Options.AudioPitch, 1500); // the next film has it again
}

TEST(Television, TheSignalIsSaidOnceItIsKnown)
{
    TelevisionBench bench;
    ChooseTuner(bench);
    ASSERT_TRUE(bench.Watches(Devices::Digital));
    const auto says = [&](const QString& part) {
        return bench.Until([&] { return bench.Beats(), bench.Messages.last().contains(part); });
    };
    EXPECT_TRUE(says("Quality: "));
    bench.Television.TuneChannel(1);
    EXPECT_FALSE(bench.Messages.last().contains("signal")); // nobody has looked yet
    EXPECT_TRUE(says("No signal"));
    bench.Television.TuneChannel(3);
    EXPECT_TRUE(says("Quality: "));
}

TEST(Television, ATunerThatBeginsWithoutASignalStaysOpen)
{
    TelevisionBench bench;
    const auto shown = [&] { return bench.Renderers->PictureScreen->Shown().size; };
    bench.Opening->PlayEntry(Film("before.mkv", 60));
    ASSERT_TRUE(bench.Until([&] { return !shown().isEmpty(); }));
    ChooseTuner(bench);
    bench.Choice.DigitalChannel.Set(1);
    ASSERT_TRUE(bench.Watches(Devices::Digital));
    EXPECT_FALSE(bench.Until([&] { return bench.Beats(), !bench.Player.Now.IsRunning; }, 4000));
    EXPECT_TRUE(shown().isEmpty()); // the film before is gone
    bench.Television.TuneChannel(2);
    EXPECT_TRUE(
        bench.Until([&] { return bench.Player.Now.IsFilm && bench.Player.Now.PictureSize == QSize(352, 288); }));
}

TEST(Television, RadioShowsNoPictureOfTheChannelBefore)
{
    TelevisionBench bench;
    const QString film = StandInDevices() + "/adapter0/first.ts";
    const DeviceFolder devices;
    devices.Write("adapter0/device.txt", "name Tuner\nsystem ATSC\n");
    devices.Link("adapter0/57028615.ts", film);
    devices.Link("adapter0/63028615.ts", Media("radio.ts", "-f lavfi -i sine=d=4 -c:a mp2 -muxrate 1M"));
    const auto shown = [&] { return bench.Renderers->PictureScreen->Shown().size; };
    ChooseTuner(bench);
    bench.Choice.DigitalChannel.Set(1);
    ASSERT_TRUE(bench.Watches(Devices::Digital));
    ASSERT_TRUE(bench.Until([&] { return bench.Beats(), !shown().isEmpty(); }));
    bench.Television.TuneChannel(2);
    EXPECT_TRUE(bench.Until([&] { return bench.Beats(), shown().isEmpty(); }));
}

TEST(Television, ARecordingHoldsThePacketsAlsoThoseOfAPause)
{
    TelevisionBench bench;
    ChooseTuner(bench);
    ASSERT_TRUE(bench.Watches(Devices::Digital));
    const QString out = NewFolder();
    TStreamRecorder recorder(bench.Player);
    ASSERT_TRUE(recorder.Start(out + "a.ts"));
    const auto grows = [&] {
        const int64_t before = recorder.Progress().Bytes;
        return bench.Until([&] { return recorder.Progress().Bytes > before + 500'000; });
    };
    EXPECT_TRUE(grows());
    bench.Playback->PausePlayback();
    EXPECT_TRUE(grows());
    recorder.StopCapture();
    ASSERT_TRUE(bench.Until([&] { return bench.Messages.last().contains("a.ts"); }));

    const QByteArray kept = *ReadFile(out + "a.ts");
    EXPECT_EQ(kept.size() % 188, 0);
    EXPECT_TRUE(WasSent(kept));
}

TEST(Television, AFullDiskEndsARecordingWithAMessage)
{
    TelevisionBench bench;
    ChooseTuner(bench);
    ASSERT_TRUE(bench.Watches(Devices::Digital));
    const QString out = NewFolder();
    TStreamRecorder recorder(bench.Player);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small { 600'000, usual.rlim_max };
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    recorder.Start(out + "a.ts");
    EXPECT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(bench.Problems.join(' ').contains("a.ts"));
    EXPECT_FALSE(recorder.IsRecording());
    EXPECT_TRUE(bench.Player.Now.IsRunning);
    const QByteArray kept = *ReadFile(out + "a.ts");
    EXPECT_GT(kept.size(), 500'000);
    EXPECT_TRUE(WasSent(kept));
}

TEST(Television, AnotherPartsGraphBecomesTheItem)
{
    TelevisionBench bench;
    const auto graph = std::make_shared<FilterGraph>();
    RegisterMachineFilters();
    BuildGraph(*graph, { Film("client.mkv", 5) }, { .Settings = &bench.Settings });
    const auto renderer = FindVideoRenderer(*graph);
    OutputPin* pin = InputsOf(*renderer).front()->Peer();
    EXPECT_EQ(bench.Television.RenderClientPins(graph, { nullptr, pin }), E_FAIL); // it is taken
    (void)graph->Remove(renderer);
    EXPECT_EQ(bench.Television.RenderClientPins(graph, { nullptr, pin }), S_OK);
    EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
    EXPECT_EQ(bench.Playback->Graph(), graph);
    EXPECT_TRUE(bench.Until([&] { return bench.Renderers->PictureScreen->GetStats().shown > 10; }));
}

// "gone", "busy" and "forbidden" are files in a device's folder.
TEST(Television, ADeviceThatCantBeHadIsAMessageAndNothingPlays)
{
    for (const QString state : { "gone", "busy", "forbidden" }) {
        SCOPED_TRACE(state.toStdString());
        TelevisionBench bench;
        const QString file = StandInDevices() + "/video0/" + state;
        bench.Choice.VideoDevice.Set("/dev/video0");
        Shell("touch " + file);
        EXPECT_FALSE(bench.Watches(Devices::Analog));
        Shell("rm " + file);
        EXPECT_TRUE(bench.Player.Now.FileName.isEmpty());

        bench.Problems.clear(); // the same while it plays
        ASSERT_TRUE(bench.Watches(Devices::Analog));
        if (state != "gone")
            continue;
        Shell("touch " + file);
        EXPECT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
        Shell("rm " + file);
        EXPECT_TRUE(bench.Player.Now.FileName.isEmpty());
    }
}
