#include "plugins/visual/VisualFrame.h"

#include "audio/dsp/Samples.h"

#include <vantorel/plugins.h>

#include <array>
#include <functional>

namespace {

constexpr size_t points = 576, bins = 512, rowsOfModule = 2;

// A sample on the scale of the curves. The plug-ins rely on these measures: all but those of 16 bits reach beyond it.
int Level(TSample8 sample) { return int(sample.Get()); }
int Level(TSample16 sample) { return int(sample.Get() / 256); }
int Level(TSample24 sample) { return int(sample.Get() / 32'768); }
int Level(TSample32 sample) { return int(sample.Get() / 8'388'352); }
int Level(TSampleFloat sample) { return RoundWithin(double(sample.Value) * 256, -1e6, 1e6); }

// The levels of a channel, or of all channels together.
constexpr int allChannels = -1;
void ReadLevels(const TSoundBlock& sound, int channel, std::span<int> levels)
{
    const int channels = sound.Format().Channels;
    const int first = channel == allChannels ? 0 : channel, count = channel == allChannels ? channels : 1;
    WithSampleType(sound.Format().Depth, [&]<class Sample>(Sample) {
        const auto* samples = reinterpret_cast<const Sample*>(sound.Bytes().data());
        for (size_t frame = 0; frame < levels.size(); frame++) {
            int sum = 0;
            for (int i = first; frame < sound.Frames() && i < first + count; i++)
                sum += Level(samples[frame * size_t(channels) + size_t(i)]);
            levels[frame] = sum / count;
        }
    });
}

// One row of all channels together, or one each for the first two. Mono fills both.
using TRow = std::span<int8_t, points>;
void FillRows(const TSoundBlock& sound, int wanted, int8_t (&data)[rowsOfModule][points],
    const std::function<void(int channel, TRow row)>& fill)
{
    const bool isMixed = wanted == 1 || sound.Format().Channels == 1;
    fill(isMixed ? allChannels : 0, data[0]);
    if (wanted > 1 && isMixed)
        std::ranges::copy(data[0], data[1]);
    else if (wanted > 1)
        fill(1, data[1]);
}

} // namespace

void TVisualFrame::Prepare(const TSoundBlock& sound, winampVisModule& module)
{
    if (sound.Format().Channels < 1)
        return;
    if (module.waveformChannels > 0) {
        FillRows(sound, module.waveformChannels, module.waveformData, [&](int channel, TRow row) {
            std::array<int, framesNeeded> levels;
            ReadLevels(sound, channel, levels);
            for (size_t i = 0; i < points; i++)
                row[i] = int8_t(ClipInt8((levels[2 * i] + levels[2 * i + 1]) / 2));
        });
    }
    if (module.spectrumChannels > 0) {
        FillRows(sound, module.spectrumChannels, module.spectrumData, [&](int channel, TRow row) {
            constexpr float measure = 20;
            std::array<int, bins> levels;
            ReadLevels(sound, channel, levels);
            fft.Flush();
            for (size_t i = 0; i < bins; i++)
                fft.Complex()[i].Re = float(levels[i]);
            fft.FFT();
            for (size_t i = 0; i < bins; i++) {
                const TComplex bin = fft.Complex()[i];
                row[i] = int8_t(ClipInt8(std::lround(ComplexMagnitude(bin.Re, bin.Im) / measure)));
            }
        });
    }
}
