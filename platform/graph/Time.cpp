#include "platform/graph/Time.h"

#include <algorithm>

namespace {

// The hands of the test clock; only tests write them.
struct Hands {
    Time shown = 0;
    Time turnedAt = 0; // on the real clock
    double speed = 0;
};

std::atomic<bool> testing { false };
std::mutex handsLock;
Hands hands; // guarded by handsLock

// In milliseconds: when somebody asked last, and what was left out of the steady clock until then.
struct Asked {
    uint32_t at = 0, leftOut = 0;
};
std::atomic<Asked> asked;
std::atomic<int> playing { 0 };

Time RealTime()
{
    using Count = std::chrono::duration<int64_t, std::ratio<1, second>>;
    constexpr int longest = 1000; // between two questions, on a machine that is busy
    while (true) {
        Asked before = asked; // read first: the program may be stopped between any two lines
        const Time now = std::chrono::duration_cast<Count>(std::chrono::steady_clock::now().time_since_epoch()).count();
        const auto at = uint32_t(now / millisecond);
        const auto passed = int32_t(at - before.at);
        Asked after { at, before.leftOut };
        if (playing > 0 && passed > longest)
            after.leftOut += uint32_t(passed - 1);             // less, since time never goes back
        const bool isNoted = passed <= 0 && passed > -longest; // by a thread that was quicker
        if (isNoted || asked.compare_exchange_weak(before, after))
            return now - after.leftOut * millisecond;
    }
}

} // namespace

void CountPlaying(int by)
{
    (void)RealTime(); // nobody had to ask until now
    playing += by;
}

Time MachineTime()
{
    if (!testing)
        return RealTime();
    std::lock_guard hold(handsLock);
    return hands.shown + Time(double(RealTime() - hands.turnedAt) * hands.speed);
}

void SetTestTime(Time now, double speed)
{
    std::lock_guard hold(handsLock);
    hands = { now, RealTime(), speed };
    testing = true;
}

void EndTestTime() { testing = false; }

std::chrono::nanoseconds SleepUntil(Time due)
{
    constexpr auto glance = std::chrono::microseconds(200);
    const Time left = std::max<Time>(due - MachineTime(), 0);
    // Far enough for "never", near enough for any clock.
    const auto real = std::chrono::nanoseconds(std::min<Time>(left, 3600 * second) * 100);
    if (!testing)
        return real;
    std::lock_guard hold(handsLock);
    if (hands.speed <= 0)
        return glance;
    return std::chrono::nanoseconds(int64_t(double(real.count()) / hands.speed) + 1);
}
