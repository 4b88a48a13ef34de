/*
 * Carries what a digital tuner receives into an output pin, while other threads may ask for
 * another frequency. `Tune` only records a numbered wish under `wishLock`; the next `Read` on the
 * reading thread sees that the number differs from `tuned` and passes the wish to the card. At
 * intervals that thread also measures the signal and wakes whoever waits in `AwaitSignal`. The
 * card serves one thread at a time, so only the reading thread touches it.
 */
#include "platform/devices/TunerSource.h"

#include "platform/graph/Formats.h"

namespace {

// A tuner that hasn't found anything by then won't.
constexpr Time toLock = 2 * second;
constexpr Time between = 100 * millisecond, onceLocked = second; // measurements

MediaType TransportStream()
{
    MediaType type;
    type.major = MEDIATYPE_Stream;
    type.subtype = MEDIASUBTYPE_MPEG2_TRANSPORT;
    return type;
}

} // namespace

TunerSource::TunerSource(std::unique_ptr<TunerCard> card)
    : card(std::move(card))
    , pin(AddPin("Transport Stream", { TransportStream() }))
{
}

TunerSource::~TunerSource() { Halt(); }

void TunerSource::Tune(const Transponder& transponder)
{
    std::lock_guard hold(wishLock);
    wish = transponder;
    wishes++;
    signal = {};
}

IAMTuner::TSignal TunerSource::LastSignal() const
{
    std::lock_guard hold(wishLock);
    return signal;
}

IAMTuner::TSignal TunerSource::AwaitSignal(std::stop_token stop)
{
    constexpr auto glance = std::chrono::milliseconds(20);
    const Time end = MachineTime() + 2 * toLock;
    std::unique_lock hold(wishLock);
    const int mine = wishes;
    // A newer wish ends the wait with an empty signal, since any answer would belong to another
    // frequency.
    while (!signal.IsMeasured && wishes == mine && !stop.stop_requested() && MachineTime() < end)
        measured.wait_for(hold, glance);
    return wishes == mine ? signal : IAMTuner::TSignal();
}

PacketPtr TunerSource::ReadNow(bool& isGone)
{
    bool isAnew = false; // what flows later goes on from here
    return Read(isGone, isAnew);
}

PacketPtr TunerSource::Read(bool& isGone, bool& isAnew)
{
    std::optional<Transponder> next;
    {
        std::lock_guard hold(wishLock);
        // Several wishes between two reads collapse into the last: if `tuned` is 3 and `wishes` 5,
        // only the newest is sent.
        if (std::exchange(tuned, wishes) != wishes)
            next = wish;
    }
    if (next) {
        card->Tune(*next);
        tunedAt = lookAt = MachineTime();
        isFirst = true;
    }
    PacketPtr packet = card->Read(isGone);
    isAnew = packet && std::exchange(isFirst, false);
    if (MachineTime() >= lookAt)
        Measure();
    return packet;
}

void TunerSource::Measure()
{
    const Time now = MachineTime();
    const IAMTuner::TSignal found = card->Signal();
    lookAt = now + (found.IsPresent ? onceLocked : between);
    std::lock_guard hold(wishLock);
    // Drops a measurement made for an older wish, and an absence within 2 s of tuning, as the
    // tuner may still be locking.
    if (tuned != wishes || (!found.IsPresent && now < tunedAt + toLock))
        return;
    signal = found;
    measured.notify_all();
}

void TunerSource::Capture(std::stop_token stop)
{
    while (!stop.stop_requested()) {
        bool isGone = false, isAnew = false;
        if (PacketPtr packet = Read(isGone, isAnew)) {
            packet->pts = MachineTime();
            packet->flags |= AV_PKT_FLAG_KEY;
            pin.Put(std::move(packet), isAnew);
        } else if (isGone) {
            ReportLoss();
            return;
        }
    }
}
