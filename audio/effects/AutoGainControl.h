// Keeps the loudness of 16-bit sound near a target. It takes one step for each block.
#pragma once

#include "audio/SoundBlock.h"

#include <array>
#include <atomic>

class TAutoGainControl {
public:
    TAutoGainControl();

    enum TType { ByPeak, ByRms, ByHistory };
    int Type = ByPeak;

    // These are for ByPeak.
    int Target = 75;           // percent of full scale
    bool HqMix = true;         // reckons in floats
    bool Boost = true;         // may make louder
    void SetSmooth(int shift); // the gain's bits of fraction: more are slower

    void Process(TSoundBlock& block);
    int GetGainPercent() const { return percent; } // on any thread
    void SetGainPercent(int gain);

private:
    void FollowPeak(std::span<int16_t> samples);
    void Steer(bool isAbove);
    void FollowRms(std::span<int16_t> samples);
    void Multiply(std::span<int16_t> samples, int peak, float factor);

    int shift = 8;
    int64_t gain = 256;
    int increaseRun = 0;
    unsigned lastDecisions = 0;         // a bit for each of twelve blocks: it was too quiet
    std::array<uint8_t, 4096> decision; // for each such past, 0 to 15: how often a quiet block came next

    struct TPastBlock {
        double Count = 0, Rms = 0;
    };
    std::array<TPastBlock, 128> history {};
    size_t historyIndex = 0;
    double rmsGain = 1, headroom = 1; // a mean knows nothing of peaks: this factor keeps them whole
    std::optional<float> lastFactor;  // what the end of the last block was multiplied with

    std::atomic<int> percent = 100;
};
