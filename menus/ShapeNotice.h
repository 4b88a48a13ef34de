// A ratio, a rotation, a mirrored or grey picture, a single channel and removed voices that were chosen for one film
// hold for all later ones, and a device that plays nothing, two muted channels and no amplification also for songs. A
// message says so when they open.
#pragma once

#include "engine/Listeners.h"
#include "engine/Player.h"

class TShapeNotice : TPlayerListener {
public:
    explicit TShapeNotice(TPlayer& player)
        : TPlayerListener(player.Listeners)
        , player(player)
    {
    }

private:
    void ItemOpened() override;
    void ItemCloses() override { waits = false; }
    void Heartbeat(bool isSlow) override;
    QString Text() const;    // empty: the film is as it was made
    QString Silence() const; // empty: the item can be heard, or has no sound
    QString PictureEffects() const;

    TPlayer& player;
    bool waits = false; // for other messages, which matter more
};
