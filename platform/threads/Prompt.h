// A question that a dialog answers when a person gets to it.
#pragma once

#include "platform/threads/Post.h"

#include <QCoreApplication>

#include <chrono>
#include <functional>

// For a worker: `ask` runs on the interface thread, shows the question and returns; the answer goes to `then`. Nothing
// when the worker is told to stop first, when nobody answers in time, or when the dialog goes, and `then` with it,
// without an answer. Never with a lock held.
template <class Answer>
std::optional<Answer> Prompt(std::stop_token stop, std::function<void(std::function<void(Answer)> then)> ask,
    std::chrono::seconds atMost = std::chrono::years(1))
{
    struct TReply {
        std::mutex Lock;
        std::condition_variable_any Came;
        std::optional<Answer> Given;
        bool IsOver = false;
    };
    const auto reply = std::make_shared<TReply>();
    std::shared_ptr<void> mayCome(nullptr, [reply](void*) {
        std::lock_guard hold(reply->Lock);
        reply->IsOver = true;
        reply->Came.notify_all();
    });
    Post(QCoreApplication::instance(), [reply, stop, mayCome = std::move(mayCome), ask = std::move(ask)]() mutable {
        if (stop.stop_requested())
            return;
        ask([reply, mayCome = std::move(mayCome)](Answer answer) {
            std::lock_guard hold(reply->Lock);
            reply->Given = std::move(answer);
            reply->IsOver = true;
            reply->Came.notify_all();
        });
    });
    std::unique_lock hold(reply->Lock);
    reply->Came.wait_for(hold, stop, atMost, [&] { return reply->IsOver; });
    return std::move(reply->Given);
}
