/*
 * Owns the pins of a source and the thread that fills them. Only Pause from the stopped state
 * starts anything, connected pins first, then the capturing thread; Halt goes the other way round.
 */
#include "platform/devices/LiveSource.h"

#include "platform/graph/FilterGraph.h"

LiveSource::~LiveSource() = default;

std::vector<Pin*> LiveSource::Pins()
{
    std::vector<Pin*> all;
    for (const auto& pin : pins)
        all.push_back(pin.get());
    return all;
}

LivePin& LiveSource::AddPin(const QString& name, std::vector<MediaType> types)
{
    pins.push_back(std::make_unique<LivePin>(*this, name, std::move(types)));
    return *pins.back();
}

Result LiveSource::Pause()
{
    std::lock_guard hold(stateLock);
    const bool wasStopped = GetState() == State::Stopped;
    const Result result = Filter::Pause();
    if (Failed(result) || !wasStopped)
        return result;
    for (const auto& pin : pins) {
        if (pin->IsConnected())
            pin->Start();
    }
    capturing = std::jthread([this](std::stop_token stop) { Capture(stop); });
    return result;
}

Result LiveSource::Stop()
{
    std::lock_guard hold(stateLock);
    const Result result = Filter::Stop();
    Halt();
    return result;
}

void LiveSource::Halt()
{
    // Giving up a jthread asks it to stop and joins it, so Capture has returned before the first
    // pin halts and nothing is put into a halted one.
    capturing = {};
    for (const auto& pin : pins)
        pin->Halt();
}

void LiveSource::ReportLoss(Result what)
{
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_ERRORABORT, int32_t(what) });
}
