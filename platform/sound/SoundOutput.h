// platform/sound/SoundOutput.h
// Where the mixed sound goes: interleaved stereo in 32-bit floats. Used by the mixer's thread alone.
#pragma once

#include "platform/graph/Time.h"

#include <QString>

#include <memory>
#include <span>

constexpr int outputChannels = 2;

class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    enum class State { Opening, Ready, Gone };
    virtual State GetState() const = 0;
    virtual int Rate() const = 0; // frames a second; known when it is ready

    // Does what the device asks for, and says how many frames it takes now. Waits for that no longer than told.
    virtual int WaitForSpace(Time atMost) = 0;
    virtual Time HeardAt() = 0; // when the next frame that is written will be heard
    virtual void Write(std::span<const float> samples) = 0;
    virtual int TakeBack() { return 0; } // frames that were written and can still be replaced by the next ones
    virtual bool IsPatient() const { return false; } // nobody listens: late sound is worth waiting for
};

std::unique_ptr<SoundOutput> PulseOutput(const QString& sink);     // empty: the default one
std::unique_ptr<SoundOutput> AlsaOutput(const QString& device);    // the same
std::unique_ptr<SoundOutput> ClockOutput(const QString& waveFile); // empty: nothing hears it
constexpr Time clockedPiece = 10 * millisecond;                    // it takes whole ones, when they are past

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
