// platform/filters/SoundRenderer.h
// Plays uncompressed sound on a device of the machine, each sample at its time.
#pragma once

#include "platform/graph/RendererFilter.h"
#include "platform/sound/SoundStream.h"

#include <stop_token>

inline constexpr Guid CLSID_DSoundRender = "{79376820-07D0-11CF-A24D-0020AFD79767}"_guid;

// The device on which a filter plays; to be set before the graph leaves the stopped state.
class ISoundTarget {
public:
    virtual ~ISoundTarget() = default;
    virtual void SetDevice(const QString& id) = 0; // see SoundDevices
};

class SoundRenderer : public RendererFilter, public IBasicAudio, public ISoundTarget {
public:
    SoundRenderer();
    ~SoundRenderer() override;
    Guid ClassId() const override { return CLSID_DSoundRender; }

    Result Pause() override;
    Result Run(Time start) override;

    Result SetVolume(int volume) override;
    int Volume() const override;
    Result SetBalance(int balance) override;
    int Balance() const override;
    void SetDevice(const QString& id) override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result SetInputType(const MediaType& type) override;
    Result Receive(SampleRef sample) override;
    void EndOfStream() override;
    void Interrupted() override;
    void Reset() override;

private:
    void Open(Time firstHeard);
    void Close(int fadeMs);
    void StartHearing();
    bool Write(std::span<const std::byte> bytes);
    bool WriteSilence(Time length);
    Time TimeOfBytes(size_t bytes) const; // in stream time
    size_t BytesOfTime(Time time) const;  // whole frames

    // Streaming thread.
    SoundFormat format;
    double drift = 0; // mean distance between the samples' times and their count

    mutable std::mutex soundLock; // held for moments only
    std::shared_ptr<SoundStream> sound;
    bool isHeard = false; // started, and not held since
    Time writtenTo = 0;   // stream time of the end of what was written
    std::stop_source interrupt;
    QString device;
    int volume = 0;
    int balance = 0;
};
