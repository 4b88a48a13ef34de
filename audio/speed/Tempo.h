// The two plain ways to another speed. Each is made for one format and one speed; a block gets what is ready.
#pragma once

#include "audio/speed/FrameQueue.h"

// Keeps the pitch: segments of a fixed length are joined by short fades, wherever they fall. Works in 16 bits.
class TTempo {
public:
    TTempo(const TSoundFormat& format, double speed);
    void Process(TSoundBlock& block);

private:
    int64_t StartOf(int64_t segment) const;

    const double speed;
    TFrameQueue input;
    int64_t segments = 0; // cut so far
    std::vector<int16_t> output;
};

// The pitch follows, as on a tape.
class TPitchShift {
public:
    TPitchShift(const TSoundFormat& format, double speed);
    void Process(TSoundBlock& block);

private:
    const double speed;
    const size_t channels;
    std::vector<float> input, output;
    double position = 1; // in frames of `input`, which begins with one that is past
};
