// Devices behind which a receiver decodes compressed sound by itself.
#pragma once

#include "platform/sound/SoundOutput.h"

#include <optional>

// The device itself, or where another may take its place, the first that says it can. Nothing: noise would be heard.
// It may wait a second for the sound server.
std::optional<QString> DeviceForBursts(const QString& device, const OutputFormat& format, bool mayBeAnother);

// Bursts can't be mixed: while another program has a stream there, a sound server refuses them.
bool IsSharedDevice(const QString& device);

// What a screen or a receiver tells its card about itself. HDMI, as high definition audio passes it on.
bool IsListedInEld(std::span<const uint8_t> eld, const OutputFormat& format);
