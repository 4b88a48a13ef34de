#include "platform/sound/SoundOutput.h"

#include <algorithm>
#include <cstdlib>

Time DeviceClock::Next(Time reported)
{
    constexpr Time near = 10 * millisecond, patience = 150 * millisecond;
    constexpr int weight = 50; // reports that a small correction is spread over

    const Time now = MachineTime(), played = written * second / rate;
    const Time distance = reported - played - origin;
    if (!origin || (origin + played < now && reported >= now)) { // it begins, or stood still
        origin += distance;
        oddSince = 0;
    } else if (std::abs(distance) <= near) {
        origin += distance / weight;
        oddSince = 0;
    } else if (!oddSince || std::abs(distance - oddDistance) > near) {
        oddDistance = distance;
        oddSince = now;
    } else if (now - oddSince > patience) {
        origin += distance;
        oddSince = 0;
    }
    return origin + played;
}

Time TurnReports::Latest(Time origin)
{
    constexpr Time widest = 60 * millisecond; // what is earlier by more has changed
    if (count == 0 || origin < std::ranges::max(origins) - widest)
        origins.fill(origin);
    origins[count++ % origins.size()] = origin;
    auto sorted = origins;
    std::ranges::nth_element(sorted, sorted.begin() + 1, std::greater());
    return sorted[1]; // a busy machine may have held up the very latest
}
