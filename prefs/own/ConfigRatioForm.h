// Margins, and the ratios of a person's own to which the picture can be padded or cut.
#pragma once

#include "prefs/BaseConfigForm.h"

class QListWidget;

class TConfigRatioForm : public TBaseConfigForm {
public:
    TConfigRatioForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override;
    QStringList OptionNames() const override;

private:
    std::vector<QSizeF> Ratios() const;
    void StoreRatios(const std::vector<QSizeF>& ratios);
    void Remove(int index);

    QListWidget* list;
    QPushButton* removeButton;
};
