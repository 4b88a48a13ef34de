#include "video/filters/Levels.h"

#include "filterbase/frames/PlaneRows.h"

#include <cmath>
#include <numeric>

namespace {

using TCounts = std::array<int64_t, 256>;

TCounts CountValues(TPixelPlane plane)
{
    uint32_t parts[4][256] = {}; // neighbours are often equal, and would wait for one counter
    for (int y = 0; y < plane.Height; y++) {
        const uint8_t* row = plane.Row(y);
        for (int x = 0; x < plane.Width; x++)
            parts[x & 3][row[x]]++;
    }
    TCounts counts;
    for (size_t value = 0; value < counts.size(); value++)
        counts[value] = parts[0][value] + parts[1][value] + parts[2][value] + parts[3][value];
    return counts;
}

void MapPlane(TPixelPlane plane, const std::array<uint8_t, 256>& table)
{
    for (int y = 0; y < plane.Height; y++) {
        uint8_t* row = plane.Row(y);
#pragma GCC unroll 8
        for (int x = 0; x < plane.Width; x++)
            row[x] = table[row[x]];
    }
}

// Not a number where there is no such power.
double LevelOf(int value, const TLevels& levels)
{
    const double x = levels.FullLuma ? value : (value - 16) * 255.0 / 219;
    const double exponent = 100.0 / levels.Gamma;
    const double t = (x - levels.InMin) / std::max(levels.InMax - levels.InMin, 1);
    if (levels.Mode == 0)
        return levels.OutMin + (levels.OutMax - levels.OutMin) * std::pow(std::clamp(t, 0.0, 1.0), exponent);

    constexpr double perRadian = 162.338; // 255 is a quarter of a turn
    const int span = std::max(levels.OutMax - levels.OutMin, 1);
    const double curved = levels.OutMin + span * std::pow(t, exponent), straight = levels.OutMin + span * t;
    const double straightShares[] = { 0, x / 255, std::sin(x / perRadian), 1 - std::cos(x / perRadian) };
    const double share = straightShares[levels.Mode - 1];
    const double y = curved * (1 - share) + straight * share;
    return levels.FullLuma ? y : y * 219 / 255 + 16.5;
}

void DrawBar(TPixelPlane plane, int x, int height, int value)
{
    for (int y = std::max(plane.Height - height, 0); y < plane.Height; y++)
        plane.Row(y)[x] = uint8_t(value);
}

} // namespace

void TLevelCurve::ResetLevelHistory()
{
    blacks.fill(0);
    whites.fill(255);
    oldest = 0;
}

void TLevelCurve::Measure(TPixelPlane plane, TLevels& levels)
{
    const TCounts counts = CountValues(plane);
    const int64_t enough = int64_t(plane.Width) * plane.Height / 7000;
    int black = 0, white = 255;
    while (black < 250 && counts[size_t(black)] < enough)
        black++;
    while (white > black + 1 && counts[size_t(white)] < enough)
        white--;
    if (white - black < 40) {
        black = std::max(black - 20, 0);
        white = std::min(white + 20, 255);
    }
    blacks[oldest] = black;
    whites[oldest] = white;
    oldest = (oldest + 1) % blacks.size();
    levels.InMin = std::reduce(blacks.begin(), blacks.end()) / int(blacks.size());
    levels.InMax = std::reduce(whites.begin(), whites.end()) / int(whites.size());
}

void TLevelCurve::MakeTables(TLevels levels)
{
    levels.InMax = std::clamp(levels.InMax, 0, 255);
    levels.OutMax = std::clamp(levels.OutMax, 0, 255);
    levels.InMin = std::clamp(levels.InMin, 0, levels.InMax);
    levels.OutMin = std::clamp(levels.OutMin, 0, levels.OutMax);
    const double least = levels.FullLuma ? 0 : 16, most = levels.FullLuma ? 255 : 235;
    const int range = std::max(levels.InMax - levels.InMin, 1);
    const bool hasShape = levels.Mode >= 0 && levels.Mode <= 4;
    for (int i = 0; i < 256; i++) {
        const double level = hasShape ? LevelOf(i, levels) : i;
        luma[size_t(i)] = uint8_t(std::lrint(std::isnan(level) ? least : std::clamp(level, least, most)));
        const double colour = double((i - 128) * (levels.OutMax - levels.OutMin) + range / 2) / range;
        chroma[size_t(i)] = uint8_t(std::clamp(std::lrint(colour) + 128, 16L, 240L));
    }
}

void TLevelCurve::ApplyLevelCurve(TPlanarImage& picture, TLevels levels, bool onlyLuma, bool autoInLevel)
{
    const auto planes = PlanesOf(picture);
    if (autoInLevel)
        Measure(planes[LumaPlane], levels);
    else if (levels == TLevels { .Mode = levels.Mode, .FullLuma = levels.FullLuma })
        return;
    if (std::exchange(tablesOf, levels) != levels)
        MakeTables(levels);
    MapPlane(planes[LumaPlane], luma);
    if (!onlyLuma) {
        MapPlane(planes[BluePlane], chroma);
        MapPlane(planes[RedPlane], chroma);
    }
}

void TAutoLevel::AutoLevelLuma(TPlanarImage& picture)
{
    constexpr int darkBelow = 35, plain = 64;
    if (pictures++ > 10) {
        const TCounts counts = CountValues(LumaOf(picture));
        const int64_t dark = 1 + std::reduce(counts.begin(), counts.begin() + darkBelow);
        const int percent = int(dark * 100 / (int64_t(picture.VisibleWidth) * picture.Height));
        gain = std::clamp(((percent / 2 + plain) * 3 / 4 + gain) / 2, plain, 2 * plain);
        pictures = 0;
    }
    if (gain != plain)
        GainBytes(picture.PlaneY, picture.Width * picture.Height, uint8_t(gain));
}

void TLevelStretch::StretchLuma(TPixelPlane luma, bool isFullRange)
{
    const TCounts now = CountValues(luma);
    if (counts.empty()) // as if there had been as many pictures with every brightness
        counts.assign(now.size(), int64_t(luma.Width) * luma.Height * 15 / 256 + 1);
    std::ranges::transform(counts, now, counts.begin(), std::plus());

    const int64_t hundredth = std::reduce(counts.begin(), counts.end()) / 100;
    int black = 0, white = 255;
    for (int64_t left = hundredth - counts[0]; left > counts[size_t(black + 1)]; left -= counts[size_t(black)])
        black++;
    for (int64_t left = hundredth - counts[255]; left > 0; left -= counts[size_t(white)])
        white--;
    const int range = std::max(white - black, 1), least = isFullRange ? 0 : 16, most = isFullRange ? 255 : 235;
    std::array<uint8_t, 256> table;
    for (int i = 0; i < 256; i++)
        table[size_t(i)] = uint8_t(std::clamp((i - black) * (most - least) / range + least, 0, 255));
    MapPlane(luma, table);
}

void DrawLumaHistogram(TPlanarImage& picture)
{
    const auto planes = PlanesOf(picture);
    const TCounts counts = CountValues(planes[LumaPlane]);
    const int64_t most = *std::ranges::max_element(counts);
    for (int value = 0; value < std::min(picture.VisibleWidth, 256); value++) {
        const int bar = int(counts[size_t(value)] * (picture.Height / 2) / most);
        DrawBar(planes[LumaPlane], value, bar + 1, value);
        if (value % 2 == 0)
            DrawBar(planes[RedPlane], value / 2, bar / 2 + 1, value);
    }
}
