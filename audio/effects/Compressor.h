// Lessens what is louder than a threshold. All channels share one detector and one gain.
#pragma once

#include "audio/SoundBlock.h"

class TCompressor {
public:
    explicit TCompressor(const TSoundFormat& format);

    float AttackTime = 0.05f; // seconds for nine tenths of a step down
    float DecayTime = 0.5f;   // and up
    float ThresholdDB = -12;
    float Ratio = 2;
    float GainDB = 0;

    void Process(TSoundBlock& block);

private:
    double Level(double sample); // of the last 2 ms; a full sine has 1

    int rate;
    std::vector<double> squares;
    size_t position = 0;
    double sum = 0;
    double gain = 1;
};
