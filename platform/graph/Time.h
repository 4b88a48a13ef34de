// platform/graph/Time.h
// One clock for picture, sound and subtitles.
#pragma once

#include <cstdint>
#include <stop_token>

using Time = int64_t; // counts of 100 ns
constexpr Time second = 10'000'000;

Time MachineTime();         // monotonic
void SetTestTime(Time now); // tests turn the hands themselves, faster than life

class Clock {
public:
    Time Now() const;
    void Shift(Time by);                                  // a source or renderer moves the stream's zero
    bool WaitUntil(Time due, std::stop_token stop) const; // false: told to stop first
};
