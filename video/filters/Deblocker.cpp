/*
 * Evens out the borders of 8 by 8 blocks in a plane, then smooths what is left around details.
 * Process runs up to three passes, each on the result of the one before: edges between rows of
 * blocks, upright edges, deringing. Both edge passes use FilterEdges, for which upright edges are
 * first turned on their side. The passes share one buffer of quantisers, so each fills it anew
 * before it filters.
 */
#include "video/filters/Deblocker.h"

#include "filterbase/PostProcessor.h"
#include "filterbase/Vectorised.h"

#include <bit>

namespace {

constexpr int block = 8;
constexpr int reach = 5; // pixels that are read on each side of an edge

// These take values: the standard ones give references, which keep these loops from becoming vectors.
int16_t Less(int a, int b) { return int16_t(a) < int16_t(b) ? int16_t(a) : int16_t(b); }
int16_t More(int a, int b) { return int16_t(a) > int16_t(b) ? int16_t(a) : int16_t(b); }
int16_t Size(int value) { return More(value, -value); }

// `count` lines across an edge, side by side: pixel k of line i is lines[k * step + i]. The names are the standard's.
template <bool StepsByQuantiser>
[[gnu::always_inline]] inline void FilterLines(
    uint8_t* lines, ptrdiff_t step, const uint8_t* quantisers, int count, int16_t flatFrom)
{
#pragma GCC ivdep
    for (int i = 0; i < count; i++) {
        const int16_t qp = quantisers[i];
        const auto small = int16_t(StepsByQuantiser ? (qp >> 1) + 1 : 2);
        int16_t v[10], smallSteps = 0, least = 255, most = 0;
#pragma GCC unroll 10
        for (int k = 0; k < 10; k++)
            v[k] = lines[k * step + i];
#pragma GCC unroll 9
        for (int k = 0; k < 9; k++)
            smallSteps = int16_t(smallSteps + (Size(v[k] - v[k + 1]) <= small));
#pragma GCC unroll 8
        for (int k = 1; k <= 8; k++) {
            least = Less(v[k], least);
            most = More(v[k], most);
        }
        // Comparisons become masks, all ones or zero, so that a result is picked without a branch.
        // A flat area whose pixels differ by twice the quantiser or more stays as it is: `smooths`
        // is zero, and `isFlat` clears `d`.
        const int16_t isFlat = int16_t(-(smallSteps >= flatFrom));
        const int16_t smooths = int16_t(-(int16_t(most - least) < int16_t(2 * qp)) & isFlat);

        // Where there is detail, only the two pixels at the edge move.
        const auto frequency = [&](int k) { return int16_t(2 * (v[k] - v[k + 3]) + 5 * (v[k + 2] - v[k + 1])); };
        // The edge lies between v[4] and v[5]. With 100 at v[3] and v[4], 110 at v[5] and v[6],
        // `beside` 0 and a quantiser of at least 4, a30 is 30, excess (150 + 32) >> 6 = 2 and d
        // -2, which gives 102 and 108.
        const int16_t a30 = frequency(3), beside = Less(Size(frequency(1)), Size(frequency(5)));
        const auto excess = int16_t(int16_t(5 * More(Size(a30) - beside, 0) + 32) >> 6);
        const auto half = int16_t(int16_t(v[4] - v[5]) / 2);
        const int16_t wanted = a30 < 0 ? excess : int16_t(-excess);
        // Holds d between 0 and half the step, so the two pixels may meet but never cross, and
        // stay within a byte.
        const int16_t allowed = Less(More(wanted, Less(half, 0)), More(half, 0));
        const int16_t d = int16_t(-(Size(a30) < int16_t(8 * qp)) & allowed & ~isFlat);

        // Each stands for all pixels further out: v[0] if it is close to v[1], else v[1] itself,
        // so that a strong edge out there doesn't bleed in.
        const int16_t first = Size(v[1] - v[0]) < qp ? v[0] : v[1], last = Size(v[8] - v[9]) < qp ? v[9] : v[8];
        const auto p = [&](int m) { return m < 1 ? first : m > 8 ? last : v[m]; };
#pragma GCC unroll 8
        // The weights are 1 1 2 2 4 2 2 1 1, sixteen in all. Everything is read from v, so pixels
        // already written don't count.
        for (int n = 1; n <= 8; n++) {
            const auto sum = int16_t(p(n - 4) + p(n - 3) + p(n + 3) + p(n + 4) + 4 * p(n) + 8
                + 2 * (p(n - 2) + p(n - 1) + p(n + 1) + p(n + 2)));
            const auto kept = int16_t(v[n] + (n == 4 ? -d : n == 5 ? d : 0));
            lines[n * step + i] = uint8_t((sum >> 4 & smooths) | (kept & ~smooths));
        }
    }
}

VECTORISED void FilterEdges(
    uint8_t* lines, ptrdiff_t step, const uint8_t* quantisers, int count, int16_t flatFrom, bool stepsByQuantiser)
{
    if (stepsByQuantiser)
        FilterLines<true>(lines, step, quantisers, count, flatFrom);
    else
        FilterLines<false>(lines, step, quantisers, count, flatFrom);
}

// A pixel that lies, with all its neighbours, on one side of its block's threshold is smoothed a little.
VECTORISED void DeringRow(
    TPixelPlane source, int y, uint8_t* target, const uint8_t* thresholds, const uint8_t* quantisers)
{
    FilterRow(source, y, target, source.Width - 1, [=](TAround p, int x) {
        const auto smooth = int16_t(int16_t(p.Ring() + p.Cross() + 4 * p.Centre + 8) >> 4);
        const uint8_t threshold = thresholds[x];
        const auto most = int16_t(quantisers[x] >> 1);
        // A leeway of 0 gives back the pixel itself. With quantiser 9 it is 4, so a centre of 100
        // smoothed to 93 becomes 96.
        const int16_t leeway = (p.Least() >= threshold) | (p.Most() < threshold) ? most : int16_t(0);
        return uint8_t(Less(More(smooth, p.Centre - leeway), p.Centre + leeway));
    });
}

struct TRange {
    int Least = 255, Most = 0;
    int Span() const { return Most - Least; }
    int Middle() const { return (Most + Least + 1) / 2; }
};

TRange RangeOfBlock(TPixelPlane plane, int left, int top)
{
    uint8_t least = 255, most = 0;
    for (int y = top; y < std::min(top + block, plane.Height); y++) {
        for (int x = left; x < std::min(left + block, plane.Width); x++) {
            least = std::min(least, plane.Row(y)[x]);
            most = std::max(most, plane.Row(y)[x]);
        }
    }
    return { least, most };
}

// For each column of the two rows of blocks from `top` on. In luma, a quiet block takes that of a lively one beside it.
void FindThresholds(TPixelPlane plane, int top, bool isLuma, std::array<std::vector<uint8_t>, 2>& thresholds)
{
    for (int left = 0; left < plane.Width; left += 2 * block) {
        std::array<TRange, 4> ranges;
        for (int k = 0; k < 4; k++)
            ranges[size_t(k)] = RangeOfBlock(plane, left + k % 2 * block, top + k / 2 * block);
        const TRange widest = *std::ranges::max_element(ranges, {}, &TRange::Span);
        for (size_t k = 0; k < 4; k++) {
            const bool borrows = isLuma && ranges[k].Span() < 32 && widest.Span() >= 64;
            // A threshold of 0 has no pixel below it, so a group this flat is smoothed throughout.
            const int threshold = isLuma && widest.Span() < 16 ? 0 : (borrows ? widest : ranges[k]).Middle();
            std::fill_n(thresholds[k / 2].data() + left + k % 2 * block, block, uint8_t(threshold));
        }
    }
}

} // namespace

void TDeblocker::Process(TPixelPlane plane, const TQuantiserTable& quantisers, int blockSize, const TJob& job)
{
    std::vector<uint8_t> strengths(size_t(plane.Width));
    const auto strengthsOf = [&](int y, int count, int first, int step) { // of the columns first, first + step...
        // Works only if blockSize is a power of two.
        const int shift = std::countr_zero(unsigned(blockSize));
        for (int i = 0; i < count; i++)
            strengths[size_t(i)] = uint8_t(quantisers.At((first + i * step) >> shift, y >> shift));
    };

    for (int y = block; job.Vertical && y + reach <= plane.Height; y += block) {
        strengthsOf(y, plane.Width, 0, 1);
        FilterEdges(plane.Row(y - reach), plane.Stride, strengths.data(), plane.Width, int16_t(job.FlatInColumn),
            job.StepsByQuantiser);
    }

    // An edge needs five pixels on its far side: a width of 20 has one edge, 21 has two.
    const int edges = std::max(plane.Width - reach, 0) / block;
    std::vector<uint8_t> turned(size_t(2 * reach * edges));
    for (int y = 0; job.Horizontal && edges > 0 && y < plane.Height; y++) {
        uint8_t *const row = plane.Row(y) + block - reach, *const lines = turned.data();
        if (y % block == 0)
            strengthsOf(y, edges, block, block);
        for (int i = 0; i < edges; i++) {
            for (int k = 0; k < 2 * reach; k++)
                lines[k * edges + i] = row[i * block + k];
        }
        FilterEdges(lines, edges, strengths.data(), edges, int16_t(job.FlatInRow), job.StepsByQuantiser);
        // Neighbouring edges share two columns: pixels 8 and 9 of one are 0 and 1 of the next.
        // Only 1 to 8 may go back, or an unfiltered copy would overwrite a filtered one.
        for (int i = 0; i < edges; i++) {
            for (int k = 1; k <= block; k++)
                row[i * block + k] = lines[k * edges + i];
        }
    }

    if (!job.Dering)
        return;
    const TPixelPlane source = unfiltered.SizedLike(plane);
    CopyPlane(plane, source);
    std::array<std::vector<uint8_t>, 2> thresholds;
    // The room behind the width takes the thresholds of blocks that reach past the plane.
    thresholds.fill(std::vector<uint8_t>(size_t(plane.Width + 2 * block)));
    // Neither the first row nor the last is smoothed, but row 0 still has to fill thresholds and
    // strengths for those after it.
    for (int y = 0; y < plane.Height - 1; y++) {
        if (y % (2 * block) == 0)
            FindThresholds(source, y, blockSize > block, thresholds);
        if (y % blockSize == 0)
            strengthsOf(y, plane.Width, 0, 1);
        if (y > 0)
            DeringRow(source, y, plane.Row(y), thresholds[size_t(y / block % 2)].data(), strengths.data());
    }
}
