// Whose settings this start uses, and which set of them: decided before anything else is read. A distributor may
// decide it in "Autorun.inf", which is looked up in the user's folder and among what the player ships.
#pragma once

#include "core/settings/MemWideIniFile.h"

#include <QVariantHash>

class TTntRegistry;

class TProfile {
public:
    TProfile();

    QString RegistryKey = "\\Software\\Vantorel\\";
    QString IdentfyKey = "VTL2.0";
    QString InsertNextMsg; // not empty: the media beside the program play from the start

    // Chooses the set of options that was chosen last.
    void SelectSettingsProfile(TTntRegistry& settings) const;

    // What the distributor forces, and what he only proposes.
    void WriteOptions(TTntRegistry& settings) const;
    QVariantHash Proposals() const; // both, by the names of the options
    void LoadAutorunUrls() const;   // his web addresses, after every language file

    // Temporary settings are forgotten at the start and at the end.
    void ForgetTemporary(TTntRegistry& settings) const;

    // Only one window opens for this user; the first start of all is free to have its own.
    static bool IsSingleInstance(TTntRegistry& settings);

private:
    TMemWideIniFile autorun;
    bool isTemporary = false;
};
