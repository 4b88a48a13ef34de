// Another pitch at the same speed: a phase vocoder. It delays by a little less than its transform.
#pragma once

#include "audio/SoundBlock.h"
#include "audio/dsp/Fft.h"

#include <array>

class TPitchScale {
public:
    explicit TPitchScale(const TSoundFormat& format);
    void Process(TSoundBlock& block, double pitch);

private:
    static constexpr size_t size = 2048, bins = size / 2 + 1; // shorter ones mix up the notes of a chord
    static constexpr size_t oversampling = 16, hop = size / oversampling, latency = size - hop;

    struct TChannel {
        std::array<float, size> Input {}, Sum {};
        std::array<float, hop> Output {};
        std::array<float, bins> LastPhase {}, SumPhase {}; // in turns
        size_t Filled = 0;                                 // of this hop
    };
    struct TPartial {
        float Magnitude = 0, Frequency = 0; // in bins
    };

    void Analyse(TChannel& channel);
    void Synthesise(TChannel& channel, double pitch);

    TFFT transform { fts2048 };
    std::array<float, size> window;
    std::array<TPartial, bins> partials, moved;
    std::vector<TChannel> channels;
};
