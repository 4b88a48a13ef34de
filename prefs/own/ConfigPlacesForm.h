// The five places of a person's own, as a table of numbers.
#pragma once

#include "prefs/BaseConfigForm.h"

class QSpinBox;

class TConfigPlacesForm : public TBaseConfigForm {
public:
    TConfigPlacesForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override;
    QStringList OptionNames() const override;

private:
    std::vector<QSpinBox*> fields; // each has its option's name
};
