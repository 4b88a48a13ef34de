#include "platform/threads/Post.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace {

template <class Ready> void RunUntil(Ready ready)
{
    while (!ready())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 10);
}

} // namespace

TEST(Post, KeepsTheOrderOfEachThread)
{
    QObject receiver;
    std::vector<int> last(4, -1);
    int count = 0;
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; thread++) {
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 1000; i++) {
                Post(&receiver, [&, thread, i] {
                    EXPECT_EQ(std::exchange(last[size_t(thread)], i), i - 1);
                    count++;
                });
            }
        });
    }
    RunUntil([&] { return count == 4000; });
}

TEST(Post, OnceWaitsOnlyOnce)
{
    int first = 0, second = 0;
    auto receiver = std::make_unique<QObject>();
    for (int i = 0; i < 5; i++) {
        PostOnce(receiver.get(), 1, [&] { first++; });
        PostOnce(receiver.get(), 2, [&] { second++; });
    }
    RunUntil([&] { return second > 0; });
    EXPECT_EQ(first + second, 2);
    PostOnce(receiver.get(), 1, [&] { first++; });
    RunUntil([&] { return first == 2; });

    // What waits for a receiver goes with it, and doesn't hold up the next one at its place.
    PostOnce(receiver.get(), 1, [&] { first++; });
    receiver->~QObject();
    new (receiver.get()) QObject;
    PostOnce(receiver.get(), 1, [&] { second++; });
    RunUntil([&] { return second == 2; });
    EXPECT_EQ(first, 2);
}

TEST(Post, AskBringsTheAnswerOrGivesUp)
{
    auto receiver = std::make_unique<QObject>();
    EXPECT_EQ(Ask(receiver.get(), {}, [] { return 1; }), 1); // on its own thread at once

    std::atomic<int> done = 0;
    std::optional<int> answered, stopped = 0, dropped = 0;
    std::jthread asks([&](std::stop_token stop) {
        answered = Ask(receiver.get(), stop, [] { return 42; });
        done = 1;
    });
    RunUntil([&] { return done == 1; });
    EXPECT_EQ(answered, 42);

    // Nobody answers from here on: this thread runs no events.
    std::jthread isStopped([&](std::stop_token stop) { stopped = Ask(receiver.get(), stop, [] { return 42; }); });
    isStopped.request_stop();
    isStopped.join();
    EXPECT_EQ(stopped, std::nullopt);

    std::atomic<bool> asked = false;
    std::jthread isDropped([&](std::stop_token stop) {
        QObject* const to = receiver.get();
        asked = true;
        dropped = Ask(to, stop, [] { return 42; });
    });
    while (!asked)
        std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    receiver.reset();
    isDropped.join();
    EXPECT_EQ(dropped, std::nullopt);
}
