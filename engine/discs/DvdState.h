// Where a DVD stands, while it plays and afterwards: "BookMark.DVD" remembers one disc, which is known again by its
// contents.
#pragma once

#include "engine/Listeners.h"
#include "engine/Player.h"

#include <QTimer>

class TDvdState : TPlayerListener {
public:
    explicit TDvdState(TPlayer& player);

private:
    void ItemOpened() override; // the disc goes on, if the person wants it so
    void ItemCloses() override;
    void Heartbeat(bool isSlow) override; // follows the title that plays

    void NotePlace();            // in case the player doesn't come to its end
    bool PlaysWithMenus() const; // else it is a single title, which begins anew each time
    bool SaveDvdState(const QString& fileName) const;
    void LoadDvdState(const QString& fileName, int mode);

    TPlayer& player;
    QTimer placeTimer;
    Time notedPlace = -1;
};
