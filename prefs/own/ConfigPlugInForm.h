// Pages that list other people's modules: which of them are on, what they show of their own, and why one doesn't work.
#pragma once

#include "prefs/BaseConfigForm.h"

class QTreeWidget;

class TConfigPlugInForm : public TBaseConfigForm {
public:
    TConfigPlugInForm(TPlayer& player, TPageRows rows);

    void Refresh() override;
    void RestoreDefaults() override; // all are off

protected:
    struct TModule {
        QString FileName, Title;
        bool IsOn = false;
        std::function<void(bool)> Switch = {}; // unset: it can't be switched
        std::function<void()> Configure = {};  // unset: it has no settings of its own
    };
    virtual QString Folder() const = 0;    // for such modules
    virtual QStringList Files() const = 0; // that may hold some
    virtual std::vector<TModule> Modules() = 0;
    virtual void MarkChanged() { }
    virtual void LoadAgain() { } // what has failed
    int Marked() const;          // among the modules; -1: none

private:
    void ShowList();
    void EnableButtons();
    void TryAgain();

    struct TFailure {
        QString FileName, Why;
        bool operator==(const TFailure&) const = default;
    };
    std::vector<TFailure> Failures() const;

    QTreeWidget* list;
    std::vector<TModule> modules;
    std::vector<TFailure> failures; // below the modules
};
