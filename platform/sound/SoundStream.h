// One source of sound among several that are mixed into the device's stream. It lives on after the
// graph that filled it has gone, so that one item can fade out while the next fades in.
#pragma once

#include "platform/graph/Result.h"
#include "platform/graph/Time.h"
#include "platform/sound/SoundDevices.h"

#include <QString>

#include <memory>
#include <span>
#include <stop_token>
#include <vector>

struct SoundFormat {
    // Bursts of compressed sound stand for as many frames as they are long, at four bytes each. They have the device
    // alone, and are heard as they are: without fades, loudness and speed.
    enum class Sample { U8, S16, S24, S32, Float, Double, Ac3Bursts, DtsBursts };
    Sample sample = Sample::S16;
    bool planar = false; // each piece that is written holds one channel after the other
    int rate = 48000;
    int channels = 2;
    uint32_t speakers = 0; // the usual mask of speaker positions; 0: the usual ones for that many channels

    bool IsCompressed() const { return sample >= Sample::Ac3Bursts; }
    size_t FrameBytes() const; // one sample of every channel
    bool operator==(const SoundFormat&) const = default;
};

class SoundStream {
public:
    // The device gets its rate and speakers, as far as it has them, once nothing else sounds there.
    // Fails only for a format that can't be heard. Without a device the stream runs silently, and is heard when one is
    // there; so it does when the device goes away while it plays.
    // `mayStandIn`: the usual device plays meanwhile.
    static std::shared_ptr<SoundStream> Open(
        const QString& device, const SoundFormat& format, Result& result, bool mayStandIn = true);
    virtual ~SoundStream() = default;

    // Takes sound only so far ahead of what is heard, or as the device needs; else two seconds. Before the first Write.
    virtual void SetLead(Time lead) = 0;

    // Filling. All in whole frames.
    virtual size_t Room() const = 0;                                  // bytes that Write takes now
    virtual size_t Write(std::span<const std::byte> samples) = 0;     // bytes taken
    virtual bool WaitForRoom(size_t bytes, std::stop_token stop) = 0; // false: told to stop, or finished

    // Playing. Times are MachineTimes; the mixer stretches by a hair to stay on them.
    virtual void Start(Time heardAt, int fadeMs) = 0; // the first sample not heard yet is heard then

    // A device may tell only after the start that it is late. Then nothing is left out: all of it is heard later, and
    // who called this has to follow End.
    virtual void BeginWhole() { }

    virtual void Hold(int fadeMs) = 0;      // fades out; Start goes on from what was heard when Hold was called
    virtual void LeaveOut(Time length) = 0; // while held: so much of what would be heard next, if it was written
    // Fades out from `from` on (0: now) and ends by itself, even when the caller lets go of the stream.
    // Finish(0, End()) plays all that was written; Finish(ms, End() - ms) fades over the last of it.
    virtual void Finish(int fadeMs, Time from = 0) = 0;
    virtual void MuteFrom(Time /*heardAt*/) { }       // what is written for later isn't heard; 0: all is, again too
    virtual bool Hurry(Time /*by*/) { return false; } // all of it comes so much earlier, soon; false: that is too much
    virtual Time End() const = 0; // when the last byte written is heard; while held, as if it started now
    virtual Time TooLateBy() const { return 0; } // the last byte written; 0: the device can take it

    // All was written. `next`, of another format, begins at this one's end, and until then is held with it. False: the
    // device is open for less than that format needs.
    virtual bool GoOnWith(const std::shared_ptr<SoundStream>& /*next*/) { return false; }

    virtual bool IsUnheard() const { return false; } // for seconds now, since the machine has no device

    virtual void SetVolume(int hundredthsOfDecibel) = 0;  // -10000 to 0; ends a fade-in
    virtual void SetBalance(int hundredthsOfDecibel) = 0; // -10000 (left) to 10000 (right)
    virtual void SetSpeed(double rate) = 0;               // pitch follows
};

// Ends what still fades and closes the device, for one who needs it alone.
void CloseSoundDevice(const QString& device);

// Waits until the devices that the clock drives have been given all that was to be heard until now. For tests, which
// turn the clock.
void SettleSound();
