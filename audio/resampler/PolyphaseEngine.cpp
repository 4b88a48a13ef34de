// The player's own two engines. They differ in their taps, and in how finely they keep their place.
#include "audio/resampler/ResampleEngine.h"

#include "audio/dsp/DotProduct.h"
#include "audio/speakers/Fir.h"

#include <cmath>
#include <numbers>
#include <numeric>

using std::numbers::pi;

namespace {

// One row of taps for each of the places between two samples.
struct TBank {
    size_t Taps = 1, Phases = 1;
    std::vector<float> Rows { 1 }; // the sum of each is 1
};

class TPolyphaseEngine : public TResampleEngine {
public:
    // Each frame that comes out lies `step / unit` frames of the input behind the last.
    TPolyphaseEngine(size_t channels, TBank bank, uint64_t step, uint64_t unit)
        : bank(std::move(bank))
        , step(step)
        , unit(unit)
        , waiting(channels)
    {
        TPolyphaseEngine::Flush();
    }

    void Resample(std::span<const float> in, std::vector<float>& out) override
    {
        const size_t channels = waiting.size();
        for (size_t channel = 0; isFresh && !in.empty() && channel < channels; channel++)
            waiting[channel].assign((bank.Taps - 1) / 2, in[channel]);
        isFresh &= in.empty();
        for (size_t channel = 0; channel < channels; channel++) {
            for (size_t i = channel; i < in.size(); i += channels)
                waiting[channel].push_back(in[i]);
        }
        const size_t length = waiting.front().size();
        for (; place / unit + bank.Taps <= length; place += step) {
            const float* row = &bank.Rows[place % unit * bank.Phases / unit * bank.Taps];
            for (const auto& samples : waiting)
                out.push_back(DotProduct(&samples[place / unit], row, bank.Taps));
        }
        const size_t used = std::min<size_t>(place / unit, length);
        for (auto& samples : waiting)
            samples.erase(samples.begin(), samples.begin() + ptrdiff_t(used));
        place -= used * unit;
    }

    // The first sample will lie under the middle of the taps, as if it had been there before: the sound may follow on
    // another one.
    void Flush() override
    {
        for (auto& samples : waiting)
            samples.clear();
        isFresh = true;
        place = 0;
    }

private:
    const TBank bank;
    const uint64_t step, unit;
    std::vector<std::vector<float>> waiting; // for each channel
    bool isFresh = true;
    uint64_t place = 0; // of the first tap in them, in parts of `unit`
};

// `kernel` is asked for the weight at a distance from the place, in samples.
template <class Kernel> TBank MakeBank(size_t taps, size_t phases, Kernel kernel)
{
    TBank bank { taps, phases, {} };
    std::vector<double> row(taps);
    for (size_t phase = 0; phase < phases; phase++) {
        for (size_t tap = 0; tap < taps; tap++)
            row[tap] = kernel(double(tap) - double((taps - 1) / 2) - double(phase) / double(phases));
        const double sum = std::accumulate(row.begin(), row.end(), 0.0);
        for (const double weight : row)
            bank.Rows.push_back(float(weight / sum));
    }
    return bank;
}

double CubicAt(double a)
{
    constexpr double slope = -0.5;
    if (a < 1)
        return 1 - 3 * a * a + 2 * a * a * a + slope * (a * a * a - a * a);
    return a < 2 ? slope * (a * a * a - 5 * a * a + 8 * a - 4) : 0;
}

} // namespace

// Downwards through a triangle; upwards, or without the filter, the sample before the place is taken as it is.
std::unique_ptr<TResampleEngine> InternalEngine(const TRateChange& change, bool filters)
{
    constexpr uint64_t unit = 1 << 19;
    const double ratio = double(change.InRate) / change.OutRate;
    const auto triangle = [&](double distance) { return std::max(1 - std::abs(distance) / ratio, 0.0); };
    TBank bank = filters && ratio > 1 ? MakeBank(2 * size_t(std::ceil(ratio)), 256, triangle) : TBank();
    const auto step = uint64_t(std::max(std::llround(ratio * unit), 1LL));
    return std::make_unique<TPolyphaseEngine>(change.Channels, std::move(bank), step, unit);
}

std::unique_ptr<TResampleEngine> FilterBankEngine(const TRateChange& change, TAudioStreamResampler::TQuality kernel)
{
    const double factor = std::min(1.0, double(change.OutRate) / change.InRate);
    const double taps = std::ceil(16 / factor);
    const auto weight = [&](double distance) {
        if (kernel == TAudioStreamResampler::Cubic)
            return CubicAt(std::abs(distance * factor));
        const double x = pi * distance * factor, sinc = x == 0 ? 1 : std::sin(x) / x;
        const double across = 2 * distance / taps; // -1 to 1
        if (kernel == TAudioStreamResampler::Kaiser)
            return sinc * BesselI0(16 * std::sqrt(std::max(1 - across * across, 0.0)));
        const double w = pi * (across + 1);
        return sinc * (0.3635819 - 0.4891775 * std::cos(w) + 0.1365995 * std::cos(2 * w) - 0.0106411 * std::cos(3 * w));
    };
    return std::make_unique<TPolyphaseEngine>(
        change.Channels, MakeBank(size_t(taps), 1024, weight), uint64_t(change.InRate), uint64_t(change.OutRate));
}
