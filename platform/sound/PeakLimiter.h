// Streams, channels or effects together may be louder than sound can be: then all of it is turned down for a while.
#pragma once

#include <cstddef>
#include <span>

class PeakLimiter {
public:
    void Process(std::span<float> samples, size_t channels, int rate); // interleaved; some milliseconds at a time
    bool IsAtWork() const { return limit < 1; }                        // it recovers slowly

private:
    float limit = 1;
};
