// How threads speak to the interface.
#pragma once

#include <QMetaObject>
#include <QObject>
#include <QThread>

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <stop_token>
#include <utility>

// Runs `work` later on the thread of `to`, in the order of posting; dropped when `to` is gone by then. What it holds
// ends there too: Qt's record of the call may end on the thread that posted.
template <class Work> void Post(QObject* to, Work work)
{
    auto run = [work = std::move(work)]() mutable {
        Work own = std::move(work);
        own();
    };
    QMetaObject::invokeMethod(to, std::move(run), Qt::QueuedConnection);
}

// Which keyed posts still wait, for each receiver.
class WaitingPosts {
public:
    static bool Enter(QObject* to, int key); // false: one waits already
    static void Leave(QObject* to, int key);
};

// The same, unless one with this key still waits there.
template <class Work> void PostOnce(QObject* to, int key, Work work)
{
    if (!WaitingPosts::Enter(to, key))
        return;
    Post(to, [to, key, work = std::move(work)]() mutable {
        WaitingPosts::Leave(to, key);
        work();
    });
}

// A worker asks and waits for the answer. Nothing when it is told to stop first, or when `to` goes without an
// answer. Never with a lock held.
template <class Question>
auto Ask(QObject* to, std::stop_token stop, Question question) -> std::optional<decltype(question())>
{
    if (QThread::currentThread() == to->thread())
        return question();

    struct Reply {
        std::mutex lock;
        std::condition_variable_any came;
        std::optional<decltype(question())> answer;
        bool isOver = false;
    };
    auto reply = std::make_shared<Reply>();
    // Goes with the post, whether that has run or was dropped.
    std::shared_ptr<void> post(nullptr, [reply](void*) {
        std::lock_guard hold(reply->lock);
        reply->isOver = true;
        reply->came.notify_all();
    });
    Post(to, [reply, post = std::move(post), question = std::move(question)]() mutable {
        auto answer = question();
        std::lock_guard hold(reply->lock);
        reply->answer = std::move(answer);
    });
    std::unique_lock hold(reply->lock);
    reply->came.wait(hold, stop, [&] { return reply->isOver; });
    return std::move(reply->answer);
}
