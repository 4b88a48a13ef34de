#include "platform/graph/TransformFilter.h"

#include "platform/graph/Roles.h"

#include <algorithm>

// ---- input ----------------------------------------------------------------------------------------

TransformInput::TransformInput(TransformFilter& filter, QString name)
    : InputPin(filter, std::move(name))
    , transform(filter)
{
}

Result TransformInput::CheckConnect(Pin& other)
{
    const Result result = InputPin::CheckConnect(other);
    return Succeeded(result) ? transform.CheckConnect(*this, other) : result;
}

bool TransformInput::Accepts(const MediaType& type) const { return transform.AcceptsInput(type); }

Result TransformInput::SetType(const MediaType& type)
{
    const Result result = transform.SetInputType(type);
    return Succeeded(result) ? InputPin::SetType(type) : result;
}

Result TransformInput::Connected() { return transform.Connected(*this); }

void TransformInput::Disconnected() { transform.Disconnected(*this); }

Result TransformInput::Receive(SampleRef sample)
{
    std::lock_guard hold(receiveLock);
    const Result result = Prepare(*sample);
    return result == S_OK ? transform.Receive(std::move(sample)) : result;
}

Result TransformInput::EndOfStream()
{
    std::lock_guard hold(receiveLock);
    if (IsFlushing() || filter.GetState() == State::Stopped)
        return S_FALSE;
    transform.EndOfStream();
    return transform.Output().DeliverEndOfStream();
}

void TransformInput::NewSegment(Time start, Time stop, double rate)
{
    std::lock_guard hold(receiveLock);
    InputPin::NewSegment(start, stop, rate);
    transform.NewSegment(start, stop, rate);
}

void TransformInput::BeginFlush()
{
    InputPin::BeginFlush();
    transform.Output().DeliverBeginFlush(); // frees the thread that is on its way down
}

void TransformInput::EndFlush()
{
    std::lock_guard hold(receiveLock);
    transform.Reset();
    transform.Output().DeliverEndFlush();
    InputPin::EndFlush();
}

// ---- output ---------------------------------------------------------------------------------------

TransformOutput::TransformOutput(TransformFilter& filter, QString name)
    : OutputPin(filter, std::move(name))
    , transform(filter)
{
}

std::shared_ptr<Object> TransformOutput::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IMediaSeeking) ? transform.AnsweringAbove(role) : OutputPin::AnsweringFor(role);
}

Result TransformOutput::CheckConnect(Pin& other)
{
    const Result result = OutputPin::CheckConnect(other);
    return Succeeded(result) ? transform.CheckConnect(*this, other) : result;
}

std::vector<MediaType> TransformOutput::Types() const
{
    return transform.Input().IsConnected() ? transform.OutputTypes() : std::vector<MediaType> {};
}

bool TransformOutput::Accepts(const MediaType& type) const { return transform.AcceptsOutput(type); }

Result TransformOutput::SetType(const MediaType& type)
{
    const Result result = transform.SetOutputType(type);
    return Succeeded(result) ? OutputPin::SetType(type) : result;
}

Result TransformOutput::Connected() { return transform.Connected(*this); }

void TransformOutput::Disconnected() { transform.Disconnected(*this); }

std::shared_ptr<Allocator> TransformOutput::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return transform.DecideAllocator(std::move(offered));
}

void TransformOutput::Lateness(Time by) { transform.Lateness(by); }

// ---- filter ---------------------------------------------------------------------------------------

TransformFilter::TransformFilter(const QString& inputName, const QString& outputName)
    : input(std::make_unique<TransformInput>(*this, inputName))
    , output(std::make_unique<TransformOutput>(*this, outputName))
{
}

void TransformFilter::UsePins(std::unique_ptr<TransformInput> newInput, std::unique_ptr<TransformOutput> newOutput)
{
    input = std::move(newInput);
    output = std::move(newOutput);
}

Result TransformFilter::Pause()
{
    std::lock_guard hold(stateLock);
    if (GetState() == State::Stopped) {
        const Result result = StartStreaming();
        if (Failed(result))
            return result;
    }
    return Filter::Pause();
}

Result TransformFilter::Stop()
{
    const bool wasActive = GetState() != State::Stopped;
    const Result result = Filter::Stop(); // closes the pool: nobody waits in here any more
    if (wasActive) {
        std::lock_guard hold(input->receiveLock);
        Reset();
        StopStreaming();
    }
    return result;
}

bool TransformFilter::AcceptsOutput(const MediaType& type) const
{
    const auto types = OutputTypes();
    return std::find(types.begin(), types.end(), type) != types.end();
}

Result TransformFilter::SetInputType(const MediaType&) { return S_OK; }
Result TransformFilter::SetOutputType(const MediaType&) { return S_OK; }
Result TransformFilter::CheckConnect(Pin&, Pin&) { return S_OK; }
Result TransformFilter::Connected(Pin&) { return S_OK; }
void TransformFilter::Disconnected(Pin&) { }

std::shared_ptr<Allocator> TransformFilter::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return offered ? offered : std::make_shared<Allocator>(4, 0);
}

void TransformFilter::NewSegment(Time start, Time stop, double rate) { output->DeliverNewSegment(start, stop, rate); }

void TransformFilter::Lateness(Time by)
{
    if (OutputPin* above = input->Peer())
        above->Lateness(by);
}
