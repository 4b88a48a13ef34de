// Registers the player's own sources and readers (filterbase/BuiltInFilters.h), by where they get their bytes.
#pragma once

void RegisterNetworkSources(); // addresses and stations
void RegisterEngineSources();  // sources that decode by themselves
void RegisterAviSources();     // AVI files in any state, FLI and FLC, raw AC-3 and DTS
void RegisterArchiveReaders(); // files inside archives and disc images
void RegisterDiscReaders();    // tracks of CDs, title sets of DVDs
