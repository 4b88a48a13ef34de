/*
 * Changes whole planes by small kernels, medians, shifts and blends. The kernels go from source to
 * target through FilterPlane, and the two planes must be different, because each row is computed
 * from the unchanged rows around it. The other functions work in place and order their reads and
 * writes to suit. Only the motion blur carries anything from one picture to the next: a copy of
 * each plane and a count of pictures.
 */
#include "video/filters/PictureFilters.h"

#include "filterbase/Vectorised.h"

namespace {

constexpr int border = 2;

// The larger of the lesser of a and b, and the lesser of c and the greater of a and b. For 9, 3
// and 5 that is max(3, min(9, 5)) = 5.
uint8_t Median(uint8_t a, uint8_t b, uint8_t c) { return std::max(std::min(a, b), std::min(std::max(a, b), c)); }

VECTORISED void Mirror(TPixelPlane plane)
{
    for (int y = 0; y < plane.Height; y++)
        std::reverse(plane.Row(y), plane.Row(y) + plane.Width);
}

VECTORISED void Invert(uint8_t* row, int width)
{
    for (int x = 0; x < width; x++)
        row[x] = uint8_t(~row[x]);
}

// Keeps the pixel as it came in, not the blend, so a picture leaves its trace in the next one only
// and no longer trail builds up. 10 and 13 give 12, as halves round up.
VECTORISED void BlendAndKeep(uint8_t* __restrict row, uint8_t* __restrict before, int width)
{
    for (int x = 0; x < width; x++) {
        const uint8_t now = row[x];
        row[x] = uint8_t((now + before[x] + 1) >> 1);
        before[x] = now;
    }
}

} // namespace

VECTORISED void MeanFilter3x3(TPixelPlane source, TPixelPlane target)
{
    FilterPlane(source, target, border, [](TAround p) { return uint8_t(p.Sum() / 9); });
}

VECTORISED void HighPassFilter3x3(TPixelPlane source, TPixelPlane target)
{
    // The weights add up to 1, so even areas stay as they are. The result lies between -2040 and
    // 2295 and fits 16 bits before it is clamped.
    FilterPlane(source, target, border, [](TAround p) { return ToByte(int16_t(9 * p.Centre - p.Ring())); });
}

VECTORISED void SharpenFilter3x3(TPixelPlane source, TPixelPlane target)
{
    // The weights add up to 8, which the shift takes out again, so even areas keep their
    // brightness.
    FilterPlane(source, target, border, [](TAround p) { return ToByte(int16_t(16 * p.Centre - p.Ring()) >> 3); });
}

VECTORISED void CrossMeanFilterY(TPixelPlane source, TPixelPlane target)
{
    FilterPlane(source, target, border, [](TAround p) { return uint8_t(uint16_t(p.Cross() + 2 * p.Centre) / 6); });
}

VECTORISED void LaplaceFilter3x3(TPixelPlane source, TPixelPlane target)
{
    // The weights add up to 0, so even areas turn black and only details brighter than their
    // surroundings remain.
    FilterPlane(source, target, border, [](TAround p) { return ToByte(int16_t(8 * p.Centre - p.Ring())); });
}

VECTORISED void EdgeFindFilter3x3(TPixelPlane source, TPixelPlane target)
{
    FilterPlane(source, target, border, [](TAround p) {
        const int above = p.UpLeft + p.Up + p.UpRight, below = p.DownLeft + p.Down + p.DownRight;
        return ToByte(int16_t(above + p.Left - 2 * p.Centre + p.Right - below));
    });
}

VECTORISED void EdgeEnhanceFilter3x3(TPixelPlane source, TPixelPlane target)
{
    FilterPlane(source, target, border, [](TAround p) { return ToByte(int16_t(5 * p.Centre - p.Cross())); });
}

VECTORISED void EmbossFilter3x3(TPixelPlane source, TPixelPlane target)
{
    FilterPlane(source, target, border,
        [](TAround p) { return ToByte(int16_t(p.UpLeft + p.UpRight + p.DownLeft - 2 * p.DownRight)); });
}

// Only odd rows are written and their neighbours are even rows, so working in place does not
// disturb later medians. The bound leaves the last rows alone: with a height of 10, rows 1, 3 and
// 5 change.
VECTORISED void MedianVertical3(TPixelPlane plane)
{
    const int width = plane.Width;
    for (int k = 0; k < plane.Height / 2 - 2; k++) {
        const uint8_t *up = plane.Row(2 * k), *down = plane.Row(2 * k + 2);
        uint8_t* row = plane.Row(2 * k + 1);
        for (int x = 0; x < width; x++)
            row[x] = Median(up[x], row[x], down[x]);
    }
}

VECTORISED void MedianHorizontal3(TPixelPlane plane)
{
    // With a width of 10 this is 6, so the columns 1, 3 and 5 get a median.
    const int end = 2 * (plane.Width / 2 - 2);
    std::vector<uint8_t> copy(size_t(plane.Width));
    const uint8_t* was = copy.data();
    for (int y = 0; y < plane.Height; y++) {
        uint8_t* row = plane.Row(y);
        std::copy_n(row, plane.Width, copy.data());
        for (int x = 1; x < end; x++) {
            const uint8_t median = Median(was[x - 1], was[x], was[x + 1]);
            row[x] = uint8_t(x) & 1 ? median : was[x];
        }
    }
}

void MirrorPlanes(TPlanarImage& picture)
{
    for (const TPixelPlane& plane : PlanesOf(picture))
        Mirror(plane);
}

void GrayChroma(TPlanarImage& picture)
{
    for (uint8_t* plane : { picture.PlaneU, picture.PlaneV })
        std::memset(plane, 128, size_t(picture.ChromaWidth()) * size_t(picture.ChromaHeight()));
}

void InvertPlanes(TPlanarImage& picture)
{
    // Runs over the padding too, which lets each plane be treated as one long row.
    for (const TPixelPlane& plane : PlanesOf(picture))
        Invert(plane.Pixels, plane.Stride * plane.Height);
}

void ShiftPlane(TPixelPlane plane, int right, int down, uint8_t fill)
{
    // A shift by more than the plane's size would make `kept` wrap around. At the limit nothing is
    // kept and the plane is all `fill`.
    right = std::clamp(right, -plane.Width, plane.Width);
    down = std::clamp(down, -plane.Height, plane.Height);
    if (right == 0 && down == 0)
        return;
    const auto kept = size_t(plane.Width - std::abs(right));
    for (int i = 0; i < plane.Height; i++) {
        const int y = down > 0 ? plane.Height - 1 - i : i; // no row is written before it was read
        uint8_t* row = plane.Row(y);
        if (y - down < 0 || y - down >= plane.Height) {
            std::memset(row, fill, size_t(plane.Width));
        } else {
            // With a width of 10 and 3 to the right, columns 0 to 6 move to 3 to 9 and 0 to 2 are
            // filled. With -3, columns 3 to 9 move to 0 to 6 and 7 to 9 are filled. Without a
            // vertical shift both rows are the same one, hence memmove.
            std::memmove(row + std::max(right, 0), plane.Row(y - down) + std::max(-right, 0), kept);
            std::memset(right > 0 ? row : row + kept, fill, size_t(std::abs(right)));
        }
    }
}

void TMotionBlur::Process(TPlanarImage& picture)
{
    constexpr int picturesUnblended = 10;
    const auto planes = PlanesOf(picture);
    if (!previous[LumaPlane].Holds(planes[LumaPlane]))
        Forget();
    // Stops at 11, so the count cannot overflow however long the film runs.
    pictures = std::min(pictures + 1, picturesUnblended + 1);
    for (size_t i = 0; i < planes.size(); i++) {
        const TPixelPlane plane = planes[i], before = previous[i].SizedLike(plane);
        if (pictures <= picturesUnblended) {
            CopyPlane(plane, before);
        } else {
            for (int y = 0; y < plane.Height; y++)
                BlendAndKeep(plane.Row(y), before.Row(y), plane.Width);
        }
    }
}
