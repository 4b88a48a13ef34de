#include "platform/sound/SoundOutput.h"

#include <pulse/pulseaudio.h>

namespace {

// Speaks to the sound server from the mixer's own thread.
class PulseStream : public SoundOutput {
public:
    explicit PulseStream(const QString& sink)
        : sink(sink.toUtf8())
    {
        loop = pa_mainloop_new();
        context = pa_context_new(pa_mainloop_get_api(loop), "Vantorel");
        if (pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0)
            gone = true;
    }

    ~PulseStream() override
    {
        CloseStream();
        pa_context_disconnect(context);
        pa_context_unref(context);
        pa_mainloop_free(loop);
    }

    State GetState() const override { return gone ? State::Gone : clock ? State::Ready : State::Opening; }
    int Rate() const override { return int(pa_stream_get_sample_spec(stream)->rate); }

    int WaitForSpace(Time atMost) override
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::nanoseconds(atMost * 100);
        for (;;) {
            const auto left =
                std::chrono::duration_cast<std::chrono::microseconds>(end - std::chrono::steady_clock::now());
            if (pa_mainloop_prepare(loop, std::max(int(left.count()), 0)) < 0 || pa_mainloop_poll(loop) < 0
                || pa_mainloop_dispatch(loop) < 0)
                gone = true;
            Advance();
            if (gone)
                return 0;
            const size_t space = clock ? pa_stream_writable_size(stream) : 0;
            if (space == size_t(-1)) {
                gone = true;
                return 0;
            }
            if (const int frames = int(space / frameBytes); frames || left.count() <= 0)
                return frames;
        }
    }

    Time HeardAt() override
    {
        pa_usec_t heard = 0;                        // counts on when the stream runs dry, as the server does
        if (pa_stream_get_time(stream, &heard) < 0) // no report yet
            return MachineTime() + bufferedMs * millisecond;
        return clock->Next(MachineTime() + clock->Written() - Time(heard) * 10);
    }

    void Write(std::span<const float> samples) override
    {
        if (pa_stream_write(
                stream, samples.data(), samples.size_bytes(), nullptr, -std::exchange(takenBack, 0), PA_SEEK_RELATIVE)
            < 0)
            gone = true;
        clock->Wrote(int(samples.size() / outputChannels));
    }

    int TakeBack() override
    {
        constexpr Time leave = 40 * millisecond; // the server may have passed it on already
        const Time ahead = HeardAt() - MachineTime() - leave;
        const int frames = int(std::clamp<Time>(ahead * Rate() / second, 0, clock->Frames()));
        takenBack += frames * int64_t(frameBytes);
        clock->Wrote(-frames);
        return frames;
    }

private:
    // Long enough for a machine that is busy: what changes meanwhile is written anew.
    static constexpr int bufferedMs = 200, requestMs = 20;
    static constexpr size_t frameBytes = outputChannels * sizeof(float);

    void Advance()
    {
        const pa_context_state_t state = pa_context_get_state(context);
        if (!PA_CONTEXT_IS_GOOD(state)) {
            gone = true;
        } else if (state == PA_CONTEXT_READY && !stream) {
            Connect();
        } else if (stream && pa_stream_get_state(stream) == PA_STREAM_FAILED && !clock && !sink.isEmpty()) {
            sink.clear(); // that sink isn't there: the default one is better than silence
            CloseStream();
        } else if (stream && !PA_STREAM_IS_GOOD(pa_stream_get_state(stream))) {
            gone = true;
        } else if (stream && !clock && pa_stream_get_state(stream) == PA_STREAM_READY) {
            clock.emplace(Rate());
        }
    }

    void Connect()
    {
        const pa_sample_spec spec { PA_SAMPLE_FLOAT32NE, 48000, outputChannels };
        stream = pa_stream_new(context, "Vantorel", &spec, nullptr);
        pa_buffer_attr buffer;
        buffer.maxlength = uint32_t(-1);
        buffer.tlength = uint32_t(pa_usec_to_bytes(bufferedMs * 1000, &spec));
        buffer.prebuf = 0; // plays on by itself after a gap
        buffer.minreq = uint32_t(pa_usec_to_bytes(requestMs * 1000, &spec));
        buffer.fragsize = uint32_t(-1);
        const auto flags = pa_stream_flags_t(PA_STREAM_INTERPOLATE_TIMING | PA_STREAM_AUTO_TIMING_UPDATE
            | PA_STREAM_ADJUST_LATENCY | PA_STREAM_FIX_RATE);
        if (pa_stream_connect_playback(
                stream, sink.isEmpty() ? nullptr : sink.constData(), &buffer, flags, nullptr, nullptr)
            < 0)
            gone = true;
    }

    void CloseStream()
    {
        if (!stream)
            return;
        pa_stream_disconnect(stream);
        pa_stream_unref(stream);
        stream = nullptr;
    }

    QByteArray sink;
    pa_mainloop* loop;
    pa_context* context;
    pa_stream* stream = nullptr;
    std::optional<DeviceClock> clock; // there when the stream is ready
    int64_t takenBack = 0;            // bytes
    bool gone = false;
};

} // namespace

std::unique_ptr<SoundOutput> PulseOutput(const QString& sink) { return std::make_unique<PulseStream>(sink); }
