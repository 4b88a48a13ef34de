/*
 * Turns a block of sound into numbers for a picture: levels by frequency, or the shape of the
 * wave. Both bring the samples to a scale of 16 bits, make a row for each channel used or one of
 * their average, fit it to `MinY` and `MaxY`, and hand the rows to a callback if one is set. An
 * empty block is passed over without a call.
 */
#include "audio/visual/Analysers.h"

#include "audio/dsp/Samples.h"

namespace {

// Samples on a scale of 16 bits.
template <class Sample> int Signed(Sample sample) { return int(sample.Get() * 32768 / int64_t(Sample::FullScale)); }
int Signed(TSampleFloat sample)
{
    constexpr double most = 1 << 24; // floats may pass 1, but ten of them must still add up
    // NaN has no whole number to round to, so it counts as silence.
    return std::isnan(sample.Value) ? 0 : RoundWithin(sample.Value * 32767.0, -most, most);
}

// Moves silence up to 32768, the middle of 0 to 65535.
template <class Sample> int Unsigned(Sample sample) { return ClipWord(Signed(sample) + 32768); }
int Unsigned(TSampleFloat sample) { return RoundWithin(sample.Value * 32768.0 + 32768, 0, 65535); }

// Calls `work(row, sampleAt, count)` for each row of the result: `sampleAt(frame, i)` is the i-th of the `count`
// channels that make up the row. Answers with the number of rows.
template <class Work> int ForEachRow(const TSoundBlock& block, bool isMixed, Work work)
{
    const int channels = block.Format().Channels, used = std::min(channels, TVisualBuffer::mostChannels);
    const int rows = isMixed ? 1 : used;
    WithSampleType(block.Format().Depth, [&]<class Sample>(Sample) {
        const auto* samples = reinterpret_cast<const Sample*>(block.Bytes().data());
        // Frames lie `channels` apart even where fewer are used. Either `row` or `i` is 0: a mix
        // takes its channels through `i`, separate rows through `row`.
        for (int row = 0; row < rows; row++)
            work(
                row, [&](int frame, int i) { return samples[frame * channels + row + i]; }, isMixed ? used : 1);
    });
    return rows;
}

} // namespace

void TSpectrum::SetFFTSize(TFFTSize newSize)
{
    if (std::exchange(size, newSize) != newSize)
        fft = TFFT(size);
}

void TSpectrum::Process(const TSoundBlock& block)
{
    if (block.Frames() == 0)
        return;
    const int frames = int(std::min(block.Frames() / size_t(SampleSkip() + 1), size_t(fft.FFTSizeInt() / 2)));
    const int rows = ForEachRow(block, MixChannels, [&](int row, auto sampleAt, int count) {
        // The transform works in place and leaves its results here, so each row has to start
        // afresh.
        fft.Flush();
        for (int frame = 0; frame < frames; frame++) {
            int sum = 0;
            for (int i = 0; i < count; i++)
                sum += Signed(sampleAt(frame * SampleSkip(), i));
            fft.Complex()[size_t(frame)].Re = float(sum / count);
        }
        Analyse(Buffer[row].first(size_t(fft.FFTSizeInt() / 2)));
    });
    if (OnSpectrumData)
        OnSpectrumData(Buffer, MinY, MaxY, frames, rows);
}

void TSpectrum::Analyse(std::span<int> bins)
{
    // A longer transform gives larger values by itself.
    constexpr double gainOfSize[] = { 11.0, 10.0, 9.0, 8.0, 7.0, 6.0, 5.0, 4.0, 3.2, 2.4, 1.5, 1.2, 1.0 };
    constexpr double noise = 50'000, loud = 700'000, most = 1 << 30;

    const std::span<TComplex> values = fft.Complex();
    for (size_t i = 0; WindowMode != wmRectangular && i < values.size(); i++)
        values[i].Re = ApplyWindow(int(i), int(values.size()), WindowMode, values[i].Re);
    const float emphasis = float(PreEmphesis) / 100;
    // Runs backwards, so that each value still finds the one before it unchanged.
    for (size_t i = values.size() - 1; PreEmphesisEnabled && i > 0; i--)
        values[i].Re -= emphasis * values[i - 1].Re;
    fft.FFT();

    const double range = MaxY - MinY;
    for (size_t i = 0; i < bins.size(); i++) {
        const TComplex bin = fft.Complex()[i];
        const int magnitude = RoundWithin(ComplexMagnitude(bin.Re, bin.Im), 0, most);
        // With a gain of 1 and a range from 0 to 100, a magnitude of 400,000 gives 350,000 /
        // 700,000 of the range: 50, or 71 if `Logarithmic`. Up to 50,000 stays at `MinY`, and
        // 750,000 reaches `MaxY`.
        const double level = range * std::max(magnitude * gainOfSize[size] - noise, 0.0) / loud;
        bins[i] = MinY + RoundWithin(Logarithmic ? std::sqrt(range * level) : level, -most, most);
    }
}

void TWaveform::Process(const TSoundBlock& block)
{
    if (block.Frames() == 0)
        return;
    const int skip = SampleSkip();
    // Only whole groups of `skip` frames count, which keeps the loops below within the block: 1000
    // frames with a skip of 3 give 333 points.
    const int points =
        int(std::min(block.Frames() / size_t(skip), size_t(std::clamp(NumSamples, 0, TVisualBuffer::mostPoints))));
    const int rows = ForEachRow(block, MixChannels, [&](int row, auto sampleAt, int count) {
        for (int point = 0; point < points; point++) {
            int sum = 0;
            for (int frame = point * skip; frame < (point + 1) * skip; frame++) {
                for (int i = 0; i < count; i++)
                    sum += Unsigned(sampleAt(frame, i));
            }
            // Silence comes out in the middle: an average of 32768 between 0 and 100 gives 50. The
            // product is made in 64 bits, since a wide range would take it past an int.
            Buffer[row][size_t(point)] = int(int64_t(sum / (skip * count)) * (MaxY - MinY) / 65536) + MinY;
        }
    });
    if (OnWaveformData)
        OnWaveformData(Buffer, MinY, MaxY, points, rows);
}
