// platform/threads/Prompt.h
// A question that a dialog answers when a person gets to it.
#pragma once

#include "platform/threads/Post.h"

#include <QCoreApplication>

#include <chrono>
#include <functional>

// For a worker: `ask` runs on the interface thread, shows the question and returns; the answer goes to `then`. Nothing
// when the worker is told to stop first, or nobody answers in time. Never with a lock held.
template <class Answer>
std::optional<Answer> Prompt(std::stop_token stop, std::function<void(std::function<void(Answer)> then)> ask,
    std::chrono::seconds atMost = std::chrono::years(1))
{
    struct TReply {
        std::mutex Lock;
        std::condition_variable_any Came;
        std::optional<Answer> Given;
    };
    const auto reply = std::make_shared<TReply>();
    Post(QCoreApplication::instance(), [reply, stop, ask = std::move(ask)] {
        if (stop.stop_requested())
            return;
        ask([reply](Answer answer) {
            std::lock_guard hold(reply->Lock);
            reply->Given = std::move(answer);
            reply->Came.notify_all();
        });
    });
    std::unique_lock hold(reply->Lock);
    reply->Came.wait_for(hold, stop, atMost, [&] { return reply->Given.has_value(); });
    return std::move(reply->Given);
}
