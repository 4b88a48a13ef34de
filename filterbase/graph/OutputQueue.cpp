#include "filterbase/graph/OutputQueue.h"

TOutputQueue::TOutputQueue(OutputPin& from)
    : from(from)
    , worker([this](std::stop_token stop) { Work(stop); })
{
}

Result TOutputQueue::Receive(SampleRef sample)
{
    if (!sample->type) // the connection's may be another one by the time of delivery
        sample->type = from.SharedType();
    return Queue(std::move(sample));
}

Result TOutputQueue::EOS() { return Queue(TEndOfStream {}); }

Result TOutputQueue::NewSegment(Time start, Time stop, double rate) { return Queue(TSegment { start, stop, rate }); }

Result TOutputQueue::Queue(TEntry entry)
{
    std::lock_guard hold(lock);
    if (result == S_OK) {
        entries.push_back(std::move(entry));
        changed.notify_all();
    }
    return result;
}

// Delivers through the pin's base class: the pin's own operations lead into this queue.
Result TOutputQueue::Deliver(TEntry entry)
{
    if (auto* sample = std::get_if<SampleRef>(&entry))
        return from.OutputPin::Deliver(std::move(*sample));
    if (const auto* segment = std::get_if<TSegment>(&entry)) {
        from.OutputPin::DeliverNewSegment(segment->start, segment->stop, segment->rate);
        return S_OK;
    }
    (void)from.OutputPin::DeliverEndOfStream();
    return S_OK;
}

void TOutputQueue::Work(std::stop_token stop)
{
    std::unique_lock hold(lock);
    while (changed.wait(hold, stop, [this] { return !entries.empty(); }) && !stop.stop_requested()) {
        TEntry entry = std::move(entries.front());
        entries.pop_front();
        isDelivering = true;
        const bool isWanted = result == S_OK;
        hold.unlock();
        const Result answer = isWanted ? Deliver(std::move(entry)) : S_OK;
        entry = {}; // a sample returns to its pool without the lock
        hold.lock();
        isDelivering = false;
        if (result == S_OK) // a flush may have begun meanwhile
            result = answer;
        changed.notify_all();
    }
}

void TOutputQueue::BeginFlush()
{
    std::deque<TEntry> dropped;
    {
        std::lock_guard hold(lock);
        isFlushing = true;
        if (result == S_OK)
            result = S_FALSE;
        dropped.swap(entries);
        changed.notify_all();
    }
    from.OutputPin::DeliverBeginFlush(); // frees the worker
}

void TOutputQueue::EndFlush()
{
    {
        std::lock_guard hold(lock);
        if (!isFlushing)
            return;
    }
    WaitUntilIdle();
    from.OutputPin::DeliverEndFlush();
    std::lock_guard hold(lock);
    isFlushing = false;
    result = S_OK;
}

bool TOutputQueue::IsIdle() const
{
    std::lock_guard hold(lock);
    return entries.empty() && !isDelivering;
}

void TOutputQueue::WaitUntilIdle()
{
    std::unique_lock hold(lock);
    changed.wait(hold, [this] { return entries.empty() && !isDelivering; });
}

void TOutputQueue::Reset()
{
    WaitUntilIdle();
    std::lock_guard hold(lock);
    if (!isFlushing)
        result = S_OK;
}
