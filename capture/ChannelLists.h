// capture/ChannelLists.h
// The television channels that a person keeps, in their order. They hold for every set of options.
#pragma once

#include <QString>

#include <vector>

class TSettingsKey;

enum class TChannelSource { Antenna, Cable, Hdtv };

struct TChannel {
    QString Name, Value;
    bool operator==(const TChannel&) const = default;
};

std::vector<TChannel> ReadChannelList(const TSettingsKey& identity, TChannelSource source);
void WriteChannelList(const TSettingsKey& identity, TChannelSource source, const std::vector<TChannel>& channels);
