// Sources that make their samples by themselves: every output pin has a thread that fills and delivers them.
// A pin with positions starts from SeekingPin.h.
#pragma once

#include "platform/graph/Filter.h"

#include <stop_token>
#include <thread>

class TThreadedPin : public OutputPin {
public:
    using OutputPin::OutputPin;
    Result Activate() override;
    void Deactivate() override;

protected:
    // Comes first on each new thread: go to where the stream begins.
    virtual void OnThreadStartPlay() { }

    // The next sample. S_FALSE: the stream has ended. A failure ends it too, and the graph hears of it.
    // Who waits for something gives up when told to stop; the answer doesn't matter then.
    virtual Result FillBuffer(Sample& sample, std::stop_token stop) = 0;

    // From any thread but the stream's own: drops what is on its way, and begins anew. Nothing while stopped.
    void Restart();

private:
    void StartThread();
    void Work(std::stop_token stop);

    std::mutex threadLock; // held while the thread is started or ended
    std::jthread thread;
};

class TThreadedSource : public Filter {
public:
    explicit TThreadedSource(const Guid& classId); // NewGuid() where nobody asks for it by its class
    Guid ClassId() const override { return classId; }
    std::vector<Pin*> Pins() override;

protected:
    void AddPin(std::unique_ptr<TThreadedPin> pin);
    void RemovePins(); // while stopped; disconnects them

private:
    const Guid classId;
    std::vector<std::unique_ptr<TThreadedPin>> pins;
    std::vector<std::unique_ptr<TThreadedPin>> retired; // a pin lives as long as its filter
};
