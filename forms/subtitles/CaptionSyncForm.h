// Shifts all subtitles, or one class of the current track, by a number of milliseconds.
#pragma once

#include "widgets/Dialog.h"

struct TPlayer;

class TCaptionSyncForm : public TDialog {
public:
    explicit TCaptionSyncForm(TPlayer& player, QWidget* owner = nullptr); // null: the main window

    void OnlyAsk(); // it stores nothing: the caller reads AppliedShift when it is accepted

    int AppliedShift = 0; // ms

private:
    void ShowShift();
    void Apply();

    TPlayer& player;
    QComboBox* classes;
    QSpinBox* shift;
};
