// The end of a branch: it takes samples and shows or plays each at its time.
#pragma once

#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

#include <functional>

class RendererFilter;

class RendererInput : public InputPin {
public:
    RendererInput(RendererFilter& filter, QString name);
    bool Accepts(const MediaType& type) const override;
    Result SetType(const MediaType& type) override;
    Result Connected() override;
    void Disconnected() override;
    Result Receive(SampleRef sample) override;
    Result EndOfStream() override;
    void NewSegment(Time start, Time stop, double rate) override;
    void BeginFlush() override;
    void EndFlush() override;

protected:
    RendererFilter& renderer;
};

class RendererFilter : public Filter, public IRenderer {
public:
    std::vector<Pin*> Pins() override { return { input.get() }; }
    RendererInput& Input() { return *input; }
    const RendererInput& Input() const { return *input; }
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override; // seeking is done above

    bool IsReady() const override { return isReady || !input->IsConnected(); }
    bool HasEnded() const override { return hasEnded || !input->IsConnected(); }

    Result Pause() override;
    Result Run(Time start) override;
    Result Stop() override;

protected:
    explicit RendererFilter(const QString& inputName = "In");

    virtual bool AcceptsInput(const MediaType& type) const = 0;
    virtual Result SetInputType(const MediaType& type); // also live, before the first sample of that type
    virtual Result Connected() { return S_OK; }
    virtual void Disconnected() { }

    // The stream, on the thread of the filter above, with the receive lock held. Receive blocks for as long
    // as the sample is early, and calls SetReady as soon as a paused graph has something to show.
    virtual Result Receive(SampleRef sample) = 0;
    virtual void EndOfStream() { } // returns when the last of it was seen or heard
    virtual void NewSegment(Time start, Time stop, double rate);
    virtual void Interrupted() { } // from any thread: flushing or stopping has begun, free whoever waits in here
    virtual void Reset() { }       // after a flush and after stopping: forget everything

    void SetReady();

    // Waits until the graph runs and stream time has come to `time`. False: flushed or stopped meanwhile.
    bool WaitForStreamTime(Time time);
    bool WaitForRun();
    bool WaitForStreamTime(Time time, const std::function<bool()>& isWanted); // or until then; Wake has it looked at
    void Wake();
    bool IsInterrupted() const { return input->IsFlushing() || GetState() == State::Stopped; }
    Time MachineTimeOf(Time streamTime) const; // while it runs

private:
    friend class RendererInput;

    std::unique_ptr<RendererInput> input;
    std::atomic<bool> isReady { false };
    std::atomic<bool> hasEnded { false };
    std::mutex waitLock; // held for a moment when what a waiting thread looks at has changed
    std::condition_variable changed;
};
