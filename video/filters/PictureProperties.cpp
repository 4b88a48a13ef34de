/*
 * Adjusts a planar picture through four steps that each rewrite the samples in place. Luma gets a
 * linear gain and offset and then power curves, while the two chroma planes are turned and scaled
 * together around their middle, 128. The planes are treated as unbroken runs of bytes, padding
 * included. Each step rounds and clamps to 8 bits, so what one step has clipped the next cannot
 * bring back, and the order matters.
 */
#include "video/filters/PictureProperties.h"

#include "filterbase/Vectorised.h"
#include "filterbase/frames/PlanarImage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>

namespace {

std::span<uint8_t> LumaBytes(TPlanarImage& picture)
{
    return { picture.PlaneY, size_t(picture.Width) * size_t(picture.Height) };
}

size_t ChromaCount(const TPlanarImage& picture)
{
    return size_t(picture.ChromaWidth()) * size_t(picture.ChromaHeight());
}

// The power is worked out once for each of the 256 values and then looked up. With an exponent of
// 0.5, 64 becomes 128, while 0 and 255 stay.
void RaiseToPower(std::span<uint8_t> plane, double exponent)
{
    std::array<uint8_t, 256> table;
    for (size_t i = 0; i < table.size(); i++)
        table[i] = uint8_t(std::lrint(255 * std::pow(double(i) / 255, exponent)));
    for (uint8_t& sample : plane)
        sample = table[sample];
}

VECTORISED void GainAndOffset(uint8_t* luma, size_t count, int16_t offset, uint16_t gain)
{
    // The callers' limits keep this within 16 bits: 255 * 256 is 65280, and 510 + 512 fits the
    // signed sum. With a gain of 192 and an offset of -10, 100 becomes 150 and then 140.
    for (size_t i = 0; i < count; i++)
        luma[i] = uint8_t(std::clamp<int16_t>(int16_t((uint16_t(luma[i] * gain) >> 7) + offset), 0, 255));
}

VECTORISED void TurnColours(
    uint8_t* __restrict planeU, uint8_t* __restrict planeV, size_t count, int cosine, int sine, int saturation)
{
    for (size_t i = 0; i < count; i++) {
        // Both are read before either is written, as each result needs the two old values. At 90
        // degrees the cosine is 0 and the sine 128, so U takes V's old value and V the negated U.
        const int u = planeU[i] - 128, v = planeV[i] - 128;
        planeU[i] = uint8_t(std::clamp((u * cosine / 128 + v * sine / 128) * saturation / 64 + 128, 0, 255));
        planeV[i] = uint8_t(std::clamp((v * cosine / 128 - u * sine / 128) * saturation / 64 + 128, 0, 255));
    }
}

} // namespace

void LumaGainOffset(TPlanarImage& picture, int offset, int gain)
{
    const auto luma = LumaBytes(picture);
    GainAndOffset(luma.data(), luma.size(), int16_t(std::clamp(offset, -512, 512)), uint16_t(std::clamp(gain, 0, 256)));
}

void LumaGammaTable(TPlanarImage& picture, int gamma) { RaiseToPower(LumaBytes(picture), 100.0 / gamma); }

void HueSaturationUV(TPlanarImage& picture, int hue, int saturation)
{
    const double angle = hue * std::numbers::pi / 180;
    TurnColours(picture.PlaneU, picture.PlaneV, ChromaCount(picture), int(std::lrint(std::cos(angle) * 128)),
        int(std::lrint(std::sin(angle) * 128)), std::clamp(saturation, -4096, 4096));
}

void RGBGammaYUV(TPlanarImage& picture, int redGamma, int greenGamma, int blueGamma)
{
    const double red = redGamma / 100.0, green = greenGamma / 100.0, blue = blueGamma / 100.0;
    // Luma follows the mean of the three gammas, weighted by each colour's part in brightness.
    // Chroma follows only the ratio to green, so three equal gammas leave it unchanged.
    RaiseToPower(LumaBytes(picture), 1 / (0.299 * red + 0.587 * green + 0.114 * blue));
    RaiseToPower({ picture.PlaneU, ChromaCount(picture) }, 1 / std::sqrt(blue / green));
    RaiseToPower({ picture.PlaneV, ChromaCount(picture) }, 1 / std::sqrt(red / green));
}

void ApplyPictureProperties(TPlanarImage& picture, const TPictureProperties& wanted)
{
    // Steps whose settings are all at their defaults are skipped, which saves the time and leaves
    // those samples exactly as they were.
    constexpr TPictureProperties plain;
    if (wanted.LumGain != plain.LumGain || wanted.LumOffset != plain.LumOffset)
        LumaGainOffset(picture, wanted.LumOffset, wanted.LumGain);
    if (wanted.Gamma != plain.Gamma)
        LumaGammaTable(picture, wanted.Gamma);
    if (wanted.Hue != plain.Hue || wanted.Saturation != plain.Saturation)
        HueSaturationUV(picture, wanted.Hue, wanted.Saturation);
    if (wanted.RedGamma != plain.RedGamma || wanted.GreenGamma != plain.GreenGamma
        || wanted.BlueGamma != plain.BlueGamma)
        RGBGammaYUV(picture, wanted.RedGamma, wanted.GreenGamma, wanted.BlueGamma);
}
