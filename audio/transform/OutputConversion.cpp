/*
 * Turns numbers from the options into an output format and brings blocks of sound to it. A choice
 * is made for one input first, its output format follows from that, and a conversion is built on
 * both. Each block then passes through the steps chosen and is changed where it stands. The
 * resampler and the count of what it owes carry over from block to block, so the blocks of a
 * stream must come in order.
 */
#include "audio/transform/OutputConversion.h"

#include "audio/AudioOptions.h"

#include <bit>

namespace {

// These go on from the plain layouts 1 to 14 and also index `masks`, so the two must change
// together.
enum { surroundEncoded = 15, proLogic2Encoded, fiveFromTwo, sixFromTwo, headphones, headphones2 };

// The speakers of each mode.
constexpr uint32_t masks[] = { 0, 0x4, 0x3, 0x7, 0x103, 0x107, 0x33, 0x37, 0xC, 0xB, 0xF, 0x10B, 0x10F, 0x3B, 0x3F, 0x3,
    0x3, 0x37, 0x3F, 0x3, 0x3 };
constexpr int rates[] = { 0, 44100, 48000, 96000, 22050, 24000, 11025, 12000, 8000 };

// A negative number becomes huge as a size_t, so one comparison catches both ends.
int Known(int number, size_t count) { return size_t(number) < count ? number : 0; }

void SetSpeakersForOutputMode(TSpeakers& speakers, int mode)
{
    // Above this the mixer's numbers run one ahead: mode 7 goes in as 7, mode 8 as 9.
    constexpr int layoutsWithoutBass = 7;
    if (mode == surroundEncoded)
        speakers.SetMode(TSpeakers::stereo, TSpeakers::SurroundEncoded);
    else if (mode == proLogic2Encoded)
        speakers.SetMode(TSpeakers::stereo, TSpeakers::ProLogic2Encoded);
    else if (mode > 0 && mode < surroundEncoded)
        speakers.SetMode(mode <= layoutsWithoutBass ? mode : mode + 1);
}

} // namespace

TOutputChoice TOutputChoice::For(const TSoundFormat& input, const TAudioOptions& options)
{
    // With a limit of 48000, sound of 44100 is resampled and sound of 48000 isn't.
    const bool resampleApplies = !options.AFResampleIf || input.Rate < options.AFResampleIfVal;
    const int rate = resampleApplies ? rates[Known(options.AFResampleRate, std::size(rates))] : 0;
    // A rate that the input already has becomes 0, so that no resampler is built for it.
    return { input, Known(options.AFOutputMode, std::size(masks)), rate == input.Rate ? 0 : rate,
        Known(options.AFOutputBits, br32BitFloat + 1), options.AFResampleMode, options.AudioHeadphoneDim,
        options.AudioDolbyDecVal };
}

TSoundFormat TOutputChoice::Output() const
{
    TSoundFormat format = Input;
    if (Mode) {
        format.Channels = std::popcount(masks[Mode]);
        format.Speakers = format.Channels <= 2 && masks[Mode] == DefaultSpeakers(format.Channels) ? 0 : masks[Mode];
    }
    if (Rate)
        format.Rate = Rate;
    if (Bits)
        format.Depth = TBitRate(Bits);
    return format;
}

TOutputConversion::TOutputConversion(const TOutputChoice& choice)
    : Choice(choice)
    , output(choice.Output())
{
    speakers = choice.Input.EachSpeaker();
    SetSpeakersForOutputMode(mixer.OutSpeakers, choice.Mode);
    mixer.CentreLevel = float(choice.Mixing.CentreLevel) / 100;
    mixer.SurroundLevel = float(choice.Mixing.SurroundLevel) / 100;
    mixer.LfeLevel = float(choice.Mixing.LfeLevel) / 100;
    mixer.AutoGain = choice.Mixing.AutoGain;
    mixer.SetNormalize(choice.Mixing.Boost);
    mixer.NormalizeMatrix = choice.Mixing.NormalizeMatrix;
    mixer.ExpandStereo = choice.Mixing.ExpandStereo;
    mixer.VoiceControl = choice.Mixing.VoiceControl;
    if (choice.Rate)
        resampler.emplace(choice.Input.Rate, true, choice.Rate);
}

// The speakers are placed at the input's rate, while the resampler and the crossover count on the
// output's channels. The depth comes last, since the steps before it may leave floats.
void TOutputConversion::Process(TSoundBlock& block)
{
    if (Choice.Mode)
        PlaceSpeakers(block);
    if (resampler)
        Resample(block);
    if (Choice.Bass)
        FillBass(block);
    block.ConvertTo(output.Depth);
}

void TOutputConversion::PlaceSpeakers(TSoundBlock& block)
{
    // The samples fit as they are, so the block only gets the new speakers and is spared the way
    // through floats.
    if (Choice.Mode <= proLogic2Encoded && mixer.LeavesAlone(speakers))
        return block.Reshape(
            { Choice.Input.Rate, output.Channels, block.Format().Depth, output.Speakers }, block.Frames());
    block.ConvertTo(br32BitFloat);
    const auto samples = block.Samples<float>();
    const int rate = Choice.Input.Rate;
    switch (Choice.Mode) {
    case headphones:
        paths.Process(rate, speakers, Choice.HeadphoneDim, samples, made);
        break;
    case headphones2:
        head.Process(rate, speakers, samples, made);
        break;
    case fiveFromTwo:
        mixer.Mix(speakers, samples, mixed);
        fiveChannels.Process(rate, Choice.SurroundDelay, mixed, made);
        break;
    case sixFromTwo:
        mixer.Mix(speakers, samples, mixed);
        sixChannels.Process(rate, Choice.SurroundDelay, mixed, made);
        break;
    default:
        mixer.Mix(speakers, samples, made);
    }
    block.Assign({ rate, output.Channels, br32BitFloat, output.Speakers }, made);
}

void TOutputConversion::Resample(TSoundBlock& block)
{
    block.ConvertTo(br32BitFloat);
    const size_t frames = resampler->Resample(output.Channels, block.Samples<float>(), Choice.Quality, made);
    // Adds what the rates promise, less what came out: 1000 frames from 44100 to 48000 promise
    // 1088.4, so 1060 delivered leave 28.4 owed. This must precede `Assign`, after which the block
    // counts the output's frames.
    held += double(block.Frames()) * output.Rate / Choice.Input.Rate - double(frames);
    block.Assign({ output.Rate, output.Channels, br32BitFloat, output.Speakers }, made);
}

// Needs `Choice.Bass` to be set.
void TOutputConversion::FillBass(TSoundBlock& block)
{
    block.ConvertTo(br32BitFloat);
    crossover.Process(output.Rate, output.EachSpeaker(), *Choice.Bass, block.Samples<float>());
}
