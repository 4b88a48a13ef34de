// The named sets of the equaliser's bands, which all profiles share. A name is written as in a menu: "&&" for "&".
#pragma once

#include "core/settings/SettingsStore.h"

// The built-in ones, when there are none; with `force` those that were changed are as they came.
void InstallEqualizerPresets(TSettingsStore& settings, bool force);

class TEqualizerPresets {
public:
    explicit TEqualizerPresets(TSettingsStore& settings);

    QStringList Names() const { return list.GetKeyNames(); }
    void Apply(const QString& name) const; // the bands stay when there is no such set
    void Save(const QString& name) const;  // the bands as they are now
    void Delete(const QString& name) const;

    static QString NameFor(QString typed);
    static QString PlainName(QString name) { return name.replace("&&", "&"); }

private:
    TSettingsKey list;
};
