// Three ways to weigh the ten bands. A band that the rate can't carry is left out.
#pragma once

#include "audio/SoundBlock.h"
#include "audio/dsp/Fft.h"
#include "core/EqualizerBands.h"

// In the frequency domain: a filter of linear phase, by fast convolution. It delays by an eighth of its transform.
class TEqualizer {
public:
    explicit TEqualizer(const TSoundFormat& format);
    void SetBands(const TEqualizerTables& tables);
    void Process(TSoundBlock& block);

private:
    void Convolve(size_t count, std::span<TComplex> tail);

    TSoundFormat format;
    TFFT transform;
    std::vector<TComplex> kernel;             // its spectrum
    std::vector<std::vector<TComplex>> tails; // two channels go through at once, as the two parts of a value
};

// In the time domain: for each band a resonator whose output is added to the sound.
class TIirEqualizer {
public:
    explicit TIirEqualizer(const TSoundFormat& format);
    void SetBands(const TEqualizerTables& tables);
    void Process(TSoundBlock& block);

private:
    struct TBand {
        double A = 0, B = 0, C = 0, Gain = 0;
    };
    struct TMemory {
        double Y1 = 0, Y2 = 0;
    };
    std::vector<TBand> bands;
    std::vector<std::array<TMemory, 10>> memories; // for each channel
};

// Ten peaking filters in a row. For one or two channels.
class TPeakingEqualizer {
public:
    explicit TPeakingEqualizer(const TSoundFormat& format);
    void SetBands(const TEqualizerTables& tables);
    void Process(TSoundBlock& block);

private:
    using TPair __attribute__((vector_size(16))) = double; // left and right
    struct TBand {
        size_t Number = 0;
        TPair B0 {}, B2 {}, A1 {}, A2 {}; // b1 is a1
        TPair S1 {}, S2 {};
    };
    TSoundFormat format;
    std::vector<TBand> bands; // those that aren't flat
};
