// All effects of one stream, in their order. An effect is made when it is switched on and goes when it is switched
// off, so none begins with old sound in its memory. Within that block the sound fades over from the old to the new.
#pragma once

#include "audio/effects/AutoGainControl.h"

#include <memory>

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
    explicit TAudioFilter(const TAudioOptions& options);
    ~TAudioFilter();

    void Process(TSoundBlock& block, const TEffectWishes& wishes); // the format stays; the length may change
    void Reset();                                                  // the stream jumps; only the automatic gain goes on
    void GoOnFrom(TAudioFilter& ended);                            // its sound rings on in this one's

    double HeldFrames() const;                                       // of the output, that the stretcher still owes
    int GetGainPercent() const { return autoGain.GetGainPercent(); } // on any thread
    void SetGainPercent(int gain) { autoGain.SetGainPercent(gain); }

private:
    class TStages;

    const TAudioOptions& options;
    TAutoGainControl autoGain;
    std::unique_ptr<TStages> stages;
};
