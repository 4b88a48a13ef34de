// The modules that change sound, and those that change pictures.
#pragma once

#include "filterbase/PlugInModule.h"
#include "prefs/own/ConfigPlugInForm.h"

class TConfigAudioPlugInForm : public TConfigPlugInForm {
public:
    using TConfigPlugInForm::TConfigPlugInForm;

private:
    QString Folder() const override;
    // The picture page looks for the same prefix, so the folder option decides which files each
    // page finds.
    QStringList Files() const override { return FindPlugIns(Folder(), u"dsp_"); }
    std::vector<TModule> Modules() override;
};

// Differs from the sound page in its folder option and module type; the rows are built the same
// way.
class TConfigVideoPlugInForm : public TConfigPlugInForm {
public:
    using TConfigPlugInForm::TConfigPlugInForm;

private:
    QString Folder() const override;
    QStringList Files() const override { return FindPlugIns(Folder(), u"dsp_"); }
    std::vector<TModule> Modules() override;
};
