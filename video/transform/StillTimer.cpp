/*
 * Runs a tick on its own thread about every 33 ms while it returns true or Wake asks for more.
 */
#include "video/transform/StillTimer.h"

TStillTimer::TStillTimer(std::function<bool()> tick)
    : tick(std::move(tick))
{
}

void TStillTimer::Wake()
{
    std::lock_guard hold(lock);
    isWanted = true;
    if (!thread.joinable())
        thread = std::jthread([this](std::stop_token stop) { Run(stop); });
    woken.notify_all();
}

void TStillTimer::Run(std::stop_token stop)
{
    constexpr std::chrono::milliseconds interval(33);
    std::unique_lock hold(lock);
    while (woken.wait(hold, stop, [this] { return isWanted; }) && !stop.stop_requested()) {
        const auto next = std::chrono::steady_clock::now() + interval;
        // Cleared before the tick, so that a Wake during it isn't lost.
        isWanted = false;
        hold.unlock();
        const bool goesOn = tick();
        hold.lock();
        isWanted |= goesOn;
        // Another Wake doesn't shorten the pause; a stop does.
        woken.wait_until(hold, stop, next, [] { return false; });
    }
}
