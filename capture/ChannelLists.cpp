#include "capture/ChannelLists.h"

#include "core/settings/TntRegistry.h"

static const char* KeyName(TChannelSource source)
{
    constexpr const char* names[] = { "WDMChList_Ant", "WDMChList_Cable", "WDMChList_HDTV" };
    return names[int(source)];
}

std::vector<TChannel> ReadChannelList(const TSettingsKey& identity, TChannelSource source)
{
    const TSettingsKey key = identity.Open(KeyName(source));
    std::vector<TChannel> channels;
    for (const QString& name : key.GetValueNames())
        channels.push_back({ name, key.ReadString(name) });
    return channels;
}

void WriteChannelList(const TSettingsKey& identity, TChannelSource source, const std::vector<TChannel>& channels)
{
    identity.DeleteKey(KeyName(source));
    const TSettingsKey key = identity.Open(KeyName(source));
    for (const TChannel& channel : channels)
        key.WriteString(channel.Name, channel.Value);
}
