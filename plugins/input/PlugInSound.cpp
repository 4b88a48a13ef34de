/*
 * Holds sound between a plug-in's threads, which write bytes of any length, and the pin's thread,
 * which takes whole frames as timed blocks. Times aren't given by the plug-in: they are counted
 * from the frames written since `base`, which a new format, a flush or a move sets anew. Waiters
 * on either side sleep on one condition and look again when something changes. Calls to the graph
 * are made only after `lock` is released, under a lock of their own.
 */
#include "plugins/input/PlugInSound.h"

#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

namespace {

constexpr int mostBlocks = 400;
constexpr int plentyOfBlocks = 100;
constexpr int roomOfBlock = 1024;       // that a plug-in is told of
constexpr size_t largestBlock = 65'536; // a larger one is split
constexpr Time enough = second / 2;     // to go on after it ran dry

} // namespace

// Until the plug-in says what it has.
TPlugInSound::TPlugInSound() { SetFormat(44100, 2, 16); }

void TPlugInSound::SetFormat(int sampleRate, int channels, int bitsPerSample)
{
    // Has to come first: the frames so far must be turned into time at the old rate. Blocks that
    // still wait keep their own type, so a format may change in the middle.
    base = EndOfWritten();
    frames = 0;
    rest.clear();
    format = { sampleRate, channels * bitsPerSample / 8,
        std::make_shared<MediaType>(SoundType(channels, sampleRate, bitsPerSample, false)) };
}

Time TPlugInSound::EndOfWritten() const
{
    return format.SampleRate ? base + frames * second / format.SampleRate : base;
}

// ---- the plug-in's side ---------------------------------------------------------------------------

bool TPlugInSound::Open(int sampleRate, int channels, int bitsPerSample)
{
    const bool isKnown = sampleRate >= 1000 && sampleRate <= 1'000'000 && channels >= 1 && channels <= 8
        && (bitsPerSample == 8 || bitsPerSample == 16 || bitsPerSample == 24 || bitsPerSample == 32);
    if (!isKnown)
        return false;
    std::lock_guard hold(lock);
    SetFormat(sampleRate, channels, bitsPerSample);
    isOpen = true;
    changed.notify_all();
    return true;
}

void TPlugInSound::Write(std::span<const std::byte> samples)
{
    std::function<void(FilterGraph&)> command;
    bool isFed = false;
    {
        std::unique_lock hold(lock);
        // A single call may append several blocks, so the queue can grow past this limit; the
        // limit only decides who may begin.
        changed.wait(hold, [this] { return isClosed || blocks.size() <= mostBlocks; });
        if (isClosed)
            return;
        if (!rest.empty()) {
            rest.insert(rest.end(), samples.begin(), samples.end());
            // From here `samples` looks into `rest`, so `rest` may not change until the blocks are
            // copied out.
            samples = rest;
        }
        hasData = true;
        const size_t whole = samples.size() - samples.size() % size_t(format.FrameBytes);
        // Rounded down to whole frames, so no block cuts one: with 6 bytes a frame, 65536 becomes
        // 65532.
        const size_t step = largestBlock - largestBlock % size_t(format.FrameBytes);
        for (size_t at = 0; at < whole; at += step)
            Append(samples.subspan(at, std::min(step, whole - at)));
        // The new vector is complete before the old one is let go, which matters when `samples`
        // points into it.
        rest = std::vector(samples.begin() + ptrdiff_t(whole), samples.end());
        if (blocks.size() >= plentyOfBlocks)
            command = std::exchange(whenFilled, {});
        // The flag is cleared only if there is enough, so one writer alone reports the end of a
        // drought.
        isFed = inHand >= enough && isStarved.exchange(false);
    }
    changed.notify_all();
    if (!command && !isFed)
        return;
    std::lock_guard speaking(graphLock);
    if (graph && command)
        graph->Later(std::move(command));
    if (graph && isFed)
        graph->LookAgain();
}

void TPlugInSound::Append(std::span<const std::byte> samples)
{
    TPlugInBlock block;
    block.Bytes.assign(samples.begin(), samples.end());
    block.Type = format.Type;
    // Both ends are counted from `base`, so rounding never adds up. At 44100 Hz, blocks of 1024
    // frames end at 232199 and 464399, the second being one unit longer.
    block.Start = EndOfWritten();
    frames += int64_t(samples.size() / size_t(format.FrameBytes));
    block.End = EndOfWritten();
    inHand += block.End - block.Start;
    blocks.push_back(std::move(block));
}

// Plug-ins ask again and again while it is full, so they are kept for a moment.
int TPlugInSound::CanWrite()
{
    std::unique_lock hold(lock);
    changed.wait_for(
        hold, std::chrono::milliseconds(10), [this] { return isClosed || blocks.size() < size_t(mostBlocks); });
    // Blocks count as 1024 bytes here whatever they hold: with 390 waiting the answer is 10240.
    // More than 400 gives 0, not a negative number.
    return isClosed ? 0 : std::max(mostBlocks - int(blocks.size()), 0) * roomOfBlock;
}

bool TPlugInSound::IsPlaying() const
{
    std::lock_guard hold(lock);
    return !isClosed && (runs || !blocks.empty());
}

void TPlugInSound::Flush()
{
    std::lock_guard hold(lock);
    if (!blocks.empty()) {
        // Goes back to the first block that nobody took, so that what is written next joins on to
        // what the graph already has.
        base = blocks.front().Start;
        frames = 0;
    }
    blocks.clear();
    rest.clear();
    inHand = 0;
    changed.notify_all();
}

void TPlugInSound::End()
{
    {
        std::lock_guard hold(lock);
        hasEnded = true;
        isStarved = false;
    }
    changed.notify_all();
    std::lock_guard speaking(graphLock);
    if (graph)
        graph->LookAgain(); // the clock may stand
}

Time TPlugInSound::OutputTime() const
{
    std::lock_guard speaking(graphLock);
    return graph ? graph->Position() : 0;
}

Time TPlugInSound::WrittenTime() const
{
    std::lock_guard hold(lock);
    return EndOfWritten();
}

// ---- the source's side ----------------------------------------------------------------------------

bool TPlugInSound::WaitUntilOpen(std::stop_token stop, std::chrono::milliseconds atMost)
{
    std::unique_lock hold(lock);
    // True also when it was closed, so a caller who needs the sound itself must ask further.
    return changed.wait_for(hold, stop, atMost, [this] { return isOpen || isClosed; });
}

bool TPlugInSound::IsOpen() const
{
    std::lock_guard hold(lock);
    return isOpen;
}

std::shared_ptr<const MediaType> TPlugInSound::Type() const
{
    std::lock_guard hold(lock);
    return format.Type;
}

void TPlugInSound::SetGraph(FilterGraph* newGraph)
{
    // Waits for a plug-in's thread that is just speaking to the graph; once this returns, none
    // uses the old one.
    std::lock_guard speaking(graphLock);
    graph = newGraph;
}

void TPlugInSound::SetRunning(bool running)
{
    std::lock_guard hold(lock);
    runs = running;
    changed.notify_all();
}

void TPlugInSound::Close()
{
    std::lock_guard hold(lock);
    // Set under the lock although it is atomic: otherwise a waiter that has just checked it could
    // fall asleep and miss the notice.
    isClosed = true;
    changed.notify_all();
}

void TPlugInSound::BeginMove(Time to)
{
    std::lock_guard hold(lock);
    blocks.clear();
    rest.clear();
    inHand = 0;
    base = to;
    frames = 0;
    // Keeps Take from giving anything, even blocks already written for the new place, until
    // EndMove.
    moves = true;
    hasEnded = false;
    whenFilled = {};
    changed.notify_all();
}

void TPlugInSound::EndMove()
{
    std::lock_guard hold(lock);
    moves = false;
    changed.notify_all();
}

void TPlugInSound::WhenFilled(std::function<void(FilterGraph&)> command)
{
    std::lock_guard hold(lock);
    whenFilled = std::move(command);
}

std::optional<TPlugInBlock> TPlugInSound::Take(std::stop_token stop, std::optional<std::chrono::nanoseconds> atMost)
{
    std::unique_lock hold(lock);
    // A change of `runs` ends the wait without a block, because the caller's time limit depends on
    // whether the clock runs.
    const bool ran = runs;
    const auto isOver = [&] { return isClosed || runs != ran || (!moves && (hasEnded || !blocks.empty())); };
    if (!isOver()) {
        if (atMost)
            changed.wait_for(hold, stop, *atMost, isOver);
        else
            changed.wait(hold, stop, isOver);
    }
    if (isClosed || moves || blocks.empty() || stop.stop_requested())
        return {};
    TPlugInBlock block = std::move(blocks.front());
    blocks.pop_front();
    inHand -= block.End - block.Start;
    changed.notify_all();
    return block;
}

bool TPlugInSound::HasEnded() const
{
    std::lock_guard hold(lock);
    return hasEnded && blocks.empty();
}

void TPlugInSound::PutSilence()
{
    std::lock_guard hold(lock);
    if (hasEnded)
        return;
    const WaveFormat& wave = *format.Type->As<WaveFormat>();
    const std::byte silence { uint8_t(wave.wBitsPerSample == 8 ? 128 : 0) };
    // At 44100 Hz in 16-bit stereo that is 4410 frames or 17640 bytes. It goes through Append, so
    // it moves the written time on like real sound.
    Append(std::vector(size_t(format.SampleRate / 10) * size_t(format.FrameBytes), silence));
}

bool TPlugInSound::Starve()
{
    std::lock_guard hold(lock);
    // The exchange stands last, so the flag is set only if the rest holds, and only the call that
    // sets it returns true.
    return hasData && !hasEnded && blocks.empty() && !isStarved.exchange(true);
}

// Per cent of the half second that ends a drought: 0.2 seconds in hand give 40.
int TPlugInSound::Filled() const { return int(std::clamp<Time>(inHand * 100 / enough, 0, 100)); }
