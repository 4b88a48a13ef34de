#include "filterbase/graph/ThreadedSource.h"

#include "platform/graph/FilterGraph.h"

Result TThreadedPin::Activate()
{
    std::lock_guard hold(threadLock);
    const Result result = OutputPin::Activate();
    if (Succeeded(result))
        StartThread();
    return result;
}

void TThreadedPin::Deactivate()
{
    std::lock_guard hold(threadLock);
    thread.request_stop();
    OutputPin::Deactivate(); // nobody waits for a buffer any more
    thread = {};
}

void TThreadedPin::Restart()
{
    std::lock_guard hold(threadLock);
    if (!thread.joinable())
        return;
    thread.request_stop();
    DeliverBeginFlush();
    thread = {};
    DeliverEndFlush();
    StartThread();
}

void TThreadedPin::StartThread()
{
    thread = std::jthread([this](std::stop_token stop) { Work(stop); });
}

void TThreadedPin::Work(std::stop_token stop)
{
    OnThreadStartPlay();
    for (bool isFirst = true; !stop.stop_requested(); isFirst = false) {
        SampleRef sample = GetBuffer();
        if (!sample)
            return;
        const Result result = FillBuffer(*sample, stop);
        if (stop.stop_requested())
            return;
        if (result != S_OK) {
            sample.reset();
            FilterGraph* graph = filter.Graph();
            if (Failed(result) && graph)
                graph->Notify({ EC_ERRORABORT, int32_t(result) });
            (void)DeliverEndOfStream();
            return;
        }
        sample->discontinuity |= isFirst;
        if (Deliver(std::move(sample)) != S_OK)
            return;
    }
}

TThreadedSource::TThreadedSource(const Guid& classId)
    : classId(classId)
{
}

std::vector<Pin*> TThreadedSource::Pins()
{
    std::vector<Pin*> all;
    for (const auto& pin : pins)
        all.push_back(pin.get());
    return all;
}

void TThreadedSource::AddPin(std::unique_ptr<TThreadedPin> pin) { pins.push_back(std::move(pin)); }

void TThreadedSource::RemovePins()
{
    for (auto& pin : pins) {
        if (FilterGraph* graph = Graph())
            (void)graph->Disconnect(*pin);
        retired.push_back(std::move(pin));
    }
    pins.clear();
}
