// Filters of finite response: their design, and the line of past samples that they run over.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

enum class TFirType { LowPass, HighPass, BandPass, BandStop };
enum class TFirWindow { Rectangular, Triangular, Hamming, Hann, Blackman, FlatTop, Kaiser };

// Cut-offs are parts of half the rate; bands have two. What passes the highest frequency gets an odd length.
std::vector<float> DesignFir(
    size_t length, std::array<double, 2> cutoffs, TFirType type, TFirWindow window, double beta = 0);

double BesselI0(double x);

class TDelayLine {
public:
    explicit TDelayLine(size_t length = 1)
        : ring(2 * length)
    {
    }

    void Push(float value)
    {
        const size_t length = ring.size() / 2;
        newest = (newest ? newest : length) - 1;
        ring[newest] = ring[newest + length] = value;
    }
    float At(size_t age) const { return ring[newest + age]; }        // 0: the last that was pushed
    float Filter(std::span<const float> taps, size_t age = 0) const; // the first tap meets that sample
    void Clear() { std::ranges::fill(ring, 0.f); }

private:
    std::vector<float> ring; // twice over, so that any stretch of it lies in one piece
    size_t newest = 0;
};
