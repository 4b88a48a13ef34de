// Delivers for an output pin on a thread of its own, so that the filter goes on while the next one works or waits.
// The pin has one for as long as it is connected, and leads all that it delivers through it.
// No filter of the player has one, since the screen has a queue of its own: it is for one that would wait elsewhere.
#pragma once

#include "platform/graph/Filter.h"

#include <deque>
#include <stop_token>
#include <thread>
#include <variant>

class TOutputQueue {
public:
    explicit TOutputQueue(OutputPin& from);
    TOutputQueue(const TOutputQueue&) = delete;
    TOutputQueue& operator=(const TOutputQueue&) = delete;

    // The stream: all of it arrives in the order in which it is given. Once a sample wasn't taken below, that answer
    // stands: nothing more is accepted until a flush or Reset.
    Result Receive(SampleRef sample);
    Result EOS();
    Result NewSegment(Time start, Time stop, double rate);

    // From any thread.
    void BeginFlush(); // drops what waits
    void EndFlush();   // returns when nothing of the old is on its way

    // Waits until all that was given has been delivered or dropped.
    void WaitUntilIdle();
    bool IsIdle() const;

    // After the filter has stopped, when nobody delivers: what was refused then doesn't hold for the next start.
    void Reset();

private:
    struct TEndOfStream { };
    struct TSegment {
        Time start;
        Time stop;
        double rate;
    };
    using TEntry = std::variant<SampleRef, TSegment, TEndOfStream>;

    Result Queue(TEntry entry);
    Result Deliver(TEntry entry);
    void Work(std::stop_token stop);

    OutputPin& from;

    mutable std::mutex lock;
    std::condition_variable_any changed;
    // Guarded by lock.
    std::deque<TEntry> entries;
    Result result = S_OK;
    bool isDelivering = false;
    bool isFlushing = false;

    std::jthread worker; // the last member, so it ends first
};
