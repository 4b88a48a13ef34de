// An effect of somebody else, which halves the sound.
#pragma once

#include "audio/SoundOutlets.h"

struct THalving : IAudioDspPlugins {
    void RunAudioDspPlugins(TSoundBlock& block) override
    {
        block.ConvertTo(br16BitInteger);
        for (int16_t& sample : block.Samples<int16_t>())
            sample /= 2;
    }
};
