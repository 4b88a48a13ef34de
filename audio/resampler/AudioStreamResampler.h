// Takes one stream of interleaved sound to another rate, block by block and without seams.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class TResampleEngine;

class TAudioStreamResampler {
public:
    enum TQuality {
        Internal,
        Cubic,
        BlackmanNuttall,
        Kaiser,
        BestSinc,
        MediumSinc,
        FastestSinc,
        ZeroOrderHold,
        Linear
    };

    // `highQuality`: the internal engine filters what a lower rate can't carry.
    TAudioStreamResampler(int inRate, bool highQuality, int outRate);
    ~TAudioStreamResampler();

    // Answers with the frames that `out` now holds. The last five qualities need libsamplerate; without it the internal
    // engine does the work. Another quality or number of channels begins the stream anew.
    size_t Resample(int channels, std::span<const float> in, int quality, std::vector<float>& out);
    size_t Resample(int channels, std::span<const int16_t> in, int quality, std::vector<int16_t>& out);
    void Flush();

private:
    const int inRate, outRate;
    const bool highQuality;
    int madeForChannels = 0, madeForQuality = Internal;
    std::unique_ptr<TResampleEngine> engine;
    std::vector<float> given, made; // of 16-bit sound
};
