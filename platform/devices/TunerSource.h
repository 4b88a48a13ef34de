// The source of a digital tuner: everything that is broadcast on one frequency. The capturing thread tunes; before
// anything flows, `ReadNow` does.
#pragma once

#include "platform/devices/LiveSource.h"
#include "platform/devices/TunerCard.h"

inline constexpr Guid CLSID_DigitalTuner = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E22}"_guid;

class TunerSource : public LiveSource, public IStreamPreview {
public:
    explicit TunerSource(std::unique_ptr<TunerCard> card);
    ~TunerSource() override;
    Guid ClassId() const override { return CLSID_DigitalTuner; }

    // From any thread.
    void Tune(const Transponder& transponder);
    IAMTuner::TSignal LastSignal() const;                // not measured, until it is clear what is there
    IAMTuner::TSignal AwaitSignal(std::stop_token stop); // of what was asked for last

    PacketPtr ReadNow(bool& isGone) override;
    bool IsSilent() const override { return LastSignal().IsMeasured && !LastSignal().IsPresent; }

private:
    void Capture(std::stop_token stop) override;
    PacketPtr Read(bool& isGone, bool& isAnew); // isAnew: the first since it was tuned
    void Measure();

    const std::unique_ptr<TunerCard> card;
    LivePin& pin;

    // The capturing thread's, or with the stream stopped.
    int tuned = 0; // which of the wishes
    Time tunedAt = 0, lookAt = 0;
    bool isFirst = false; // nothing has come since then

    mutable std::mutex wishLock;
    std::condition_variable measured;
    std::optional<Transponder> wish; // guarded by wishLock, as the next
    int wishes = 0;
    IAMTuner::TSignal signal;
};
