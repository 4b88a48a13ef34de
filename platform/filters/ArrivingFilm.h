// A film from a server that gives no parts of it: its bytes come in order, and what has come can be sought.
#pragma once

#include "platform/filters/Container.h"

class ArrivingFilm : public Container {
public:
    using Container::Container;
    PacketPtr Read() override;

protected:
    int ReadPacket(AVPacket& packet) override;
    void ForgetRead() override;
    Time SkimTo(Time position, Time from) override;
};
