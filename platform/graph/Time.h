// One clock for picture, sound and subtitles.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>

using Time = int64_t; // counts of 100 ns
constexpr Time second = 10'000'000;
constexpr Time millisecond = 10'000;

// Monotonic. It stands still while the program is stopped in the middle of playing, so that this goes on where it was.
Time MachineTime();

// For who plays: 1 at the beginning, -1 at the end. In between somebody must ask for the time, several times a second.
void CountPlaying(int by);

// Tests turn the hands themselves, or let them run `speed` times faster than life.
void SetTestTime(Time now, double speed = 0);
void EndTestTime();

// How long a thread may sleep until the machine's clock shows `due`, given that the hands may be turned.
std::chrono::nanoseconds SleepUntil(Time due);

// Waits until `ready()` holds or the machine's clock shows `due`; says whether it holds.
// Whoever makes it ready does so under the lock and notifies `changed`.
template <class Ready>
bool WaitUntil(std::condition_variable& changed, std::unique_lock<std::mutex>& hold, Time due, Ready ready)
{
    while (!ready()) {
        if (MachineTime() >= due)
            return false;
        changed.wait_for(hold, SleepUntil(due));
    }
    return true;
}

// A graph's own clock: the machine's, moved by what sources and renderers shift it.
class Clock {
public:
    Time Now() const { return MachineTime() - shift; }
    Time OnMachine(Time clockTime) const { return clockTime + shift; } // for devices, which know only the machine's

    // Everything that is still to come comes this much later.
    void Shift(Time by) { shift += by; }

private:
    std::atomic<Time> shift { 0 };
};
