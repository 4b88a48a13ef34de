// Fills the bass channel of floats from the front pair.
#pragma once

#include "audio/speakers/Fir.h"
#include "audio/speakers/Speakers.h"

class TAudioLFEcrossover {
public:
    struct TSettings {
        int Cutoff = 180;           // Hz
        int Gain = 0;               // hundredths of a decibel
        bool HighPassMains = false; // the front pair loses what the bass channel gets
        bool operator==(const TSettings&) const = default;
    };

    // False: there is no bass channel, or nothing in front; the sound stays as it is.
    bool Process(int rate, TSpeakerBits speakers, const TSettings& settings, std::span<float> sound);
    void Flush();

private:
    int madeForRate = 0;
    size_t madeForChannels = 0;
    TSettings madeFor;
    std::vector<float> lowTaps, highTaps;
    TDelayLine low, leftLine, rightLine;
};
