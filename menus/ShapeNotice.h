// A ratio or a rotation that was chosen for one film holds for all later ones. A message says so when they open.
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
    QString Text() const; // empty: the film has its own shape

    TPlayer& player;
    bool waits = false; // for other messages, which matter more
};
