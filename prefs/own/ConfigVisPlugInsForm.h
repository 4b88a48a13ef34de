// The visualisations of others: their modules, of which one of each file runs.
#pragma once

#include "prefs/own/ConfigPlugInForm.h"

class TConfigVisPlugInsForm : public TConfigPlugInForm {
public:
    TConfigVisPlugInsForm(TPlayer& player, TPageRows rows)
        : TConfigPlugInForm(player, rows)
    {
    }

private:
    QString Folder() const override;
    QStringList Files() const override;
    std::vector<TModule> Modules() override;
    void LoadAgain() override;
};
