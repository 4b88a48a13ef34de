// Saves the equaliser's bands under a name, or deletes such a set.
#pragma once

#include "widgets/Dialog.h"

// What was typed becomes the bands' name. It asks before a set that is there is replaced.
void SaveEqualizerPreset(
    QObject* receiver, TSettingsStore& settings, const QString& typed, std::function<void(const QString& name)> saved);

class TEqualizerPresetForm : public TDialog {
public:
    enum TTask { Save, Delete };
    TEqualizerPresetForm(TSettingsStore& settings, TTask task, QWidget* owner);
};
