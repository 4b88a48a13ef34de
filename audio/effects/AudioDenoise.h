// A noise gate for 16-bit sound. Running means split it into eight bands, and a band that stays quiet fades out.
#pragma once

#include "audio/SoundBlock.h"

#include <array>

class TAudioDenoise {
public:
    explicit TAudioDenoise(const TSoundFormat& format);
    void Process(TSoundBlock& block, int level); // two steps of level double what counts as noise

private:
    struct TBand {
        int64_t Mean(int64_t input, int64_t toRemember, int length);
        int64_t Gate(int64_t value, int64_t threshold);

        std::array<int64_t, 19> History {};
        int Position = 0;
        int64_t Sum = 0;
        int Envelope = 0;
        bool IsClosed = false;
    };
    std::vector<std::array<TBand, 8>> channels;
};
