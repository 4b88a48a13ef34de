#include "audio/speakers/Fir.h"

#include "audio/dsp/DotProduct.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

namespace {

double WindowAt(TFirWindow window, double i, double length, double beta)
{
    const double turn = 2 * pi * i / (length - 1);
    switch (window) {
    case TFirWindow::Rectangular:
        break;
    case TFirWindow::Triangular: {
        const double odd = std::fmod(length, 2);
        return (2 * std::min(i, length - 1 - i) + 1 + odd) / (length + odd);
    }
    case TFirWindow::Hamming:
        return 0.54 - 0.46 * std::cos(turn);
    case TFirWindow::Hann:
        return (1 - std::cos(2 * pi * (i + 1) / (length + 1))) / 2;
    case TFirWindow::Blackman:
        return 0.42 - 0.5 * std::cos(turn) + 0.08 * std::cos(2 * turn);
    case TFirWindow::FlatTop:
        return 0.2810638602 - 0.5208971735 * std::cos(turn) + 0.1980389663 * std::cos(2 * turn);
    case TFirWindow::Kaiser: {
        const double x = turn / pi - 1;
        return BesselI0(beta * std::sqrt(std::max(1 - x * x, 0.0))) / BesselI0(beta);
    }
    }
    return 1;
}

} // namespace

double BesselI0(double x)
{
    double sum = 1;
    for (double k = 1, term = 1; term >= 1e-21 * sum; k++) {
        term *= x * x / (4 * k * k);
        sum += term;
    }
    return sum;
}

std::vector<float> DesignFir(
    size_t length, std::array<double, 2> cutoffs, TFirType type, TFirWindow window, double beta)
{
    const bool isBand = type == TFirType::BandPass || type == TFirType::BandStop;
    const bool isInverse = type == TFirType::HighPass || type == TFirType::BandStop;
    if (isInverse)
        length |= 1;
    const double first = std::clamp(cutoffs[0], 0.001, 1.0);
    const double low = isBand ? first : 0, high = isBand ? cutoffs[1] : first;
    const double unityAt = type == TFirType::HighPass ? 1 : type == TFirType::BandPass ? (low + high) / 2 : 0;

    std::vector<double> taps(length);
    double gain = 0;
    for (size_t i = 0; i < length; i++) {
        const double t = double(i) - double(length - 1) / 2;
        const double passed = t == 0 ? high - low : (std::sin(pi * high * t) - std::sin(pi * low * t)) / (pi * t);
        taps[i] = (isInverse ? (t == 0) - passed : passed) * WindowAt(window, double(i), double(length), beta);
        gain += taps[i] * std::cos(pi * unityAt * t);
    }
    std::vector<float> normalised(length);
    if (std::abs(gain) > 1e-9) // else nothing passes
        std::ranges::transform(taps, normalised.begin(), [&](double tap) { return float(tap / gain); });
    return normalised;
}

float TDelayLine::Filter(std::span<const float> taps, size_t age) const
{
    return DotProduct(taps.data(), &ring[newest + age], taps.size());
}
