#include "audio/EqualizerPresets.h"

#include "core/EqualizerBands.h"

#include <cmath>

TEqualizerPresets::TEqualizerPresets(TTntRegistry& settings)
    : list(settings.OpenIdentity().Open("EqulizerList"))
{
}

void TEqualizerPresets::Apply(const QString& name) const
{
    if (!list.KeyExists(name))
        return;
    TEqualizerBands bands;
    for (size_t band = 0; band < bands.size(); band++)
        bands[band] = float(list.Open(name).ReadInteger(QString::number(band)));
    ApplyEqualizerBands(bands);
}

void TEqualizerPresets::Save(const QString& name) const
{
    const TEqualizerBands bands = CurrentEqualizer().Bands;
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
    return typed.replace('\\', ' ').replace("&", "&&").trimmed(); // a backslash would lead to a key below
}
