#include "platform/gpu/ShrinkPixels.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)
#define EACH_PROCESSOR __attribute__((target_clones("avx2", "default"))) // gets the way that it knows
#else
#define EACH_PROCESSOR
#endif

namespace {

constexpr int whole = 256; // the sum of a new pixel's shares; so a sum of bytes fits into 16 bits

// Which of the old ones each new row or column is made of, and how much of each: less the farther it lies from the new
// one's middle, and nothing of what lies farther than the next one's.
struct Shares {
    Shares(int from, int to)
        : count(std::min(int(std::ceil(2.0 * from / to)), from))
    {
        const double step = double(from) / to;
        std::vector<double> weights(size_t(count), 0);
        for (int i = 0; i < to; ++i) {
            const double middle = (i + 0.5) * step - 0.5;
            first.push_back(std::clamp(int(std::floor(middle - step)) + 1, 0, from - count));
            double sum = 0;
            for (int j = 0; j < count; ++j)
                sum += weights[size_t(j)] = std::max(1 - std::abs(first.back() + j - middle) / step, 0.0);
            int left = whole;
            for (const double weight : weights) {
                of.push_back(uint16_t(std::lround(weight / sum * whole)));
                left -= of.back();
            }
            *std::max_element(of.end() - count, of.end()) += uint16_t(left); // what was rounded off
        }
    }

    const int count; // for each
    std::vector<int> first;
    std::vector<uint16_t> of;
};

using Bytes16 __attribute__((vector_size(16))) = uint8_t;
using Words16 __attribute__((vector_size(32))) = uint16_t;
using Pixel16 __attribute__((vector_size(8))) = uint16_t;
using Pixel32 __attribute__((vector_size(16))) = uint32_t;

EACH_PROCESSOR void AddRows(
    const uint8_t* from, ptrdiff_t pitch, const uint16_t* shares, int count, uint16_t* to, int bytes)
{
    constexpr int step = sizeof(Bytes16);
    for (int i = 0; i < bytes; i += 2 * step) {
        const int at = std::min(i, bytes - 2 * step); // the last step overlaps the one before
        const uint8_t* row = from + at;
        Words16 sums[2] = {};
        for (int j = 0; j < count; ++j, row += pitch) {
            for (int k = 0; k < 2; ++k) {
                Bytes16 values;
                std::memcpy(&values, row + k * step, sizeof values);
                sums[k] += __builtin_convertvector(values, Words16) * shares[j];
            }
        }
        std::memcpy(to + at, sums, sizeof sums);
    }
}

EACH_PROCESSOR void AddColumns(const uint16_t* from, const Shares& columns, uint8_t* to, int width)
{
    constexpr uint32_t half = whole * whole / 2, opaque = 0xFF000000;
    const uint16_t* share = columns.of.data();
    for (int i = 0; i < width; ++i, to += 4) {
        const uint16_t* pixel = from + 4 * columns.first[size_t(i)];
        Pixel32 sum = { half, half, half, half };
        for (int j = 0; j < columns.count; ++j, pixel += 4) {
            Pixel16 values;
            std::memcpy(&values, pixel, sizeof values);
            sum += __builtin_convertvector(values, Pixel32) * uint32_t(*share++);
        }
        sum >>= 16;
        const uint32_t made = opaque | sum[2] << 16 | sum[1] << 8 | sum[0];
        std::memcpy(to, &made, sizeof made);
    }
}

} // namespace

void ShrinkPixels(
    const uint8_t* from, ptrdiff_t fromPitch, QSize fromSize, uint8_t* to, ptrdiff_t toPitch, QSize toSize)
{
    const Shares rows(fromSize.height(), toSize.height()), columns(fromSize.width(), toSize.width());
    const int bytes = fromSize.width() * 4;
    std::vector<uint16_t> sums(size_t(bytes), 0);
    for (int y = 0; y < toSize.height(); ++y) {
        AddRows(from + rows.first[size_t(y)] * fromPitch, fromPitch, &rows.of[size_t(y * rows.count)], rows.count,
            sums.data(), bytes);
        AddColumns(sums.data(), columns, to + y * toPitch, toSize.width());
    }
}
