// engine/discs/DvdState.h
// Where a DVD was left, in "BookMark.DVD". It remembers one disc, and knows it again by its contents.
#pragma once

#include "engine/Listeners.h"
#include "engine/Player.h"

class TDvdState : TPlayerListener {
public:
    explicit TDvdState(TPlayer& player);

private:
    void ItemOpened() override; // the disc goes on, if the person wants it so
    void ItemCloses() override;

    bool PlaysWithMenus() const; // else it is a single title, which begins anew each time
    bool SaveDvdState(const QString& fileName) const;
    void LoadDvdState(const QString& fileName, int mode);

    TPlayer& player;
};
