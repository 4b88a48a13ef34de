// What an input plug-in has written and the graph hasn't taken yet. The plug-in's threads write and the source's pin
// takes; both may wait here, and are free once it is closed.
#pragma once

#include "platform/graph/MediaType.h"
#include "platform/graph/Time.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

class FilterGraph;

// Whole frames of one format. Its times are places in the item.
struct TPlugInBlock {
    std::vector<std::byte> Bytes;
    std::shared_ptr<const MediaType> Type;
    Time Start = 0, End = 0;
};

class TPlugInSound {
public:
    TPlugInSound();

    // For the plug-in, as its output module has them.
    bool Open(int sampleRate, int channels, int bitsPerSample); // false: there is no such sound
    void Write(std::span<const std::byte> samples);
    int CanWrite();
    bool IsPlaying() const;
    void Flush();
    void End(); // nothing follows what was written
    Time OutputTime() const;
    Time WrittenTime() const;

    // For the source.
    bool WaitUntilOpen(std::stop_token stop, std::chrono::milliseconds atMost);
    std::shared_ptr<const MediaType> Type() const;
    bool IsOpen() const;
    void SetGraph(FilterGraph* newGraph); // null: it has none any more
    void SetRunning(bool runs);
    void Close(); // for good

    // Between the two nothing is taken, and what is written belongs to the new place.
    void BeginMove(Time to);
    void EndMove();
    void WhenFilled(std::function<void(FilterGraph&)> command); // the graph's thread runs it once there is plenty

    // Nothing: there is none within that time, or something else has changed. Look again.
    std::optional<TPlugInBlock> Take(std::stop_token stop, std::optional<std::chrono::nanoseconds> atMost);
    bool IsClosed() const { return isClosed; }
    bool HasEnded() const; // and all of it was taken

    void PutSilence(); // a tenth of a second, for a plug-in that is heard by itself

    // An item without an end may come too slowly. Then the clock stands until there is enough again.
    bool Starve(); // true: from now on
    bool IsStarved() const { return isStarved; }
    int Filled() const;

private:
    struct TFormat {
        int SampleRate = 0, FrameBytes = 0;
        std::shared_ptr<const MediaType> Type;
    };
    void SetFormat(int sampleRate, int channels, int bitsPerSample);
    Time EndOfWritten() const;
    void Append(std::span<const std::byte> frames);

    mutable std::mutex lock;
    std::condition_variable_any changed;
    // Guarded by lock.
    std::deque<TPlugInBlock> blocks;
    TFormat format;
    std::vector<std::byte> rest; // of a frame that was cut in two
    Time base = 0;               // where the frames below are counted from
    int64_t frames = 0;
    bool isOpen = false, hasData = false, hasEnded = false, runs = false, moves = false;
    std::function<void(FilterGraph&)> whenFilled;

    std::atomic<bool> isClosed { false }, isStarved { false };
    std::atomic<Time> inHand { 0 };

    mutable std::mutex graphLock; // held by a plug-in's thread that speaks to the graph; never taken under `lock`
    FilterGraph* graph = nullptr;
};
