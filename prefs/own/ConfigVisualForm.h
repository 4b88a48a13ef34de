// What is shown while music plays. Among the effects are those of others, with settings of their own.
#pragma once

#include "prefs/BaseConfigForm.h"

class QComboBox;

class TConfigVisualForm : public TBaseConfigForm {
public:
    TConfigVisualForm(TPlayer& player, TPageRows rows);

    void Refresh() override;

private:
    void AddEffects();

    QComboBox* effects;
    int effectCount = 0; // when they were listed
};
