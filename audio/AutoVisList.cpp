/*
 * Stores the list as one key whose values are named 0, 1, 2 and so on, each packing an effect and
 * a preset into one integer.
 */
#include "audio/AutoVisList.h"

#include "core/settings/SettingsStore.h"

static constexpr auto keyName = "AutoVisList";

std::vector<TVisualChoice> ReadAutoVisList(const TSettingsKey& identity)
{
    const TSettingsKey key = identity.Open(keyName);
    std::vector<TVisualChoice> list(size_t(key.GetValueNames().size()));
    for (size_t i = 0; i < list.size(); i++) {
        // Effect 2 with preset 5 is stored as 2 * 65536 + 5 = 131077. The masks also drop the
        // copies of the sign bit that the shift brings in when the effect is above 0x7FFF.
        const int both = key.ReadInteger(QString::number(i));
        list[i] = { both >> 16 & 0xFFFF, both & 0xFFFF };
    }
    return list;
}

void WriteAutoVisList(const TSettingsKey& identity, const std::vector<TVisualChoice>& list)
{
    identity.DeleteKey(keyName); // the number of its values is the length of the list
    const TSettingsKey key = identity.Open(keyName);
    for (size_t i = 0; i < list.size(); i++)
        key.WriteInteger(QString::number(i), list[i].Effect << 16 | (list[i].Preset & 0xFFFF));
}
