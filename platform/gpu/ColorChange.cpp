/*
 * Turns the picture controls into a 3x3 matrix, an offset and a power, and applies them to 32-bit
 * pixels in memory. The constructor does the colour mathematics in floating point, with the luma
 * shares from WeightsOf. Apply rounds the result to whole numbers, runs ChangeRow over the rows of
 * the part, and then sends the channels through a table if the power is not 1.
 */
#include "platform/gpu/ColorChange.h"

#include <array>
#include <cmath>
#include <numbers>

namespace {

// 4096 stands for 1: a channel of 200 that stays as it is becomes 819200, plus 2048 for rounding,
// and the shift gives 200 again.
constexpr int fraction = 12; // bits of the whole numbers below
struct WholeChange {
    int matrix[3][3], offset;
};

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)                  \
    && !defined(__SANITIZE_THREAD__)
__attribute__((target_clones("avx2", "default")))
#endif
void ChangeRow(QRgb* row, int width, WholeChange change)
{
    for (int x = 0; x < width; ++x) {
        const int red = qRed(row[x]), green = qGreen(row[x]), blue = qBlue(row[x]);
        // The shift rounds down, negative sums too; the clamp after it keeps a channel from
        // spilling into its neighbour in the pixel.
        const auto value = [&](const int(&of)[3]) {
            return uint32_t(
                std::clamp((of[0] * red + of[1] * green + of[2] * blue + change.offset) >> fraction, 0, 255));
        };
        row[x] = 0xFF000000 | value(change.matrix[0]) << 16 | value(change.matrix[1]) << 8 | value(change.matrix[2]);
    }
}

} // namespace

Luma WeightsOf(AVColorSpace matrix)
{
    switch (matrix) {
    case AVCOL_SPC_BT709:
        return { 0.2126, 0.0722 };
    case AVCOL_SPC_BT2020_NCL:
    case AVCOL_SPC_BT2020_CL:
        return { 0.2627, 0.0593 };
    case AVCOL_SPC_SMPTE240M:
        return { 0.212, 0.087 };
    case AVCOL_SPC_FCC:
        return { 0.30, 0.11 };
    default:
        return { 0.299, 0.114 };
    }
}

ColorChange::ColorChange(const Screen::Colors& colors, AVColorSpace space)
    : offset(float(colors.brightness / 219))
    , power(float(1 / colors.gamma))
{
    const auto [red, blue] = WeightsOf(space);
    const double green = 1 - red - blue, toBlue = 2 * (1 - blue), toRed = 2 * (1 - red);
    const double angle = colors.hue * std::numbers::pi / 180;
    const double cosine = colors.saturation * std::cos(angle), sine = colors.saturation * std::sin(angle);
    // Each column is what becomes of one pure colour: to luma and chroma, the chroma turned, and back.
    for (int from = 0; from < 3; ++from) {
        const double y = from == 0 ? red : from == 1 ? green : blue;
        const double u = ((from == 2) - y) / toBlue, v = ((from == 0) - y) / toRed;
        const double b = y + (u * cosine - v * sine) * toBlue, r = y + (u * sine + v * cosine) * toRed;
        matrix[0][from] = float(colors.contrast * r);
        // Green follows from luma = red * r + green * g + blue * b. With hue 0 and saturation 1
        // the column is the pure colour again, times the contrast.
        matrix[1][from] = float(colors.contrast * (y - red * r - blue * b) / green);
        matrix[2][from] = float(colors.contrast * b);
    }
}

void ColorChange::Apply(QImage& picture, QRect part) const
{
    constexpr float one = 1 << fraction;
    // The added half makes the downward shift in ChangeRow round to the nearest.
    WholeChange whole { {}, qRound((offset * 255 + 0.5f) * one) };
    for (int i = 0; i < 9; ++i)
        whole.matrix[i / 3][i % 3] = qRound(matrix[i / 3][i % 3] * one);
    std::array<uint8_t, 256> curve;
    for (size_t i = 0; i < curve.size(); ++i)
        curve[i] = uint8_t(qRound(255 * std::pow(float(i) / 255, power)));

    // A part outside the picture becomes empty, and the loop does not run.
    part &= picture.rect();
    for (int y = part.top(); y <= part.bottom(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(picture.scanLine(y)) + part.x();
        ChangeRow(row, part.width(), whole);
        for (int x = 0; power != 1 && x < part.width(); ++x)
            row[x] = qRgb(curve[size_t(qRed(row[x]))], curve[size_t(qGreen(row[x]))], curve[size_t(qBlue(row[x]))]);
    }
}
