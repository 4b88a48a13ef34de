// A room for stereo sound, after Schroeder and Moorer: on each side eight damped combs, then four all-passes.
#pragma once

#include "audio/SoundBlock.h"

#include <array>

class TReverb {
public:
    struct TRoom { // in thousandths
        int RoomSize = 500, Damping = 250, WetLevel = 333, DryLevel = 750, Width = 1000;
        int Mode = 0; // from a half on the room keeps what it has, and takes nothing new
    };

    explicit TReverb(const TSoundFormat& format);
    void Process(TSoundBlock& block, const TRoom& room);

private:
    struct TDelay {
        float Oldest() const { return Samples[Position]; }
        void Push(float sample);

        std::vector<float> Samples;
        size_t Position = 0;
        float Damped = 0;
    };
    struct TWall {
        float Reflect(float input, float feedback, float damping);

        std::array<TDelay, 8> Combs;
        std::array<TDelay, 4> AllPasses;
    };
    std::array<TWall, 2> walls;
};
