#pragma once

class TSettingsStore;

// Makes the option groups of every room, so that each option can be found by its name.
void ListAllOptions(TSettingsStore& settings);
