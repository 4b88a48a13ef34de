#include "platform/threads/Background.h"

#include "platform/threads/Post.h"
#include "platform/threads/Unfinished.h"

#include <QCoreApplication>

#include <thread>

static Unfinished& works = *new Unfinished;

void RunInBackground(std::function<void()> work)
{
    works.Begin();
    std::thread([work = std::move(work)]() mutable {
        work();
        work = {}; // with all that it holds
        works.End();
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

bool BackgroundEnded(std::chrono::nanoseconds atMost) { return works.HaveEnded(atMost); }
