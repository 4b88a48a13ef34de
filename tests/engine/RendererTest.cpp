// Renderers, devices, volume and rate, changed while a film plays.
#include "Bench.h"

#include "engine/renderers/RendererOptions.h"
#include "platform/graph/Formats.h"
#include "platform/graph/TransformFilter.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

// Passes everything on, as a transform of the player's own would.
class Passing : public TransformFilter {
protected:
    bool AcceptsInput(const MediaType& type) const override { return type.As<WaveFormat>(); }
    std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }
    Result Receive(SampleRef sample) override { return Output().Deliver(std::move(sample)); }
};

static int CountOf(const FilterGraph& graph, const QString& name)
{
    const auto filters = graph.Filters();
    return int(
        std::count_if(filters.begin(), filters.end(), [&](const auto& one) { return one->Name().startsWith(name); }));
}

TEST(Renderers, EveryKindShowsTheFilmGoingOnWhereItWas)
{
    const QString film = Film("long.mkv", 60);
    Bench bench;
    bench.Renderers->MakeAudioTransform = [](const TFilterContext&) { return std::make_shared<Passing>(); };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->SeekTo(30 * second, { true, false });
    const auto graph = bench.Playback->Graph();
    Time before = 30 * second, then = MachineTime();
    for (int kind = 0; kind < 19; kind++) {
        bench.Renderers->ChooseKind(kind);
        ASSERT_TRUE(graph->Settle()) << kind;
        EXPECT_GE(graph->Position(), before) << kind;
        EXPECT_LT(graph->Position(), before + MachineTime() - then + second) << kind;
        before = graph->Position();
        then = MachineTime();
        const auto frames = TPicturePath::Kinds()[size_t(kind)].Frames;
        const int fits = frames == TRendererKind::Unseen ? 0 : 1;
        EXPECT_EQ(CountOf(*graph, "VTL Video Transform"), fits) << kind;
        EXPECT_EQ(CountOf(*graph, "VTL Audio Transform"), 1) << kind;
        if (kind < 17) {
            bench.Renderers->PictureScreen->Clear();
            EXPECT_TRUE(bench.Until([&] { return bench.Renderers->PictureScreen->GetStats().shown > 2; })) << kind;
        }
    }
    EXPECT_EQ(graph->GetState(), State::Running);

    // Without them, and paused: it stays so.
    bench.Playback->PausePlayback();
    bench.Renderers->Options.FastestMode.Set(true);
    bench.Renderers->ChooseKind(11);
    ASSERT_TRUE(graph->Settle());
    EXPECT_EQ(CountOf(*graph, "VTL Video Transform") + CountOf(*graph, "VTL Audio Transform"), 0);
    EXPECT_EQ(graph->GetState(), State::Paused);
}

TEST(Renderers, DeinterlacingThatWasSwitchedOnForAFilmOutlivesItsTransform)
{
    const QString film = Film("long.mkv", 60), other = Film("other.mkv", 60);
    Bench bench;
    auto& filters = bench.Player.Options<TVideoFilterSettings>();
    bench.Player.Options<TTransformOptions>().DoubleSampling.Set(TTransformOptions::ResizeNever);
    bench.Renderers->MakeVideoTransform = TTransformSetup::TransformMaker(nullptr);
    const auto isDeinterlaced = [&](bool is) {
        return bench.Until([&] {
            std::optional<bool> isUntouched;
            if (TVideoTransform* transform = GetVideoTransform(bench.Player))
                transform->GrabShown(false, [&](const auto&, const auto& shown) { isUntouched = bool(shown.Decoded); });
            return isUntouched == !is;
        });
    };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_TRUE(isDeinterlaced(false));
    filters.DeInterlace.Set(1);
    EXPECT_TRUE(isDeinterlaced(true));

    const TVideoTransform* const before = GetVideoTransform(bench.Player);
    bench.Renderers->SetUpAgain();
    ASSERT_TRUE(bench.Until([&] { return GetVideoTransform(bench.Player) != before; }));
    EXPECT_TRUE(isDeinterlaced(true));
    bench.Opening->ReopenMedia();
    ASSERT_TRUE(bench.Until([&] { return !bench.Player.Now.IsOpening; }));
    EXPECT_TRUE(isDeinterlaced(true));
    bench.Opening->PlayEntry(other);
    ASSERT_TRUE(bench.Plays(other));
    EXPECT_TRUE(isDeinterlaced(false)); // it doesn't say that it needs that
}

TEST(Renderers, VolumeAndBalanceHoldOnEveryDevice)
{
    const QString song = Song("song.mp3", 60);
    Bench bench;
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song));
    const auto renderer = [&] {
        for (const auto& filter : bench.Playback->Graph()->Filters()) {
            if (auto sound = Query<IBasicAudio>(filter))
                return sound;
        }
        return std::shared_ptr<IBasicAudio>();
    };
    bench.Playback->SetVolume(50);
    EXPECT_EQ(renderer()->Volume(), -903);
    bench.Playback->ToggleMute();
    EXPECT_EQ(renderer()->Volume(), -10000);
    bench.Playback->ToggleMute();
    bench.Playback->SetAudioBalance(25);
    bench.Renderers->ChooseDevice(1);
    ASSERT_TRUE(bench.Playback->Graph()->Settle());
    EXPECT_EQ(renderer()->Volume(), -903);
    EXPECT_EQ(renderer()->Balance(), -477);

    // A removed channel is silent, and the other one as loud as before.
    bench.Playback->RemoveChannels(true, false);
    EXPECT_EQ(renderer()->Balance(), 10000);
    EXPECT_EQ(renderer()->Volume(), -903 - 477);
    bench.Playback->RemoveChannels(false, true);
    EXPECT_EQ(renderer()->Balance(), -10000);
    EXPECT_EQ(renderer()->Volume(), -903);
}

TEST(Renderers, RatesAreKeptFromItemToItem)
{
    const QString film = Film("long.mkv", 60), song = Song("song.mp3", 60);
    Bench bench;
    bench.Playback->ChangePlaybackRate(30); // too near to normal
    EXPECT_EQ(bench.Player.Now.Rate, 1000);
    bench.Playback->ChangePlaybackRate(1000);
    for (const QString& name : { film, song }) {
        bench.Opening->PlayEntry(name);
        ASSERT_TRUE(bench.Plays(name));
        ASSERT_TRUE(bench.IsAtLeast(1));
        const Time from = bench.Playback->GetMediaPosition(), started = MachineTime();
        ASSERT_TRUE(bench.IsAtLeast(from + 2 * second));
        EXPECT_NEAR(double(MachineTime() - started) / second, 1, 0.3);
    }
    bench.Playback->ChangePlaybackRate(5000);
    EXPECT_EQ(bench.Player.Now.Rate, 3000);
    bench.Playback->ChangePlaybackRate(0);
    EXPECT_EQ(bench.Player.Now.Rate, 1000);
}

// Without it, who saves the picture gets the screen's, in the window's size and with a message on it.
TEST(Renderers, TheLastPictureCanStillBeTakenWhenTheFilmHasEnded)
{
    const QString film = Film("brief.mkv", 2);
    Bench bench;
    bench.Renderers->MakeVideoTransform = TTransformSetup::TransformMaker(nullptr);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const auto graph = bench.Playback->Graph();
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsPaused && graph->GetState() == State::Stopped; }));
    Time taken = 0;
    const auto look = [&](const auto&, const TWatchedSample& shown) { taken = shown.Position; };
    EXPECT_TRUE(GetVideoTransform(bench.Player)->GrabShown(true, look));
    EXPECT_GT(taken, 3 * second / 2);
}
