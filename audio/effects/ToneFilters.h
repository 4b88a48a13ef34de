// Filters that cut or lift one end of the spectrum, and the one that leaves only its middle. Like all effects with a
// memory, each is made for one rate and one number of channels, and takes a stream in blocks of any length.
#pragma once

#include "audio/SoundBlock.h"

// Two integrators in a loop, for each channel.
class TStateVariableFilter {
public:
    explicit TStateVariableFilter(const TSoundFormat& format);

protected:
    struct TMix {
        double Input = 0, Low = 0, High = 0; // how much of each comes out
    };
    void Run(TSoundBlock& block, int frequency, TMix mix);
    int FrequencyOf(int cutoff) const;

private:
    struct TMemory {
        double Low = 0, BandPass = 0;
    };
    int rate;
    std::vector<TMemory> memories;
};

// A cut-off counts ten-thousandths of half the rate.
struct THighpass : TStateVariableFilter {
    using TStateVariableFilter::TStateVariableFilter;
    void Process(TSoundBlock& block, int cutoff) { Run(block, FrequencyOf(cutoff), { .High = 1 }); }
};
struct TLowpass : TStateVariableFilter {
    using TStateVariableFilter::TStateVariableFilter;
    void Process(TSoundBlock& block, int cutoff) { Run(block, FrequencyOf(cutoff), { .Low = 1 }); }
};

// A volume of 400 adds that end once more.
struct TTrebleEnhancer : TStateVariableFilter {
    using TStateVariableFilter::TStateVariableFilter;
    void Process(TSoundBlock& block, int volume) { Run(block, 16000, { .Input = 1, .High = volume / 400.0 }); }
};
struct TTrueBass : TStateVariableFilter {
    using TStateVariableFilter::TStateVariableFilter;
    void Process(TSoundBlock& block, int volume) { Run(block, 200, { .Input = 1, .Low = volume / 400.0 }); }
};

// Half an octave around 1 kHz of what is in the middle. For one or two channels.
class TVoiceBand {
public:
    explicit TVoiceBand(const TSoundFormat& format);
    void Process(TSoundBlock& block);

private:
    double b0 = 0, a1 = 0, a2 = 0; // b1 is 0, b2 is -b0
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
};
