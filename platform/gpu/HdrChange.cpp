#include "platform/gpu/HdrChange.h"

#include <algorithm>
#include <cmath>

namespace {

// cd/m². Few films are brighter; white of an ordinary film is as bright as a white page in an HDR film, ITU-R BT.2408.
constexpr double brightest = 1000, white = 203;

// ITU-R BT.2100, table 4: values from 0 to 1, and the light that they mean.
constexpr double m1 = 2610.0 / 16384, m2 = 2523.0 / 32, c1 = 3424.0 / 4096, c2 = 2413.0 / 128, c3 = 2392.0 / 128;

double LightOfPq(double value)
{
    const double root = std::pow(value, 1 / m2);
    return 10000 * std::pow(std::max(root - c1, 0.0) / (c2 - c3 * root), 1 / m1);
}

double PqOfLight(double light)
{
    const double root = std::pow(light / 10000, m1);
    return std::pow((c1 + c2 * root) / (1 + c3 * root), m2);
}

// ITU-R BT.2390, section 5.4.1: dark parts stay as they are, the highlights are pressed together below white.
double PressTogether(double light)
{
    const double range = PqOfLight(brightest), most = PqOfLight(white) / range, knee = 1.5 * most - 0.5;
    const double value = std::min(PqOfLight(light) / range, 1.0);
    if (value < knee)
        return light;
    const double t = (value - knee) / (1 - knee), t2 = t * t, t3 = t2 * t;
    return LightOfPq(
        range * ((2 * t3 - 3 * t2 + 1) * knee + (t3 - 2 * t2 + t) * (1 - knee) + (3 * t2 - 2 * t3) * most));
}

double ShownLightOfPq(double value) { return PressTogether(LightOfPq(value)) / white; }

// Its numbers are made to look right on an ordinary screen, except for the primaries.
double ShownLightOfHlg(double value) { return std::pow(value, 1 / HdrChange::power); }

HdrChange Make(double lightOf(double))
{
    HdrChange change;
    for (size_t i = 0; i < change.steps; ++i)
        change.light[i] = float(lightOf(double(i) / (change.steps - 1)));
    return change;
}

constexpr int mostLight = 0xFFFF;

// Of red, green and blue, added in one step: this is done for each pixel of a film.
using Lights __attribute__((vector_size(16))) = int;

// The value of 8 bits for each amount of light. Dark ones need it this fine.
const std::array<uint8_t, mostLight + 1>& ValuesOfLight()
{
    static const auto values = [] {
        std::array<uint8_t, mostLight + 1> all;
        for (size_t i = 0; i < all.size(); ++i)
            all[i] = uint8_t(std::lround(255 * std::pow(double(i) / mostLight, HdrChange::power)));
        return all;
    }();
    return values;
}

} // namespace

const HdrChange* HdrChange::For(const Frame& frame)
{
    static const HdrChange pq = Make(ShownLightOfPq), hlg = Make(ShownLightOfHlg);
    return frame.transfer == AVCOL_TRC_SMPTE2084 ? &pq : frame.transfer == AVCOL_TRC_ARIB_STD_B67 ? &hlg : nullptr;
}

void HdrChange::Apply(QImage& picture, QRect part) const
{
    const auto& values = ValuesOfLight();
    std::array<std::array<Lights, 256>, 3> given {}; // by each value of red, green and blue
    for (size_t from = 0; from < 3; ++from) {
        for (size_t i = 0; i < 256; ++i) {
            for (size_t to = 0; to < 3; ++to)
                given[from][i][to] = qRound(matrix[to][from] * light[i * (steps - 1) / 255] * mostLight);
        }
    }

    part &= picture.rect();
    for (int y = part.top(); y <= part.bottom(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(picture.scanLine(y)) + part.x();
        for (int x = 0; x < part.width(); ++x) {
            Lights all =
                given[0][size_t(qRed(row[x]))] + given[1][size_t(qGreen(row[x]))] + given[2][size_t(qBlue(row[x]))];
            all = all > 0 ? all : Lights {};
            all = all < mostLight ? all : Lights {} + mostLight;
            row[x] = qRgb(values[size_t(all[0])], values[size_t(all[1])], values[size_t(all[2])]);
        }
    }
}
