// Saves the equaliser's bands under a name, or deletes such a set.
#pragma once

#include "widgets/Dialog.h"

// What was typed becomes the bands' name. It asks before a set that is there is replaced.
void SaveEqualizerPreset(
    QObject* receiver, TTntRegistry& settings, const QString& typed, std::function<void(const QString& name)> saved);

class TEqulizerPresetForm : public TDialog {
public:
    enum TTask { Save, Delete };
    TEqulizerPresetForm(TTntRegistry& settings, TTask task, QWidget* owner);
};
