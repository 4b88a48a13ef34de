// forms/tools/EqulizerPresetForm.h
// Saves the equaliser's bands under a name, or deletes such a set.
#pragma once

#include "widgets/Dialog.h"

class TEqulizerPresetForm : public TDialog {
public:
    enum TTask { Save, Delete };
    TEqulizerPresetForm(TTntRegistry& settings, TTask task, QWidget* owner);
};
