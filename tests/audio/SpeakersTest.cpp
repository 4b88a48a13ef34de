#include "audio/speakers/AudioHeadPhone.h"
#include "audio/speakers/AudioLFEcrossover.h"
#include "audio/speakers/DolbyDecoder.h"
#include "audio/speakers/Mixer.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using TSound = std::vector<int16_t>;
using TFloats = std::vector<float>;
using TBits = std::vector<uint32_t>;

constexpr int rate = 48000;
const TBits stereo { 1, 2 }, quad { 1, 2, 0x10, 0x20 }, fivePointOne { 1, 2, 4, 8, 0x200, 0x400 };
const TBits sevenPointOne { 1, 2, 4, 8, 0x10, 0x20, 0x200, 0x400 };

// A fifth of a second, so loud in each channel.
TFloats Tone(double hertz, const std::vector<double>& peaks)
{
    TFloats sound;
    for (int i = 0; i < rate / 5; i++) {
        for (const double peak : peaks)
            sound.push_back(float(peak * std::sin(2 * M_PI * hertz * i / rate)));
    }
    return sound;
}

// In the second half.
float Peak(const TFloats& sound, size_t channels, size_t channel)
{
    float peak = 0;
    for (size_t i = sound.size() / channels / 2 * channels + channel; i < sound.size(); i += channels)
        peak = std::max(peak, std::abs(sound[i]));
    return peak;
}

} // namespace

TEST(SpeakerMixer, EachChannelReachesItsSpeakers)
{
    const struct {
        TBits From;
        int Mode, Relation;
        TSound In, Out;
    } cases[] = {
        { stereo, 2, 0, { 1000, -300 }, { 1000, -300 } }, { stereo, 1, 0, { 1000, 1000 }, { 1414 } },
        { { 4 }, 2, 0, { 1000 }, { 707, 707 } }, { stereo, 15, 0, { 1000, 0 }, { 1000, 0, 707, 0, 500, -500 } },
        { fivePointOne, 2, 0, { 1, 2, 10, 100, 1000, 2000 }, { 1111, 2112 } },
        { sevenPointOne, 2, 0, { 1, 2, 10, 100, 1000, 2000, 4000, 8000 }, { 5111, 10112 } },
        { { 1, 2, 4 }, 2, 0, { 100, 10, 1000 }, { 1100, 1010 } },
        { { 1, 2, 4, 0x100 }, 2, 0, { 100, 10, 1000, 2000 }, { 2514, 2424 } },
        { { 1, 2, 4, 0x100, 0x200, 0x400 }, 2, 0, { 100, 10, 1000, 2000, 0, 0 }, { 2514, 2424 } },
        { quad, 2, TSpeakers::ProLogic2Encoded, { 0, 0, 1000, 100 }, { -916, 587 } },
        { fivePointOne, 2, 0, { 30000, 0, 30000, 0, 0, 0 }, { 23170, 11585 } }, // turned down as a whole
    };
    for (const auto& one : cases) {
        TMixer mixer;
        mixer.OutSpeakers.SetMode(one.Mode, one.Relation);
        TSound out;
        mixer.Mix(one.From, one.In, out);
        EXPECT_EQ(out, one.Out);
    }
}

TEST(SurroundDecoders, TheRearComesLateByTheDelay)
{
    for (const int delayMs : { 0, 20 }) {
        const TFloats in = Tone(1000, { 0.3, -0.3 });
        TFloats five, six;
        TDolbyDecoder().Process(rate, delayMs, in, five);
        TDolbyDecoder2().Process(rate, delayMs, in, six);
        for (const auto& [out, channels] : { std::pair(five, size_t(5)), std::pair(six, size_t(6)) }) {
            size_t first = 0;
            while (std::abs(out.at(first * channels + channels - 1)) < 0.003)
                first++;
            EXPECT_NEAR(double(first), delayMs * rate / 1000, 20);
            EXPECT_LT(Peak(out, channels, 2), 0.0015);
        }
    }
}

TEST(SurroundDecoders, AVoiceIsSteeredToTheCentre)
{
    TFloats out;
    TDolbyDecoder2().Process(rate, 20, Tone(1000, { 0.25, 0.25 }), out);
    EXPECT_GT(Peak(out, 6, 2), 4 * Peak(out, 6, 0));
    EXPECT_EQ(Peak(out, 6, 4), 0);
}

TEST(SurroundDecoders, ASoundDoesNotBeginWithABurstOnTheOtherSide)
{
    for (const auto& [loudness, most] : { std::pair(1.0, 1.5), std::pair(0.1, 0.6) }) { // else it is tenfold
        TFloats in = Tone(1000, { loudness, 0 }), out;
        const TFloats other = Tone(1000, { 0, loudness });
        in.insert(in.end(), other.begin(), other.end());
        TDolbyDecoder2().Process(rate, 20, in, out);
        EXPECT_LT(Peak(out, 6, 4), most);
    }
}

TEST(Headphones, ASideSpeakerIsLouderInItsOwnEar)
{
    const TFloats in = Tone(2000, { 0, 0, 0, 0, 0.25, 0 });
    TFloats straight, measured;
    TAudioHeadPhone().Process(rate, fivePointOne, 10, in, straight);
    TAudioHeadPhone2().Process(rate, fivePointOne, in, measured);
    EXPECT_NEAR(Peak(straight, 2, 0), 0.25 * 0.25 * 0.55, 0.0001);
    EXPECT_NEAR(Peak(straight, 2, 1), 0.25 * 0.25 * 0.45, 0.0001);
    EXPECT_GT(Peak(measured, 2, 0), std::max(0.0625f, 2 * Peak(measured, 2, 1)));
}

TEST(Headphones, DistantSpeakersStayInTimeWithThePicture)
{
    const TFloats in { 0.5, 0.5 };
    TFloats out;
    TAudioHeadPhone().Process(rate, stereo, 100, in, out);
    EXPECT_GT(Peak(out, 2, 0), 0);
}

TEST(Crossover, DeepSoundMovesToTheBassChannel)
{
    for (const auto& [hertz, isDeep] : { std::pair(40, true), std::pair(3000, false) }) {
        TFloats sound = Tone(hertz, { 0.3, 0.3, 0, 0, 0, 0 });
        ASSERT_TRUE(TAudioLFEcrossover().Process(rate, fivePointOne, { 400, 0, true }, sound));
        EXPECT_NEAR(Peak(sound, 6, 3), isDeep ? 0.3 : 0, 0.01);
        EXPECT_NEAR(Peak(sound, 6, 0), isDeep ? 0 : 0.3, 0.01);
    }
    TFloats sound = Tone(40, { 0.3, 0.3 });
    EXPECT_FALSE(TAudioLFEcrossover().Process(rate, stereo, {}, sound));
}
