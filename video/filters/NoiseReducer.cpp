/*
 * Smooths noise over time by pulling each pixel towards the picture before, one block at a time.
 * ProcessPlane sums the squared differences of a row of blocks, blends each sum with its
 * neighbours' and turns it into a share from 0 to 3, by which MixRow mixes. The mixed pixels are
 * also what is kept for the next picture, so the smoothing builds up over time.
 */
#include "video/filters/NoiseReducer.h"

#include "filterbase/Vectorised.h"

#include <numeric>

namespace {

VECTORISED void AddSquares(const uint8_t* now, const uint8_t* before, int* sums, int width)
{
#pragma GCC ivdep
    for (int x = 0; x < width; x++) {
        const auto by = int16_t(now[x] - before[x]);
        sums[x] += by * by;
    }
}

// `shares`: how many times each pixel is halved towards the one before.
VECTORISED void MixRow(uint8_t* now, uint8_t* before, const uint8_t* shares, int width)
{
    const auto mean = [](uint8_t a, uint8_t b) { return uint8_t((a + b + 1) >> 1); };
#pragma GCC ivdep
    for (int x = 0; x < width; x++) {
        const uint8_t old = before[x], whole = now[x], share = shares[x];
        // With 100 before and 108 now, the shares 0 to 3 give 108, 104, 102 and 101.
        const uint8_t half = mean(old, whole), quarter = mean(old, half), eighth = mean(old, quarter);
        const uint8_t much = share < 3 ? quarter : eighth, little = share < 1 ? whole : half;
        now[x] = before[x] = share < 2 ? little : much;
    }
}

} // namespace

void TNoiseReducer::Process(TPlanarImage& picture, const TLimits& limits)
{
    const auto planes = PlanesOf(picture);
    for (size_t i = 0; i < planes.size(); i++) {
        // Changes from another picture size would sit at the wrong blocks, so they start from
        // zero. Before() resizes the kept plane, so this has to be asked first.
        if (!previous[i].Holds(planes[i]))
            changes[i].clear();
        ProcessPlane(planes[i], previous[i].Before(planes[i]), changes[i], limits);
    }
}

void TNoiseReducer::ProcessPlane(TPixelPlane now, TPixelPlane before, std::vector<int>& changes, const TLimits& limits)
{
    constexpr int block = 8;
    const int columns = (now.Width + block - 1) / block, rows = (now.Height + block - 1) / block, stride = columns + 2;
    changes.resize(size_t(stride * (rows + 2)));
    std::vector<int> sums(size_t(columns * block));
    std::vector<uint8_t> shares(sums.size());
    for (int top = 0; top < now.Height; top += block) {
        const int end = std::min(top + block, now.Height);
        std::ranges::fill(sums, 0);
        for (int y = top; y < end; y++)
            AddSquares(now.Row(y), before.Row(y), sums.data(), now.Width);
        // The left and upper neighbours are already this picture's, the right and lower ones still
        // the last picture's. At the edges the empty border is read as zeros.
        int* change = changes.data() + (top / block + 1) * stride + 1;
        for (int left = 0; left < now.Width; left += block, change++) {
            const int own = std::reduce(&sums[size_t(left)], &sums[size_t(left)] + block);
            *change = (4 * own + change[-1] + change[1] + change[-stride] + change[stride] + 4) / 8;
            const auto share = std::ranges::count_if(limits, [=](int limit) { return *change < limit; });
            std::fill_n(&shares[size_t(left)], block, uint8_t(share));
        }
        for (int y = top; y < end; y++)
            MixRow(now.Row(y), before.Row(y), shares.data(), now.Width);
    }
}
