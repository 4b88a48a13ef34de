/*
 * Fills in or blends the rows of interlaced planes. DeinterlacePlane and CubicBlend work out each
 * pixel from its own column in one picture. TMotionDeinterlacer keeps the even rows, interpolates
 * the odd ones along edges, and then draws them back towards the source where little has changed
 * since the picture before. It alone keeps pictures between calls, so it needs them in order.
 * Source and target must be different planes, since rows already done are read again as
 * neighbours.
 */
#include "video/filters/Deinterlacers.h"

#include "filterbase/Vectorised.h"

namespace {

// Past the picture's edge, the nearest row of the same field.
const uint8_t* FieldRow(TPixelPlane plane, int y)
{
    while (y < 0)
        y += 2;
    while (y >= plane.Height)
        y -= 2;
    // In a plane of one row, y may have gone from 1 to -1 here, so NearestRow still has to find a
    // row for it.
    return plane.NearestRow(y);
}

VECTORISED void InterpolateAlongEdges(
    const uint8_t* up, const uint8_t* down, uint8_t* __restrict to, int16_t* __restrict best, int width, int reach)
{
    constexpr int costOfSlant = 12; // noise shall not pass for an edge
    // Any score beats this, so the plain mean stays only in the margins, where a slant would read
    // past the row.
    std::fill_n(best, width, INT16_MAX);
    for (int x = 0; x < width; x++)
        to[x] = uint8_t((up[x] + down[x] + 1) >> 1);
    for (int slant = -reach; slant <= reach; slant++) {
        const int margin = reach + 1;
        const auto cost = int16_t(costOfSlant * std::abs(slant));
        for (int x = margin; x < width - margin; x++) {
            const uint8_t *a = up + x + slant, *b = down + x - slant;
            const auto score = int16_t(cost + Distance(a[-1], b[-1]) + Distance(a[0], b[0]) + Distance(a[1], b[1]));
            const uint8_t along = uint8_t((a[0] + b[0] + 1) >> 1), sofar = to[x];
            const int16_t least = best[x];
            to[x] = score < least ? along : sofar;
            best[x] = score < least ? score : least;
        }
    }
    for (int x = 0; x < width; x++) { // a false edge then makes no speck
        const uint8_t a = up[x], b = down[x], value = to[x];
        const uint8_t low = a < b ? a : b, high = a < b ? b : a, raised = value < low ? low : value;
        to[x] = raised > high ? high : raised;
    }
}

// The interpolated row may differ from the woven one the more, the more has changed there.
VECTORISED void KeepWhatStands(TPixelPlane now, TPixelPlane before, int y, uint8_t* __restrict interpolated)
{
    constexpr int16_t noise = 3;
    const uint8_t *up = now.Row(y - 1), *row = now.Row(y), *down = FieldRow(now, y + 1);
    const uint8_t *oldUp = before.Row(y - 1), *oldRow = before.Row(y), *oldDown = FieldRow(before, y + 1);
    const int width = now.Width;
    for (int x = 0; x < width; x++) {
        const uint8_t around = std::max(Distance(up[x], oldUp[x]), Distance(down[x], oldDown[x]));
        const uint8_t change = std::max(around, Distance(row[x], oldRow[x]));
        // A change of 3 or less leaves no leeway, and the source's pixel stays. At 5 it is 16 to
        // each side, and from 35 on it is 256 or more, so the interpolated value passes as it is.
        const auto leeway = int16_t(8 * std::max<int16_t>(int16_t(change - noise), 0));
        const int16_t raised = std::max<int16_t>(interpolated[x], int16_t(row[x] - leeway));
        interpolated[x] = uint8_t(std::min<int16_t>(raised, int16_t(row[x] + leeway)));
    }
}

VECTORISED void SoftenVertically(TPixelPlane source, TPixelPlane target)
{
    const int width = source.Width;
    for (int y = 0; y < source.Height; y++) {
        const uint8_t *up = source.NearestRow(y - 1), *row = source.Row(y), *down = source.NearestRow(y + 1);
        uint8_t* __restrict to = target.Row(y);
        for (int x = 0; x < width; x++)
            to[x] = uint8_t((up[x] + 2 * row[x] + down[x] + 2) >> 2);
    }
}

// The rows around a pixel, counted from its own.
struct TColumn {
    uint8_t Up3, Up2, Up, Here, Down, Down2, Down3;
};

// Equal to no y % 2, so that FilterField keeps no row.
constexpr int noField = 2;

// Each pixel becomes kernel(column), but for those of the kept field. Past the picture's edge, its last row goes on.
template <class Kernel>
[[gnu::always_inline]] inline void FilterField(TPixelPlane source, TPixelPlane target, int kept, Kernel kernel)
{
    const int width = source.Width;
    for (int y = 0; y < source.Height; y++) {
        if (y % 2 == kept) {
            std::memcpy(target.Row(y), source.Row(y), size_t(width));
            continue;
        }
        const uint8_t *up3 = source.NearestRow(y - 3), *up2 = source.NearestRow(y - 2), *up = source.NearestRow(y - 1);
        const uint8_t *row = source.Row(y), *down = source.NearestRow(y + 1);
        const uint8_t *down2 = source.NearestRow(y + 2), *down3 = source.NearestRow(y + 3);
        uint8_t* to = target.Row(y);
#pragma GCC ivdep
        for (int x = 0; x < width; x++)
            to[x] = kernel(TColumn { up3[x], up2[x], up[x], row[x], down[x], down2[x], down3[x] });
    }
}

uint8_t Mean(uint8_t a, uint8_t b) { return uint8_t((a + b + 1) >> 1); }

} // namespace

VECTORISED void DeinterlacePlane(int deinterlacer, TPixelPlane source, TPixelPlane target)
{
    // Other numbers, CubicBlending and MotionCompensation among them, leave the target unwritten.
    switch (deinterlacer) {
    case LinearInterpolation:
        return FilterField(source, target, 0, [](TColumn p) { return Mean(p.Up, p.Down); });
    case LinearBlend:
        // Both means round up, which one sum would not: 0 and 1 around a 0 give 1, while (0 + 0 +
        // 1 + 2) >> 2 is 0.
        return FilterField(source, target, noField, [](TColumn p) { return Mean(Mean(p.Up, p.Down), p.Here); });
    case CubicInterpolation:
        // This one keeps the odd rows and replaces the even. With near 100 and far 60 it gives 100
        // + 5 = 105, beyond both, so ToByte must hold the result in range.
        return FilterField(source, target, 1, [](TColumn p) {
            const int16_t near = Mean(p.Up, p.Down), far = Mean(p.Up3, p.Down3);
            return ToByte(int16_t(near - (int16_t(far - near) >> 3)));
        });
    case FieldMedian:
        return FilterField(source, target, 0, [](TColumn p) {
            const uint8_t low = p.Up < p.Down ? p.Up : p.Down, high = p.Up < p.Down ? p.Down : p.Up;
            const uint8_t raised = p.Here < low ? low : p.Here;
            return raised > high ? high : raised;
        });
    case VerticalFilter:
        // The weights, 1 for the pixel, 4 and -1 for the means, add up to 4, so an even area keeps
        // its value.
        return FilterField(source, target, 0, [](TColumn p) {
            return ToByte(int16_t(int16_t(p.Here + 4 * Mean(p.Up, p.Down) - Mean(p.Up2, p.Down2)) >> 2));
        });
    }
}

VECTORISED void CubicBlend(TPixelPlane source, TPixelPlane target)
{
    const int width = source.Width;
    for (int y = 0; y < source.Height; y++) {
        // FieldRow keeps to the other field at the edges: above row 0 lies row 1, not row 0 again.
        const uint8_t *farUp = FieldRow(source, y - 3), *up = FieldRow(source, y - 1), *row = source.Row(y);
        const uint8_t *down = FieldRow(source, y + 1), *farDown = FieldRow(source, y + 3);
        uint8_t* to = target.Row(y);
#pragma GCC ivdep
        for (int x = 0; x < width; x++)
            to[x] = ToByte(int16_t(16 * row[x] + 9 * (up[x] + down[x]) - farUp[x] - farDown[x] + 16) >> 5);
    }
}

void TMotionDeinterlacer::Process(
    const TPlanarImage& source, TPlanarImage& target, int searchEffort, bool verticalFilter)
{
    // Effort 0 gives reach 0, the plain mean; 1 gives 1, and 30 gives 10 pixels each way.
    const int reach = (std::clamp(searchEffort, 0, 30) + 2) / 3;
    const auto sources = PlanesOf(source), targets = PlanesOf(target);
    std::vector<int16_t> scores(size_t(source.VisibleWidth));
    for (size_t i = 0; i < sources.size(); i++) {
        // `unfiltered` serves all planes in turn, so each must be softened before the next begins.
        const TPixelPlane from = sources[i], to = verticalFilter ? unfiltered.SizedLike(from) : targets[i];
        // To be asked before SizedLike makes room for this picture's size.
        const bool hasPrevious = previous[i].Holds(from);
        const TPixelPlane before = previous[i].SizedLike(from);
        for (int y = 0; y < from.Height; y++) {
            if (y % 2 == 0) {
                std::memcpy(to.Row(y), from.Row(y), size_t(from.Width));
                continue;
            }
            InterpolateAlongEdges(from.Row(y - 1), FieldRow(from, y + 1), to.Row(y), scores.data(), from.Width, reach);
            if (hasPrevious)
                KeepWhatStands(from, before, y, to.Row(y));
        }
        // Only now, since the rows above were compared with the old picture. It is the source that
        // is kept, not the result.
        CopyPlane(from, before);
        if (verticalFilter)
            SoftenVertically(to, targets[i]);
    }
}
