// What a new user finds in the settings, and in the folder for their own things.
#pragma once

#include <QVariantHash>

class TSettingsStore;

void InstallFirstSettings(TSettingsStore& settings); // at every start, whose day and program it notes

QVariantHash FirstOptionValues(); // those of its values that are options, by their names
