/*
 * Sharpens, blurs and steadies single planes of a picture. The public methods clamp their numbers
 * and turn them into fixed-point weights; the loops they call rely on those ranges to stay within
 * 8 and 16 bits. Sharpening and blurring read a source and write a separate target, which MSharpen
 * also uses to hold its mask on the way. TemporalSmooth works in place and depends on the pictures
 * that came before.
 */
#include "video/filters/EnhanceVideoFilter.h"

#include "filterbase/Vectorised.h"

#include <cmath>

namespace {

// The factor is a little under a ninth and the rest is cut off: a sum of 900 gives 99.
uint8_t Ninth(uint16_t sum) { return uint8_t(uint32_t(sum) * 7281 >> 16); }

VECTORISED void BoxBlur(TPixelPlane source, TPixelPlane target)
{
    FilterPlane(source, target, 1, [](TAround p) { return Ninth(p.Sum()); });
    // The side columns lack neighbours on one side, so they take the three pixels above one
    // another, tripled to suit the division by nine.
    for (int y = 1; y < source.Height - 1; y++) {
        for (const int x : { 0, source.Width - 1 })
            target.Row(y)[x] = Ninth(uint16_t(3 * (source.Row(y - 1)[x] + source.Row(y)[x] + source.Row(y + 1)[x])));
    }
}

VECTORISED void DrawToExtremes(TPixelPlane source, TPixelPlane target, uint8_t strength, int16_t threshold)
{
    FilterPlane(source, target, 1, [=](TAround p) {
        const uint8_t most = p.Most(), least = p.Least();
        const uint8_t extreme = uint8_t(most - p.Centre) < uint8_t(p.Centre - least) ? most : least;
        // With strength 64, centre 180 and extreme 200 this is (12800 + 11340) >> 7 = 188.
        const auto drawn = uint8_t(uint16_t(strength * extreme + uint8_t(127 - strength) * p.Centre) >> 7);
        return Distance(extreme, p.Centre) < threshold ? drawn : p.Centre;
    });
}

VECTORISED void Unsharp(TPixelPlane source, TPixelPlane target, int16_t gain)
{
    // The gain is in 32nds. With centre 100, mean 90 and gain 48, 90 + 10 + (160 >> 5) gives 105.
    // Multiplied in one go, a gain of 2080 and a detail of 255 would overflow.
    const auto whole = int16_t(gain >> 5), part = int16_t(gain & 31); // apart, so that 16 bits will do
    FilterPlane(source, target, 1, [=](TAround p) {
        const int16_t mean = Ninth(p.Sum()), detail = int16_t(p.Centre - mean);
        return ToByte(int16_t(mean + whole * detail + (int16_t(part * detail) >> 5)));
    });
}

VECTORISED void MaskEdges(TPixelPlane blurred, TPixelPlane mask, int threshold, bool highQuality)
{
    // A higher threshold marks more pixels. Without high quality, `straight` is 256, which no
    // difference of bytes reaches, so the second test never holds.
    const auto steep = int16_t(std::max(1, 254 - threshold)), straight = int16_t(highQuality ? 255 - threshold : 256);
    const int end = mask.Width - 2;
    for (int y = 0; y < mask.Height; y++) {
        uint8_t* __restrict to = mask.Row(y);
        std::memset(to, 0, size_t(mask.Width));
        if (y < 2 || y >= mask.Height - 2)
            continue;
        const uint8_t *row = blurred.Row(y), *down = blurred.Row(y + 1);
        for (int x = 2; x < end; x++) {
            const uint8_t below = Distance(row[x], down[x]), aslant = Distance(row[x], down[x - 2]);
            const uint8_t beside = Distance(row[x], row[x + 1]);
            to[x] = (std::max(below, aslant) > steep) | (std::max(below, beside) >= straight) ? 255 : 0;
        }
    }
}

VECTORISED void SharpenMasked(
    const uint8_t* source, const uint8_t* blurred, uint8_t* __restrict mask, int width, uint8_t share)
{
    for (int x = 0; x < width; x++) {
        const uint8_t centre = source[x], sharp = ToByte(int16_t(4 * centre - 3 * blurred[x]));
        const auto mixed = uint8_t(uint16_t(sharp * share + uint8_t(255 - share) * centre) >> 8);
        // The mask is read and replaced in one go: from here on the row holds the picture.
        mask[x] = mask[x] ? mixed : centre;
    }
}

// `slope`, `most` and the amount are in 512ths, `damping` in 256ths.
VECTORISED void SharpenAdaptively(
    TPixelPlane source, int y, uint8_t* target, int slope, int most, const int16_t* damping)
{
    constexpr int fullContrastBits = 5;
    FilterRow(source, y, target, source.Width - 1, [=](TAround p, int x) {
        const auto contrast = std::max(uint8_t(p.Most() - p.Centre), uint8_t(p.Centre - p.Least()));
        // Contrast 40 with slope 51 gives 2040 >> 5 = 63; if `most` allows that and nothing damps
        // it, a detail of 16 then adds (16 * 63 + 256) >> 9 = 2.
        const int amount = std::min(contrast * slope >> fullContrastBits, most) * damping[x] >> 8;
        const auto detail = int16_t(p.Centre - uint16_t(p.Sum() + 4) / 9);
        return ToByte(int16_t(p.Centre + ((detail * amount + 256) >> 9)));
    });
}

VECTORISED void MixInSource(const uint8_t* source, uint8_t* __restrict blurred, int width, uint8_t share)
{
    for (int x = 0; x < width; x++)
        blurred[x] = uint8_t(uint16_t(source[x] * uint8_t(128 - share) + blurred[x] * share) >> 7);
}

VECTORISED void SmoothRow(uint8_t* __restrict row, uint8_t* __restrict before, int width, int reciprocal)
{
    const auto smooth = [=](int x, int count) __attribute__((always_inline))
    {
        int change = 0;
#pragma GCC unroll 1
        for (int i = x; i < x + count; i++)
            change += std::abs(row[i] - before[i]);
        // The whole group gets one share, by its summed change. With threshold 64 the reciprocal
        // is 1024, so a change of 16 gives 64 of 256, a quarter of the new row; from 64 on the new
        // row is taken as it is.
        const auto share = uint16_t(std::min(change * reciprocal >> 8, 256));
#pragma GCC unroll 1
        for (int i = x; i < x + count; i++)
            before[i] = uint8_t(uint16_t(uint16_t(256 - share) * before[i] + share * row[i] + 128) >> 8);
    };
    constexpr int group = 8;
    for (int x = 0; x + group <= width; x += group)
        smooth(x, group);
    smooth(width - width % group, width % group);
    // `before` keeps the result, not the source, so each picture is compared with the smoothed one
    // before it.
    std::memcpy(row, before, size_t(width));
}

} // namespace

void TEnhanceVideoFilter::XSharpen(TPixelPlane source, TPixelPlane target, int strength, int threshold)
{
    DrawToExtremes(source, target, uint8_t(std::clamp(strength, 0, 127)), int16_t(std::clamp(threshold, 0, 256)));
}

void TEnhanceVideoFilter::UnsharpMask(TPixelPlane source, TPixelPlane target, int strength)
{
    // Strength 0 is a gain of 32 / 32, which gives back the pixel.
    Unsharp(source, target, int16_t(32 + std::clamp(strength, 0, 2048)));
}

void TEnhanceVideoFilter::MSharpen(
    TPixelPlane source, TPixelPlane target, int strength, int threshold, bool highQuality, bool showMask)
{
    const TPixelPlane soft = blurred.SizedLike(source);
    BoxBlur(source, soft);
    MaskEdges(soft, target, std::clamp(threshold, 0, 255), highQuality);
    const auto share = uint8_t(2 * std::clamp(strength, 0, 127));
    for (int y = 0; !showMask && y < source.Height; y++)
        SharpenMasked(source.Row(y), soft.Row(y), target.Row(y), source.Width, share);
}

void TEnhanceVideoFilter::ASharpen(
    TPixelPlane source, TPixelPlane target, int strength, int threshold, int blockFilter, bool highQuality)
{
    const auto limited = [](double value, double least, double most) {
        return int16_t(std::lrint(std::clamp(value, least, most)));
    };
    const int slope = limited(threshold * 5.12, -512, 16384), most = limited(strength * 5.12, 0, 8192);
    // A blockFilter of 100 gives 192 in the outer rows and columns of a block and 208 in the next.
    // A corner is then 192, or 192 * 192 >> 8 = 144 with high quality.
    const int16_t atEdge = limited(256 - 0.64 * blockFilter, 0, 256), next = limited(256 - 0.48 * blockFilter, 0, 256);
    const int16_t inBlock[8] = { atEdge, next, 256, 256, 256, 256, next, atEdge };

    // For each row of a block. High quality damps its corners twice.
    std::vector<int16_t> damping;
    for (const int16_t ofRow : inBlock) {
        for (int x = 0; x < source.Width; x++)
            damping.push_back(highQuality ? int16_t(ofRow * inBlock[x % 8] >> 8) : std::min(ofRow, inBlock[x % 8]));
    }
    for (int y = 1; y < source.Height - 1; y++) {
        SharpenAdaptively(source, y, target.Row(y), slope, most, damping.data() + y % 8 * source.Width);
        if (highQuality && source.Width > 1)
            target.Row(y)[source.Width - 2] = source.Row(y)[source.Width - 2];
    }
    CopyBorder(source, target, 1, 1);
}

void TEnhanceVideoFilter::Blur(TPixelPlane source, TPixelPlane target, int strength)
{
    BoxBlur(source, target);
    for (int y = 0; y < source.Height; y++)
        MixInSource(source.Row(y), target.Row(y), source.Width, uint8_t(std::clamp(strength / 2, 0, 128)));
}

void TEnhanceVideoFilter::TemporalSmooth(TPixelPlane plane, int threshold)
{
    // At least 1, since it divides below.
    threshold = std::clamp(threshold, 1, 65536);
    const TPixelPlane before = previous.Before(plane);
    for (int y = 0; y < plane.Height; y++)
        SmoothRow(plane.Row(y), before.Row(y), plane.Width, (threshold / 2 + 65536) / threshold);
}
