// capture/television/Television.h
// Watching a camera, a TV card or a digital tuner: which one, which channel, and how good the signal is.
#pragma once

#include "engine/Listeners.h"
#include "engine/Player.h"
#include "platform/devices/DeviceRoles.h"

class TTelevision : TPlayerListener {
public:
    explicit TTelevision(TPlayer& player);
    ~TTelevision() override;

private:
    TPlayer& player;
};
