// How many of something haven't ended yet, for who waits for the last. Threads that hang may look at it when the
// program has ended otherwise, so it's never destroyed: `static Unfinished& works = *new Unfinished;`.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

class Unfinished {
public:
    void Begin()
    {
        std::lock_guard hold(lock);
        count++;
    }
    void End()
    {
        std::lock_guard hold(lock);
        count--;
        changed.notify_all();
    }
    bool HaveEnded(std::chrono::nanoseconds atMost, std::stop_token stop = {}) // false: some still haven't
    {
        std::unique_lock hold(lock);
        return changed.wait_for(hold, std::move(stop), atMost, [this] { return count == 0; });
    }

private:
    std::mutex lock;
    std::condition_variable_any changed;
    int count = 0; // guarded by lock
};
