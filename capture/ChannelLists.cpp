/*
 * Stores each source's channels under a settings key of its own, one value per channel: the value
 * is named by the channel's number, and its text is the name, the separator and the standard.
 */
#include "capture/ChannelLists.h"

#include "core/settings/SettingsStore.h"
#include "core/texts/TextRoutines.h"

static constexpr QChar separator(1);

static const char* KeyName(TChannelSource source)
{
    // Indexed by TChannelSource, so both must keep the same order.
    constexpr const char* names[] = { "WDMChList_Ant", "WDMChList_Cable", "WDMChList_HDTV" };
    return names[int(source)];
}

std::vector<TChannel> ReadChannelList(const TSettingsKey& identity, TChannelSource source)
{
    const TSettingsKey key = identity.Open(KeyName(source));
    std::vector<TChannel> channels;
    for (const QString& number : key.GetValueNames()) {
        // A value name that is no number still gives a channel, with number 0; a text without a
        // separator leaves name and standard at their defaults.
        TChannel& channel = channels.emplace_back(TChannel { ParseInteger(number).value_or(0) });
        const QString value = key.ReadString(number);
        if (const qsizetype end = value.indexOf(separator); end >= 0) {
            channel.Name = value.left(end);
            channel.Standard = ParseInteger(value.mid(end + 1)).value_or(0);
        }
    }
    return channels;
}

void WriteChannelList(const TSettingsKey& identity, TChannelSource source, const std::vector<TChannel>& channels)
{
    // Without this, channels that are gone from the list would keep their old values.
    identity.DeleteKey(KeyName(source));
    const TSettingsKey key = identity.Open(KeyName(source));
    for (const TChannel& channel : channels)
        key.WriteString(QString::number(channel.Number), channel.Name + separator + QString::number(channel.Standard));
}
