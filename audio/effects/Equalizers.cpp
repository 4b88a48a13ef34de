/*
 * Weighs ten bands of sound in three independent ways. TEqualizer turns the gains into one kernel
 * and convolves the sound with it piece by piece; the other two run a chain of small recursive
 * filters over the samples. In all three SetBands works out the coefficients and Process uses
 * them. What still rings at the end of a block is kept in tails or filter memories, so blocks must
 * come in the order of the stream.
 */
#include "audio/effects/Equalizers.h"

#include "audio/dsp/Samples.h"

#include <numbers>

using std::numbers::pi;

namespace {

constexpr std::array<double, 10> centres { 80, 170, 310, 600, 1000, 3000, 6000, 12000, 14000, 16000 };
constexpr double resonatorWidth = 1.2247449; // times its centre

// A resonator that is wider than half the rate would swing up.
size_t BandsCarried(int rate)
{
    // The centres ascend, so this count is also the number of the first band left out. At 22050 it
    // is 7: 6000 needs 7348, which is below 11025, but 12000 would need 14697.
    return size_t(std::ranges::count_if(centres, [&](double centre) { return centre * resonatorWidth < rate / 2.0; }));
}

// Bands meet midway between their centres, as the ear has it.
size_t BandOf(double frequency)
{
    size_t band = 0;
    // The border is the geometric mean: 80 and 170 meet at about 117 Hz. The last band takes all
    // above it.
    while (band + 1 < centres.size() && frequency >= std::sqrt(centres[band] * centres[band + 1]))
        band++;
    return band;
}

TFFTSize TransformFor(int rate) // bins of at most 47 Hz
{
    return rate <= 48000 ? fts1024 : rate <= 96000 ? fts2048 : rate <= 192000 ? fts4096 : fts8192;
}

} // namespace

// ---- frequency domain -----------------------------------------------------------------------------

TEqualizer::TEqualizer(const TSoundFormat& format)
    : format(format)
    , transform(TransformFor(format.Rate))
    , tails(size_t(format.Channels + 1) / 2, std::vector<TComplex>(size_t(transform.FFTSizeInt()) / 4))
{
    SetBands({});
}

void TEqualizer::SetBands(const TEqualizerTables& tables)
{
    const std::span<TComplex> values = transform.Complex();
    const size_t size = values.size(), tail = size / 4, carried = BandsCarried(format.Rate);
    for (size_t bin = 0; bin <= size / 2; bin++) {
        const size_t band = BandOf(double(bin) * format.Rate / double(size));
        // A band left out gets level 0, a factor of 1. A hundred levels make a factor of ten.
        const float level = band < carried ? std::nearbyint(tables.FftGain[band]) : 0;
        // Real values, mirrored about half the size, give a real response. Only with that do two
        // channels in one complex value stay apart in Convolve.
        values[bin] = values[(size - bin) % size] = { std::pow(10.0f, level / 100), 0 };
    }
    transform.ReOrder = true;
    transform.IFFT();
    // The kernel and the sound both go through FFT without reordering, so their bins match when
    // Convolve multiplies them.
    transform.ReOrder = false;

    // The response, centred and cut to a length whose tail fits behind a block.
    std::rotate(values.begin(), values.end() - ptrdiff_t(tail / 2), values.end());
    // Of 1024 values 257 stay. A piece of 768 then gives 768 + 256 = 1024, which just fills the
    // transform and doesn't wrap round into its start.
    for (size_t n = 0; n < size; n++)
        values[n] = { n <= tail ? ApplyWindow(int(n + 1), int(tail + 2), wmHanning, values[n].Re) : 0, 0 };
    transform.FFT();
    kernel.assign(values.begin(), values.end());
}

void TEqualizer::Convolve(size_t count, std::span<TComplex> tail)
{
    const std::span<TComplex> values = transform.Complex();
    transform.FFT();
    for (size_t i = 0; i < values.size(); i++)
        values[i] = values[i] * kernel[i];
    transform.IFFT();
    for (size_t i = 0; i < tail.size(); i++)
        values[i] = values[i] + tail[i];
    // What rings past the piece waits for the next one. If the piece is shorter than the tail, the
    // rest of the old tail is in these values too and moves on.
    for (size_t i = 0; i < tail.size(); i++) {
        tail[i] = values[count + i];
        Settle(tail[i].Re);
        Settle(tail[i].Im);
    }
}

void TEqualizer::Process(TSoundBlock& block)
{
    const std::span<TComplex> values = transform.Complex();
    const size_t channels = size_t(format.Channels), most = values.size() * 3 / 4;
    WithSamples(block, [&](auto samples) {
        for (size_t start = 0; start < block.Frames(); start += most) {
            const size_t count = std::min(most, block.Frames() - start);
            for (size_t one = 0; one < channels; one += 2) {
                // With an odd number of channels the last one fills both parts of the value.
                const size_t other = std::min(one + 1, channels - 1);
                const auto frames = samples.subspan(start * channels);
                // The convolution needs zeros behind the piece, to have room for its tail.
                transform.Flush();
                for (size_t i = 0; i < count; i++)
                    values[i] = { float(frames[i * channels + one].Get()), float(frames[i * channels + other].Get()) };
                Convolve(count, tails[one / 2]);
                for (size_t i = 0; i < count; i++) {
                    frames[i * channels + one].Round(values[i].Re);
                    frames[i * channels + other].Round(values[i].Im);
                }
            }
        }
    });
}

// ---- time domain ----------------------------------------------------------------------------------

TIirEqualizer::TIirEqualizer(const TSoundFormat& format)
    : memories(size_t(format.Channels))
{
    for (size_t band = 0; band < BandsCarried(format.Rate); band++) {
        const double w = 2 * pi * centres[band] / format.Rate;
        // BandsCarried keeps the tangent's argument below a quarter turn, so t is positive and d
        // lies between -1 and 1: the resonator dies away.
        const double t = std::tan(w * resonatorWidth / 2), d = (1 - t) / (1 + t);
        bands.push_back({ (1 - d) / 2, std::cos(w) * (1 + d), -d });
    }
}

void TIirEqualizer::SetBands(const TEqualizerTables& tables)
{
    constexpr double decibelsInStep = 0.12;
    // One is taken off because the band is added to sound that is already there. A setting of 100
    // gives 60 steps or 7.2 dB, a factor of 2.29, so Gain is 1.29; a setting of 0 adds nothing.
    for (size_t band = 0; band < bands.size(); band++)
        bands[band].Gain = std::pow(10, std::nearbyint(0.6 * tables.Bands[band]) * decibelsInStep / 20) - 1;
}

void TIirEqualizer::Process(TSoundBlock& block)
{
    WithSamples(block, [&]<class Sample>(std::span<Sample> samples) {
        constexpr double limit = 1000 * Sample::FullScale; // at 80 Hz a clean bass swings up to over a hundred
        for (size_t channel = 0; channel < memories.size(); channel++) {
            auto& memory = memories[channel];
            for (size_t i = channel; i < samples.size(); i += memories.size()) {
                double x = double(samples[i].Get());
                for (size_t number = 0; number < bands.size(); number++) {
                    const TBand& band = bands[number];
                    auto& [y1, y2] = memory[number];
                    const double y = std::clamp(band.A * x + band.B * y1 + band.C * y2, -limit, limit);
                    // The next band gets this sum, so the bands work in a row.
                    x += (y - 1.005 * y2) * band.Gain;
                    y2 = std::exchange(y1, y);
                }
                samples[i].Round(x);
            }
            for (auto& [y1, y2] : memory) {
                Settle(y1);
                Settle(y2);
            }
        }
    });
}

// ---- peaking filters ------------------------------------------------------------------------------

TPeakingEqualizer::TPeakingEqualizer(const TSoundFormat& format)
    : format(format)
{
}

// https://www.w3.org/TR/audio-eq-cookbook/
void TPeakingEqualizer::SetBands(const TEqualizerTables& tables)
{
    // This is 1.5 octaves at 48000, 0.75 at 96000, and no more than 3 however low the rate.
    const double octaves = std::min(18 / (format.Rate / 48000.0), 36.0) / 12;
    const auto before = std::exchange(bands, {});
    for (size_t number = 0; number < BandsCarried(format.Rate); number++) {
        // A flat filter would change nothing. Its memory goes too, so it begins from zero when it
        // is wanted again.
        if (tables.DmoGain[number] == 0)
            continue;
        const auto known = std::ranges::find(before, number, &TBand::Number);
        TBand band = known != before.end() ? *known : TBand { number }; // its memory goes on: no click
        const double a = std::pow(10, tables.DmoGain[number] / 40.0), w = 2 * pi * centres[number] / format.Rate;
        const double alpha = std::sin(w) * std::sinh(std::numbers::ln2 / 2 * octaves);
        const TPair a0 = TPair {} + (1 + alpha / a);
        band.B0 = (1 + alpha * a) / a0;
        band.B2 = (1 - alpha * a) / a0;
        band.A1 = -2 * std::cos(w) / a0;
        band.A2 = (1 - alpha / a) / a0;
        bands.push_back(band);
    }
}

void TPeakingEqualizer::Process(TSoundBlock& block)
{
    const size_t channels = size_t(format.Channels);
    if (channels > 2 || bands.empty())
        return;
    WithSamples(block, [&](auto samples) {
        for (size_t left = 0; left < samples.size(); left += channels) {
            // For one channel both are the same sample, which is then filtered twice alike and
            // written twice.
            const size_t right = left + channels - 1;
            TPair x { double(samples[left].Get()), double(samples[right].Get()) };
            for (TBand& band : bands) {
                const TPair y = band.B0 * x + band.S1;
                band.S1 = band.A1 * (x - y) + band.S2;
                band.S2 = band.B2 * x - band.A2 * y;
                x = y;
            }
            samples[left].Round(x[0]);
            samples[right].Round(x[1]);
        }
    });
    for (TBand& band : bands) {
        for (TPair* memory : { &band.S1, &band.S2 }) {
            double left = (*memory)[0], right = (*memory)[1];
            Settle(left);
            Settle(right);
            *memory = TPair { left, right };
        }
    }
}
