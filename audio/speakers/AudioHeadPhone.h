// Any layout of floats as two ears would hear it from speakers. Each makes itself anew for another format.
#pragma once

#include "audio/speakers/Fir.h"
#include "audio/speakers/Speakers.h"

// Each speaker reaches each ear by a straight path: later from farther, and softer from the other side.
class TAudioHeadPhone {
public:
    void Process(int rate, TSpeakerBits speakers, int distance, std::span<const float> in, std::vector<float>& out);
    void Flush();

private:
    void LayPaths();

    int madeForRate = 0, madeForDistance = -1; // metres
    std::vector<uint32_t> madeForSpeakers;

    struct TPath {
        size_t Channel, Ear, Delay;
        float Gain;
    };
    std::vector<TPath> paths;
    size_t longest = 0;
    std::vector<float> ears; // pairs; between two calls, what is still on its way
};

// Through the measured responses of a head.
class TAudioHeadPhone2 {
public:
    void Process(int rate, TSpeakerBits speakers, std::span<const float> in, std::vector<float>& out);
    void Flush();

private:
    struct TSide {
        TDelayLine Front, Back, Sum;
    };

    int madeForRate = 0;
    size_t madeForChannels = 0;
    std::vector<float> bassTaps;
    TSide left, right;
    TDelayLine centre;
};
