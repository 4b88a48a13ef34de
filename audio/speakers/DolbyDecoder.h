// Surround sound out of stereo floats. Each makes itself anew when the rate or the delay of the rear speakers changes.
#pragma once

#include "audio/speakers/Fir.h"

// Decodes by a fixed matrix, to five channels: left, right, centre, back left, back right.
class TDolbyDecoder {
public:
    void Process(int rate, int delayMs, std::span<const float> in, std::vector<float>& out);
    void Flush();

private:
    int madeForRate = 0, madeForDelay = -1;
    size_t delay = 0; // frames
    std::vector<float> surroundTaps, lowTaps;
    TDelayLine backLeft, backRight, low;
};

// Steered by where the sound stands, to 5.1.
class TDolbyDecoder2 {
public:
    void Process(int rate, int delayMs, std::span<const float> in, std::vector<float>& out);
    void Flush();

private:
    void Measure(float left, float right);
    void Steer();

    int madeForRate = 0, madeForDelay = -1;
    size_t delay = 0; // frames
    std::vector<float> lfeTaps;
    TDelayLine inLeft, inRight, backLeft, backRight, lfe;

    // A value each for left, right, their sum and their difference.
    struct TFour {
        double Left = 0, Right = 0, Sum = 0, Difference = 0;
    };
    TFour level, gain;
};
