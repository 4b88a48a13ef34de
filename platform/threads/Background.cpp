#include "platform/threads/Background.h"

#include "platform/threads/Post.h"

#include <QCoreApplication>

#include <thread>

namespace {

// Never destroyed: a thread that hangs may look at it when the program has ended otherwise.
struct Count {
    std::mutex lock;
    std::condition_variable changed;
    int running = 0; // guarded by lock
};
Count& Running()
{
    static auto* count = new Count;
    return *count;
}

} // namespace

void RunInBackground(std::function<void()> work)
{
    Count& count = Running();
    {
        std::lock_guard hold(count.lock);
        count.running++;
    }
    std::thread([&count, work = std::move(work)]() mutable {
        work();
        work = {}; // with all that it holds
        std::lock_guard hold(count.lock);
        count.running--;
        count.changed.notify_all();
    }).detach();
}

void RunInBackground(std::function<void()> work, std::function<void()> then)
{
    RunInBackground([work = std::move(work), then = std::move(then)]() mutable {
        work();
        work = {};
        if (QObject* interface = QCoreApplication::instance())
            Post(interface, std::move(then));
    });
}

bool BackgroundEnded(std::chrono::nanoseconds atMost)
{
    Count& count = Running();
    std::unique_lock hold(count.lock);
    return count.changed.wait_for(hold, atMost, [&] { return count.running == 0; });
}
