// Goes to a time that a person types.
#pragma once

#include "engine/Player.h"
#include "widgets/Dialog.h"

class TPlayPositionForm : public TDialog, TPlayerListener {
public:
    explicit TPlayPositionForm(TPlayer& player);

private:
    void Heartbeat(bool) override { Refresh(); }
    void Refresh();

    TPlayer& player;
    QLabel* played;
};
