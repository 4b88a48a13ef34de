#include "sources/network/ShoutcastThread.h"

namespace {

constexpr Time mostQueued = 60 * second;    // in a pause
constexpr int64_t longestSearch = 64 << 10; // for the first frame

} // namespace

TShoutcastThread::~TShoutcastThread()
{
    thread.request_stop();
    Leave();
}

void TShoutcastThread::Leave() { stream.Leave(); }

bool TShoutcastThread::Connect(const QString& address)
{
    stream.OnTitle = [this](const QString& text) { title = text; };
    if (!stream.Open(address))
        return false;
    for (int64_t searched = 0; queue.empty(); searched += 4096) {
        const QByteArray bytes = stream.read(4096);
        if (bytes.isEmpty() || searched > longestSearch)
            return false;
        frames.Add(bytes);
        Keep({});
    }
    thread = std::jthread([this](std::stop_token stop) { Receive(stop); });
    return true;
}

// Keeps the frames that are whole. False: it was told to stop.
bool TShoutcastThread::Keep(std::stop_token stop)
{
    TMP3Frame frame;
    for (int samples = 0; !(frame.Data = frames.Next(frame.Sound, samples)).isEmpty();) {
        std::unique_lock hold(lock);
        if (!changed.wait(hold, stop, [this] { return queue.empty() || end - queue.front().Start < mostQueued; }))
            return false;
        frame.Title = title;
        frame.Start = end;
        frame.Stop = end += second * samples / frame.Sound.SampleRate;
        queue.push_back(frame);
        changed.notify_all();
    }
    return true;
}

void TShoutcastThread::Receive(std::stop_token stop)
{
    for (bool goesOn = true; goesOn;) {
        const QByteArray bytes = stream.read(4096);
        frames.Add(bytes);
        goesOn = !bytes.isEmpty() && Keep(stop);
        if (goesOn)
            OnArrival();
    }
    {
        std::lock_guard hold(lock);
        isLost = true;
        changed.notify_all();
    }
    OnArrival();
}

const TMP3Frame* TShoutcastThread::WaitForNext(std::chrono::milliseconds atMost, std::stop_token stop)
{
    std::unique_lock hold(lock);
    changed.wait_for(hold, stop, atMost, [this] { return !queue.empty() || isLost; });
    return queue.empty() ? nullptr : &queue.front(); // a deque leaves its first in place when others come
}

TMP3Frame TShoutcastThread::Take()
{
    std::lock_guard hold(lock);
    TMP3Frame frame = std::move(queue.front());
    queue.pop_front();
    changed.notify_all();
    return frame;
}

Time TShoutcastThread::End() const
{
    std::lock_guard hold(lock);
    return end;
}

bool TShoutcastThread::IsLost() const
{
    std::lock_guard hold(lock);
    return isLost;
}
