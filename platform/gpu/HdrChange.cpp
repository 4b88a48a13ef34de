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

double LightOfOrdinary(double value) { return std::pow(value, 1 / HdrChange::power); }

double PqOfOrdinary(double value) { return PqOfLight(white * LightOfOrdinary(value)); }

HdrChange Make(double lightOf(double), double valueOf(double))
{
    HdrChange change;
    for (size_t i = 0; i < change.values.size(); ++i)
        change.values[i] = uint8_t(std::lround(255 * valueOf(double(i) / 255)));
    for (size_t i = 0; i < change.steps; ++i)
        change.light[i] = float(lightOf(double(i) / (change.steps - 1)));
    return change;
}

// The light of red, green and blue lies side by side in one number, so that one addition adds all three.
constexpr int bits = 17, most = (1 << bits) - 1;
constexpr float darkest = -1, one = most / 3.f; // sums of a row of the matrix lie between -1 and 2

// The value of 8 bits for each amount of light. Dark ones need it this fine.
const std::array<uint8_t, most + 1>& ValuesOfLight()
{
    static const auto values = [] {
        std::array<uint8_t, most + 1> all;
        for (size_t i = 0; i < all.size(); ++i)
            all[i] =
                uint8_t(std::lround(255 * std::pow(std::clamp(float(i) / one + darkest, 0.f, 1.f), HdrChange::power)));
        return all;
    }();
    return values;
}

using Matrix = float[3][3];

// To the wide primaries: ITU-R BT.2087.
constexpr Matrix toWide {
    { 0.6274f, 0.3293f, 0.0433f },
    { 0.0691f, 0.9195f, 0.0114f },
    { 0.0164f, 0.0880f, 0.8956f },
};

// From values of 8 bits to light, through a matrix, and to values again.
class Mixer {
public:
    Mixer(const Matrix& matrix, auto lightOf)
    {
        for (size_t from = 0; from < 3; ++from) {
            for (size_t i = 0; i < 256; ++i) {
                sums[from][i] = 0;
                for (size_t to = 0; to < 3; ++to) { // one may be below 0, their sum never is
                    const float added = matrix[to][from] * float(lightOf(i)) - darkest / 3;
                    sums[from][i] += uint64_t(std::lround(added * one)) << (to * bits);
                }
            }
        }
    }
    QRgb operator()(QRgb color) const
    {
        const uint64_t sum = sums[0][qRed(color)] + sums[1][qGreen(color)] + sums[2][qBlue(color)];
        return qRgb(values[sum & most], values[sum >> bits & most], values[sum >> (2 * bits) & most]);
    }

private:
    const std::array<uint8_t, most + 1>& values = ValuesOfLight();
    uint64_t sums[3][256]; // what each value of red, green and blue adds to the three
};

} // namespace

const HdrChange* HdrChange::For(const Frame& frame)
{
    // The numbers of HLG are made to look right on an ordinary screen, except for the primaries.
    static const HdrChange pq = Make(ShownLightOfPq, PqOfOrdinary),
                           wide = Make(LightOfOrdinary, [](double value) { return value; });
    switch (frame.transfer) {
    case AVCOL_TRC_SMPTE2084:
        return &pq;
    case AVCOL_TRC_ARIB_STD_B67:
    case AVCOL_TRC_BT2020_10:
        return &wide;
    default:
        return nullptr;
    }
}

void HdrChange::Apply(QImage& picture, QRect part) const
{
    const Mixer mixed(matrix, [&](size_t value) { return light[value * (steps - 1) / 255]; });
    part &= picture.rect();
    for (int y = part.top(); y <= part.bottom(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(picture.scanLine(y)) + part.x();
        std::transform(row, row + part.width(), row, mixed);
    }
}

QImage HdrChange::Undone(const QImage& picture) const
{
    static const Mixer mixed(toWide, [](size_t value) { return LightOfOrdinary(double(value) / 255); });
    QImage undone = picture.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < undone.height(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(undone.scanLine(y));
        std::transform(row, row + undone.width(), row, [&](QRgb own) {
            const QRgb wide = mixed(own);
            return qRgba(
                values[size_t(qRed(wide))], values[size_t(qGreen(wide))], values[size_t(qBlue(wide))], qAlpha(own));
        });
    }
    return undone;
}
