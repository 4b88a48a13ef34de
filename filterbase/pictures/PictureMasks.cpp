/*
 * Makes byte masks out of a picture's colour key or alpha, and rewrites the alpha of pictures in
 * place. The masks come as one byte per pixel without padding; DownsampleMask2x2 derives the
 * chroma mask from such a luma mask. The functions share no state, and empty pictures give empty
 * masks or stay as they are.
 */
#include "filterbase/pictures/PictureMasks.h"

#include "filterbase/Vectorised.h"
#include "filterbase/pictures/Pixels.h"

#include <cstring>

namespace {

constexpr uint32_t colorBits = 0x00FFFFFF;

size_t Area(const TPixels& picture) { return size_t(picture.Width()) * size_t(picture.Height()); }

// The key must have its upper byte clear, otherwise no pixel can equal it.
VECTORISED void MaskOfKey(const uint32_t* pixels, uint8_t* mask, size_t count, uint32_t key)
{
    for (size_t i = 0; i < count; i++)
        mask[i] = (pixels[i] & colorBits) == key ? 0 : 255;
}

// Each alpha a of the picture becomes change(a).
template <class Change> void ChangeAlpha(TPixels& picture, Change change)
{
    uint32_t* pixels = picture.Bits();
    for (size_t i = 0; i < Area(picture); i++)
        pixels[i] = (pixels[i] & colorBits) | uint32_t(uint8_t(change(int(pixels[i] >> 24)))) << 24;
}

} // namespace

TMask MakeColorKeyMaskFromDIB(const TPixels& picture, int key)
{
    TMask mask(Area(picture));
    if (!picture.IsEmpty())
        MaskOfKey(picture.Bits(), mask.data(), mask.size(),
            key == topLeftColor ? picture.GetPixel(0, 0) & colorBits : uint32_t(key));
    return mask;
}

TMask MakeColorKeyMask(std::span<const uint8_t> pixels, int width, int height, int bytesPerPixel)
{
    // Starts as covering, so pixels that a short span doesn't reach keep 255.
    TMask mask(size_t(width) * size_t(height), 255);
    const auto compared = size_t(std::min(bytesPerPixel, 3)); // without alpha
    const auto step = size_t(bytesPerPixel);
    for (size_t i = 0; i < mask.size() && (i + 1) * step <= pixels.size(); i++) {
        // Turns the bottom row into the last one. With 3 x 2 pixels, i = 4 is the middle of the
        // second row read, so x = 1 and y = 2 − 1 − 1 = 0.
        const size_t x = i % size_t(width), y = size_t(height) - 1 - i / size_t(width);
        if (std::memcmp(pixels.data() + i * step, pixels.data(), compared) == 0)
            mask[y * size_t(width) + x] = 0;
    }
    return mask;
}

TMask MakeMaskFromDIBAlpha(const TPixels& picture)
{
    TMask mask(Area(picture));
    for (size_t i = 0; i < mask.size(); i++)
        mask[i] = uint8_t(255 - (picture.Bits()[i] >> 24));
    return mask;
}

TMask DownsampleMask2x2(TMask& lumaMask, int width, int height, bool smooth)
{
    const auto at = [&](int x, int y) -> uint8_t& { return lumaMask[size_t(y) * size_t(width) + size_t(x)]; };
    TMask chromaMask;
    if (lumaMask.empty())
        return chromaMask;
    chromaMask.reserve(size_t((width + 1) / 2) * size_t((height + 1) / 2));
    for (int y = 0; y < height; y += 2)
        for (int x = 0; x < width; x += 2) {
            // At an odd width or height the last column or row counts twice. Two pixels of 255 and
            // two of 0 give 510 / 4 = 127. This has to run before the blur, which changes the luma
            // mask.
            const int right = std::min(x + 1, width - 1), below = std::min(y + 1, height - 1);
            chromaMask.push_back(uint8_t((at(x, y) + at(right, y) + at(x, below) + at(right, below)) >> 2));
        }

    // In place: a mean takes in the ones above and left of it, which makes the edges a little softer.
    for (int y = 1; smooth && y < height - 2; y++)
        for (int x = 1; x < width - 1; x++) {
            int sum = 0;
            for (int row = y - 1; row <= y + 1; row++)
                sum += at(x - 1, row) + at(x, row) + at(x + 1, row);
            at(x, y) = uint8_t(sum / 9);
        }
    return chromaMask;
}

void SetDIBAlphaFromColorKey(TPixels& picture, int opacity)
{
    if (picture.IsEmpty())
        return;
    // Kept as a copy, because the first step of the loop already overwrites the pixel it comes
    // from.
    const uint32_t key = picture.GetPixel(0, 0);
    const uint32_t alpha = uint32_t(uint8_t(255 - opacity)) << 24;
    for (size_t i = 0; i < Area(picture); i++) {
        uint32_t& pixel = picture.Bits()[i];
        pixel = pixel == key ? 0xFF000000 : (pixel & colorBits) | alpha;
    }
}

void SetDIBAlphaFromColorKeySmooth(TPixels& picture, int opacity)
{
    if (picture.IsEmpty())
        return;
    const uint32_t key = picture.GetPixel(0, 0);
    for (int y = 0; y < picture.Height(); y++) {
        uint32_t* row = picture.GetScanLine(y);
        int alpha = 0;
        for (int x = 0; x < picture.Width(); x++) {
            // Each pixel goes halfway from its left neighbour's alpha towards 255, or towards 0 if
            // keyed, then is scaled by opacity / 256. With opacity 255 a row rises 126, 189, 221,
            // and the next keyed pixel falls to 109. Every row starts again from 0.
            alpha = uint8_t(opacity * ((row[x] == key ? alpha : alpha + 255) >> 1) >> 8);
            row[x] = (row[x] & colorBits) | uint32_t(alpha) << 24;
        }
    }
}

void ScaleDIBAlpha(TPixels& picture, int level)
{
    // Level 255 is left out because the shift would still change something: alpha 0 would become
    // 255 − 254 = 1. At level 128, alpha 55 becomes 255 − 100 = 155.
    if (level < 255)
        ChangeAlpha(picture, [&](int alpha) { return 255 - ((255 - alpha) * level >> 8); });
}

void InvertScaleDIBAlpha(TPixels& picture, int level)
{
    // Level 256 inverts exactly; 255 turns alpha 0 into 254.
    ChangeAlpha(picture, [&](int alpha) { return (255 - alpha) * level >> 8; });
}
