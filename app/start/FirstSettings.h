// app/start/FirstSettings.h
// What a new user finds in the settings, and in the folder for their own things.
#pragma once

class TTntRegistry;

void InstallFirstSettings(TTntRegistry& settings); // at every start, whose day and program it notes

// The equaliser's presets, when there are none; with `force` those that were changed are as they came.
void InstallEqualizerPresets(TTntRegistry& settings, bool force);
