// Effects without a memory: each frame comes of itself alone. They take every depth, and saturate integers.
#pragma once

#include "audio/SoundBlock.h"

struct TAmplify {
    static constexpr int unity = 1000;
    static void Process(TSoundBlock& block, int volume);
    static void Process(TSoundBlock& block, int channel, int volume); // that one alone
};

// Every channel becomes the mean of all.
struct TDownMix {
    static void Process(TSoundBlock& block);
};

struct TPhaseInvert {
    static void Process(TSoundBlock& block);
};

// Widens stereo. A volume of 1526 changes nothing, less narrows.
struct TSound3D {
    static void Process(TSoundBlock& block, int volume);
};

// From silence to the block's end, or to silence there.
enum class TFade { In, Out };
void Fade(TSoundBlock& block, TFade fade);
void Add(TSoundBlock& block, TSoundBlock& other); // of the same rate, speakers and length; else it stays as it is

// On 16-bit stereo; any other block stays as it is.
enum class TSide { Left, Right };
void RemoveChannel(TSoundBlock& block, TSide side);
void CopyChannel(TSoundBlock& block, TSide to); // the other one over it
void SwapChannels(TSoundBlock& block);
void RemoveVoice(TSoundBlock& block); // what both channels have in common
