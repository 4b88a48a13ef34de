// The named ways to pan and scan, which all sets of options share.
#pragma once

#include "skin/window/VideoGeometry.h"

#include <QString>

#include <vector>

class TSettingsStore;

struct TPanScanPreset {
    QString Name;
    TPanScan Margins;
};

std::vector<TPanScanPreset> ReadPanScanPresets(
    TSettingsStore& settings); // the six usual ones are stored where none are
void WritePanScanPresets(TSettingsStore& settings, const std::vector<TPanScanPreset>& presets);

QString NewPanScanPresetName();
