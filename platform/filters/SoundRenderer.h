// Plays sound on a device of the machine, each sample at its time. Compressed sound goes to a receiver. Its speed is
// the rate of the segment: a filter that has stretched the sound already sends a rate of 1.
#pragma once

#include "platform/graph/RendererFilter.h"
#include "platform/sound/SoundStream.h"

#include <stop_token>

inline constexpr Guid CLSID_DSoundRender = "{79376820-07D0-11CF-A24D-0020AFD79767}"_guid;

constexpr int EC_SOUND_ENDING = 0x8001; // all of the item's sound was given to the device, which still plays it

// The device on which a filter plays; to be set before the graph leaves the stopped state.
class ISoundTarget {
public:
    virtual ~ISoundTarget() = default;
    virtual void SetDevice(const QString& id) = 0; // see SoundDevices
    // Where the machine's choice can't pass it to a receiver, and another device can.
    virtual void LetCompressedGoElsewhere(bool isAllowed) = 0;
    virtual bool LacksDevice() const = 0; // the machine has none
};

class SoundRenderer : public RendererFilter, public IBasicAudio, public ISoundTarget, public IStepping {
public:
    SoundRenderer();
    ~SoundRenderer() override;
    Guid ClassId() const override { return CLSID_DSoundRender; }

    Result Pause() override;
    Result Run(Time start) override;
    void StepTo(Time streamTime) override;

    Result SetVolume(int volume) override;
    int Volume() const override;
    Result SetBalance(int balance) override;
    int Balance() const override;
    void SetDevice(const QString& id) override;
    void StayOnDevice(); // while it is missing nothing is heard; else the usual one stands in
    void LetCompressedGoElsewhere(bool isAllowed) override;
    bool LacksDevice() const override;

    // What lies behind that position isn't heard, though it comes; 0: all is. A seek forgets it.
    void MuteFrom(Time position);

    // For two items without a gap, once this one's sound is ending: the samples of `next` follow at once. Its graph is
    // still stopped. It may pause then, so that the samples come, and runs when this one has ended. With itself: what
    // comes after the next seek follows. False: it has to begin by itself.
    bool GoOnWith(SoundRenderer& next);
    bool IsEnding() const;
    bool IsBound() const; // to an item before it, which hasn't played to its end

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result SetInputType(const MediaType& type) override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Interrupted() override;
    void Reset() override;
    void NewSegment(Time start, Time stop, double rate) override;

    // How many milliseconds the sound takes to come and to go. Here it is just enough to spare the ear a click.
    enum class Turn { Start, Pause, Seek, Stop };
    virtual int FadeFor(Turn turn);
    virtual int LongestFade() const { return 0; } // so much more is kept in hand

    // In the place of EndOfStream: the last of the sound fades, and is left to itself as that begins. False:
    // interrupted.
    bool FadeOverEnd(int fadeMs);

private:
    struct TJoint;
    void Open(Time firstHeard);
    std::shared_ptr<TJoint> TakeJoint();
    void Close(int fadeMs);
    void LetPlayOut();
    void StartHearing();
    Time NotHeardYet() const;
    void LeaveOutPassed();
    bool Write(std::span<const std::byte> bytes);
    bool WriteSilence(Time length);
    std::optional<QString> DeviceFor(const SoundFormat& wanted) const; // nothing: none takes it
    Result ReceiveBurst(Sample& sample);
    void FollowReceiver();
    void StayTogether();
    void AwaitLiveSound(Time length);
    bool Hurry(Time by);
    Time BehindClock() const;
    Time TimeOfBytes(size_t bytes) const; // in stream time
    size_t BytesOfTime(Time time) const;  // whole frames

    // Streaming thread.
    SoundFormat format;
    double speed = 1;
    bool isBehind = false; // whole samples are left out until their times are met
    Time missed = 0;       // so much in a row came too late for the device
    double drift = 0;      // mean distance between the samples' times and their count; of bursts: and the receiver's

    mutable std::mutex soundLock; // held for moments only
    std::shared_ptr<SoundStream> sound;
    bool isHeard = false;                // started, and not held since
    bool beginsItem = false;             // it starts with the item's first sample, and hasn't yet
    Time writtenFrom = 0, writtenTo = 0; // stream times of what was written
    size_t bytesWritten = 0;
    std::optional<Time> steppedTo; // in stream time: while it was paused, and since the last flush
    bool isEnding = false;         // that is all
    bool outlastsSeek = false;     // toPrevious, for it goes on with itself
    std::shared_ptr<TJoint> toNext, toPrevious;
    std::stop_source interrupt;
    QString device;
    bool mayGoElsewhere = false, mayStandIn = true;
    int volume = 0;
    int balance = 0;
};
