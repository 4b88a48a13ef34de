// Where the player's own decoder sends what it decodes: for each family of codecs, and for all of them. A film that
// plays follows at once.
#pragma once

#include "prefs/BaseConfigForm.h"

class QComboBox;

class TAudioCodecPropForm : public TBaseConfigForm {
public:
    TAudioCodecPropForm(TPlayer& player, TPageRows rows);

    QStringList OptionNames() const override;

protected:
    std::vector<TOptionRow*> OptionsNamed(const QString& name) const override;

private:
    QComboBox* familyChoice;
};
