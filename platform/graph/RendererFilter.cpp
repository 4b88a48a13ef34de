#include "platform/graph/RendererFilter.h"

#include "platform/graph/FilterGraph.h"

#include <limits>

// ---- input ----------------------------------------------------------------------------------------

RendererInput::RendererInput(RendererFilter& filter, QString name)
    : InputPin(filter, std::move(name))
    , renderer(filter)
{
}

bool RendererInput::Accepts(const MediaType& type) const { return renderer.AcceptsInput(type); }

Result RendererInput::SetType(const MediaType& type)
{
    const Result result = renderer.SetInputType(type);
    return Succeeded(result) ? InputPin::SetType(type) : result;
}

Result RendererInput::Connected() { return renderer.Connected(); }

void RendererInput::Disconnected() { renderer.Disconnected(); }

Result RendererInput::Receive(SampleRef sample)
{
    std::lock_guard hold(receiveLock);
    const Result result = Prepare(*sample);
    if (result != S_OK || sample->preroll)
        return result;
    return renderer.Receive(std::move(sample));
}

Result RendererInput::EndOfStream()
{
    std::lock_guard hold(receiveLock);
    if (renderer.IsInterrupted())
        return S_FALSE;
    renderer.SetReady(); // nothing more will come
    renderer.EndOfStream();
    if (renderer.IsInterrupted())
        return S_FALSE;
    renderer.hasEnded = true;
    if (FilterGraph* graph = renderer.Graph()) {
        graph->LookAgain();
        graph->Notify({ EC_COMPLETE });
    }
    return S_OK;
}

void RendererInput::NewSegment(Time start, Time stop, double rate)
{
    std::lock_guard hold(receiveLock);
    InputPin::NewSegment(start, stop, rate);
    renderer.NewSegment(start, stop, rate);
}

void RendererInput::BeginFlush()
{
    InputPin::BeginFlush();
    renderer.Wake();
    renderer.Interrupted();
}

void RendererInput::EndFlush()
{
    std::lock_guard hold(receiveLock);
    renderer.isReady = false;
    renderer.hasEnded = false;
    renderer.Reset();
    InputPin::EndFlush();
}

// ---- filter ---------------------------------------------------------------------------------------

RendererFilter::RendererFilter(const QString& inputName)
    : input(std::make_unique<RendererInput>(*this, inputName))
{
}

std::shared_ptr<Object> RendererFilter::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IMediaSeeking) ? AnsweringAbove(role) : Filter::AnsweringFor(role);
}

Result RendererFilter::Pause()
{
    const Result result = Filter::Pause();
    Wake();
    return result;
}

Result RendererFilter::Run(Time start)
{
    const Result result = Filter::Run(start);
    Wake();
    return result;
}

Result RendererFilter::Stop()
{
    const bool wasActive = GetState() != State::Stopped;
    const Result result = Filter::Stop();
    Wake();
    if (wasActive) {
        Interrupted();
        std::lock_guard hold(input->receiveLock);
        isReady = false;
        hasEnded = false;
        Reset();
    }
    return result;
}

Result RendererFilter::SetInputType(const MediaType&) { return S_OK; }
void RendererFilter::NewSegment(Time, Time, double) { }

void RendererFilter::SetReady()
{
    if (isReady.exchange(true))
        return;
    if (FilterGraph* graph = Graph())
        graph->LookAgain();
}

void RendererFilter::Wake()
{
    // Taken so that a thread which has just looked is already waiting.
    std::lock_guard hold(waitLock);
    changed.notify_all();
}

bool RendererFilter::WaitForRun() { return WaitForStreamTime(std::numeric_limits<Time>::min()); }

bool RendererFilter::WaitForStreamTime(Time time)
{
    return WaitForStreamTime(time, [] { return false; });
}

bool RendererFilter::WaitForStreamTime(Time time, const std::function<bool()>& isWanted)
{
    constexpr Time whenWoken = std::numeric_limits<Time>::max();
    std::unique_lock hold(waitLock);
    while (!IsInterrupted()) {
        const bool runs = GetState() == State::Running;
        const Time start = RunStart();
        const bool isDue = runs && (time == std::numeric_limits<Time>::min() || MachineTimeOf(time) <= MachineTime());
        if (isDue || isWanted())
            return true;
        // Pausing, running again and flushing all end this wait; then the time is worked out anew.
        WaitUntil(changed, hold, runs ? MachineTimeOf(time) : whenWoken, [&] {
            return IsInterrupted() || (GetState() == State::Running) != runs || RunStart() != start || isWanted();
        });
    }
    return false;
}

Time RendererFilter::MachineTimeOf(Time streamTime) const
{
    FilterGraph* graph = Graph();
    return RunStart() + streamTime + (graph ? graph->GetClock().OnMachine(0) : 0);
}
