// Other people's picture filters, with the settings of the one that is marked.
#pragma once

#include "prefs/own/ConfigPlugInForm.h"

class QHBoxLayout;

class TConfigDScalerForm : public TConfigPlugInForm {
public:
    TConfigDScalerForm(TPlayer& player, TPageRows rows);

private:
    QString Folder() const override;
    QStringList Files() const override;
    std::vector<TModule> Modules() override;
    void MarkChanged() override;
    void LoadAgain() override;

    QHBoxLayout* place; // of the settings
};
