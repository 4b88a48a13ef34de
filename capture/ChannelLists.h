// The television channels that a person keeps, in their order. They hold for every set of options.
#pragma once

#include <QString>

#include <vector>

class TSettingsKey;

enum class TChannelSource { Antenna, Cable, Hdtv };

struct TChannel {
    int Number = 0;
    QString Name = {}; // empty: it has none
    int Standard = 0;  // its place in AnalogStandardNames, from 1; 0: as the device has it

    bool operator==(const TChannel&) const = default;
};

// As channel managers have always stored them: "7" is "News", a separator and "1".
std::vector<TChannel> ReadChannelList(const TSettingsKey& identity, TChannelSource source);
void WriteChannelList(const TSettingsKey& identity, TChannelSource source, const std::vector<TChannel>& channels);
