#include "platform/filters/Orientation.h"

#include "platform/filters/Ffmpeg.h"

#include <cstdlib>
#include <cstring>
#include <utility>

// The matrix (a b u, c d v, x y w) takes the pixel (p, q) to (a p + c q, b p + d q): ISO/IEC 14496-12, 6.2.2.
Orientation OrientationOf(const AVStream& stream)
{
    int32_t matrix[9];
    const std::span<const uint8_t> stored = SideDataOf(stream, AV_PKT_DATA_DISPLAYMATRIX);
    if (stored.size() < sizeof matrix)
        return {};
    std::memcpy(matrix, stored.data(), sizeof matrix);
    const int64_t a = matrix[0], b = matrix[1], c = matrix[3], d = matrix[4];
    if (std::abs(b) > std::abs(a))
        return { true, c < 0, b < 0 };
    return { false, a < 0, d < 0 };
}

void StoreOrientation(Orientation orientation, AVStream& stream)
{
    constexpr int32_t one = 1 << 16;
    const int32_t across = orientation.mirrored ? -one : one, down = orientation.flipped ? -one : one;
    int32_t matrix[9] = { across, 0, 0, 0, down, 0, 0, 0, 1 << 30 };
    if (orientation.transposed) {
        std::swap(matrix[0], matrix[3]);
        std::swap(matrix[4], matrix[1]);
    }
    if (uint8_t* const stored = AddSideData(stream, AV_PKT_DATA_DISPLAYMATRIX, sizeof matrix))
        std::memcpy(stored, matrix, sizeof matrix);
}
