// The skin that is worn, and how.
#pragma once

#include "prefs/BaseConfigForm.h"

class QListWidget;

class TConfigSkinForm : public TBaseConfigForm {
public:
    TConfigSkinForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override;
    QStringList OptionNames() const override { return TBaseConfigForm::OptionNames() << "SkinFolder"; }

private:
    QListWidget* skins;
};
