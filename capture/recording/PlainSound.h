// Blocks of any format become 16-bit samples of one rate, in one or two channels.
#pragma once

#include "audio/SoundBlock.h"
#include "audio/resampler/AudioStreamResampler.h"
#include "audio/speakers/Mixer.h"

class TPlainSound {
public:
    TPlainSound(int rate, int channels)
        : Rate(rate)
        , Channels(channels)
    {
    }
    const int Rate, Channels;

    std::vector<int16_t> Convert(TSoundBlock block);

private:
    TMixer mixer;
    std::optional<TAudioStreamResampler> resampler;
    int resampledRate = 0;
};
