// Sees from a thread of its own whether the interface still answers, and says what every thread is at when it doesn't.
#pragma once

#include <atomic>
#include <chrono>
#include <string>
#include <thread>

class TWatch {
public:
    TWatch(); // on the interface thread

    void Answers(); // says the interface, a few times a second

    // Ends the process when others than these still run after `atMost`.
    static void ExpectNoThreads(std::chrono::seconds atMost);
    static void ShowThreads();

private:
    void Look(std::stop_token stop);

    std::atomic<std::chrono::steady_clock::time_point> answered = std::chrono::steady_clock::now();
    std::jthread watcher { [this](std::stop_token stop) { Look(stop); } };
};
