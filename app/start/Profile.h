// Whose settings this start uses, and which set of them: decided before anything else is read. A distributor may
// decide it in "Autorun.inf", which is looked up in the user's folder and among what the player ships.
#pragma once

#include "core/settings/IniFile.h"

#include <QVariantHash>

class TSettingsStore;

class TProfile {
public:
    TProfile();

    QString RegistryKey = "\\Software\\Vantorel\\";
    QString IdentfyKey = "VTL2.0";
    QString InsertNextMsg; // not empty: the media beside the program play from the start

    // Chooses the set of options that was chosen last.
    void SelectSettingsProfile(TSettingsStore& settings) const;

    // What the distributor forces, and what he only proposes.
    void WriteOptions(TSettingsStore& settings) const;
    QVariantHash Proposals() const; // both, by the names of the options
    void LoadAutorunUrls() const;   // his web addresses, after every language file

    // Temporary settings are forgotten at the start and at the end.
    void ForgetTemporary(TSettingsStore& settings) const;

    // Only one window opens for this user; the first start of all is free to have its own.
    static bool IsSingleInstance(TSettingsStore& settings);

private:
    TIniFile autorun;
    bool isTemporary = false;
};
