// The modules that play formats of their own, and those that add something else to the player.
#pragma once

#include "engine/Player.h"
#include "prefs/own/ConfigPlugInForm.h"

class TConfigLoadedPlugInForm : public TConfigPlugInForm, TPlayerListener {
public:
    TConfigLoadedPlugInForm(TPlayer& player, TPageRows rows)
        : TConfigPlugInForm(player, rows)
        , TPlayerListener(player.Listeners)
    {
    }

private:
    void StatesChanged() override // they are loaded in their own time
    {
        if (isVisible())
            Refresh();
    }
};

class TConfigInputPlugInForm : public TConfigLoadedPlugInForm {
    using TConfigLoadedPlugInForm::TConfigLoadedPlugInForm;
    QString Folder() const override;
    QStringList Files() const override;
    std::vector<TModule> Modules() override;
    void LoadAgain() override;
};

class TConfigGeneralPlugInForm : public TConfigLoadedPlugInForm {
    using TConfigLoadedPlugInForm::TConfigLoadedPlugInForm;
    QString Folder() const override;
    QStringList Files() const override;
    std::vector<TModule> Modules() override;
    void LoadAgain() override;

    bool hasTriedEncoders = false;
};
