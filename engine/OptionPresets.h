// engine/OptionPresets.h
// Sets of options that are chosen for an item by themselves: by its name before it opens, by its picture afterwards.
#pragma once

#include <QString>

class TTntRegistry;
struct TNowPlaying;

// The name of the first one that fits, by the order that a person gave them; empty: none.
QString PresetBeforeOpen(TTntRegistry& settings, const QString& fileName);
QString PresetAfterOpen(TTntRegistry& settings, const TNowPlaying& now, bool usesStoredSize);
