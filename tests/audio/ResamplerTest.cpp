#include "audio/resampler/AudioStreamResampler.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>

// Eight channels with a tone each, in blocks of odd lengths: what isn't the channel's own tone is a fault.
TEST(Resampler, EveryQualityKeepsEachChannelsToneClean)
{
    constexpr size_t channels = 8;
    constexpr double leastDb[] = { 20, 60, 65, 65, 75, 75, 75, 20, 50 }; // two of them only repeat samples
    const auto hertzOf = [](size_t channel) { return 100.0 * double(channel + 1); };
    for (const auto& [from, to] : { std::pair(44100, 48000), std::pair(48000, 22050) }) {
        std::vector<int16_t> in;
        for (size_t i = 0; i < size_t(from / 4) * channels; i++)
            in.push_back(int16_t(32767 * std::sin(2 * M_PI * hertzOf(i % channels) * double(i / channels) / from)));
        for (int quality = 0; quality < 9; quality++) {
            SCOPED_TRACE(testing::Message() << from << " Hz, quality " << quality);
            TAudioStreamResampler resampler(from, true, to);
            std::vector<int16_t> all, out;
            for (std::span<const int16_t> left = in; !left.empty();) {
                const size_t block = std::min(left.size(), (left.size() % 701 + 2) * channels);
                resampler.Resample(channels, left.first(block), quality, out);
                all.insert(all.end(), out.begin(), out.end());
                left = left.subspan(block);
            }
            ASSERT_NEAR(double(all.size() / channels), to / 4, 200);

            const size_t count = size_t(to / 10);
            for (size_t channel = 0; channel < channels; channel++) {
                std::complex<double> tone;
                double power = 0;
                for (size_t i = count; i < 2 * count; i++) {
                    const double value = all[i * channels + channel] / 32767.0;
                    tone += std::polar(1.0, 2 * M_PI * hertzOf(channel) * double(i) / to) * value / double(count);
                    power += value * value / double(count);
                }
                EXPECT_NEAR(2 * std::abs(tone), 1, 0.02);
                EXPECT_LT(1 - 2 * std::norm(tone) / power, std::pow(10, -leastDb[quality] / 10)) << channel;
            }
        }
    }
}
