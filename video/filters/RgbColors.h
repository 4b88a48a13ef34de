// Recolours pixels of 32 bits in place. Their fourth byte stays.
#pragma once

#include <cstdint>
#include <span>

void AdjustHueSaturationRGB32(std::span<uint32_t> pixels, int hue, int saturation); // degrees; 64ths
void AddRGB32ChannelOffsets(std::span<uint32_t> pixels, int redDelta, int greenDelta, int blueDelta);
