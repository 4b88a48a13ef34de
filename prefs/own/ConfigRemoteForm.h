// The servers of remote controls, and how the player stands with them.
#pragma once

#include "prefs/BaseConfigForm.h"

class TConfigRemoteForm : public TBaseConfigForm {
public:
    TConfigRemoteForm(TPlayer& player, TPageRows rows);

    void Refresh() override;

private:
    QLabel* state;
    QPushButton* again;
};
