#include "platform/graph/Filter.h"

#include <algorithm>

Pin::Pin(Filter& filter, QString name)
    : filter(filter)
    , name(std::move(name))
    , type(std::make_shared<const MediaType>())
{
}

std::shared_ptr<Object> Pin::Shared() { return SharedPin(); }

std::shared_ptr<Pin> Pin::SharedPin() { return { filter.shared_from_this(), this }; }

MediaType Pin::Type() const { return *SharedType(); }

std::shared_ptr<const MediaType> Pin::SharedType() const
{
    std::lock_guard hold(typeLock);
    return type;
}

Result Pin::CheckConnect(Pin& other) { return IsOutput() == other.IsOutput() ? VFW_E_INVALID_DIRECTION : S_OK; }

Result Pin::SetType(const MediaType& newType)
{
    auto shared = std::make_shared<const MediaType>(newType);
    std::lock_guard hold(typeLock);
    type = std::move(shared);
    return S_OK;
}

OutputPin* InputPin::Peer() const { return static_cast<OutputPin*>(ConnectedTo()); }

Result InputPin::SetAllocator(std::shared_ptr<Allocator> newPool, bool readOnly)
{
    (void)readOnly;
    pool = std::move(newPool);
    return S_OK;
}

void InputPin::NewSegment(Time start, Time stop, double newRate)
{
    (void)stop;
    segmentStart = start;
    rate = newRate;
}

Result InputPin::Prepare(const Sample& sample)
{
    if (flushing || filter.GetState() == State::Stopped)
        return S_FALSE;
    const auto current = SharedType();
    if (!sample.type || sample.type == current || *sample.type == *current)
        return S_OK;
    return Accepts(*sample.type) ? SetType(*sample.type) : VFW_E_TYPE_NOT_ACCEPTED;
}

InputPin* OutputPin::Peer() const { return static_cast<InputPin*>(ConnectedTo()); }

bool OutputPin::Accepts(const MediaType& type) const
{
    const auto types = Types();
    return std::find(types.begin(), types.end(), type) != types.end();
}

std::shared_ptr<Allocator> OutputPin::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    return offered ? offered : std::make_shared<Allocator>(4, 0);
}

Result OutputPin::Deliver(SampleRef sample)
{
    InputPin* to = Peer();
    if (!to)
        return VFW_E_NOT_CONNECTED;
    if (!sample->type)
        sample->type = SharedType();
    if (pool)
        pool->Sent(*sample->type);
    return to->Receive(std::move(sample));
}

Result OutputPin::DeliverEndOfStream()
{
    InputPin* to = Peer();
    return to ? to->EndOfStream() : VFW_E_NOT_CONNECTED;
}

void OutputPin::DeliverNewSegment(Time start, Time stop, double rate)
{
    if (InputPin* to = Peer())
        to->NewSegment(start, stop, rate);
}

void OutputPin::DeliverBeginFlush()
{
    if (InputPin* to = Peer())
        to->BeginFlush();
}

void OutputPin::DeliverEndFlush()
{
    if (InputPin* to = Peer())
        to->EndFlush();
}

Result OutputPin::ChangeType(const MediaType& newType)
{
    InputPin* to = Peer();
    if (!to)
        return VFW_E_NOT_CONNECTED;
    return to->Accepts(newType) ? SetType(newType) : VFW_E_TYPE_NOT_ACCEPTED;
}

Result OutputPin::Activate()
{
    if (pool)
        pool->Open();
    return S_OK;
}

void OutputPin::Deactivate()
{
    if (pool)
        pool->Close();
}

Result Filter::Stop()
{
    std::lock_guard hold(stateLock);
    if (state.exchange(State::Stopped) != State::Stopped) {
        for (Pin* pin : Pins()) {
            if (pin->IsConnected())
                pin->Deactivate();
        }
    }
    return S_OK;
}

Result Filter::Pause()
{
    std::lock_guard hold(stateLock);
    if (state == State::Stopped) {
        for (Pin* pin : Pins()) {
            const Result result = pin->IsConnected() ? pin->Activate() : S_OK;
            if (Failed(result)) {
                for (Pin* active : Pins()) {
                    if (active == pin)
                        break;
                    if (active->IsConnected())
                        active->Deactivate();
                }
                return result;
            }
        }
    }
    state = State::Paused;
    return S_OK;
}

Result Filter::Run(Time start)
{
    std::lock_guard hold(stateLock);
    if (state == State::Stopped) {
        const Result result = Pause();
        if (Failed(result))
            return result;
    }
    runStart = start;
    state = State::Running;
    return S_OK;
}

std::shared_ptr<Object> Filter::AnsweringAbove(const std::type_info& role)
{
    for (InputPin* input : InputsOf(*this)) {
        if (OutputPin* peer = input->Peer())
            return peer->AnsweringFor(role);
    }
    return nullptr;
}
