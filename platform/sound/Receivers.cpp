#include "platform/sound/Receivers.h"

#include "platform/sound/SoundServer.h"

#include <alsa/asoundlib.h>

#include <vector>

namespace {

constexpr QStringView pulse = u"pulse:", alsa = u"alsa:";

// Only HDMI knows what stands behind the cable.
std::vector<uint8_t> EldOf(const QByteArray& device)
{
    snd_pcm_t* pcm = nullptr;
    if (snd_pcm_open(&pcm, device.constData(), SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0)
        return {};
    snd_pcm_info_t* about = nullptr;
    snd_pcm_info_alloca(&about);
    const bool isKnown = snd_pcm_info(pcm, about) >= 0;
    snd_pcm_close(pcm);
    snd_ctl_t* card = nullptr;
    const QByteArray name = "hw:" + QByteArray::number(snd_pcm_info_get_card(about));
    if (!isKnown || snd_ctl_open(&card, name.constData(), SND_CTL_READONLY) < 0)
        return {};
    snd_ctl_elem_value_t* value = nullptr;
    snd_ctl_elem_value_alloca(&value);
    snd_ctl_elem_value_set_interface(value, SND_CTL_ELEM_IFACE_PCM);
    snd_ctl_elem_value_set_name(value, "ELD");
    snd_ctl_elem_value_set_device(value, snd_pcm_info_get_device(about));
    std::vector<uint8_t> eld;
    if (snd_ctl_elem_read(card, value) >= 0) {
        constexpr size_t longest = 256;
        const auto* bytes = static_cast<const uint8_t*>(snd_ctl_elem_value_get_bytes(value));
        eld.assign(bytes, bytes + longest);
    }
    snd_ctl_close(card);
    return eld;
}

} // namespace

bool IsListedInEld(std::span<const uint8_t> eld, const OutputFormat& format)
{
    constexpr size_t entrySize = 3, fixedPart = 20;
    constexpr int ac3 = 2, dts = 7;
    if (eld.size() < fixedPart)
        return false;
    const size_t nameLength = eld[4] & 0x1F, count = eld[5] >> 4;
    const int rateBit = format.rate == 32000 ? 1 : format.rate == 44100 ? 2 : format.rate == 48000 ? 4 : 0;
    for (size_t i = 0; i < count; i++) {
        const size_t at = fixedPart + nameLength + i * entrySize;
        if (at + entrySize > eld.size())
            return false;
        if ((eld[at] >> 3 & 0xF) == (format.coding == SoundCoding::Dts ? dts : ac3) && (eld[at + 1] & rateBit))
            return true;
    }
    return false;
}

bool IsSharedDevice(const QString& device)
{
    if (!device.isEmpty() && !device.startsWith(pulse))
        return false;
    return SoundServer(std::stop_token()).IsShared(device.mid(pulse.size()));
}

std::optional<QString> DeviceForBursts(const QString& device, const OutputFormat& format, bool mayBeAnother)
{
    if (device == u"null" || device.startsWith(u"file:"))
        return device;
    if (device.startsWith(alsa))
        return IsListedInEld(EldOf(device.mid(alsa.size()).toUtf8()), format) ? std::optional(device) : std::nullopt;
    SoundServer server { std::stop_token() };
    if (server.Takes(device.startsWith(pulse) ? device.mid(pulse.size()) : QString(), format))
        return device;
    for (const SoundDevice& other : mayBeAnother ? server.Sinks() : std::vector<SoundDevice>()) {
        if (server.Takes(other.id.mid(pulse.size()), format))
            return other.id;
    }
    return {};
}
