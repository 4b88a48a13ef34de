/*
 * Keeps the latest block of interleaved samples and cuts from it the stretch that is due now, one
 * list per channel. Put and Window share the block, its format and the timer under one lock, so a
 * writing and a reading thread never see a half-changed block. Spectrum turns one such list into
 * strengths by frequency and touches no shared state.
 */
#include "skin/SoundFeed.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

void TSoundFeed::Put(std::span<const float> samples, int newChannels, int newSampleRate)
{
    std::lock_guard hold(lock);
    block.assign(samples.begin(), samples.end());
    channels = newChannels;
    sampleRate = newSampleRate;
    sincePut.start();
}

std::vector<std::vector<float>> TSoundFeed::Window() const
{
    std::lock_guard hold(lock);
    const int64_t frames = channels > 0 ? int64_t(block.size()) / channels : 0;
    // This also covers the time before a first block and a channel count of zero; callers must
    // expect an empty result.
    if (frames < windowLength)
        return {};
    // The time since Put picks the first frame: 20 ms at 48000 Hz gives frame 960. The upper bound
    // keeps a full window inside the block, so a late reader gets the block's end again.
    const int64_t start = std::min<int64_t>(sincePut.elapsed() * sampleRate / 1000, frames - windowLength);
    const std::vector<float> silence(windowLength);
    std::vector<std::vector<float>> window(size_t(channels), silence);
    for (int frame = 0; frame < windowLength; ++frame)
        for (int channel = 0; channel < channels; ++channel)
            window[size_t(channel)][size_t(frame)] = block[size_t((start + frame) * channels + channel)];
    return window;
}

using TComplex = std::complex<float>;

// In place, for a power of two.
static void Transform(std::vector<TComplex>& values)
{
    const size_t count = values.size();
    // Sorts the values into bit-reversed order by counting up from the highest bit: of 8 values, 1
    // goes to 4 and 3 to 6. The test below swaps each pair once; a second swap would undo the
    // first.
    for (size_t i = 1, reversed = 0; i < count; ++i) {
        size_t bit = count >> 1;
        for (; reversed & bit; bit >>= 1)
            reversed ^= bit;
        reversed ^= bit;
        if (i < reversed)
            std::swap(values[i], values[reversed]);
    }
    // Each round joins neighbouring transforms of half the length, which works only on the
    // reordered values.
    for (size_t length = 2; length <= count; length <<= 1) {
        const TComplex turn = std::polar(1.0f, -2 * std::numbers::pi_v<float> / float(length));
        for (size_t start = 0; start < count; start += length) {
            TComplex factor = 1;
            for (size_t i = start; i < start + length / 2; ++i, factor *= turn) {
                const TComplex odd = values[i + length / 2] * factor;
                values[i + length / 2] = values[i] - odd;
                values[i] += odd;
            }
        }
    }
}

std::vector<int> Spectrum(std::span<const float> window, bool isLogarithmic)
{
    constexpr size_t bins = TSoundFeed::windowLength / 2;
    constexpr float fullScale = 32767, preEmphasis = 0.9f; // without it the bass hides all else
    constexpr double gain = 3.2, noise = 50'000, loud = 700'000, top = 255;

    std::vector<TComplex> values(2 * bins); // the second half stays silent
    for (size_t i = 0; i < std::min(bins, window.size()); ++i)
        values[i] = fullScale * (window[i] - (i > 0 ? preEmphasis * window[i - 1] : 0));
    Transform(values);

    std::vector<int> spectrum(bins);
    for (size_t i = 0; i < bins; ++i) {
        // A magnitude of 100000 becomes 320000, less the noise 270000, and so about 98; 15625 and
        // less give 0. Nothing caps the result at 255. The square root below lifts that 98 to 158
        // and leaves 0 and 255 where they are.
        const double strength = top * std::max(0.0, double(std::abs(values[i])) * gain - noise) / loud;
        spectrum[i] = int(std::lrint(isLogarithmic ? std::sqrt(top * strength) : strength));
    }
    return spectrum;
}
