// Edits the list of pan-and-scan presets. Nothing is stored before OK.
#pragma once

#include "skin/window/PanScanPresets.h"
#include "widgets/Dialog.h"

#include <array>

class QListWidget;

class TPanScanPresetForm : public TDialog {
public:
    TPanScanPresetForm(QWidget* owner, TSettingsStore& settings);

private:
    void ShowChosen();
    void TakeFields();
    void Add();
    void Delete();

    std::vector<TPanScanPreset> presets; // one for each row of the list
    QListWidget* list;
    QLineEdit* name;
    std::array<QSpinBox*, 4> numbers;
};
