// Takes sound to the speakers, the rate and the depth that a person has chosen, in this order.
#pragma once

#include "audio/SoundBlock.h"
#include "audio/resampler/AudioStreamResampler.h"
#include "audio/speakers/AudioHeadPhone.h"
#include "audio/speakers/AudioLFEcrossover.h"
#include "audio/speakers/DolbyDecoder.h"
#include "audio/speakers/Mixer.h"

struct TAudioOptions;

// How the channels are mixed.
struct TMixerChoice {
    int CentreLevel = 100, SurroundLevel = 100, LfeLevel = 100; // percent
    bool AutoGain = true, Boost = false, NormalizeMatrix = false;
    bool ExpandStereo = true, VoiceControl = true;
    bool operator==(const TMixerChoice&) const = default;
};

// The options, as they are for one input. What is 0 stays as it comes.
struct TOutputChoice {
    static TOutputChoice For(const TSoundFormat& input, const TAudioOptions& options);
    TSoundFormat Output() const;

    TSoundFormat Input;
    int Mode = 0; // of the speakers, up to 20
    int Rate = 0;
    int Bits = 0; // 1 to 4: 16, 24 and 32 bits, floats
    int Quality = 0;
    int HeadphoneDim = 0, SurroundDelay = 0;
    TMixerChoice Mixing = {};
    std::optional<TAudioLFEcrossover::TSettings> Bass = {}; // fills the bass channel

    bool operator==(const TOutputChoice&) const = default;
};

class TOutputConversion {
public:
    explicit TOutputConversion(const TOutputChoice& choice);
    const TOutputChoice Choice;

    bool LeavesAlone() const { return !Choice.Mode && !Choice.Bass && output == Choice.Input; }
    void Process(TSoundBlock& block);
    double HeldFrames() const { return held; } // of the output, that the resampler still owes

private:
    void PlaceSpeakers(TSoundBlock& block);
    void Resample(TSoundBlock& block);
    void FillBass(TSoundBlock& block);

    const TSoundFormat output;
    std::vector<uint32_t> speakers; // of the input's channels
    TMixer mixer;
    TDolbyDecoder fiveChannels;
    TDolbyDecoder2 sixChannels;
    TAudioHeadPhone paths;
    TAudioHeadPhone2 head;
    std::optional<TAudioStreamResampler> resampler;
    double held = 0;
    TAudioLFEcrossover crossover;
    std::vector<float> mixed, made;
};
