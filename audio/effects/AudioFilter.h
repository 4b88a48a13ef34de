// audio/effects/AudioFilter.h
// All effects of one stream, in their order. An effect is made when it is switched on and goes when it is switched
// off, so none begins with old sound in its memory.
#pragma once

#include "audio/effects/AudioCrystality.h"
#include "audio/effects/AudioDenoise.h"
#include "audio/effects/AutoGainControl.h"
#include "audio/effects/Compressor.h"
#include "audio/effects/Equalizers.h"
#include "audio/effects/Reverb.h"
#include "audio/effects/ToneFilters.h"
#include "audio/speed/PitchScale.h"
#include "audio/speed/PitchSpeedCtrl.h"
#include "audio/speed/Tempo.h"

#include <memory>
#include <variant>

class IAudioDspPlugins;
struct TAudioOptions;

// What the playback wants of one block. All else is in the options.
struct TEffectWishes {
    bool RmLeft = false, RmRight = false, MergeRL = false;
    bool IsAc3OrDts = false;
    double Speed = 1; // the block gets so much shorter
    double Pitch = 1; // at the same length
    IAudioDspPlugins* Plugins = nullptr;
};

class TAudioFilter {
public:
    explicit TAudioFilter(const TAudioOptions& options)
        : options(options)
    {
    }

    void Process(TSoundBlock& block, const TEffectWishes& wishes); // the format stays; the length may change
    void Reset();                                                  // the stream jumps; only the automatic gain goes on

    double HeldFrames() const { return stages ? stages->Held : 0; }  // of the output, that the stretcher still owes
    int GetGainPercent() const { return autoGain.GetGainPercent(); } // on any thread

private:
    void Amplify(TSoundBlock& block, const TEffectWishes& wishes);
    void LimitBand(TSoundBlock& block);
    void Compress(TSoundBlock& block);
    void ProcessIn16Bits(TSoundBlock& block, const TEffectWishes& wishes);
    void ControlGain(TSoundBlock& block);
    void Enhance(TSoundBlock& block);
    void ChangeSpeed(TSoundBlock& block, const TEffectWishes& wishes);
    void Equalize(TSoundBlock& block);

    const TAudioOptions& options;
    TAutoGainControl autoGain;

    struct TStages {
        TSoundFormat Format; // that they were made for
        std::optional<TDCLowpass> LowPass;
        std::optional<TDCHighpass> HighPass;
        std::optional<TVoiceBand> Voice;
        std::optional<TDCCompressor> Compressor;
        std::optional<TAudioCrystality> Crystality;
        std::optional<TAudioDenoise> Denoise;
        std::optional<TReverb> Reverb;
        std::optional<TDCTrueBass> Bass;
        std::optional<TDCTrebleEnhancer> Treble;
        std::optional<TDCPitchScale> PitchScale;
        std::variant<std::monostate, TPitchSpeedCtrl, TDCTempo, TDCPitchShift> Stretcher;
        double Speed = 1, Held = 0;
        std::variant<std::monostate, TDCEqualizer, TIirEqualizer, TPeakingEqualizer> Equalizer;
        std::optional<unsigned> BandsRevision;
    };
    std::unique_ptr<TStages> stages;
};
