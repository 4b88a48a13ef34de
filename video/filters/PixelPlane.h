// What the picture filters work on: the visible part of one plane of 8-bit samples. Padding is no part of it.
#pragma once

#include "filterbase/frames/PlanarImage.h"

#include <algorithm>
#include <array>
#include <cstring>

struct TPixelPlane {
    uint8_t* Pixels;
    int Width, Height, Stride;

    uint8_t* Row(int y) const { return Pixels + ptrdiff_t(y) * Stride; }
    uint8_t* NearestRow(int y) const { return Row(std::clamp(y, 0, Height - 1)); }
};

enum { LumaPlane, BluePlane, RedPlane };

inline std::array<TPixelPlane, 3> PlanesOf(const TPlanarImage& picture)
{
    const int half = (picture.VisibleWidth + 1) / 2;
    return { { { picture.PlaneY, picture.VisibleWidth, picture.Height, picture.Width },
        { picture.PlaneU, half, picture.ChromaHeight(), picture.ChromaWidth() },
        { picture.PlaneV, half, picture.ChromaHeight(), picture.ChromaWidth() } } };
}

inline TPixelPlane LumaOf(const TPlanarImage& picture) { return PlanesOf(picture)[LumaPlane]; }

inline void CopyPlane(TPixelPlane source, TPixelPlane target)
{
    for (int y = 0; y < source.Height; y++)
        std::memcpy(target.Row(y), source.Row(y), size_t(source.Width));
}

// The first `before` and the last `behind` rows and columns.
inline void CopyBorder(TPixelPlane source, TPixelPlane target, int before, int behind)
{
    for (int y = 0; y < source.Height; y++) {
        if (y < before || y >= source.Height - behind || source.Width <= before + behind) {
            std::memcpy(target.Row(y), source.Row(y), size_t(source.Width));
        } else {
            std::copy_n(source.Row(y), before, target.Row(y));
            std::copy_n(source.Row(y) + source.Width - behind, behind, target.Row(y) + source.Width - behind);
        }
    }
}

// A plane that a filter keeps for itself.
class TKeptPlane {
public:
    bool Holds(TPixelPlane like) const { return !pixels.empty() && width == like.Width && height == like.Height; }
    TPixelPlane SizedLike(TPixelPlane like)
    {
        width = like.Width;
        height = like.Height;
        pixels.resize(size_t(width) * size_t(height));
        return { pixels.data(), width, height, width };
    }
    // For the picture before this one. Where there was none of this size, it is this one.
    TPixelPlane Before(TPixelPlane now)
    {
        if (!Holds(now))
            CopyPlane(now, SizedLike(now));
        return SizedLike(now);
    }
    void Forget() { pixels.clear(); }

private:
    std::vector<uint8_t> pixels;
    int width = 0, height = 0;
};

// These stay in 16 and 8 bits, so that a vector holds as many as it can.
inline uint8_t ToByte(int16_t value) { return uint8_t(std::min<int16_t>(std::max<int16_t>(value, 0), 255)); }
inline uint8_t Distance(uint8_t a, uint8_t b) { return uint8_t(std::max(a, b) - std::min(a, b)); }

// A pixel and its eight neighbours.
struct TAround {
    uint8_t UpLeft, Up, UpRight, Left, Centre, Right, DownLeft, Down, DownRight;

    int16_t Cross() const { return int16_t(Up + Left + Right + Down); }
    int16_t Ring() const { return int16_t(Cross() + UpLeft + UpRight + DownLeft + DownRight); }
    uint16_t Sum() const { return uint16_t(Ring() + Centre); }
    template <class Pick> uint8_t Fold(Pick pick) const
    {
        return pick(
            pick(pick(pick(UpLeft, Up), pick(UpRight, Left)), pick(pick(Right, DownLeft), pick(Down, DownRight))),
            Centre);
    }
    uint8_t Least() const
    {
        return Fold([](uint8_t a, uint8_t b) { return a < b ? a : b; });
    }
    uint8_t Most() const
    {
        return Fold([](uint8_t a, uint8_t b) { return a > b ? a : b; });
    }
};

// target[x] = kernel(around, x) for the columns from 1 to before `end`. It becomes part of a VECTORISED caller.
template <class Kernel>
[[gnu::always_inline]] inline void FilterRow(TPixelPlane source, int y, uint8_t* target, int end, Kernel kernel)
{
    const uint8_t *up = source.Row(y - 1), *row = source.Row(y), *down = source.Row(y + 1);
#pragma GCC ivdep
    for (int x = 1; x < end; x++) {
        target[x] = kernel(
            TAround { up[x - 1], up[x], up[x + 1], row[x - 1], row[x], row[x + 1], down[x - 1], down[x], down[x + 1] },
            x);
    }
}

// The same for a plane. Its first and its last `behind` rows and columns come from the source.
template <class Kernel>
[[gnu::always_inline]] inline void FilterPlane(TPixelPlane source, TPixelPlane target, int behind, Kernel kernel)
{
    for (int y = 1; y < source.Height - behind; y++)
        FilterRow(source, y, target.Row(y), source.Width - behind, [kernel](TAround p, int) { return kernel(p); });
    CopyBorder(source, target, 1, behind);
}
