#include "platform/sound/SoundOutput.h"

#include <alsa/asoundlib.h>

#include <algorithm>
#include <vector>

namespace {

// The library would tell every missing card to stderr.
void Ignore(const char*, int, const char*, int, const char*, ...) { }

// What a card's channels mean by their number: quadraphonic, 5.1 and 7.1.
constexpr uint32_t surroundLayouts[] = { 0x33, 0x3F, 0x63F };

// The library would take any number of channels, and drop those that the card lacks.
std::vector<uint32_t> SurroundLayoutsOf(const QByteArray& name)
{
    std::vector<uint32_t> layouts;
    snd_pcm_t* pcm = nullptr;
    if (snd_pcm_open(&pcm, name.constData(), SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK | SND_PCM_NO_AUTO_CHANNELS) < 0)
        return layouts;
    snd_pcm_hw_params_t* possible = nullptr;
    snd_pcm_hw_params_alloca(&possible);
    const bool isKnown = snd_pcm_hw_params_any(pcm, possible) >= 0;
    for (const uint32_t layout : surroundLayouts) {
        if (isKnown && snd_pcm_hw_params_test_channels(pcm, possible, unsigned(std::popcount(layout))) == 0)
            layouts.push_back(layout);
    }
    snd_pcm_close(pcm);
    return layouts;
}

// Tells a receiver that no samples come. IEC 60958-3.
QByteArray StatusOfBursts(int rate)
{
    return QByteArray("AES0=0x06,AES1=0x82,AES2=0x00,AES3=")
        + (rate == 44100        ? "0x00"
                : rate == 32000 ? "0x03"
                                : "0x02");
}

class AlsaDevice : public SoundOutput {
public:
    AlsaDevice(const QString& device, const OutputFormat& wanted)
    {
        snd_lib_error_set_handler(Ignore);
        constexpr unsigned bufferedUs = 60'000;
        const bool isMixed = wanted.coding == SoundCoding::Floats;
        QByteArray name = device.isEmpty() ? QByteArray("default") : device.toUtf8();
        if (isMixed)
            layouts = SurroundLayoutsOf(name);
        else
            name += (name.contains(':') ? ',' : ':') + StatusOfBursts(wanted.rate);
        format = isMixed ? AlsaDevice::Nearest(wanted) : wanted;
        clock = DeviceClock(format.rate);
        if (snd_pcm_open(&pcm, name.constData(), SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0) {
            pcm = nullptr;
            return;
        }
        if (snd_pcm_set_params(pcm, isMixed ? SND_PCM_FORMAT_FLOAT : SND_PCM_FORMAT_S16_LE,
                SND_PCM_ACCESS_RW_INTERLEAVED, isMixed ? unsigned(format.Channels()) : 2, unsigned(format.rate),
                isMixed, bufferedUs)
            < 0)
            Close();
    }

    ~AlsaDevice() override { Close(); }

    State GetState() const override { return pcm ? State::Ready : State::Gone; }
    OutputFormat Format() const override { return format; }

    // The least layout that has a speaker for every channel, else the largest.
    OutputFormat Nearest(const OutputFormat& wanted) const override
    {
        constexpr uint32_t centreAndBass = 0xC;
        OutputFormat nearest { wanted.rate };
        for (const uint32_t layout : layouts) {
            if (nearest.Channels() < wanted.Channels() || (wanted.speakers & centreAndBass & ~nearest.speakers))
                nearest.speakers = layout;
        }
        return nearest;
    }

    int WaitForSpace(Time atMost) override
    {
        if (!pcm)
            return 0;
        snd_pcm_sframes_t space = snd_pcm_avail(pcm);
        if (space == 0) {
            snd_pcm_wait(pcm, int(atMost / millisecond));
            space = snd_pcm_avail(pcm);
        }
        if (space < 0)
            Recover(int(space));
        return int(std::max<snd_pcm_sframes_t>(space, 0));
    }

    Time HeardAt() override
    {
        snd_pcm_sframes_t delay = 0;
        if (!pcm || snd_pcm_delay(pcm, &delay) < 0)
            delay = 0;
        return clock.Next(MachineTime() + delay * second / format.rate);
    }

    void Write(std::span<const float> samples) override
    {
        const size_t channels = format.Channels();
        const int frames = int(samples.size() / channels);
        if (channels >= 6) { // a card has the back pair before centre and bass
            reordered.assign(samples.begin(), samples.end());
            for (float* frame = reordered.data(); frame < reordered.data() + reordered.size(); frame += channels)
                std::swap_ranges(frame + 2, frame + 4, frame + 4);
            samples = reordered;
        }
        if (const auto result = pcm ? snd_pcm_writei(pcm, samples.data(), snd_pcm_uframes_t(frames)) : 0; result < 0)
            Recover(int(result));
        clock.Wrote(frames);
    }

private:
    void Recover(int error)
    {
        if (snd_pcm_recover(pcm, error, true) < 0)
            Close(); // unplugged
    }

    void Close()
    {
        if (pcm)
            snd_pcm_close(pcm);
        pcm = nullptr;
    }

    snd_pcm_t* pcm = nullptr;
    std::vector<uint32_t> layouts; // of more than two speakers, the least first
    OutputFormat format;
    DeviceClock clock { format.rate };
    std::vector<float> reordered;
};

} // namespace

std::unique_ptr<SoundOutput> AlsaOutput(const QString& device, const OutputFormat& wanted)
{
    return std::make_unique<AlsaDevice>(device, wanted);
}
