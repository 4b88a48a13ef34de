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

Time RealTime()
{
    using Count = std::chrono::duration<int64_t, std::ratio<1, second>>;
    return std::chrono::duration_cast<Count>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

} // namespace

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
