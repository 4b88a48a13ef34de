// Where the sound goes: mixed to interleaved 32-bit floats, or as a receiver decodes it. Used by one thread.
#pragma once

#include "platform/graph/Time.h"

#include <QString>

#include <array>
#include <bit>
#include <memory>
#include <span>

constexpr uint32_t stereoSpeakers = 0x3, leftSpeakers = 0x251, rightSpeakers = 0x4A2;

// What a device is given. The bursts of IEC 61937 take four bytes for each frame, as one float would.
enum class SoundCoding { Floats, Ac3, Dts };

struct OutputFormat {
    int rate = 48000;                   // frames a second
    uint32_t speakers = stereoSpeakers; // the usual mask, which gives the order too; the front pair is always there
    SoundCoding coding = SoundCoding::Floats;

    size_t Channels() const { return coding == SoundCoding::Floats ? size_t(std::popcount(speakers)) : 1; }
    bool operator==(const OutputFormat&) const = default;
};

class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    enum class State { Opening, Ready, Gone };
    virtual State GetState() const = 0;

    // Both are known when it is ready.
    virtual OutputFormat Format() const = 0;
    virtual OutputFormat Nearest(const OutputFormat& wanted) const { return wanted; } // that it could be opened with

    // Does what the device asks for, and says how many frames it takes now. Waits for that no longer than told.
    virtual int WaitForSpace(Time atMost) = 0;
    virtual Time HeardAt() = 0; // when the next frame that is written will be heard
    virtual void Write(std::span<const float> samples) = 0;
    virtual int TakeBack() { return 0; } // frames that were written and can still be replaced by the next ones
    virtual bool TakesMore() const { return false; }   // than it asks for; much of it can be replaced
    virtual bool IsSuspended() const { return false; } // by the machine, or by another program
    virtual bool IsStandIn() const { return false; }   // of a server that has no device
    virtual bool IsPatient() const { return false; }   // nobody listens: late sound is worth waiting for
};

// An empty name is the default device. It stands in for a sink that isn't there, unless it mustn't.
std::unique_ptr<SoundOutput> PulseOutput(const QString& sink, const OutputFormat& wanted, bool mayStandIn = true);
std::unique_ptr<SoundOutput> AlsaOutput(const QString& device, const OutputFormat& wanted);

// Its sound begins at `from`. Without a file nothing hears it. Bursts fill the file as they are.
std::unique_ptr<SoundOutput> ClockOutput(const QString& waveFile, const OutputFormat& format, Time from);
constexpr Time clockedPiece = 10 * millisecond; // it takes whole ones, when they are past

// When a device's next frame will be heard. Its own reports jump about, and it may stand still for a while.
class DeviceClock {
public:
    explicit DeviceClock(int rate)
        : rate(rate)
    {
    }
    Time Next(Time reported);
    void Wrote(int frames) { written += frames; }
    int64_t Frames() const { return written; }
    Time Written() const { return written * second / rate; }

private:
    int rate;
    int64_t written = 0;
    Time origin = 0;      // when frame 0 was heard, had the device always run
    Time oddDistance = 0; // of reports that are far off but agree with each other
    Time oddSince = 0;
};

// A server that works in turns of up to 43 ms reports how things were when the last one began. So a report is right at
// the end of a turn, and too early before that.
class TurnReports {
public:
    Time Latest(Time origin); // when frame 0 was heard: by one more report, and by all of the last seconds

private:
    std::array<Time, 64> origins {};
    size_t count = 0;
};
