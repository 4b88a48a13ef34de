#include "audio/dsp/Fft.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace {

using std::numbers::pi;

// For one size N.
struct TTables {
    std::vector<TComplex> Twiddles; // the first quarter of the N-th roots of 1
    std::vector<uint16_t> Places;   // where the forward kernel leaves each bin
};
using TAllTables = std::array<TTables, fts8192 + 1>;

const TAllTables& Tables()
{
    static const TAllTables all = [] {
        TAllTables tables;
        tables[fts2].Places = { 0, 1 };
        for (size_t size = fts4; size <= fts8192; size++) {
            const size_t half = size_t(1) << size, count = 2 * half, firstOdd = (count + 2) / 3;
            for (size_t k = 0; k < count / 4; k++) {
                const double angle = 2 * pi * double(k) / double(count);
                tables[size].Twiddles.push_back({ float(std::cos(angle)), float(std::sin(angle)) });
            }
            for (size_t k = 0; k < count; k++) {
                const bool isOdd = k >= firstOdd && k < firstOdd + half;
                tables[size].Places.push_back(uint16_t(2 * tables[size - 1].Places[k % half] + isOdd));
            }
        }
        return tables;
    }();
    return all;
}

TComplex TimesI(TComplex a) { return { -a.Im, a.Re }; }
TComplex Conjugate(TComplex a) { return { a.Re, -a.Im }; }

void Butterfly(TComplex* a)
{
    const TComplex sum = a[0] + a[1];
    a[1] = a[0] - a[1];
    a[0] = sum;
}

// A size below fts2 is a single value, which is its own transform.
void Forward(TComplex* a, int size, const TAllTables& tables)
{
    if (size <= fts2)
        return size == fts2 ? Butterfly(a) : void();
    const std::vector<TComplex>& twiddles = tables[size_t(size)].Twiddles;
    const size_t q = twiddles.size();
    for (size_t k = 0; k < q; k++) {
        const TComplex even = a[k] - a[k + 2 * q], odd = TimesI(a[k + q] - a[k + 3 * q]);
        a[k] = a[k] + a[k + 2 * q];
        a[k + q] = a[k + q] + a[k + 3 * q];
        a[k + 2 * q] = (even + odd) * twiddles[k];
        a[k + 3 * q] = (even - odd) * Conjugate(twiddles[k]);
    }
    Forward(a + 2 * q, size - 2, tables);
    Forward(a + 3 * q, size - 2, tables);
    Forward(a, size - 1, tables);
}

void Inverse(TComplex* a, int size, const TAllTables& tables)
{
    if (size <= fts2)
        return size == fts2 ? Butterfly(a) : void();
    const std::vector<TComplex>& twiddles = tables[size_t(size)].Twiddles;
    const size_t q = twiddles.size();
    Inverse(a, size - 1, tables);
    Inverse(a + 2 * q, size - 2, tables);
    Inverse(a + 3 * q, size - 2, tables);
    for (size_t k = 0; k < q; k++) {
        const TComplex third = a[k + 2 * q] * Conjugate(twiddles[k]), fourth = a[k + 3 * q] * twiddles[k];
        const TComplex even = third + fourth, odd = TimesI(third - fourth);
        a[k + 2 * q] = a[k] - even;
        a[k + 3 * q] = a[k + q] + odd;
        a[k] = a[k] + even;
        a[k + q] = a[k + q] - odd;
    }
}

double Window(double n, int count, TWindowMode mode)
{
    const double angle = 2 * pi * n / count, middle = 2 * pi * (n + 0.5) / count;
    switch (mode) {
    case wmHanning:
        return 0.5 - 0.5 * std::cos(angle);
    case wmBartlett:
        return n < count / 2 ? 2 * n / (count - 1) : 2 - 2 * n / (count - 1);
    case wmHamming:
        return 0.54 - 0.46 * std::cos(angle);
    case wmGaussian:
        return std::exp(-5 * std::pow((2 * n - count) / count, 2));
    case wmBlackman:
        return 0.42 - 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
    case wmBlackmanHarris:
        return 0.35875 - 0.48829 * std::cos(middle) + 0.14128 * std::cos(2 * middle) - 0.01168 * std::cos(3 * middle);
    default:
        return 1;
    }
}

} // namespace

float ComplexMagnitude(float re, float im) { return std::sqrt(re * re + im * im); }

float ApplyWindow(int index, int count, TWindowMode mode, float value)
{
    return float(Window(index, count, mode) * value);
}

TFFT::TFFT(TFFTSize size)
    : size(size)
    , values(size_t(2) << size)
    , scratch(values.size())
{
}

void TFFT::Flush() { std::ranges::fill(values, TComplex {}); }

void TFFT::FFT()
{
    Forward(values.data(), size, Tables());
    if (!ReOrder)
        return;
    std::ranges::copy(values, scratch.begin());
    const auto& places = Tables()[size].Places;
    for (size_t k = 0; k < values.size(); k++)
        values[k] = scratch[places[k]];
}

void TFFT::IFFT()
{
    if (Scale) {
        const float factor = 1 / float(values.size());
        for (TComplex& value : values)
            value = { value.Re * factor, value.Im * factor };
    }
    if (ReOrder) {
        std::ranges::copy(values, scratch.begin());
        const auto& places = Tables()[size].Places;
        for (size_t k = 0; k < values.size(); k++)
            values[places[k]] = scratch[k];
    }
    Inverse(values.data(), size, Tables());
}
