/*
 * Keeps a ring of bytes that a worker thread fills ahead of the one reader. readData starts the
 * worker, copies out of the window and sleeps while position lies outside it; ReadAhead fetches
 * step by step while HasWork holds. Both meet under lock and wake each other through changed,
 * whose waiters check for themselves what they wait for. Once the worker runs, calls to the source
 * and the copying are done with the lock released.
 */
#include "core/streams/CachedStream.h"

#include <algorithm>
#include <cstring>

using namespace std::chrono_literals;

namespace {

constexpr int64_t step = 32768; // bytes that are fetched at once

} // namespace

// Whole steps, at least one, doubled: a cache of 100'000 bytes gives 3 * 32'768 * 2 = 196'608.
// isSeekable must be declared before source, since newSource is empty once it is moved from.
TCachedStream::TCachedStream(std::unique_ptr<QIODevice> newSource, int64_t cacheSize)
    : capacity(std::max(cacheSize / step, int64_t(1)) * step * 2)
    , isSeekable(!newSource->isSequential())
    , source(std::move(newSource))
{
    open(ReadOnly | Unbuffered);
}

// worker is declared last and so goes first: it is told to stop and joined while the buffer, the
// lock and the source still exist.
TCachedStream::~TCachedStream() = default;

qint64 TCachedStream::size() const
{
    if (!isSeekable)
        return 0;
    const auto now = std::chrono::steady_clock::now();
    std::unique_lock hold(lock);
    if (now >= lookUpAt) {
        // Elsewhere the next answer will do: a slow source mustn't hold up what was read ahead.
        const bool isNeeded = lookUpAt == decltype(lookUpAt)() || position >= knownSize;
        lookUpAt = now + 2s;
        if (worker.joinable()) {
            isSizeWanted = true;
            changed.notify_all();
            changed.wait(hold, [&] { return !isSizeWanted || !isNeeded; });
        } else {
            knownSize = source->size();
        }
    }
    return knownSize;
}

bool TCachedStream::seek(qint64 target)
{
    qint64 nearest = std::max<qint64>(target, 0);
    // size() takes the lock itself, so it must be asked before the lock is held here.
    if (isSeekable && nearest > size()) {
        lookUpAt = {}; // it may have grown
        nearest = std::min(nearest, size());
    }
    std::lock_guard hold(lock);
    if (!isSeekable && nearest < begin)
        return false;
    position = nearest;
    hasEnded = false;
    if (HasWork())
        changed.notify_all();
    return QIODevice::seek(nearest) && nearest == target;
}

qint64 TCachedStream::readData(char* data, qint64 length)
{
    if (!worker.joinable()) {
        buffer = std::make_unique_for_overwrite<char[]>(size_t(capacity));
        worker = std::jthread([this](std::stop_token stop) { ReadAhead(stop); });
    }
    std::unique_lock hold(lock);
    if (!IsInside())
        hasEnded = false;
    qint64 done = 0;
    while (done < length) {
        if (!IsInside()) {
            if (isInterrupted)
                return -1;
            if (hasEnded)
                break;
            changed.notify_all();
            changed.wait(hold, [this] { return IsInside() || hasEnded || isInterrupted; });
            continue;
        }
        const int64_t from = position % capacity;
        const int64_t count = std::min({ int64_t(length - done), end - position, capacity - from });
        // The worker writes only outside the window and doesn't move begin past position, so these
        // bytes stay as they are while the lock is free.
        hold.unlock();
        std::memcpy(data + done, buffer.get() + from, size_t(count));
        hold.lock();
        done += count;
        position += count;
        if (HasWork())
            changed.notify_all();
    }
    if (done == 0 && !problem.isEmpty()) {
        setErrorString(problem);
        return -1;
    }
    return done;
}

void TCachedStream::Interrupt(bool interrupted)
{
    std::lock_guard hold(lock);
    isInterrupted = interrupted;
    changed.notify_all();
}

// A quarter of the capacity stays behind the reader, 49'152 bytes of 196'608. For a reader far
// ahead in a sequential source this is end, so the whole window may go until it has caught up.
int64_t TCachedStream::Behind() const { return std::clamp(position - capacity / 4, begin, end); }

bool TCachedStream::HasWork() const
{
    return isSizeWanted || MustJump() || (!hasEnded && capacity - (end - Behind()) >= step);
}

void TCachedStream::ReadAhead(std::stop_token stop)
{
    std::unique_lock hold(lock);
    while (changed.wait(hold, stop, [this] { return HasWork(); }) && !stop.stop_requested()) {
        if (isSizeWanted) {
            hold.unlock();
            const int64_t size = source->size();
            hold.lock();
            knownSize = size;
            isSizeWanted = false;
        } else {
            Fetch(hold);
        }
        changed.notify_all();
    }
}

// The next step of the source, behind the window or where the reader has gone.
void TCachedStream::Fetch(std::unique_lock<std::mutex>& hold)
{
    if (MustJump())
        begin = end = position;
    if (capacity - (end - begin) < step)
        begin = Behind();
    // Not across the end of the ring, so that one read fills one unbroken piece.
    const int64_t count = std::min({ step, capacity - (end - begin), capacity - end % capacity });
    char* const to = buffer.get() + end % capacity;
    const int64_t from = end;

    hold.unlock();
    // No seek where the source already stands, which is how a sequential one gets along. After a
    // failed seek sourceAt is -1, and the next fetch seeks again.
    const bool isThere = sourceAt == from || source->seek(from);
    const int64_t got = isThere ? source->read(to, count) : -1;
    const QString error = got < 0 ? source->errorString() : QString();
    sourceAt = isThere ? from + std::max<int64_t>(got, 0) : -1;
    hold.lock();

    end += std::max<int64_t>(got, 0);
    hasEnded = got <= 0 && !MustJump(); // a reader who is elsewhere by now wants to know about that place
    problem = error;
}
