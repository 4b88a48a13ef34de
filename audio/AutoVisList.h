// The visuals that a person has chosen to be shown in turn. They hold for every set of options.
#pragma once

#include <vector>

class TSettingsKey;

struct TVisualChoice {
    int Effect = 0, Preset = 0; // 16 bits each
    bool operator==(const TVisualChoice&) const = default;
};

std::vector<TVisualChoice> ReadAutoVisList(const TSettingsKey& identity);
void WriteAutoVisList(const TSettingsKey& identity, const std::vector<TVisualChoice>& list);
