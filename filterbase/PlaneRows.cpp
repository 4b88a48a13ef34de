#include "filterbase/PlaneRows.h"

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
    for (int i = 0; i < count; i++)
        target[i] = uint8_t((a[i] + 2 * b[i] + c[i] + 2) >> 2);
}

} // namespace

VECTORISED void BlendRowConst(const uint8_t* source, uint8_t* target, int count, uint8_t opacity)
{
    const uint16_t rest = 255 - opacity;
    for (int i = 0; i < count; i++)
        target[i] = uint8_t(uint16_t(opacity * source[i] + rest * target[i]) >> 8);
}

VECTORISED void BlendRowMasked(const uint8_t* source, uint8_t* target, const uint8_t* mask, int count)
{
    for (int i = 0; i < count; i++) {
        // The ends of the scale count as 256, so that they copy.
        const auto weight = uint16_t(mask[i] + (mask[i] == 255));
        const auto rest = uint16_t(255 - mask[i] + (mask[i] == 0));
        target[i] = uint8_t(uint16_t(weight * source[i] + rest * target[i]) >> 8);
    }
}

VECTORISED void ScaleMaskRow(const uint8_t* mask, uint8_t* result, int count, uint8_t opacity)
{
    for (int i = 0; i < count; i++) {
        const auto product = uint16_t(mask[i] * opacity);
        result[i] = uint8_t(uint16_t(product + 1 + (product >> 8)) >> 8); // product / 255
    }
}

VECTORISED void GainBytes(uint8_t* row, int count, uint8_t gain)
{
    for (int i = 0; i < count; i++)
        row[i] = uint8_t(std::min<uint16_t>(uint16_t(row[i] * gain) >> 6, 255));
}

void DeinterlaceBlendPlane(uint8_t* target, const uint8_t* source, int width, ptrdiff_t stride, int height)
{
    if (height < 2)
        return CopyPlane(target, stride, source, stride, width, height);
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
    if (flip && height > 0) {
        target += (height - 1) * targetStride;
        targetStride = -targetStride;
    }
    for (int y = 0; y < height; y++)
        std::memcpy(target + y * targetStride, source + y * sourceStride, size_t(std::max(width, 0)));
}
