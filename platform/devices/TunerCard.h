// A digital tuner as the kernel has it. One thread at a time.
// https://www.kernel.org/doc/html/latest/userspace-api/media/dvb/dvbapi.html
#pragma once

#include "platform/devices/Devices.h"
#include "platform/devices/TuningTable.h"
#include "platform/filters/Ffmpeg.h"

class TunerCard {
public:
    // Null: it is missing, forbidden or busy; `errno` says which. `system`: one of its networks, SYS_...
    static std::unique_ptr<TunerCard> Open(const QString& adapter, uint32_t system);
    ~TunerCard();

    void Tune(const Transponder& transponder); // what it sent until now is forgotten
    IAMTuner::TSignal Signal() const;          // at this moment

    // Waits a moment for what is broadcast: whole packets of a transport stream. Null and `isGone`: nothing will come
    // any more.
    PacketPtr Read(bool& isGone);

private:
    TunerCard(QString adapter, int frontend);
    void Receive();
    void EndReceiving();

    const QString adapter;
    const int frontend;
    int filter = -1, stream = -1;
};

std::optional<TDigitalTuner> LookAtTuner(const QString& adapter); // nothing: there is none
