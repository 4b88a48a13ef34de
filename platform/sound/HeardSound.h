// What comes out of the speakers at this moment, for those who draw it.
#pragma once

#include "platform/graph/Time.h"

#include <mutex>
#include <span>
#include <vector>

struct HeardSound {
    std::vector<float> Samples; // interleaved stereo, as mixed; empty: nothing plays
    int Rate = 0;               // frames a second
};

// From now on, as far ahead as is known, but no more than `frames`.
HeardSound SoundHeardNow(int frames);

// Keeps the last moments of what was mixed.
class HeardSoundStore {
public:
    // A piece may take the place of what was to be heard at its time.
    void Put(std::span<const float> samples, int newRate, Time heardAt);
    HeardSound At(Time now, int frames) const;

private:
    mutable std::mutex lock; // guards what follows
    std::vector<float> samples;
    int rate = 0;
    Time start = 0; // when the first of them is heard
};

HeardSoundStore& HeardSounds(); // the mixers put theirs here
