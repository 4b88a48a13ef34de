/*
 * Smooths a picture in place by moving each value towards the one to its left, the one above and
 * the one in the picture before. SetStrengths turns strengths into tables of steps, one entry for
 * each difference. Process then smooths four rows at a time along their length, and each of them
 * downwards and in time. It keeps its own smoothed output for the next picture, so pictures must
 * come in order, with Forget between unconnected ones.
 */
#include "video/filters/Denoise3D.h"

#include "filterbase/Vectorised.h"

#include <cmath>

// Running values, and the picture before, are plain pixels.
struct TWholeSteps {
    static constexpr int fractionBits = 0, keptFractionBits = 0, middle = 256;

    static int32_t Entry(int difference, double strength)
    {
        // A difference as large as `strength` shrinks by about a quarter: at strength 4, a
        // difference of 4 moves by 1, while one of 20 no longer moves.
        const double gamma = std::log(0.25) / std::log(1 - strength / 255);
        return int32_t(std::pow(std::max(1 - std::abs(difference) / 255.0, 0.0), gamma) * difference + 0.5);
    }
    static int Index(int32_t difference) { return difference; }
};

// Running values have 16 bits behind the point and the picture before 8; differences count in sixteenths.
struct TFixedPoint {
    static constexpr int fractionBits = 16, keptFractionBits = 8, middle = 4096;

    static int32_t Entry(int difference, double strength)
    {
        const double gamma = std::log(0.25) / std::log(1 - strength / 255 - 0.00001);
        const double likeness = std::max(1 - std::abs(difference) / 4080.0, 0.0);
        return int32_t(std::lround(std::pow(likeness, gamma) * 65536 * difference / 16));
    }
    // One grey level is 65536 here, and (65536 + 2047) >> 12 is 16. The greatest difference, 255
    // levels, gives 4080, within the table's 4096 to each side.
    static int Index(int32_t difference) { return (difference + 0x7ff) >> 12; }
};

namespace {

// Without fraction bits nothing is added, and the value stays as it is. With 16, an exact half
// goes down.
template <int bits> int32_t Rounded(int32_t value) { return (value + std::max((1 << bits) / 2 - 1, 0)) >> bits; }

template <class Precision> int32_t Towards(int32_t other, int32_t value, const int32_t* table)
{
    return value + table[Precision::Index(other - value)];
}

// Each pixel waits for the one before it, so several rows are smoothed side by side.
constexpr int rowsAtOnce = 4;

template <class Precision>
void SmoothAlongRows(TPixelPlane plane, int top, int32_t* __restrict smoothed, const int32_t* space)
{
    const uint8_t* rows[rowsAtOnce];
    int32_t left[rowsAtOnce];
    for (int i = 0; i < rowsAtOnce; i++) {
        // The last group may reach past the picture; NearestRow then repeats a row, whose result
        // goes unused.
        rows[i] = plane.NearestRow(top + i);
        left[i] = rows[i][0] << Precision::fractionBits;
    }
    for (ptrdiff_t x = 0, width = plane.Width; x < width; x++) {
        for (int i = 0; i < rowsAtOnce; i++)
            smoothed[i * width + x] = left[i] =
                Towards<Precision>(left[i], rows[i][x] << Precision::fractionBits, space);
    }
}

template <class Precision>
VECTORISED void SmoothDownAndInTime(const int32_t* smoothed, int32_t* __restrict above, uint16_t* __restrict before,
    uint8_t* __restrict row, int width, const int32_t* space, const int32_t* time)
{
    constexpr int bits = Precision::fractionBits, dropped = bits - Precision::keptFractionBits;
    // Rounding may carry a value past black or white, and the next difference out of the table.
    const auto limited = [](int32_t value) { return std::min(std::max(value, 0), 255 << bits); };
#pragma GCC ivdep
    for (int x = 0; x < width; x++) {
        const int32_t inSpace = limited(Towards<Precision>(above[x], smoothed[x], space));
        const int32_t value = limited(Towards<Precision>(before[x] << dropped, inSpace, time));
        // Rows below follow the value smoothed in space alone, the next picture the one smoothed
        // in time too.
        above[x] = inSpace;
        before[x] = uint16_t(Rounded<dropped>(value));
        row[x] = uint8_t(Rounded<bits>(value));
    }
}

} // namespace

template <class Precision> void TDenoise3DEngine<Precision>::SetStrengths(const std::array<double, 4>& strengths)
{
    for (size_t i = 0; i < tables.size(); i++) {
        tables[i].assign(2 * Precision::middle, 0);
        // A strength of 0 leaves a table of zeros, which moves nothing. 255 would make Entry take
        // the logarithm of 0, so the limit lies below it.
        for (int k = 0; strengths[i] > 0 && k < 2 * Precision::middle; k++)
            tables[i][size_t(k)] = Precision::Entry(k - Precision::middle, std::min(strengths[i], 254.0));
    }
}

template <class Precision> void TDenoise3DEngine<Precision>::Process(TPixelPlane plane, size_t index)
{
    const int width = plane.Width;
    // The first picture is compared with itself. Only emptiness is tested, so a change of size
    // needs Forget first.
    if (previous[index].empty()) {
        previous[index].reserve(size_t(width) * size_t(plane.Height));
        for (int y = 0; y < plane.Height; y++) {
            for (int x = 0; x < width; x++)
                previous[index].push_back(uint16_t(plane.Row(y)[x] << Precision::keptFractionBits));
        }
    }
    const int32_t* space = tables[index ? 2 : 0].data() + Precision::middle;
    const int32_t* time = tables[index ? 3 : 1].data() + Precision::middle;

    line.resize(size_t(width) * (1 + rowsAtOnce));
    int32_t *const above = line.data(), *const smoothed = above + width;
    for (int y = 0; y < plane.Height; y++) {
        // Four rows are read before the first of them is overwritten below.
        if (y % rowsAtOnce == 0)
            SmoothAlongRows<Precision>(plane, y, smoothed, space);
        if (y == 0)
            std::copy_n(smoothed, width, above);
        SmoothDownAndInTime<Precision>(smoothed + y % rowsAtOnce * width, above,
            previous[index].data() + ptrdiff_t(y) * width, plane.Row(y), width, space, time);
    }
}

void TDenoise3D::Process(TPlanarImage& picture, int lum, int crom, int time, bool highQuality)
{
    if (const std::array strengths { lum, crom, time }; std::exchange(lastStrengths, strengths) != strengths) {
        // Colour's strength in time follows its share in space: lum 400, crom 300 and time 600
        // give 6 * 300 / 400 = 4.5. Without lum there is nothing to divide by, and time is taken
        // as it is.
        const double chromaTime = lum > 0 ? time / 100.0 * std::max(crom, 0) / lum : time / 100.0;
        const std::array four { lum / 100.0, time / 100.0, crom / 100.0, chromaTime };
        normal.SetStrengths(four);
        fine.SetStrengths(four);
    }
    if (const QSize now(picture.VisibleWidth, picture.Height); std::exchange(size, now) != now)
        Forget();
    const auto planes = PlanesOf(picture);
    for (size_t i = 0; i < planes.size(); i++)
        highQuality ? fine.Process(planes[i], i) : normal.Process(planes[i], i);
}

void TDenoise3D::Forget()
{
    normal.Forget();
    fine.Forget();
}
