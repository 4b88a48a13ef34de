// Calls a function on a thread of its own when it is woken, and again every 33 ms for as long as that answers true.
// The thread is started when it is first needed, and rests in between.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class TStillTimer {
public:
    explicit TStillTimer(std::function<bool()> tick);
    void Wake(); // from any thread

private:
    void Run(std::stop_token stop);

    const std::function<bool()> tick;
    std::mutex lock;
    std::condition_variable_any woken;
    bool isWanted = false; // guarded by lock, like the thread
    std::jthread thread;
};
