/*
 * Each pixel is split into three ints, changed by a lambda, clamped and packed again by
 * ForEachPixel. The hue and saturation change works on lightness and two colour differences, while
 * the offsets are added straight to the channels.
 */
#include "video/filters/RgbColors.h"

#include <algorithm>
#include <cmath>

namespace {

int Byte(int value) { return std::clamp(value, 0, 255); }

template <class Change> void ForEachPixel(std::span<uint32_t> pixels, Change change)
{
    for (uint32_t& pixel : pixels) {
        int red = pixel >> 16 & 255, green = pixel >> 8 & 255, blue = pixel & 255;
        change(red, green, blue);
        // The lambdas may leave values outside 0 to 255. Unclamped, a blue of 256 would spill into
        // green.
        pixel = (pixel & 0xFF000000) | uint32_t(Byte(red) << 16 | Byte(green) << 8 | Byte(blue));
    }
}

} // namespace

void AdjustHueSaturationRGB32(std::span<uint32_t> pixels, int hue, int saturation)
{
    // Neutral settings must leave here, as the conversion below is no identity: a grey of 16 would
    // come out as 0.
    if (hue == 0 && saturation == 64)
        return;
    const double angle = hue * 3.1415926 / 180;
    // The factors are in 128ths: 90 degrees gives sine 128 and cosine 0.
    const int sine = int(std::lrint(std::sin(angle) * 128)), cosine = int(std::lrint(std::cos(angle) * 128));
    ForEachPixel(pixels, [=](int& red, int& green, int& blue) {
        const int light = (299 * red + 587 * green + 114 * blue) / 1000;
        const int blueness = (blue - light) * 565 / 1000, redness = (red - light) * 713 / 1000;
        const int turnedBlue = blueness * cosine / 128 + redness * sine / 128;
        const int turnedRed = redness * cosine / 128 - blueness * sine / 128;
        // 64 keeps the strength, 128 doubles it. The clamp holds u within -128 to 127.
        const int u = Byte(turnedBlue * saturation / 64 + 128) - 128;
        const int v = Byte(turnedRed * saturation / 64 + 128) - 128;
        const int bright = 1164 * (light - 16);
        red = (bright + 1596 * v) / 1000;
        green = (bright - 813 * v - 391 * u) / 1000;
        blue = (bright + 2018 * u) / 1000;
    });
}

void AddRGB32ChannelOffsets(std::span<uint32_t> pixels, int redDelta, int greenDelta, int blueDelta)
{
    ForEachPixel(pixels, [=](int& red, int& green, int& blue) {
        red += redDelta;
        green += greenDelta;
        blue += blueDelta;
    });
}
