/*
 * Carries work from other threads to the interface's thread and holds the caller until it is done.
 * The calls stand in one queue under one lock, and are taken either by an event that is posted
 * with each or by ServeUntil, whichever comes first.
 */
#include "plugins/messages/InterfaceCalls.h"

#include "platform/threads/Post.h"

#include <QCoreApplication>

#include <chrono>
#include <deque>

namespace {

constexpr std::chrono::seconds patience(2);

struct TCall {
    std::function<void()> Work;
    bool IsTaken = false, IsDone = false;
};

struct TWaiting {
    std::mutex Lock;
    std::condition_variable_any Changed;
    std::deque<std::shared_ptr<TCall>> Calls;
    bool AreAnswered = true;
};

TWaiting& Waiting()
{
    static auto& waiting = *new TWaiting; // a thread that nobody has ended may ask until the very end
    return waiting;
}

// Enters and leaves with the lock held, but lets go of it for the work, which may queue calls
// itself.
bool ServeOne(std::unique_lock<std::mutex>& hold)
{
    TWaiting& waiting = Waiting();
    if (waiting.Calls.empty())
        return false;
    const std::shared_ptr<TCall> call = waiting.Calls.front();
    waiting.Calls.pop_front();
    call->IsTaken = true;
    hold.unlock();
    call->Work();
    hold.lock();
    call->IsDone = true;
    waiting.Changed.notify_all();
    return true;
}

} // namespace

bool DoOnInterface(std::function<void()> work)
{
    QObject* const interface = QCoreApplication::instance();
    if (!interface)
        return false;
    if (QThread::currentThread() == interface->thread()) {
        work();
        return true;
    }
    TWaiting& waiting = Waiting();
    const auto call = std::make_shared<TCall>(std::move(work));
    std::unique_lock hold(waiting.Lock);
    waiting.Calls.push_back(call);
    waiting.Changed.notify_all();
    Post(interface, [] {
        // It takes the oldest call, which may be another's, or finds none if ServeUntil was
        // quicker.
        std::unique_lock hold(Waiting().Lock);
        ServeOne(hold);
    });
    waiting.Changed.wait_for(hold, patience, [&] { return call->IsTaken || !waiting.AreAnswered; });
    if (call->IsTaken) {
        waiting.Changed.wait(hold, [&] { return call->IsDone; }); // it may ask a person something
        return true;
    }
    // Still under the lock, so nobody can start the work once the caller has gone on and its
    // locals are dead.
    std::erase(waiting.Calls, call);
    return false;
}

void AnswerInterfaceCalls(bool on)
{
    std::lock_guard hold(Waiting().Lock);
    Waiting().AreAnswered = on;
    Waiting().Changed.notify_all();
}

void ServeUntil(std::stop_token over)
{
    TWaiting& waiting = Waiting();
    std::unique_lock hold(waiting.Lock);
    // After a stop this stays true while calls are queued, so those are still done.
    while (waiting.Changed.wait(hold, over, [&] { return !waiting.Calls.empty(); }))
        ServeOne(hold);
}
