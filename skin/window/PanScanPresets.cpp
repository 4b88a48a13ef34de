#include "skin/window/PanScanPresets.h"

#include "core/settings/SettingsStore.h"
#include "core/texts/MessageTable.h"

constexpr TMessageArray panScanPresetName { "PanScanPresetName", "Default", "Stretch vertically to 16:9 TV",
    "Stretch vertically more than 16:9 TV", "Zoom less than Widescreen", "Zoom to Widescreen",
    "Zoom to Ultra-Widescreen" };

static const QString listName = QStringLiteral("PanScanList");

QString NewPanScanPresetName() { return QStringLiteral("New name"); }

std::vector<TPanScanPreset> ReadPanScanPresets(TSettingsStore& settings)
{
    std::vector<TPanScanPreset> presets;
    const TSettingsKey list = settings.OpenIdentity().Open(listName);
    for (const QString& name : list.GetKeyNames()) {
        const TSettingsKey key = list.Open(name);
        presets.push_back({ key.ReadOptionString("name", NewPanScanPresetName()),
            { key.ReadInteger("x"), key.ReadInteger("y"), key.ReadInteger("w"), key.ReadInteger("h") } });
    }
    if (!presets.empty())
        return presets;

    constexpr TPanScan usual[] = { { 0, 0, 0, 0 }, { 0, -17, 0, 34 }, { 0, -35, 0, 70 }, { -7, -7, 14, 14 },
        { -17, -17, 34, 34 }, { -37, -37, 74, 74 } };
    for (const TPanScan& margins : usual)
        presets.push_back({ panScanPresetName[int(presets.size())], margins });
    WritePanScanPresets(settings, presets);
    return presets;
}

void WritePanScanPresets(TSettingsStore& settings, const std::vector<TPanScanPreset>& presets)
{
    settings.OpenIdentity().DeleteKey(listName);
    int number = 0;
    for (const auto& [name, margins] : presets) {
        const TSettingsKey key = settings.OpenIdentity().Open(listName).Open(QString::number(number++));
        key.WriteString("name", name);
        key.WriteInteger("x", margins.X);
        key.WriteInteger("y", margins.Y);
        key.WriteInteger("w", margins.Width);
        key.WriteInteger("h", margins.Height);
    }
}
