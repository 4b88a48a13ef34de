// Turns the sound that is being heard into the two curves that a visualisation draws.
#pragma once

#include "audio/dsp/Fft.h"

#include <cstddef>

class TSoundBlock;
struct winampVisModule;

class TVisualFrame {
public:
    static constexpr size_t framesNeeded = 1152; // a shorter block is followed by silence

    TVisualFrame() { fft.Scale = false; }
    void Prepare(const TSoundBlock& sound, winampVisModule& module); // what the module wants, and no more

private:
    TFFT fft { fts1024 };
};
