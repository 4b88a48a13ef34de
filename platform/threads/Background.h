// Work that may hang with a file system or a network, on a thread of its own. Nobody waits for it: a thread that is
// stuck in a system call is left alone with what it holds.
#pragma once

#include <QPointer>

#include <chrono>
#include <functional>
#include <memory>

void RunInBackground(std::function<void()> work);

// Work, and then `then` on the interface thread; `then` is dropped when the program ends before.
void RunInBackground(std::function<void()> work, std::function<void()> then);

// Work that answers, and then `then(answer)` on the interface thread, unless `receiver` is gone by then.
template <class Work, class Then, class Answer = std::invoke_result_t<Work&>>
void RunInBackground(QObject* receiver, Work work, Then then)
{
    const auto answer = std::make_shared<Answer>();
    RunInBackground([answer, work = std::move(work)]() mutable { *answer = work(); },
        [answer, then = std::move(then), alive = QPointer(receiver)]() mutable {
            if (alive)
                then(std::move(*answer));
        });
}

bool BackgroundEnded(std::chrono::nanoseconds atMost); // before the program ends; false: end it without them
