// A page of the options that each slot of subtitles has for itself. All such pages show the same slot.
#pragma once

#include "prefs/BaseConfigForm.h"

class QCheckBox;
class QComboBox;

class TConfigSlotForm : public TBaseConfigForm {
public:
    TConfigSlotForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override;
    QStringList OptionNames() const override;

protected:
    std::vector<TOptionRow*> OptionsNamed(const QString& name) const override;
    bool IsInUse(const TPageRow& row) const override;

private:
    int Slot() const;

    QComboBox* slotChoice;
    QCheckBox* likeFirst;
};
