/*
 * Blends, smooths, brightens and copies rows of bytes in integer arithmetic, in plain loops that
 * keep no state. The functions for rows know nothing of pictures: they get pointers and a count,
 * and a count of 0 does nothing. The two for planes step from row to row by stride and leave the
 * bytes between width and stride alone.
 */
#include "filterbase/frames/PlaneRows.h"

#include "filterbase/Vectorised.h"

#include <algorithm>
#include <cstring>

namespace {

VECTORISED void BlendRows2(const uint8_t* a, const uint8_t* b, uint8_t* target, int count)
{
    for (int i = 0; i < count; i++)
        target[i] = uint8_t((a[i] + b[i] + 1) >> 1);
}

VECTORISED void BlendRows121(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* target, int count)
{
    // The 2 rounds to the nearest value: 10, 20 and 31 give 83 >> 2 = 20.
    for (int i = 0; i < count; i++)
        target[i] = uint8_t((a[i] + 2 * b[i] + c[i] + 2) >> 2);
}

bool IsEmpty(const uint8_t* mask, int count)
{
    // Collects the bits of all bytes instead of leaving at the first one set, which suits vector
    // code.
    uint8_t all = 0;
    for (int i = 0; i < count; i++)
        all |= mask[i];
    return all == 0;
}

} // namespace

VECTORISED void BlendRowConst(const uint8_t* source, uint8_t* target, int count, uint8_t opacity)
{
    // The weights add up to 255, so the sum is at most 255 · 255 = 65025 and fits 16 bits.
    const uint16_t rest = 255 - opacity;
    for (int i = 0; i < count; i++)
        target[i] = uint8_t(uint16_t(opacity * source[i] + rest * target[i]) >> 8);
}

VECTORISED void BlendRowMasked(const uint8_t* source, uint8_t* __restrict target, const uint8_t* mask, int count)
{
    constexpr int stretch = 256; // overlays are empty in most places
    for (int start = 0; start < count; start += stretch) {
        const int end = std::min(start + stretch, count);
        // Testing the first byte alone spares many covered stretches the full scan.
        if (mask[start] == 0 && IsEmpty(mask + start, end - start))
            continue;
        for (int i = start; i < end; i++) {
            const auto mixed = uint8_t(uint16_t(mask[i] * source[i] + (255 - mask[i]) * target[i]) >> 8);
            // Both ends bypass the mix, which would turn 100 over 100 into 25500 >> 8 = 99.
            target[i] = mask[i] == 255 ? source[i] : mask[i] == 0 ? target[i] : mixed;
        }
    }
}

VECTORISED void ScaleMaskRow(const uint8_t* mask, uint8_t* __restrict result, int count, uint8_t opacity)
{
    for (int i = 0; i < count; i++) {
        // The 1 makes up for rounding down: 255 · 128 + 1 = 32641 gives 128 in the next step, and
        // 32640 would give 127.
        const auto product = uint16_t(mask[i] * opacity + 1);
        result[i] = uint8_t(uint32_t(product) * 257 >> 16); // mask · opacity / 255
    }
}

VECTORISED void GainBytes(uint8_t* row, int count, uint8_t gain)
{
    // A gain of 96 turns 100 into 9600 >> 6 = 150.
    for (int i = 0; i < count; i++)
        row[i] = uint8_t(std::min<uint16_t>(uint16_t(row[i] * gain) >> 6, 255));
}

void DeinterlaceBlendPlane(uint8_t* target, const uint8_t* source, int width, ptrdiff_t stride, int height)
{
    if (height < 2)
        return CopyPlane(target, stride, source, stride, width, height);
    // The first and the last row have one neighbour only. Target and source must be different
    // memory, as each row needs the unchanged one above it.
    BlendRows2(source, source + stride, target, width);
    for (int y = 1; y < height - 1; y++) {
        const uint8_t* row = source + y * stride;
        BlendRows121(row - stride, row, row + stride, target + y * stride, width);
    }
    const ptrdiff_t last = (height - 1) * stride;
    BlendRows2(source + last - stride, source + last, target + last, width);
}

void CopyPlane(uint8_t* target, ptrdiff_t targetStride, const uint8_t* source, ptrdiff_t sourceStride, int width,
    int height, bool flip)
{
    // Starts at the last target row and walks up: 4 rows that are 100 bytes apart are written at
    // 300, 200, 100 and 0.
    if (flip && height > 0) {
        target += (height - 1) * targetStride;
        targetStride = -targetStride;
    }
    for (int y = 0; y < height; y++)
        std::memcpy(target + y * targetStride, source + y * sourceStride, size_t(std::max(width, 0)));
}
