#include "tests/audio/EffectBench.h"
#include "tests/audio/Halving.h"

#include <numeric>
#include <random>

namespace {

const auto Tone = [](double frequency, double amplitude = 0.1) { return TEffectBench::Tone(frequency, amplitude); };
const TEffectBench::TSignal silence = [](double, int) { return 0.0; };
constexpr TSoundFormat shorts { 48000, 2, br16BitInteger }, floats { 44100, 2, br32BitFloat };

double Peak(const std::vector<float>& values) { return std::max(std::ranges::max(values), -std::ranges::min(values)); }

double Amplitude(const std::vector<float>& values) // that a sine of this energy has
{
    return std::sqrt(2 * std::inner_product(values.begin(), values.end(), values.begin(), 0.0) / double(values.size()));
}

double Frequency(const std::vector<float>& values, int rate)
{
    int rises = 0;
    for (size_t i = 1; i < values.size(); i++)
        rises += values[i - 1] < 0 && values[i] >= 0;
    return double(rises) * rate / double(values.size());
}

double SharpestBend(const std::vector<float>& values) // a click has a large one, a clean tone of 200 Hz 0.0002
{
    double sharpest = 0;
    for (size_t i = 2; i < values.size(); i++)
        sharpest = std::max(sharpest, std::abs(double(values[i]) - 2.0 * values[i - 1] + values[i - 2]));
    return sharpest;
}

void SetBass(TEffectBench& bench, int equalizer, bool isMore)
{
    bench.Options.UseEqulizer.Use(true);
    bench.Options.EqulizerMode.Use(equalizer);
    ApplyEqualizerBands(isMore ? TEqualizerBands { 60, 60, 60 } : TEqualizerBands {});
}

// When the renderer would play the first loud sample.
double Onset(TEffectBench& bench)
{
    const std::vector<float> values = bench.Channel(0);
    const auto loud = std::ranges::find_if(values, [](float value) { return std::abs(value) > 0.2; });
    const auto& first = bench.Pieces().front();
    return double(first.Start) / second + double(loud - values.begin()) / bench.Heard().Rate / first.Speed;
}

TEffectBench::TSignal BeepAt(double start)
{
    return [start](double t, int) { return (t >= start ? 0.5 : 0.05) * std::sin(2 * std::numbers::pi * 440 * t); };
}

} // namespace

TEST(AudioTransform, WithoutEffectsEveryBitArrives)
{
    for (const TBitRate depth : { br8BitInteger, br16BitInteger, br24BitInteger, br32BitInteger, br32BitFloat }) {
        for (const bool inPlace : { false, true }) {
            TEffectBench bench({ 44100, 3, depth, 0x7 }, 1, inPlace);
            TSoundBlock sent = bench.Make(Tone(997, 1.2), 5000);
            bench.Send(sent);
            bench.End();
            sent.ConvertTo(std::max(depth, br16BitInteger));
            std::vector<std::byte> arrived;
            for (const auto& piece : bench.Pieces())
                arrived.insert(arrived.end(), piece.Block.Bytes().begin(), piece.Block.Bytes().end());
            EXPECT_TRUE(std::ranges::equal(arrived, sent.Bytes())) << depth;
            EXPECT_EQ(bench.Heard(), sent.Format());
            EXPECT_LE(bench.LargestGap(), 1);
        }
    }
}

TEST(AudioTransform, AutomaticGainBringsAToneToThreeQuartersAndYieldsAtOnce)
{
    for (const TSoundFormat& format : { shorts, floats, { 8000, 1, br8BitInteger } }) {
        TEffectBench bench(format);
        bench.Options.AudioUseAutoGain_2.Use(true);
        bench.Play(Tone(440), 20);
        EXPECT_NEAR(Peak(bench.Channel(0, 1)), 0.75, 0.02);
        const auto next = std::make_shared<TAudioTransform>(bench.Link, false); // of the next song
        (void)next->Pause();
        EXPECT_NEAR(next->GetGainPercent(), 750, 20);
        bench.Play(Tone(440, 0.9), 0.2);
        EXPECT_LT(Peak(bench.Channel(0)), 0.92);
    }
}

TEST(AudioTransform, ABandMeasuresWhatItIsSetTo)
{
    constexpr double centres[] = { 80, 170, 310, 600, 1000, 3000, 6000, 12000, 14000, 16000 };
    const struct {
        int Mode;
        float Value;
        double Decibels;
        size_t FirstBand;
    } engines[] = { { 2, 60, 6, 0 }, { 1, 83, 6, 0 }, { 0, 50, 6, 4 } };
    for (const auto& [mode, value, decibels, firstBand] : engines) {
        for (const TSoundFormat& format : { shorts, floats }) {
            TEffectBench bench(format);
            bench.Options.UseEqulizer.Use(true);
            bench.Options.EqulizerMode.Use(mode);
            for (size_t band = mode == 1 ? 3 : firstBand; band < 10; band++) {
                TEqualizerBands bands {};
                bands[band] = value;
                ApplyEqualizerBands(bands);
                bench.Play(Tone(centres[band]), 0.6);
                EXPECT_NEAR(Decibels(bench.Level(centres[band], 1)), decibels, 0.5) << mode << " " << centres[band];
            }
            bench.Play(Tone(100), 0.6);
            EXPECT_NEAR(Decibels(bench.Level(100)), 0, 0.1) << mode;
        }
    }
}

TEST(AudioTransform, BandsThatARateCannotCarryAreLeftOut)
{
    for (const int mode : { 0, 1, 2 }) {
        for (const int rate : { 32000, 22050, 8000 }) {
            TEffectBench bench(floats);
            bench.Options.UseEqulizer.Use(true);
            bench.Options.EqulizerMode.Use(mode);
            ApplyEqualizerBands({ 0, 0, 0, 0, 0, 0, 0, 0, 100, 100 });
            bench.Play(Tone(440), 0.1);
            bench.Format.Rate = rate;
            bench.Play(Tone(rate * 0.44), 0.7);
            EXPECT_NEAR(Amplitude(bench.Channel(0, 0.5)), 0.1, 0.002) << mode << " " << rate;
        }
    }
}

TEST(AudioTransform, EachEffectDoesWhatItsNameSays)
{
    // On the left 100 Hz, on the right 15 kHz, on both 1 kHz. The levels: those three left, then right.
    using TLevels = std::array<double, 6>;
    using TBench = TEffectBench;
    const struct {
        const char* Name;
        void (*Set)(TBench&);
        TLevels Levels;
    } cases[] = {
        { "amplify", [](TBench& b) { b.Options.AudioAmp.Use(2000); }, { 2, 2, 0, 0, 2, 2 } },
        { "ignore", [](TBench& b) { b.Options.AudioAmp.Use(2000), b.Options.IgnoreAudioFilter.Use(true); },
            { 1, 1, 0, 0, 1, 1 } },
        { "no left", [](TBench& b) { b.RmLeft.Use(true); }, { 0, 0, 0, 0, 1, 1 } },
        { "left only", [](TBench& b) { b.RmRight.Use(true), b.MergeRL.Use(true); }, { 1, 1, 0, 1, 1, 0 } },
        { "left only, swapped",
            [](TBench& b) { b.RmRight.Use(true), b.MergeRL.Use(true), b.Options.AudioSwapRL.Use(true); },
            { 1, 1, 0, 1, 1, 0 } },
        { "swap", [](TBench& b) { b.Options.AudioSwapRL.Use(true); }, { 0, 1, 1, 1, 1, 0 } },
        { "merge", [](TBench& b) { b.MergeRL.Use(true); }, { 0.5, 1, 0.5, 0.5, 1, 0.5 } },
        { "no voice", [](TBench& b) { b.Options.AudioRemoveVoice.Use(true); }, { 1, 0, 1, 1, 0, 1 } },
        { "voice", [](TBench& b) { b.Options.AudioAmpVoice.Use(true); }, { 0, 1, 0, 0, 1, 0 } },
        { "wide", [](TBench& b) { b.Options.Audio3DEffect.Use(true); }, { 1.57, 1, 0.57, 0.57, 1, 1.57 } },
        { "band",
            [](TBench& b) {
                b.Options.AudioUseBandPass.Use(true), b.Options.AudioLowPassCutoff.Use(2500);
                b.Options.AudioHighPassCutoff.Use(400);
            },
            { 0.05, 1.15, 0, 0, 1.15, 0.05 } },
        { "bass", [](TBench& b) { b.Options.AudioUseTrueBass.Use(true), b.Options.AudioTrueBass.Use(400); },
            { 1.41, 1, 0, 0, 1, 1 } },
    };
    const auto signal = [](double t, int channel) { return Tone(1000)(t, 0) + Tone(channel ? 15000 : 100)(t, 0); };
    for (const auto& [name, set, levels] : cases) {
        for (const TBitRate depth : { br16BitInteger, br24BitInteger, br32BitFloat }) {
            TBench bench({ 48000, 2, depth });
            set(bench);
            bench.Play(signal, 0.7);
            for (size_t i = 0; i < levels.size(); i++) {
                const double frequency = std::array { 100, 1000, 15000 }[i % 3];
                EXPECT_NEAR(bench.Level(frequency, int(i / 3)) * 10, levels[i], 0.06) << name << " " << i;
            }
        }
    }
}

TEST(AudioTransform, SideSpeakersTakeTheLevelsOfTheBackOnes)
{
    TEffectBench bench({ 48000, 7, br24BitInteger, 0x70F }); // the back centre stands before the sides
    bench.Options.AudioUsingSepaAmp.Use(true);
    bench.Options.AudioAmpSepa[4].Use(500);
    bench.Options.AudioAmpSepa[5].Use(2000);
    bench.Play(Tone(440), 0.6);
    for (const auto& [channel, level] : { std::pair { 0, 0.1 }, { 4, 0.1 }, { 5, 0.05 }, { 6, 0.2 } })
        EXPECT_NEAR(bench.Level(440, channel), level, 0.001) << channel;
}

TEST(AudioTransform, WhatGetsTooLoudIsTurnedDownAndNotCutOff)
{
    using TBench = TEffectBench;
    void (*const settings[])(TBench&) = { [](TBench& b) { b.Options.AudioAmp.Use(2000); },
        [](TBench& b) { b.Options.AudioUseTrueBass.Use(true), b.Options.AudioTrueBass.Use(400); },
        [](TBench& b) {
            b.Options.UseEqulizer.Use(true);
            ApplyEqualizerBands({ 100, 100, 0, 0, 0, 0, 0, 0, 0, 0 });
        } };
    for (const auto set : settings) {
        TBench bench(shorts);
        set(bench);
        bench.Play(Tone(100, 0.9), 1);
        EXPECT_NEAR(bench.Level(100), 1, 0.03);
        EXPECT_NEAR(Amplitude(bench.Channel(0, 0.5)) / bench.Level(100), 1, 0.001);
    }
}

TEST(AudioTransform, DamagedFloatsSilenceNothingThatFollows)
{
    for (const float damage : { INFINITY, NAN, 1e30f }) {
        TEffectBench bench(floats);
        bench.Options.AudioAmp.Use(2000);
        bench.Play(Tone(440), 0.1);
        TSoundBlock broken = bench.Make(Tone(440), 1152);
        broken.Samples<float>()[1000] = damage;
        bench.Send(broken);
        bench.Play(Tone(440), 0.6);
        EXPECT_NEAR(bench.Level(440), 0.2, 0.001) << damage;
    }
    TEffectBench bench(floats);
    bench.Play(Tone(440, 32767), 0.6); // whole numbers
    EXPECT_NEAR(bench.Level(440), 32767, 1);
}

TEST(AudioTransform, CompressorGateAndRoom)
{
    TEffectBench bench(floats);
    bench.Options.AudioUseDynCompress.Use(true);
    bench.Play(Tone(1000, 1), 1);
    EXPECT_NEAR(Decibels(bench.Level(1000), 1), -6, 0.3); // half of the 12 dB above the threshold
    bench.Options.AudioUseDynCompress.Use(false);

    bench.Options.AudioUseDeNoise.Use(true);
    bench.Play(Tone(9000, 0.0004), 1);
    EXPECT_LT(Decibels(bench.Level(9000), 0.0004), -15);
    bench.Play(Tone(9000), 1);
    EXPECT_NEAR(Decibels(bench.Level(9000)), 0, 0.3);
    bench.Options.AudioUseDeNoise.Use(false);

    bench.Options.AudioFreeverbUse.Use(true);
    bench.Play(Tone(1000), 0.5);
    bench.Play(silence, 0.2);
    EXPECT_GT(Peak(bench.Channel(0, 0.1)), 0.003);
    bench.Play(silence, 3);
    EXPECT_LT(Peak(bench.Channel(0, 0.1)), 0.00001);
}

TEST(AudioTransform, EveryOutputFormatIsCleanAndChangesWhilePlaying)
{
    constexpr int channels[] = { 2, 1, 2, 3, 3, 4, 4, 5, 2, 3, 4, 4, 5, 5, 6, 2, 2, 5, 6, 2, 2 };
    for (const TBitRate depth : { br16BitInteger, br32BitFloat }) {
        TEffectBench bench({ 44100, 2, depth });
        const auto hear = [&](const std::string& what) {
            bench.Pieces().clear();
            bench.Play(Tone(440), 0.7);
            const double level = bench.Level(440);
            EXPECT_GT(level, 0.01) << what;
            EXPECT_NEAR(Amplitude(bench.Channel(0, 0.5)) / level, 1, 0.01) << what;
            EXPECT_LE(bench.LargestGap(), 5 * millisecond) << what; // what the last resampler held
        };
        for (int mode = 20; mode >= 0; mode--) {
            bench.Options.AFOutputMode.Use(mode);
            bench.Options.AFOutputBits.Use(mode % 5);
            hear("mode " + std::to_string(mode));
            EXPECT_EQ(bench.Heard().Channels, channels[mode]);
            EXPECT_EQ(bench.Heard().Depth, mode % 5 ? TBitRate(mode % 5) : depth);
        }
        for (int quality = 0; quality < 9; quality++) {
            bench.Options.AFResampleRate.Use(quality % 2 ? 4 : 2);
            bench.Options.AFResampleMode.Use(quality);
            bench.Options.AFOutputBits.Use(quality % 5);
            hear("quality " + std::to_string(quality));
            EXPECT_EQ(bench.Heard().Rate, quality % 2 ? 22050 : 48000);
        }
        bench.Options.AFResampleIf.Use(true);
        hear("only below 44.1 kHz");
        EXPECT_EQ(bench.Heard().Rate, 44100);
    }
}

// A tone that 16 bits couldn't hold.
TEST(AudioTransform, FineSoundStaysFineThroughRatesAndSpeakers)
{
    for (const int mode : { 0, 7, 17, 18, 19, 20 }) {
        TEffectBench bench(floats);
        bench.Options.AFResampleRate.Use(2);
        bench.Options.AFOutputMode.Use(mode);
        bench.Play(Tone(440, 0.00001), 0.7);
        EXPECT_EQ(bench.Heard().Rate, 48000);
        EXPECT_NEAR(Amplitude(bench.Channel(0, 0.5)) / bench.Level(440), 1, 0.01) << mode;
    }
}

TEST(AudioTransform, AnotherSpeedKeepsThePitchAndTheTime)
{
    enum { Stretch, OldTempo, Tape };
    for (const int method : { Stretch, OldTempo, Tape }) {
        for (const double speed : { 0.5, 1.05, 1.5, 2.0 }) {
            TEffectBench bench({ 44100, speed == 1.5 ? 6 : 2, br16BitInteger }, speed);
            bench.Options.AudioUseOldTempo.Use(method == OldTempo);
            bench.Options.AudioUseDSPTempo.Use(method != Tape);
            bench.Play(BeepAt(20), 21);
            bench.End();
            SCOPED_TRACE(testing::Message() << method << " " << speed);
            const double pitch = method == Tape ? 440 * speed : 440;
            EXPECT_NEAR(Frequency(bench.Channel(1), 44100), pitch, pitch * (method == OldTempo ? 0.02 : 0.002));
            EXPECT_NEAR(Onset(bench), 20 / speed, 0.04);
            EXPECT_GE(double(bench.Pieces().back().Stop) / second, 21 / speed); // the end isn't lost
            EXPECT_EQ(bench.Pieces().back().Speed, 1);
            EXPECT_LE(bench.LargestGap(), 10);

            bench.Play(Tone(440), 0.5);
            bench.Seek(speed);
            bench.Play(silence, 0.5);
            EXPECT_EQ(Peak(bench.Channel(0)), 0);
        }
    }
}

TEST(AudioTransform, WhereNothingStretchesTheRendererTakesTheSpeed)
{
    TEffectBench bench(shorts, 1.5);
    for (const bool ignores : { false, true, false }) {
        bench.Options.IgnoreAudioFilter.Use(ignores);
        bench.Play(Tone(440), 0.5);
        EXPECT_EQ(bench.Pieces().back().Speed, ignores ? 1.5 : 1);
    }
    EXPECT_LT(bench.LargestGap(), 60 * millisecond);
    bench.Seek(0.1);
    bench.Play(Tone(440), 0.1);
    EXPECT_EQ(bench.Pieces().back().Speed, 0.1);
}

TEST(AudioTransform, ThePitchMovesAlone)
{
    TEffectBench bench(floats);
    bench.Options.FAudioUsePitch.Use(true);
    bench.Pitch.Use(1500);
    bench.Play(Tone(440), 1.5);
    EXPECT_NEAR(Frequency(bench.Channel(0, 1), 44100), 660, 4);
    EXPECT_NEAR(Decibels(bench.Level(660)), 0, 6);
    EXPECT_NEAR(double(bench.Pieces().back().Stop) / second, 1.5, 0.03);
    for (const int hertz : { 220, 1000, 3000 }) { // a held note stays as loud
        for (const int pitch : { 1100, 1200, 1250, 1500 }) {
            bench.Pitch.Use(pitch);
            bench.Play(Tone(hertz), 0.7);
            EXPECT_NEAR(Decibels(bench.Level(hertz * pitch / 1000.0)), 0, 3) << hertz << " " << pitch;
        }
    }
    const double chord[] = { 261.6, 329.6, 392 };
    bench.Pitch.Use(1120);
    bench.Play([&](double t, int) { return Tone(chord[0])(t, 0) + Tone(chord[1])(t, 0) + Tone(chord[2])(t, 0); }, 1.5);
    for (const double hertz : chord)
        EXPECT_NEAR(Decibels(bench.Level(hertz * 1.12)), 0, 3) << hertz;
}

TEST(AudioTransform, SyncStepsMoveTheSoundByWhatTheySay)
{
    for (const double speed : { 1.0, 0.1 }) {
        for (const int delay : { 5, -5, 500, -545 }) {
            for (const double setAt : { 0.0, 0.5 }) {
                TEffectBench bench(shorts, speed);
                bench.Play(BeepAt(2), setAt);
                bench.Link->AudioSyncOffset = delay;
                bench.Play(BeepAt(2), 2.5);
                EXPECT_NEAR(Onset(bench), 2.00016 / speed + delay / 1000.0, 0.001) << delay << " " << setAt;
                EXPECT_LE(double(bench.LargestGap()), 220 / speed); // a frame
                EXPECT_GE(double(bench.Pieces().front().Start), -220 / speed);
            }
        }
    }
}

TEST(AudioTransform, NothingClicksWhenItIsSwitchedWhileASongPlays)
{
    using TBench = TEffectBench;
    const struct {
        const char* Name;
        void (*Set)(TBench&, bool);
    } cases[] = {
        { "automatic gain", [](TBench& b, bool on) { b.Options.AudioUseAutoGain_2.Use(on); } },
        { "amplify", [](TBench& b, bool on) { b.Options.AudioAmp.Use(on ? 3000 : 1000); } },
        { "equaliser",
            [](TBench& b, bool on) {
                b.Options.EqulizerMode.Use(0);
                b.Options.UseEqulizer.Use(on);
            } },
        { "bands in frequencies", [](TBench& b, bool on) { SetBass(b, 0, on); } },
        { "bands in time", [](TBench& b, bool on) { SetBass(b, 1, on); } },
        { "peaking bands", [](TBench& b, bool on) { SetBass(b, 2, on); } },
        { "bass", [](TBench& b, bool on) { b.Options.AudioUseTrueBass.Use(on), b.Options.AudioTrueBass.Use(4000); } },
        { "no left", [](TBench& b, bool on) { b.RmLeft.Use(on); } },
        { "no voice", [](TBench& b, bool on) { b.Options.AudioRemoveVoice.Use(on); } },
        { "inverted", [](TBench& b, bool on) { b.Options.AduioPhaseInvert.Use(on); } },
        { "compressor", [](TBench& b, bool on) { b.Options.AudioUseDynCompress.Use(on); } },
        { "crystaliser", [](TBench& b, bool on) { b.Options.AudioXtalUse.Use(on); } },
        { "room", [](TBench& b, bool on) { b.Options.AudioFreeverbUse.Use(on); } },
        { "all at once",
            [](TBench& b, bool on) {
                b.Options.AudioAmp.Use(3000);
                b.Options.IgnoreAudioFilter.Use(!on);
            } },
        { "later", [](TBench& b, bool on) { b.Link->AudioSyncOffset = on ? 50 : 0; } },
    };
    for (const auto& [name, set] : cases) {
        for (const TSoundFormat& format : { shorts, floats }) {
            TBench bench(format);
            set(bench, false);
            for (const bool on : { true, false, true, false }) {
                bench.Play(Tone(200, 0.2), 0.333);
                set(bench, on);
            }
            bench.Play(Tone(200, 0.2), 0.3);
            EXPECT_LT(SharpestBend(bench.Channel(0, 1.5)), 0.004) << name;
        }
    }
}

TEST(AudioTransform, TheEqualisersKeepALoudBassPure)
{
    for (const int mode : { 0, 1, 2 }) {
        TEffectBench bench({ 96000, 2, br32BitFloat });
        SetBass(bench, mode, true);
        bench.Play(Tone(60, 0.4), 1);
        EXPECT_LT(SharpestBend(bench.Channel(0, 0.5)), 0.0001) << mode;
    }
}

TEST(AudioTransform, AutomaticGainComesDownBeforeALoudSoundWithoutAJump)
{
    for (const int type : { 0, 1, 2 }) {
        TEffectBench bench(shorts);
        bench.Options.AudioUseAutoGain_2.Use(true);
        bench.Options.AudioAutoGainType.Use(type);
        constexpr double burst = 20.01; // in the midst of a block
        bench.Play(
            [](double t, int) {
                const double loud = 0.8 * std::clamp((t - burst) / 0.005, 0.0, 1.0);
                return (0.15 + loud) * std::cos(2 * std::numbers::pi * 100 * t);
            },
            burst + 0.1, 4096);
        EXPECT_GT(Peak(bench.Channel(0, 1)), 0.85) << type;
        EXPECT_LT(Peak(bench.Channel(0, 1)), 0.95) << type;
        EXPECT_LT(SharpestBend(bench.Channel(0, 1)), 0.05) << type;
    }
}

TEST(AudioTransform, PluginsGetTheSoundAndTapsTheirCopies)
{
    TEffectBench bench(floats);
    std::array<float, 2> seen {};
    std::vector<std::shared_ptr<TSoundTap>> taps;
    for (const auto place : { TSoundTap::BeforeProcess, TSoundTap::AfterProcess }) {
        const auto take = [&seen, place](TSoundBlock block, Time) { seen[place] = block.Samples<float>()[0]; };
        bench.Link->Outlets.AddTap(taps.emplace_back(std::make_shared<TSoundTap>(TSoundTap { place, take })));
    }
    auto plugins = std::make_shared<THalving>();
    bench.Link->Outlets.SetPlugins(plugins);
    bench.Play([](double, int) { return 0.5; }, 0.1);
    EXPECT_EQ(seen, (std::array { 0.5f, 0.25f }));
    plugins.reset();
    bench.Play([](double, int) { return 0.5; }, 0.1);
    EXPECT_EQ(seen, (std::array { 0.5f, 0.5f }));
}

TEST(AudioTransform, TheRingFindsSoundByItsTimeAlsoAcrossItsEnd)
{
    TVisualRing ring;
    TSoundBlock block;
    for (int16_t first = 0; first < 4200; first += 300) { // a frame each millisecond; it keeps 4000
        std::vector<int16_t> numbers(300);
        std::iota(numbers.begin(), numbers.end(), first);
        block.Assign({ 1000, 1, br16BitInteger }, numbers);
        ring.Store(block, first * millisecond, millisecond);
    }
    EXPECT_FALSE(ring.Find(150 * millisecond, 20));
    EXPECT_FALSE(ring.Find(4200 * millisecond, 20));
    block = *ring.Find(3990 * millisecond, 20);
    EXPECT_EQ(block.Samples<int16_t>().front(), 3990);
    EXPECT_EQ(block.Samples<int16_t>().back(), 4009);
}

// It is for the sanitizers to judge.
TEST(AudioTransform, SurvivesAnyOptionsFormatsAndSpeeds)
{
    std::mt19937 random(16);
    const auto oneOf = [&](auto values) { return values[random() % values.size()]; };
    TEffectBench bench(shorts);
    std::vector<TOptionRow*> rows = bench.Options.Rows();
    rows.insert(rows.end(), bench.Playback.Rows().begin(), bench.Playback.Rows().end());
    size_t pieces = 0;
    for (int round = 0; round < 1500; round++) {
        const std::array values { 0, 0, 0, 1, 2, int(random() % 21), int(random() % 3000), -7, 1'000'000 };
        for (int change = 0; change < 4; change++)
            oneOf(rows)->Take(oneOf(values));
        bench.Options.IgnoreAudioFilter.Use(round % 20 == 0);
        bench.Options.AFOutputMode.Use(round / 7 % 22);
        bench.Link->AudioSyncOffset = int(random() % 20) - 10;
        if (round % 5 == 0) {
            bench.Format = { oneOf(std::array { 100, 8000, 22050, 44100, 192000 }), int(random() % 12 + 1),
                TBitRate(random() % 5), oneOf(std::array { 0u, 0u, 0x60Fu, 0x30000u }) };
        }
        if (round % 11 == 0) {
            pieces += bench.Pieces().size();
            bench.Seek(oneOf(std::array { 0.01, 0.11, 0.5, 1.0, 1.001, 1.5, 3.0 }));
        }
        const auto noise = [&](double, int) { return random() % 5000 ? double(random() % 300) / 100 - 1.5 : NAN; };
        bench.Send(bench.Make(noise, 1 + random() % size_t(std::min(bench.Format.Rate / 10, 2000))));
    }
    EXPECT_GT(pieces, 1000u);
}
