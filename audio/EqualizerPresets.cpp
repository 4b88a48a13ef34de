/*
 * Keeps the equaliser's presets in the settings, as one key for each name with one whole number
 * for each band, counted from 0. Installing fills these keys from the built-in table, while
 * applying and saving carry the bands between a key and the running equaliser. Names serve as keys
 * just as they are given, so typed text should pass through NameFor first.
 */
#include "audio/EqualizerPresets.h"

#include "core/EqualizerBands.h"

#include <cmath>

namespace {

// Ten bands from 80 Hz to 16 kHz, -100 to 100 each.
struct TPreset {
    const char* Name;
    int Bands[10];
};
constexpr TPreset presets[] = {
    { "(Default)", { 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 } },
    { "Classical", { 0, 0, 0, 0, 0, 10, -40, -40, -40, -50 } },
    { "Club", { 0, 0, 10, 20, 20, 20, 10, 0, 0, 0 } },
    { "Dance", { 50, 40, 20, -5, 0, -20, -30, -20, 0, 0 } },
    { "Full Bass", { 50, 50, 50, 30, 10, -10, -30, -50, -50, -50 } },
    { "Full Bass && Treble", { 30, 20, 0, -30, -20, 10, 40, 50, 50, 50 } },
    { "Full Treble", { -50, -50, -50, -20, 10, 50, 80, 80, 80, 90 } },
    { "Laptop", { 15, 50, 25, -20, -10, 5, 15, 30, 50, 60 } },
    { "Large Hall", { 50, 50, 30, 20, 0, -20, -30, -30, 0, 0 } },
    { "Live", { -30, 0, 10, 15, 20, 20, 10, 5, 5, 0 } },
    { "Loudness", { 90, 70, 50, 20, 0, 10, 20, 50, 70, 90 } },
    { "Party", { 30, 30, 0, 0, 0, 0, 0, 0, 30, 30 } },
    { "Pop", { -10, 15, 25, 25, 15, -10, -20, -20, -10, -10 } },
    { "Reggae", { 0, 0, -5, -30, 0, 30, 30, 0, 0, 0 } },
    { "Rock", { 40, 30, -30, -40, -20, 20, 40, 40, 40, 40 } },
    { "Ska", { -10, -20, -10, 0, 10, 20, 30, 35, 30, 25 } },
    { "Soft", { 15, 5, -5, -15, -5, 15, 30, 40, 45, 50 } },
    { "Soft Rock", { 15, 15, 10, -5, -15, -25, -15, -5, 10, 30 } },
    { "Techno", { 30, 30, 0, -30, -20, 0, 20, 30, 30, 20 } },
};

} // namespace

void InstallEqualizerPresets(TSettingsStore& settings, bool force)
{
    const TSettingsKey list = settings.OpenIdentity().Open("EqulizerList");
    // A single preset of any name is enough to keep the built-in ones from being written, so
    // deleted ones don't come back one by one. With force, only presets with built-in names are
    // overwritten, and others stay.
    if (!force && !list.GetKeyNames().isEmpty())
        return;
    for (const TPreset& preset : presets) {
        const TSettingsKey key = list.Open(preset.Name);
        for (int band = 0; band < 10; band++)
            key.WriteInteger(QString::number(band), preset.Bands[band]);
    }
}

TEqualizerPresets::TEqualizerPresets(TSettingsStore& settings)
    : list(settings.OpenIdentity().Open("EqulizerList"))
{
}

void TEqualizerPresets::Apply(const QString& name) const
{
    if (!list.KeyExists(name))
        return;
    TEqualizerBands bands;
    // All bands are gathered first, so that the equaliser gets the whole set in one call.
    for (size_t band = 0; band < bands.size(); band++)
        bands[band] = float(list.Open(name).ReadInteger(QString::number(band)));
    ApplyEqualizerBands(bands);
}

void TEqualizerPresets::Save(const QString& name) const
{
    // One copy is taken before writing, so that the stored bands belong together even if the
    // equaliser changes meanwhile.
    const TEqualizerBands bands = CurrentEqualizer().Bands;
    // Fractions are lost in storing: 12.6 is saved as 13 and comes back as that.
    for (size_t band = 0; band < bands.size(); band++)
        list.Open(name).WriteInteger(QString::number(band), int(std::lrint(bands[band])));
}

void TEqualizerPresets::Delete(const QString& name) const
{
    if (!name.isEmpty()) // that would be the list itself
        list.DeleteKey(name);
}

QString TEqualizerPresets::NameFor(QString typed)
{
    // Trimming comes last, so that spaces made from backslashes at either end go as well: "\Rock &
    // Roll" becomes "Rock && Roll". Text of nothing but backslashes and spaces comes back empty.
    return typed.replace('\\', ' ').replace("&", "&&").trimmed(); // a backslash would lead to a key below
}
