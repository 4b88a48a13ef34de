/*
 * Reads a stream at once for SyncRead, or in turn for Request. A request goes from `waiting`
 * through the worker to `done`, where WaitForNext fetches it. `streamLock` lets one read at a time
 * into the stream; `listLock` guards the queues and isn't held during a read, so requests and
 * flushes needn't wait for it. A flush gives back unread what still waits.
 */
#include "sources/readers/AsyncIo.h"

TAsyncIo::TAsyncIo(std::unique_ptr<TAsyncStream> stream)
    : stream(std::move(stream))
{
}

// The flush frees a read that waits and empties the queue. Then `worker`, the last member, is
// destroyed first, and joins while the others still live.
TAsyncIo::~TAsyncIo() { BeginFlush(); }

Result TAsyncIo::Read(int64_t position, std::span<std::byte> to, size_t& actual)
{
    std::lock_guard hold(streamLock);
    actual = 0;
    const Result result = position < 0 ? E_INVALIDARG : stream->Read(position, to, actual);
    if (Failed(result))
        actual = 0;
    return result;
}

Result TAsyncIo::SyncRead(int64_t position, std::span<std::byte> to, size_t& actual)
{
    actual = 0;
    // The lock ends with this statement. A flush that begins later interrupts the read below, but
    // doesn't wait for it.
    if (std::lock_guard hold(listLock); isFlushing)
        return VFW_E_WRONG_STATE;
    const Result result = Read(position, to, actual);
    return Failed(result) ? result : actual < to.size() ? S_FALSE : S_OK;
}

Result TAsyncIo::Request(TAsyncRequest request)
{
    if (!request.Context || request.Position < 0 || request.Length > INT32_MAX)
        return E_INVALIDARG;
    const int64_t unit = std::max(stream->Alignment(), 1);
    if (request.Position % unit || int64_t(request.Length) % unit)
        return VFW_E_BADALIGN;
    int64_t available = 0;
    if (const int64_t total = stream->Size(available); total >= 0) {
        // The end is rounded up to a whole unit: with 1000 bytes, a unit of 512 and 1024 wanted at
        // 512, 1024 - 512 = 512 are left. Past the end it is 0.
        const int64_t left = (total + unit - 1) / unit * unit - request.Position;
        request.Length = size_t(std::clamp<int64_t>(left, 0, int64_t(request.Length)));
    }
    request.Outcome = VFW_E_TIMEOUT;

    std::lock_guard hold(listLock);
    if (isFlushing)
        return VFW_E_WRONG_STATE;
    waiting.push_back(std::move(request));
    changed.notify_all();
    if (!worker.joinable())
        worker = std::jthread([this](std::stop_token stop) { ProcessRequests(stop); });
    return S_OK;
}

void TAsyncIo::Complete(TAsyncRequest& request)
{
    Sample& sample = *request.Context;
    const size_t wanted = request.Length;
    sample.Reserve(wanted);
    const Result result = Read(request.Position, sample.Buffer().first(wanted), request.Length);
    sample.SetLength(request.Length);
    sample.discontinuity |= result == OLE_S_FIRST;
    int64_t available = 0;
    // In that example 488 bytes come, and 512 + 488 = 1000 is the end, so the short read counts as
    // whole.
    const bool isWhole =
        request.Length == wanted || request.Position + int64_t(request.Length) == stream->Size(available);
    request.Outcome = Failed(result) ? result : isWhole ? S_OK : E_FAIL;
}

void TAsyncIo::ProcessRequests(std::stop_token stop)
{
    std::unique_lock hold(listLock);
    // A stop ends this only when `waiting` is empty, which the destructor's flush sees to.
    while (changed.wait(hold, stop, [this] { return !waiting.empty(); })) {
        TAsyncRequest request = std::move(waiting.front());
        waiting.pop_front();
        // Set under the same lock as the removal, or a flush could miss a request that is in
        // neither queue.
        isWorking = true;
        hold.unlock();
        Complete(request);
        hold.lock();
        isWorking = false;
        done.push_back(std::move(request));
        changed.notify_all();
    }
}

Result TAsyncIo::WaitForNext(std::chrono::milliseconds timeout, TAsyncRequest& request)
{
    request = {};
    std::unique_lock hold(listLock);
    // During a flush an empty `done` isn't final while the worker is busy: its request is still to
    // come.
    if (!changed.wait_for(hold, timeout, [this] { return !done.empty() || (isFlushing && !isWorking); }))
        return VFW_E_TIMEOUT;
    if (done.empty())
        return VFW_E_WRONG_STATE;
    request = std::move(done.front());
    done.pop_front();
    return request.Outcome;
}

void TAsyncIo::BeginFlush()
{
    // This comes before the wait below, which could otherwise last as long as the read.
    stream->Interrupt(true);
    std::unique_lock hold(listLock);
    isFlushing = true;
    for (TAsyncRequest& request : std::exchange(waiting, {})) {
        request.Length = 0;
        done.push_back(std::move(request));
    }
    changed.notify_all();
    changed.wait(hold, [this] { return !isWorking; });
}

void TAsyncIo::EndFlush()
{
    // The stream must be free before requests are accepted again, or the first could fail.
    stream->Interrupt(false);
    std::lock_guard hold(listLock);
    isFlushing = false;
}
