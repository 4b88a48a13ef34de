/*
 * Translates between the stored numbers and the devices they mean. Keep writes a line for each
 * chosen number and ReadKept reads it back. Numbered gives kept devices their old numbers before
 * the rest fill the gaps. IdOf goes to the stored lines first, and asks the machine only for a
 * number they lack.
 */
#include "engine/builder/SoundDeviceOptions.h"

#include "core/texts/MessageTable.h"

#include <set>

namespace {

constexpr TMessage defaultDevice { "CfgDefSndRenMsg", "기본 소리 장치" };
constexpr TMessage decodedSilence { "UncompNullRenderer", "소리 출력 안 함(압축 풀기)" };
constexpr TMessage rawSilence { "CompNullRenderer", "소리 출력 안 함(압축된 그대로)" };

std::map<int, SoundDevice> ReadKept(const QString& lines)
{
    std::map<int, SoundDevice> kept;
    // Takes everything behind the second tab as the name, so a tab in a name survives.
    for (const QString& line : lines.split('\n', Qt::SkipEmptyParts))
        kept[line.section('\t', 0, 0).toInt()] = { line.section('\t', 1, 1), line.section('\t', 2) };
    // Number 0 is never stored; it also comes from text that is no number.
    kept.erase(0);
    return kept;
}

} // namespace

QString TNumberedDevice::Text() const
{
    static constexpr TMessage missing { "SoundDeviceMissingMsg", "%s (연결되지 않음)" };
    return id.isEmpty() ? defaultDevice.Text() : IsMissing ? missing.With(name) : name;
}

// Say the usual device, A and B are present, and B is kept as 1. Then B is 1, the usual one gets
// 0, A gets 2, and the two silent ones get 3 and 4.
std::map<int, TNumberedDevice> TSoundDeviceOptions::Numbered(std::vector<SoundDevice> present) const
{
    if (present.empty())
        return {};
    present.push_back({ QString::fromUtf16(DecodedSilence), decodedSilence.Text() });
    present.push_back({ QString::fromUtf16(RawSilence), rawSilence.Text() });
    std::map<int, TNumberedDevice> numbered;
    for (const auto& [number, device] : ReadKept(SoundDeviceIds)) {
        const auto found = std::ranges::find(present, device.id, &SoundDevice::id);
        const bool isMissing = found == present.end();
        numbered[number] = { isMissing ? device : *found, isMissing };
        // Taken out, or the loop below would number it a second time.
        if (!isMissing)
            present.erase(found);
    }
    int number = 0;
    for (const SoundDevice& device : present) {
        while (numbered.contains(number))
            number++;
        numbered[number] = { device };
    }
    return numbered;
}

void TSoundDeviceOptions::Keep(const std::vector<SoundDevice>& present)
{
    const auto numbered = Numbered(present);
    // Without a list from the machine the stored lines stay as they are.
    if (numbered.empty())
        return;
    QString lines;
    // The set drops repeated numbers. Lines for numbers that are no longer chosen are forgotten
    // here.
    for (const int number : std::set<int> { AudioOutDevice, DVDAudioDevice, AltAudioOutDevice }) {
        if (const auto found = numbered.find(number); number > 0 && found != numbered.end())
            lines += QStringLiteral("%1\t%2\t%3\n").arg(QString::number(number), found->second.id, found->second.name);
    }
    SoundDeviceIds.Set(lines);
}

QString TSoundDeviceOptions::IdOf(int number)
{
    if (number <= 0)
        return {};
    // A kept device is answered for even while it is missing.
    if (const auto kept = ReadKept(SoundDeviceIds); kept.contains(number))
        return kept.at(number).id;
    const auto present = SoundDevices();
    const auto numbered = Numbered(present);
    const auto found = numbered.find(number);
    if (found == numbered.end())
        return {};
    if (!IsSilence(found->second.id)) // stored without an id, it may mean a device that is missing now
        Keep(present);
    return found->second.id;
}

QString TSoundDeviceOptions::SilenceOf(int number)
{
    const QString id = IdOf(number);
    return id == DecodedSilence ? decodedSilence.Text() : id == RawSilence ? rawSilence.Text() : QString();
}
