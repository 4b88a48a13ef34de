// The modules that change sound, and those that change pictures.
#pragma once

#include "prefs/own/ConfigPlugInForm.h"

class TConfigAudioPlugInForm : public TConfigPlugInForm {
public:
    using TConfigPlugInForm::TConfigPlugInForm;

private:
    QStringList Files() const override;
    std::vector<TModule> Modules() override;
};

class TConfigVideoPlugInForm : public TConfigPlugInForm {
public:
    using TConfigPlugInForm::TConfigPlugInForm;

private:
    QStringList Files() const override;
    std::vector<TModule> Modules() override;
};
