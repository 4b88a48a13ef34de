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

constexpr int fraction = 13; // bits of the whole numbers below
constexpr int mostLight = 0xFFFF;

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
    int whole[3][3], lights[256];
    for (int i = 0; i < 9; ++i)
        whole[i / 3][i % 3] = qRound(matrix[i / 3][i % 3] * (1 << fraction));
    for (size_t i = 0; i < 256; ++i)
        lights[i] = qRound(light[i * (steps - 1) / 255] * mostLight);

    part &= picture.rect();
    for (int y = part.top(); y <= part.bottom(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(picture.scanLine(y)) + part.x();
        for (int x = 0; x < part.width(); ++x) {
            const int red = lights[qRed(row[x])], green = lights[qGreen(row[x])], blue = lights[qBlue(row[x])];
            const auto value = [&](const int(&of)[3]) {
                return values[size_t(
                    std::clamp((of[0] * red + of[1] * green + of[2] * blue) >> fraction, 0, mostLight))];
            };
            row[x] = qRgb(value(whole[0]), value(whole[1]), value(whole[2]));
        }
    }
}
