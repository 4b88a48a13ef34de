// The part that is repeated: its two points, how often, and how far it has come. Every change holds at once.
#pragma once

#include "engine/Player.h"
#include "widgets/Dialog.h"

class TTimeEdit;

class TRepeatMagForm : public TDialog, TPlayerListener {
public:
    explicit TRepeatMagForm(TPlayer& player);

    void RefreshRepeatInfo();

private:
    void keyPressEvent(QKeyEvent* event) override;
    void StatesChanged() override { RefreshRepeatInfo(); }
    void Heartbeat(bool) override { RefreshRepeatInfo(); }
    TTimeEdit* AddPoint(const char* name, const QString& label, Time TNowPlaying::*point);

    TPlayer& player;
    TTimeEdit* start;
    TTimeEdit* end;
    QSpinBox* count;
    QLabel* passes;
    QCheckBox* isOn;
};
