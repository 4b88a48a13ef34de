#include "audio/dsp/Fft.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

TEST(Fft, AgreesWithTheSumAndIsUndone)
{
    for (int size = fts2; size <= fts8192; size++) {
        TFFT fft { TFFTSize(size) };
        const auto values = fft.Complex();
        const size_t count = values.size();
        for (size_t n = 0; n < count; n++)
            values[n] = { float(n * 7 % 11) - 5, float(n * n % 13) - 6 };
        const std::vector input(values.begin(), values.end());
        fft.FFT();
        for (size_t k = 0; k < count; k += count / 64 + 1) {
            std::complex<double> sum;
            for (size_t n = 0; n < count; n++) {
                sum += std::complex<double>(input[n].Re, input[n].Im)
                    * std::polar(1.0, 2 * std::numbers::pi * double(n * k) / double(count));
            }
            ASSERT_LT(std::abs(sum - std::complex<double>(values[k].Re, values[k].Im)), 0.05) << count << " " << k;
        }
        fft.IFFT();
        for (size_t n = 0; n < count; n++)
            ASSERT_LT(ComplexMagnitude(values[n].Re - input[n].Re, values[n].Im - input[n].Im), 0.001) << count;
    }
}
