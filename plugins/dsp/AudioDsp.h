// The modules that change sound.
#pragma once

#include "audio/SoundOutlets.h"
#include "plugins/dsp/DspPlugInList.h"

struct TAudioOptions;

class TAudioDsp : public TDspPlugInList<winampDSPModule>, public IAudioDspPlugins {
public:
    explicit TAudioDsp(TSettingsStore& settings);
    void RunAudioDspPlugins(TSoundBlock& block) override { ProcessAudioDsp(block); }

    // A block goes through all that are on, one after the other, and may be longer or shorter afterwards.
    void ProcessAudioDsp(TSoundBlock& block);

private:
    bool Process(winampDSPModule& module, TSoundBlock& block);

    const TAudioOptions& options;

    // Streaming thread only, under the list's lock.
    std::vector<std::byte> processed;
    const winampDSPModule* failed = nullptr; // said already
};
