/*
 * Resizes planes with tables that are worked out once for a pair of sizes. The constructor turns
 * each new row and column into an old position and a weight in 256ths: TAxis does the sums, and
 * TColumns keeps the columns and bundles them for vector code. GetFrame_YV12 then makes a new row
 * in two steps: BlendRows mixes two source rows into the buffer `row`, and Pick mixes neighbouring
 * samples of that buffer. The buffer belongs to the object, so one object can't serve two calls at
 * the same time.
 */
#include "filterbase/frames/SimpleResize.h"

#include "filterbase/Vectorised.h"

#include <algorithm>
#include <cstring>

namespace {

// From the new picture's axis to the old one's, both from 0 to 1.
double Warped(double x, double warp)
{
    // The even and the cubic share add up to 1, so the middle and both ends stay in place whatever
    // the warp is. A warp of 1 leaves only the even share.
    const double fromMiddle = 2 * x - 1;
    const double evenShare = 2 - warp;
    const double warped = evenShare * fromMiddle + (1 - evenShare) * fromMiddle * fromMiddle * fromMiddle;
    return std::clamp(0.5 + 0.5 * warped, 0.0, 1.0); // a wild warp would leave the picture
}

// One axis of the luma plane. Positions in the old picture are counted in 256ths of a sample.
struct TAxis {
    int oldLength, newLength;
    double warp;

    int64_t Luma(int i) const
    {
        // A single new sample has no distance to divide by.
        if (newLength < 2)
            return 0;
        // The first and last samples of both pictures coincide. From 5 samples to 9, number 3
        // comes from 3 · 256 · 4 / 8 = 384, halfway between samples 1 and 2.
        if (warp == 1)
            return int64_t(i) * 256 * (oldLength - 1) / (newLength - 1);
        return int64_t(Warped(double(i) / (newLength - 1), warp) * 256 * (oldLength - 1));
    }

    // Samples of colour lie on every second one of luma, or `offset` samples of luma behind it.
    int64_t Chroma(int i, double offset) const
    {
        if (newLength < 2)
            return 0;
        // Two samples of luma for each one of colour cancel out here, so the formula for luma
        // holds.
        if (warp == 1 && offset == 0)
            return Luma(i);
        const double place = (2 * i + offset) / (newLength - 1);
        const double position = (warp == 1 ? place : Warped(place, warp)) * (oldLength - 1);
        // The position is in luma samples, and 128 instead of 256 halves it for colour. When 9
        // rows become 5 with an offset of 0.5, row 1 lies at 2.5 / 4 · 8 = 5 and gives 4.5 · 128 =
        // 576, which is 2.25 rows of colour. Before the first sample there is nothing to mix,
        // hence the 0.
        return std::max(int64_t((position - offset) * 128), int64_t(0));
    }
};

VECTORISED void BlendRows(const uint8_t* a, const uint8_t* b, uint8_t* __restrict out, int count, uint16_t weight)
{
    // The sum is at most 255 · 256 + 128 = 65408 and fits 16 bits. A weight of 0 gives `a` back
    // unchanged.
    const uint16_t rest = 256 - weight;
    for (int i = 0; i < count; i++)
        out[i] = uint8_t(uint16_t(a[i] * rest + b[i] * weight + 128) >> 8);
}

using TWords8 __attribute__((vector_size(16))) = uint16_t;
using TBytes8 __attribute__((vector_size(8))) = uint8_t;

} // namespace

TSimpleResize::TSimpleResize(int oldWidth, int oldHeight, int newWidth, int newHeight, double horizontalWarp,
    double verticalWarp, bool interlaced)
    : isInterlaced(interlaced)
{
    const TAxis across = { oldWidth, newWidth, horizontalWarp };
    for (int x = 0; x < newWidth; x++)
        lumaColumns.Add(across.Luma(x), oldWidth);
    for (int x = 0; x < (newWidth + 1) / 2; x++)
        chromaColumns.Add(across.Chroma(x, 0), (oldWidth + 1) / 2);
    // Only after the last Add, as the groups are built from the finished columns.
    lumaColumns.MakeGroups();
    chromaColumns.MakeGroups();

    const auto row = [&](int y, int64_t position) -> TRow {
        if (!interlaced)
            return { int(position >> 8), int(position & 255) };
        // Rows of one field are 512 apart. Position 700 gives an even row 2 · (700 >> 9) = 2 with
        // weight 350 & 255 = 94, and an odd row 1 with weight 444 >> 1 = 222, both on the way to
        // the row after next.
        if (y % 2 == 0)
            return { int(position >> 9) * 2, int(position >> 1 & 255) };
        // The odd field has nothing above row 1, so that row is taken as it is.
        if (position <= 255)
            return { 1, 0 };
        const int at = int((position - 256) >> 9) * 2 + 1;
        return { at, int(position - at * 256) >> 1 };
    };
    const TAxis down = { oldHeight, newHeight, verticalWarp };
    for (int y = 0; y < newHeight; y++)
        lumaRows.push_back(row(y, down.Luma(y)));
    // Downwards colour is taken to lie between two rows of luma, hence 0.5; across, on every
    // second column, hence 0 above.
    for (int y = 0; y < (newHeight + 1) / 2; y++)
        chromaRows.push_back(row(y, down.Chroma(y, 0.5)));
}

void TSimpleResize::Resize(const TPlanarImage& source, TPlanarImage& target)
{
    const auto plane = [](const TPlanarImage& image, uint8_t* pixels, bool isLuma) -> TResizePlane {
        const int width = isLuma ? image.Width : image.ChromaWidth();
        return { pixels, width, width, isLuma ? image.Height : image.ChromaHeight() };
    };
    GetFrame_YV12(plane(source, source.PlaneY, true), plane(target, target.PlaneY, true), 0);
    GetFrame_YV12(plane(source, source.PlaneU, false), plane(target, target.PlaneU, false), 1);
    GetFrame_YV12(plane(source, source.PlaneV, false), plane(target, target.PlaneV, false), 2);
}

int TSimpleResize::GetFrame_YV12(const TResizePlane& source, const TResizePlane& target, int plane)
{
    const std::vector<TRow>& rows = plane == 0 ? lumaRows : chromaRows;
    const TColumns& columns = plane == 0 ? lumaColumns : chromaColumns;
    const int height = std::min(target.Height, int(rows.size()));
    const int width = std::min(target.RowSize, columns.Count());
    if (height <= 0 || width <= 0 || source.Height <= 0 || source.RowSize <= 0)
        return 0;

    // Behind its end a row goes on with its last sample, as far as the columns may ask.
    row.resize(size_t(std::max(source.RowSize, columns.End())) + sizeof(TBytes16));
    const int step = isInterlaced ? 2 : 1;
    for (int y = 0; y < height; y++) {
        const int upper = std::min(rows[size_t(y)].at, source.Height - 1);
        // Where no further row of the field follows, the upper one is mixed with itself. That
        // leaves it unchanged at any weight and reads nothing behind the plane.
        const bool isLast = y >= height - step || upper + step >= source.Height;
        const uint8_t* a = source.Pixels + upper * source.Pitch;
        const uint8_t* b = isLast ? a : a + step * source.Pitch;
        BlendRows(a, b, row.data(), source.RowSize, uint16_t(rows[size_t(y)].weight));
        std::fill(row.begin() + source.RowSize, row.end(), row[size_t(source.RowSize) - 1]);
        columns.Pick(row.data(), target.Pixels + y * target.Pitch, width);
    }
    return height;
}

void TSimpleResize::TColumns::Add(int64_t position, int oldWidth)
{
    // Pick reads the sample behind each column's own, even at weight 0. With 5 old samples,
    // position 1024 becomes sample 4 with weight 0, and `end` becomes 6, so that the row buffer
    // has a sample 5 to read.
    const bool isLast = position >> 8 > oldWidth - 2;
    at.push_back(isLast ? oldWidth - 1 : int(position >> 8));
    weights.push_back(isLast ? 0 : uint16_t(position & 255));
    end = std::max(end, at.back() + 2);
}

void TSimpleResize::TColumns::MakeGroups()
{
    // Tries 8 columns to a group, then 4. All samples of a group must fit 16 bytes: columns 2
    // samples apart need 7 · 2 + 2 = 16 and pass, columns 3 apart need 23 and take groups of 4
    // with 11. One group that doesn't fit rules out its length, and without groups Pick goes
    // column by column.
    for (const size_t length : { 8, 4 }) {
        groups.clear();
        groupLength = int(length);
        size_t x = 0;
        // A group of 4 also writes 8 bytes, so 8 columns must be left. The remainder is done
        // singly.
        for (; x + 8 <= at.size(); x += length) {
            const auto [first, last] = std::minmax_element(&at[x], &at[x] + length);
            if (*last + 1 - *first >= 16)
                break;
            TGroup group = { *first, {} };
            for (size_t i = 0; i < length; i++) {
                group.order[2 * i] = uint8_t(at[x + i] - group.first);
                group.order[2 * i + 1] = uint8_t(group.order[2 * i] + 1);
            }
            groups.push_back(group);
        }
        if (x + 8 > at.size())
            return;
    }
    groups.clear();
}

VECTORISED void TSimpleResize::TColumns::Pick(const uint8_t* row, uint8_t* target, int width) const
{
    int x = 0;
    for (const TGroup& group : groups) {
        // The 8 bytes written must stay within the width asked for, which may be less than the
        // tables hold.
        if (x + 8 > width)
            break;
        TBytes16 samples;
        TWords8 weight;
        std::memcpy(&samples, row + group.first, sizeof samples);
        std::memcpy(&weight, weights.data() + x, sizeof weight);
        const auto pairs = TWords8(SHUFFLED(samples, group.order));
        // The low byte of each pair is the left sample, the high byte the right one.
        const TWords8 left = pairs & 255;
        // The difference may be negative and wrap around, but the sum wraps back: 200 and 100 with
        // weight 64 give 51200 − 6400 + 128 = 44928, and shifted by 8 that is 175.
        const TWords8 sums = (left << 8) + ((pairs >> 8) - left) * weight + 128;
        const auto bytes = __builtin_convertvector(sums >> 8, TBytes8);
        std::memcpy(target + x, &bytes, sizeof bytes); // of a short group the rest is written again
        x += groupLength;
    }
    for (; x < width; x++)
        target[x] = uint8_t(
            (row[at[size_t(x)]] * (256 - weights[size_t(x)]) + row[at[size_t(x)] + 1] * weights[size_t(x)] + 128) >> 8);
}
