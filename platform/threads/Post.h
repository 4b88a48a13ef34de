// platform/threads/Post.h
// How threads speak to the interface.
#pragma once

#include <QMetaObject>
#include <QObject>

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <stop_token>
#include <utility>

// Runs `work` later on the thread of `to`, in the order of posting; dropped when `to` is gone by then.
template <class Work> void Post(QObject* to, Work work)
{
    QMetaObject::invokeMethod(to, std::move(work), Qt::QueuedConnection);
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

// A worker asks and waits for the answer; nothing when it is told to stop first. Never with a lock held.
template <class Question>
auto Ask(QObject* to, std::stop_token stop, Question question) -> std::optional<decltype(question())>
{
    struct Reply {
        std::mutex lock;
        std::condition_variable_any came;
        std::optional<decltype(question())> answer;
    };
    auto reply = std::make_shared<Reply>();
    Post(to, [reply, question = std::move(question)]() mutable {
        auto answer = question();
        std::lock_guard hold(reply->lock);
        reply->answer = std::move(answer);
        reply->came.notify_all();
    });
    std::unique_lock hold(reply->lock);
    reply->came.wait(hold, stop, [&] { return reply->answer.has_value(); });
    return std::move(reply->answer);
}
