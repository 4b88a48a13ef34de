// The ten bands of the equaliser, between the controls that set them and the sound filters that use them.
#pragma once

#include <array>

using TEqualizerBands = std::array<float, 10>; // 80 Hz to 16 kHz

struct TEqualizerTables {
    unsigned Revision = 0;      // of the bands; a filter that used an earlier one sets itself up anew
    TEqualizerBands Bands {};   // -100 to 100, as settings store them
    TEqualizerBands DmoGain {}; // in dB
    TEqualizerBands FftGain {}; // -60 to 60
};

void ApplyEqualizerBands(const TEqualizerBands& bands);

// On any thread. The number is cheap enough to be asked for every block of sound.
unsigned EqualizerRevision();
TEqualizerTables CurrentEqualizer();
