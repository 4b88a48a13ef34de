/*
 * Records interleaved float sound from PulseAudio or ALSA, whichever the prefix of the device's
 * name asks for. A constructor that can't get its device leaves isOpen false, and Make turns that
 * into null, so nobody calls Read on a half-opened input. Read then hands out what has piled up,
 * waits about 50 ms if there is nothing, and works out when the last sample sounded from the delay
 * that the server or the card reports.
 */
#include "platform/devices/SoundInput.h"

#include <alsa/asoundlib.h>
#include <pulse/pulseaudio.h>

namespace {

constexpr int pieceMs = 10;
constexpr int glanceMs = 50;
constexpr Time patience = 2 * second; // for a server to answer

class PulseInput : public SoundInput {
public:
    explicit PulseInput(const QString& source)
        : loop(pa_mainloop_new())
        , context(pa_context_new(pa_mainloop_get_api(loop), "Vantorel"))
    {
        // One deadline for both waits below: connecting and making the stream may take 2 s
        // together, not each.
        const Time end = MachineTime() + patience;
        if (pa_context_connect(context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) < 0)
            return;
        const auto contextState = [this] { return pa_context_get_state(context); };
        // No thread serves this main loop, so the state only changes inside Turn.
        while (PA_CONTEXT_IS_GOOD(contextState()) && contextState() != PA_CONTEXT_READY && MachineTime() < end)
            Turn();
        if (contextState() != PA_CONTEXT_READY)
            return;
        const pa_sample_spec spec { PA_SAMPLE_FLOAT32NE, rate, channels };
        constexpr auto whatever = uint32_t(-1);
        // The server chooses all sizes but the last, that of a fragment: 10 ms at 48000 Hz are 480
        // frames of 8 bytes, so 3840.
        const pa_buffer_attr sizes { whatever, whatever, whatever, whatever,
            uint32_t(pa_usec_to_bytes(pieceMs * 1000, &spec)) };
        stream = pa_stream_new(context, "Vantorel", &spec, nullptr);
        if (!stream
            || pa_stream_connect_record(stream, source.toUtf8().constData(), &sizes,
                   pa_stream_flags_t(PA_STREAM_ADJUST_LATENCY | PA_STREAM_AUTO_TIMING_UPDATE | PA_STREAM_DONT_MOVE))
                < 0)
            return;
        while (pa_stream_get_state(stream) == PA_STREAM_CREATING && MachineTime() < end)
            Turn();
        isOpen = pa_stream_get_state(stream) == PA_STREAM_READY;
    }

    ~PulseInput() override
    {
        if (stream) {
            pa_stream_disconnect(stream);
            pa_stream_unref(stream);
        }
        pa_context_disconnect(context);
        pa_context_unref(context);
        pa_mainloop_free(loop);
    }

    bool Read(std::vector<float>& samples, Time& end) override
    {
        samples.clear();
        if (!pa_stream_readable_size(stream))
            Turn();
        if (pa_stream_get_state(stream) != PA_STREAM_READY)
            return false;
        const pa_timing_info* report = pa_stream_get_timing_info(stream);
        // The report is in microseconds and Time in 100 ns, hence the 10: a delay of 5000 becomes
        // 50000. Until the first report has come, now has to do.
        end = MachineTime() - (report ? Time(report->source_usec) * 10 : 0);
        const void* piece = nullptr;
        // Size 0 means that nothing is left, and then there is nothing to drop. A hole has a size
        // but no data: it must be dropped too, and becomes as much silence, so that later samples
        // keep their place in time.
        for (size_t size = 0; pa_stream_peek(stream, &piece, &size) >= 0 && size; pa_stream_drop(stream)) {
            const auto* const first = static_cast<const float*>(piece); // null: a hole
            const size_t count = size / sizeof(float);
            if (first)
                samples.insert(samples.end(), first, first + count);
            else
                samples.resize(samples.size() + count);
        }
        return true;
    }

    bool isOpen = false;

private:
    void Turn()
    {
        if (pa_mainloop_prepare(loop, glanceMs * 1000) >= 0 && pa_mainloop_poll(loop) >= 0)
            (void)pa_mainloop_dispatch(loop);
    }

    pa_mainloop* const loop;
    pa_context* const context;
    pa_stream* stream = nullptr;
};

class AlsaInput : public SoundInput {
public:
    explicit AlsaInput(const QString& device)
    {
        constexpr unsigned bufferedUs = 200'000;
        if (snd_pcm_open(&pcm, device.toUtf8().constData(), SND_PCM_STREAM_CAPTURE, SND_PCM_NONBLOCK) < 0) {
            pcm = nullptr;
            return;
        }
        isOpen = snd_pcm_set_params(
                     pcm, SND_PCM_FORMAT_FLOAT, SND_PCM_ACCESS_RW_INTERLEAVED, channels, rate, true, bufferedUs)
                >= 0
            && snd_pcm_start(pcm) >= 0;
    }
    ~AlsaInput() override
    {
        if (pcm)
            snd_pcm_close(pcm);
    }

    bool Read(std::vector<float>& samples, Time& end) override
    {
        constexpr size_t most = size_t(rate) * pieceMs / 1000;
        samples.resize(most * channels);
        (void)snd_pcm_wait(pcm, glanceMs);
        const snd_pcm_sframes_t count = snd_pcm_readi(pcm, samples.data(), most);
        snd_pcm_sframes_t waiting = 0;
        (void)snd_pcm_delay(pcm, &waiting);
        // What still waits in the card was recorded after the samples just read. With 480 frames
        // waiting, the last one read sounded 10 ms ago.
        end = MachineTime() - std::max<Time>(waiting, 0) * second / rate;
        samples.resize(size_t(std::max<snd_pcm_sframes_t>(count, 0)) * channels);
        // EAGAIN only says that nothing came in time: the samples are empty, but the device is
        // still there.
        if (count >= 0 || count == -EAGAIN)
            return true;
        // Recovering only prepares the device, so capture must be started again.
        return snd_pcm_recover(pcm, int(count), 1) >= 0 && snd_pcm_start(pcm) >= 0; // nobody had read in time
    }

    bool isOpen = false;

private:
    snd_pcm_t* pcm = nullptr;
};

template <class Input> std::unique_ptr<SoundInput> Make(const QString& device)
{
    auto input = std::make_unique<Input>(device);
    return input->isOpen ? std::move(input) : nullptr;
}

} // namespace

std::unique_ptr<SoundInput> SoundInput::Open(const QString& device)
{
    constexpr QStringView pulse = u"pulse:", alsa = u"alsa:";
    return device.startsWith(pulse) ? Make<PulseInput>(device.sliced(pulse.size()))
        : device.startsWith(alsa)   ? Make<AlsaInput>(device.sliced(alsa.size()))
                                    : nullptr;
}
