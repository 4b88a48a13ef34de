#include "video/filters/ImgFilterWarpsharp.h"

#include "filterbase/Vectorised.h"

#include <cmath>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

using TWeights = std::array<int16_t, 4>; // in 16384ths, of the pixels at -1, 0, 1 and 2

// For each 256th of the way from pixel 0 to pixel 1.
std::array<TWeights, 256> BicubicWeights()
{
    constexpr double a = -0.6;
    std::array<TWeights, 256> table;
    for (size_t i = 0; i < table.size(); i++) {
        const double t = double(i) / 256, t2 = t * t, t3 = t2 * t;
        const double exact[] = { a * t - 2 * a * t2 + a * t3, 1 - (a + 3) * t2 + (a + 2) * t3,
            -a * t + (2 * a + 3) * t2 - (a + 2) * t3, a * t2 - a * t3 };
        int rest = 16384;
        for (size_t k = 0; k < 4; k++)
            rest -= table[i][k] = int16_t(std::floor(exact[k] * 16384 + 0.5));
        for (int16_t& weight : table[i])
            weight = int16_t(weight + rest / 4);
    }
    return table;
}

VECTORISED void MapEdges(TPixelPlane source, TPixelPlane map, int16_t most)
{
    std::memset(map.Pixels, 0, size_t(map.Stride) * size_t(map.Height));
    for (int y = 1; y < source.Height - 1; y++) {
        FilterRow(source, y, map.Row(y), source.Width - 1, [most](TAround p, int) {
            const auto size = [](int value) { return std::max(int16_t(value), int16_t(-value)); };
            const int16_t across = size(p.UpLeft + p.Left + p.DownLeft - p.UpRight - p.Right - p.DownRight);
            const int16_t down = size(p.UpLeft + p.Up + p.UpRight - p.DownLeft - p.Down - p.DownRight);
            return uint8_t(std::min(int16_t(3 * (across + down) + size(across - down)), most));
        });
    }
}

VECTORISED void BlurMap(TPixelPlane map, uint16_t* sums)
{
    const ptrdiff_t width = map.Width;
    for (int y = 0; y < map.Height; y++) {
        const uint8_t* row = map.Row(y);
        uint16_t* __restrict to = sums + y * width;
        for (ptrdiff_t x = 0; x < width; x++)
            to[x] = uint16_t(16 * row[x]);
        for (ptrdiff_t x = 2; x < width - 2; x++)
            to[x] = uint16_t(row[x - 2] + 4 * (row[x - 1] + row[x + 1]) + 6 * row[x] + row[x + 2]);
    }
    for (int y = 2; y < map.Height - 2; y++) {
        const uint16_t* at = sums + y * width;
        uint8_t* __restrict to = map.Row(y);
        for (ptrdiff_t x = 0; x < width; x++) {
            const int near = at[x - width] + at[x + width], far = at[x - 2 * width] + at[x + 2 * width];
            to[x] = uint8_t(uint16_t(far + 4 * near + 6 * at[x] + 128) >> 8);
        }
    }
}

// `pixel` gives the 4 x 4 block by row and column.
template <class Pixel>
[[gnu::always_inline]] inline uint8_t Bicubic(Pixel pixel, const TWeights& across, const TWeights& down)
{
    int sum = 1 << 19;
    for (int r = 0; r < 4; r++) {
        const int row =
            pixel(r, 0) * across[0] + pixel(r, 1) * across[1] + pixel(r, 2) * across[2] + pixel(r, 3) * across[3];
        sum += ((row + 128) >> 8) * down[size_t(r)];
    }
    return ToByte(int16_t(sum >> 20));
}

// The same for a block that lies wholly in the picture. No compiler finds these vectors, and most time is spent here.
[[gnu::always_inline]] inline uint8_t BicubicOfBlock(
    const uint8_t* block, ptrdiff_t stride, const TWeights& across, const TWeights& down)
{
#ifdef __SSE2__
    const __m128i acrossOnce = _mm_loadu_si64(across.data()), acrossTwice = _mm_unpacklo_epi64(acrossOnce, acrossOnce);
    const auto halfSumsOfTwoRows = [=](const uint8_t* first) {
        const __m128i bytes = _mm_unpacklo_epi32(_mm_loadu_si32(first), _mm_loadu_si32(first + stride));
        return _mm_castsi128_ps(_mm_madd_epi16(_mm_unpacklo_epi8(bytes, _mm_setzero_si128()), acrossTwice));
    };
    const __m128 upper = halfSumsOfTwoRows(block), lower = halfSumsOfTwoRows(block + 2 * stride);
    const __m128i sums = _mm_add_epi32(_mm_castps_si128(_mm_shuffle_ps(upper, lower, _MM_SHUFFLE(2, 0, 2, 0))),
        _mm_castps_si128(_mm_shuffle_ps(upper, lower, _MM_SHUFFLE(3, 1, 3, 1))));
    const __m128i rows = _mm_srai_epi32(_mm_add_epi32(sums, _mm_set1_epi32(128)), 8);
    const __m128i halves = _mm_madd_epi16(_mm_packs_epi32(rows, rows), _mm_loadu_si64(down.data()));
    const int sum = _mm_cvtsi128_si32(_mm_add_epi32(halves, _mm_srli_epi64(halves, 32)));
    return ToByte(int16_t((sum + (1 << 19)) >> 20));
#else
    return Bicubic([=](int r, int c) { return block[r * stride + c]; }, across, down);
#endif
}

VECTORISED void Warp(TPixelPlane source, TPixelPlane target, TPixelPlane bumps, int depth)
{
    static const auto weights = BicubicWeights();
    constexpr int pixel = 1024, unmoved = pixel / 2;
    const auto shift = [depth](int slope) { return std::clamp(depth * slope + unmoved, -2 * pixel, 2 * pixel); };
    const int end = source.Width - 2;
    const ptrdiff_t stride = source.Stride;
    std::vector<int> memory(3 * size_t(source.Width));
    int *const offsets = memory.data(), *const acrossAt = offsets + source.Width,
               *const downAt = acrossAt + source.Width;

    CopyPlane(source, target);
    for (int y = 2; y < source.Height - 3; y++) {
        const uint8_t *up = bumps.Row(y - 1), *bump = bumps.Row(y), *down = bumps.Row(y + 1);
        const uint8_t* corner = source.Row(y - 1) - 1;
        uint8_t* __restrict to = target.Row(y);
#pragma GCC ivdep
        for (int x = 2; x < end; x++) {
            const int dx = shift(bump[x - 1] - bump[x + 1]), dy = shift(up[x] - down[x]);
            offsets[x] = dy / pixel * source.Stride + dx / pixel + x;
            acrossAt[x] = dx >> 2 & 255;
            downAt[x] = dy >> 2 & 255;
        }

        const auto nearBorder = [&](int x) {
            const int left = x + shift(bump[x - 1] - bump[x + 1]) / pixel - 1;
            const int top = y + shift(up[x] - down[x]) / pixel - 1;
            const auto nearest = [&](int r, int c) {
                return source.NearestRow(top + r)[std::clamp(left + c, 0, source.Width - 1)];
            };
            return Bicubic(nearest, weights[size_t(acrossAt[x])], weights[size_t(downAt[x])]);
        };

        // A block begins at most three pixels before its place, and ends at most four behind it.
        const int innerEnd = y >= 3 && y < source.Height - 4 ? source.Width - 4 : 0;
        int x = 2;
        for (; x < std::min(3, end); x++)
            to[x] = nearBorder(x);
        for (; x < innerEnd; x++)
            to[x] =
                BicubicOfBlock(corner + offsets[x], stride, weights[size_t(acrossAt[x])], weights[size_t(downAt[x])]);
        for (; x < end; x++)
            to[x] = nearBorder(x);
    }
}

constexpr int deepest = 4096; // the least slope then moves a pixel as far as it can go

} // namespace

TPixelPlane TimgFilterWarpsharp::MakeBumps(TPixelPlane source, int threshold, int blurPasses)
{
    const TPixelPlane map = bumps.SizedLike(source);
    sums.resize(size_t(map.Width) * size_t(map.Height));
    MapEdges(source, map, int16_t(std::clamp(threshold, 0, 255)));
    for (int i = 0; i < blurPasses; i++)
        BlurMap(map, sums.data());
    return map;
}

void TimgFilterWarpsharp::WarpSharp(TPixelPlane source, TPixelPlane target, int threshold, int depth)
{
    Warp(source, target, MakeBumps(source, threshold, 1), std::clamp(depth, -deepest, deepest));
}

void TimgFilterWarpsharp::AdaptiveWarpSharp(
    const TPlanarImage& source, TPlanarImage& target, int depth, int threshold, int blur, int chromaMode, int blurMode)
{
    blur = std::clamp(blur, 0, 4);
    const int passes = blurMode == singleBlur ? blur : 3 * blur;
    const int most = std::clamp(threshold, 0, 100) * 256 / 100;
    const int lumaDepth = int(std::clamp<double>(depth / 100.0 * blur, -deepest, deepest)); // blur flattens the slopes
    const auto from = PlanesOf(source), to = PlanesOf(target);
    const TPixelPlane map = MakeBumps(from[LumaPlane], most, passes);
    Warp(from[LumaPlane], to[LumaPlane], map, lumaDepth);

    for (const size_t i : { BluePlane, RedPlane }) {
        if (chromaMode == ChromaByItself) {
            Warp(from[i], to[i], MakeBumps(from[i], most, passes), lumaDepth / 2);
        } else if (chromaMode == ChromaFollowsLuma) {
            const TPixelPlane small = chromaBumps.SizedLike(from[i]);
            for (int y = 0; i == BluePlane && y < small.Height; y++) {
                for (int x = 0; x < small.Width; x++)
                    small.Row(y)[x] = map.Row(2 * y)[2 * x];
            }
            Warp(from[i], to[i], small, lumaDepth / 4); // slopes are twice as steep, and ways half as long
        } else {
            CopyPlane(from[i], to[i]);
        }
    }
}
