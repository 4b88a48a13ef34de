#include "platform/sound/SoundOutput.h"

#include <alsa/asoundlib.h>

#include <thread>

namespace {

// The library would tell every missing card to stderr.
void Ignore(const char*, int, const char*, int, const char*, ...) { }

class AlsaDevice : public SoundOutput {
public:
    explicit AlsaDevice(const QString& device)
    {
        snd_lib_error_set_handler(Ignore);
        constexpr unsigned bufferedUs = 60'000;
        const QByteArray name = device.isEmpty() ? QByteArray("default") : device.toUtf8();
        if (snd_pcm_open(&pcm, name.constData(), SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0) {
            pcm = nullptr;
            return;
        }
        snd_pcm_uframes_t buffer = 0, period = 0;
        if (snd_pcm_set_params(
                pcm, SND_PCM_FORMAT_FLOAT, SND_PCM_ACCESS_RW_INTERLEAVED, outputChannels, rate, true, bufferedUs)
                < 0
            || snd_pcm_get_params(pcm, &buffer, &period) < 0)
            Close();
    }

    ~AlsaDevice() override { Close(); }

    State GetState() const override { return pcm ? State::Ready : State::Gone; }
    int Rate() const override { return rate; }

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
        return clock.Next(MachineTime() + delay * second / rate);
    }

    void Write(std::span<const float> samples) override
    {
        const int frames = int(samples.size() / outputChannels);
        if (const auto result = pcm ? snd_pcm_writei(pcm, samples.data(), snd_pcm_uframes_t(frames)) : 0; result < 0)
            Recover(int(result));
        clock.Wrote(frames);
    }

private:
    static constexpr int rate = 48000;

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
    DeviceClock clock { rate };
};

} // namespace

std::unique_ptr<SoundOutput> AlsaOutput(const QString& device) { return std::make_unique<AlsaDevice>(device); }
