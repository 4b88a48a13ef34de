// Whole sets of options. A person chooses one, or an item does: by its name before it opens, by its picture afterwards.
// `TOpening::SelectOptionPreset` changes over.
#pragma once

#include <QStringList>

class TSettingsStore;
struct TNowPlaying;

inline constexpr auto BasePreset = "_*_"; // the name of the set that has none

QStringList OptionPresetNames(TSettingsStore& settings); // in the order that a person gave them
QString CurrentOptionPreset(TSettingsStore& settings);

// The name of the first one that fits, by the order that a person gave them; empty: none.
QString PresetBeforeOpen(TSettingsStore& settings, const QString& fileName);
QString PresetAfterOpen(TSettingsStore& settings, const TNowPlaying& now, bool usesStoredSize);
