#include "sources/network/DownloadThread.h"

#include "platform/text/Log.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

constexpr size_t blockSize = 64 << 10;
constexpr int64_t nearby = 64 << 10; // comes sooner over an open connection than over another one

// It reads only so much of a large file ahead: some minutes of a film, which may be left soon over a line that costs.
constexpr int64_t leastAhead = 64 << 20;
constexpr int partAhead = 12;

// Between attempts to reach a server that has gone. It may be restarting. One that takes connections and says nothing
// uses up its time with fewer of them.
constexpr std::chrono::milliseconds pauses[] = { 0ms, 250ms, 500ms, 1s, 2s, 4s, 8s, 15s };
constexpr auto longestSilence = 60s;

} // namespace

TDownloadThread::TDownloadThread(std::unique_ptr<IDownload> begun, TDownloadCache& cache)
    : download(std::move(begun))
    , cache(cache)
    , size(download->Size)
    , block(blockSize)
    , thread([this](std::stop_token stop) { Work(stop); })
{
}

TDownloadThread::~TDownloadThread()
{
    thread.request_stop();
    std::lock_guard hold(lock);
    isEnding = true;
    download->Interrupt(true);
}

TDownloadThread::TOutcome TDownloadThread::WaitFor(int64_t from, int64_t to)
{
    std::unique_lock hold(lock);
    lastRead = from;
    if (present.Has(from, to))
        return Arrived;
    isLost = false;
    waits.push_back(from);
    if (waits.size() == 1)
        CallAway(present.EndOf(from));
    changed.notify_all();
    changed.wait(hold, [&] { return isInterrupted || isLost || present.Has(from, to); });
    waits.erase(std::ranges::find(waits, from));
    cursor = from;
    return present.Has(from, to) ? Arrived : isInterrupted ? CalledOff : ServerLost;
}

// A slow server may keep the thread waiting elsewhere.
void TDownloadThread::CallAway(int64_t to)
{
    if (!download->HasParts || (to >= fetchingAt && to - fetchingAt <= nearby))
        return;
    isCalledAway = true; // until the thread has seen it, whoever else comes by
    download->Interrupt(true);
}

void TDownloadThread::Interrupt(bool interrupted)
{
    std::lock_guard hold(lock);
    isInterrupted = interrupted;
    changed.notify_all();
}

void TDownloadThread::Prefetch(int64_t position)
{
    std::lock_guard hold(lock);
    cursor = position;
}

bool TDownloadThread::Has(int64_t from, int64_t to) const
{
    std::lock_guard hold(lock);
    return present.Has(from, to);
}

int64_t TDownloadThread::BytesArrived() const
{
    std::lock_guard hold(lock);
    return present.Count();
}

int64_t TDownloadThread::ReadyAhead() const
{
    std::lock_guard hold(lock);
    return present.EndOf(lastRead) - lastRead;
}

bool TDownloadThread::WaitShortlyFor(int64_t count)
{
    using TSeconds = std::chrono::duration<double>;
    constexpr TSeconds patience = 5s, measured = 1s; // another seek waits behind it; servers may send in bursts
    const auto from = std::chrono::steady_clock::now();
    std::unique_lock hold(lock);
    const int64_t before = present.Count();
    while (!changed.wait_for(hold, 250ms, [&] { return isInterrupted || present.Count() >= count; })) {
        const TSeconds past = std::chrono::steady_clock::now() - from;
        const double speed = double(present.Count() - before) / past.count();
        if (past >= measured && double(count - present.Count()) > speed * (patience - past).count())
            return false;
    }
    return !isInterrupted;
}

int64_t TDownloadThread::NextToFetch() const
{
    if (!download->HasParts)
        return present.EndOf(0);
    int64_t next = present.EndOf(!waits.empty() ? waits.front() : isDiskFull || keepsPace ? lastRead : cursor);
    if (next >= size)
        next = present.EndOf(0);
    return connectionAt >= 0 && connectionAt <= next && next - connectionAt <= nearby ? connectionAt : next;
}

// It goes on when half of that has been read. What a server gives only in its order comes whole.
bool TDownloadThread::IsFarAhead()
{
    if (!download->HasParts || !waits.empty() || size <= 2 * leastAhead)
        return false;
    const int64_t enough = std::max(size / partAhead, leastAhead), end = present.EndOf(lastRead);
    isResting = end == size || end - lastRead >= (isResting ? enough / 2 : enough);
    keepsPace |= isResting;
    return isResting;
}

// Says whether more may come now.
bool TDownloadThread::FindRoom()
{
    const auto hasRoom = [this] { return cache.HasRoom(int64_t(blockSize)); };
    const bool isFull = !hasRoom();
    isDiskFull |= isFull;
    if (!isDiskFull || !download->HasParts) // what has gone wouldn't come back
        return true;
    const int64_t reader = waits.empty() ? lastRead : waits.front();
    if (isFull)
        Drop(0, reader);
    if (!waits.empty() && !hasRoom())
        Drop(present.EndOf(reader), size);
    return !waits.empty() || (present.EndOf(reader) < size && hasRoom());
}

void TDownloadThread::Drop(int64_t from, int64_t to)
{
    present.Remove(from, to);
    cache.Drop(from, to);
}

bool TDownloadThread::Fetch(int64_t from)
{
    const bool isThere = connectionAt == from || download->GoTo(from);
    connectionAt = -1;
    const size_t got = isThere ? download->Read(block) : 0;
    if (!got || !cache.Write(from, std::span(block).first(got)))
        return false;
    connectionAt = from + int64_t(got);
    std::lock_guard hold(lock);
    present.Add(from, connectionAt);
    changed.notify_all();
    return true;
}

void TDownloadThread::Work(std::stop_token stop)
{
    using TClock = std::chrono::steady_clock;
    std::unique_lock hold(lock);
    auto heard = TClock::now();
    for (size_t failures = 0; !stop.stop_requested() && !IsAllThere();) {
        if (std::exchange(isCalledAway, false) && !isEnding)
            download->Interrupt(false);
        if (!FindRoom() || IsFarAhead()) {
            changed.wait_for(hold, stop, 250ms, [this] { return !waits.empty(); });
            heard = TClock::now();
            continue;
        }
        const int64_t next = fetchingAt = NextToFetch();
        hold.unlock();
        const bool isFetched = Fetch(next);
        hold.lock();
        if (isFetched || isCalledAway) {
            failures = 0;
            heard = TClock::now();
        } else if (failures < std::size(pauses) && TClock::now() - heard < longestSilence) {
            Log("Nothing comes from byte ", next, " on; attempt ", failures + 1);
            changed.wait_for(hold, stop, pauses[failures++], [] { return false; });
        } else {
            Log("The server is gone");
            isLost = true;
            changed.notify_all();
            changed.wait(hold, stop, [this] { return !isLost; }); // until somebody needs more of it
            failures = 0;
            heard = TClock::now();
        }
    }
}
