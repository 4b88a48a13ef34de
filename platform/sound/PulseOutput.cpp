#include "platform/sound/SoundOutput.h"

#include <bit>
#include <pulse/pulseaudio.h>

namespace {

// The index is the bit in a mask of speakers.
constexpr pa_channel_position_t positions[] = { PA_CHANNEL_POSITION_FRONT_LEFT, PA_CHANNEL_POSITION_FRONT_RIGHT,
    PA_CHANNEL_POSITION_FRONT_CENTER, PA_CHANNEL_POSITION_LFE, PA_CHANNEL_POSITION_REAR_LEFT,
    PA_CHANNEL_POSITION_REAR_RIGHT, PA_CHANNEL_POSITION_FRONT_LEFT_OF_CENTER, PA_CHANNEL_POSITION_FRONT_RIGHT_OF_CENTER,
    PA_CHANNEL_POSITION_REAR_CENTER, PA_CHANNEL_POSITION_SIDE_LEFT, PA_CHANNEL_POSITION_SIDE_RIGHT };

uint32_t SpeakersOf(const pa_channel_map& map)
{
    uint32_t speakers = stereoSpeakers;
    for (size_t bit = 0; bit < std::size(positions); bit++)
        speakers |= uint32_t(pa_channel_map_has_position(&map, positions[bit]) != 0) << bit;
    return speakers;
}

pa_channel_map MapOf(uint32_t speakers)
{
    pa_channel_map map {};
    for (size_t bit = 0; bit < std::size(positions); bit++) {
        if (speakers >> bit & 1)
            map.map[map.channels++] = positions[bit];
    }
    return map;
}

// Bursts go through a server only as they are, at their own rate and volume.
pa_stream* NewBurstStream(pa_context* context, const OutputFormat& format)
{
    pa_format_info* const info = pa_format_info_new();
    info->encoding = format.coding == SoundCoding::Dts ? PA_ENCODING_DTS_IEC61937 : PA_ENCODING_AC3_IEC61937;
    pa_format_info_set_rate(info, format.rate);
    pa_format_info_set_channels(info, 2);
    pa_stream* const stream = pa_stream_new_extended(context, "Vantorel", &info, 1, nullptr);
    pa_format_info_free(info);
    return stream;
}

// Speaks to the sound server from one thread.
class PulseStream : public SoundOutput {
public:
    PulseStream(const QString& sink, const OutputFormat& wanted, bool mayStandIn)
        : chosen(sink.toUtf8())
        , mayStandIn(mayStandIn)
        , sink(chosen)
        , format(wanted)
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

    State GetState() const override { return gone ? State::Gone : isAwake ? State::Ready : State::Opening; }
    OutputFormat Format() const override { return format; }

    OutputFormat Nearest(const OutputFormat& wanted) const override
    {
        if (wanted.coding != SoundCoding::Floats)
            return wanted;
        return { wanted.rate, wanted.speakers & ~*sinkSpeakers ? *sinkSpeakers : wanted.speakers };
    }

    int WaitForSpace(Time atMost) override
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::nanoseconds(atMost * 100);
        while (atMost == 0 && pa_mainloop_iterate(loop, 0, nullptr) > 0) { } // after a rest much has come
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
            if (space == size_t(-1) || (isAwake && HasMissedMuch(space))) {
                gone = true;
                return 0;
            }
            if (const int frames = int(space / FrameBytes()); frames || left.count() <= 0)
                return frames;
        }
    }

    Time HeardAt() override
    {
        const pa_timing_info* const report = pa_stream_get_timing_info(stream);
        // A sink that was idle has up to two seconds of silence in hand, and most can drop them for something to play.
        // Until it does, its reports are wrong by as much.
        if (!report || report->read_index == 0)
            return MachineTime() + clock->Written();
        if (report->read_index_corrupt) // the server has gone
            return readyAt + clock->Written();
        const Time reported = Origin(*report) + clock->Written();
        gone |= MachineTime() - reported > second; // it was stopped: a new stream is quicker than to fill up the past
        return clock->Next(steadyOrigin ? steadyOrigin + clock->Written() : reported);
    }

    void Write(std::span<const float> samples) override
    {
        if (pa_stream_write(
                stream, samples.data(), samples.size_bytes(), nullptr, -std::exchange(takenBack, 0), PA_SEEK_RELATIVE)
            < 0)
            gone = true;
        clock->Wrote(int(samples.size() / format.Channels()));
    }

    bool TakesMore() const override
    {
        return CanGoBack() && !IsFarAway()
            && size_t(format.rate) * FrameBytes() * 2 <= pa_stream_get_buffer_attr(stream)->maxlength;
    }

    bool IsSuspended() const override { return pa_stream_is_suspended(stream) > 0; }

    bool IsStandIn() const override
    {
        const char* const name = clock ? pa_stream_get_device_name(stream) : nullptr;
        return name && std::string_view(name) == "auto_null";
    }

    int TakeBack() override
    {
        constexpr Time leave = 40 * millisecond; // the server may have passed it on already
        if (!CanGoBack())
            return 0;
        const Time lost = worksInTurns || IsFarAway() ? InHand() : 0; // passed on for good
        const Time ahead = HeardAt() - MachineTime() - lost - leave;
        const int frames = int(std::clamp<Time>(ahead * format.rate / second, 0, clock->Frames()));
        takenBack += frames * int64_t(FrameBytes());
        clock->Wrote(-frames);
        return frames;
    }

private:
    // Long enough for a machine that is busy: what changes meanwhile is written anew.
    static constexpr int bufferedMs = 200, requestMs = 20;

    size_t FrameBytes() const { return format.Channels() * sizeof(float); }
    bool CanGoBack() const { return std::has_single_bit(FrameBytes()); } // else the library refuses

    // While player and server stood still together, the clock went on. The server then wants all of that time at once.
    bool HasMissedMuch(size_t space) const
    {
        return space > pa_stream_get_buffer_attr(stream)->tlength + size_t(format.rate) * FrameBytes();
    }

    Time Taken(const pa_timing_info& report) const
    {
        return report.read_index / int64_t(FrameBytes()) * second / format.rate;
    }

    // What the sink has taken and not played. More than that isn't believed: film and sound would wait for it.
    Time InHand() const
    {
        constexpr Time most = 4 * second;
        const pa_timing_info* const report = pa_stream_get_timing_info(stream);
        return report ? std::min(Time(report->sink_usec) * 10, most) : 0;
    }

    // As loudspeakers over the network, which have two or three seconds in hand and give nothing back. No card has so
    // much.
    bool IsFarAway() const { return InHand() > 3 * second / 2; }

    // When frame 0 was heard. The server counts on when the stream runs dry. The library's own smoothing of these
    // reports wanders by tens of milliseconds, and the pitch would waver with it.
    Time Origin(const pa_timing_info& report) const
    {
        const Time age = Time(pa_timeval_age(&report.timestamp)) * 10;
        return MachineTime() - age + InHand() - Taken(report);
    }

    void Advance()
    {
        const pa_context_state_t state = pa_context_get_state(context);
        if (!PA_CONTEXT_IS_GOOD(state)) {
            gone = true;
        } else if (state == PA_CONTEXT_READY && !std::exchange(hasAsked, true)) {
            Forget(pa_context_get_server_info(context, TakeServer, this));
            AwaitChosenSink();
            AskForSpeakers();
        } else if (sinkSpeakers && !stream) {
            Connect();
        } else if (stream && pa_stream_get_state(stream) == PA_STREAM_FAILED && !clock && !sink.isEmpty() && mayStandIn
            && format.coding == SoundCoding::Floats) {
            sink.clear(); // that sink isn't there: the default one is better than silence
            CloseStream();
            sinkSpeakers.reset();
            AskForSpeakers();
        } else if (stream && !PA_STREAM_IS_GOOD(pa_stream_get_state(stream))) {
            gone = true;
        } else if (stream && !clock && pa_stream_get_state(stream) == PA_STREAM_READY) {
            clock.emplace(format.rate);
            readyAt = MachineTime();
            if (const size_t space = pa_stream_writable_size(stream); format.coding == SoundCoding::Floats)
                Write(std::vector<float>(space / FrameBytes() * format.Channels()));
        } else if (clock && !isAwake) {
            const pa_timing_info* const report = pa_stream_get_timing_info(stream);
            isAwake = format.coding != SoundCoding::Floats || (report && report->read_index > 0);
            if (!isAwake)
                Wake();
        }
    }

    // A sink that was idle may have two seconds of silence in hand, and drop only a part of it for each piece that
    // comes.
    void Wake()
    {
        constexpr Time pause = 5 * millisecond, enough = 300 * millisecond;
        if (MachineTime() < wokenAt + pause || MachineTime() > readyAt + enough)
            return;
        wokenAt = MachineTime();
        Write(std::vector<float>(format.Channels()));
    }

    static void TakeServer(pa_context* context, const pa_server_info* about, void* itself)
    {
        auto& its = *static_cast<PulseStream*>(itself);
        its.worksInTurns = about && QByteArrayView(about->server_name).contains("PipeWire");
        if (its.worksInTurns)
            pa_context_rttime_new(context, pa_rtclock_now(), AskForReport, itself);
    }

    // The library itself asks each 1.5 seconds, and would seldom meet the end of a turn.
    static void AskForReport(pa_mainloop_api*, pa_time_event* timer, const timeval*, void* itself)
    {
        constexpr pa_usec_t atFirst = 2'000, usual = 59'000; // which comes near the end of all usual turns soon
        auto& its = *static_cast<PulseStream*>(itself);
        const bool isFresh = !its.clock || (!its.steadyOrigin && MachineTime() < its.readyAt + second);
        if (its.clock)
            Forget(pa_stream_update_timing_info(its.stream, nullptr, nullptr));
        pa_context_rttime_restart(its.context, timer, pa_rtclock_now() + (isFresh ? atFirst : usual));
    }

    // Of a server that works in turns. Its last report alone would swing by a whole one.
    static void TakeReport(pa_stream* stream, void* itself)
    {
        auto& its = *static_cast<PulseStream*>(itself);
        const pa_timing_info* const report = pa_stream_get_timing_info(stream);
        const bool isLate = stream != its.stream; // that one was closed meanwhile
        if (isLate || !report || report->read_index <= 0)
            return;
        const Time firstTurn = its.steadyOrigin ? 0 : its.Taken(*report); // it began just now
        its.steadyOrigin = its.turns.Latest(its.Origin(*report) + firstTurn);
    }

    // Another sink plays while it is missing. When it comes, a new stream is opened there. The server could hand the
    // old one over, but would keep all later sound of the player there too, also when no sink is chosen any more.
    void AwaitChosenSink()
    {
        const auto look = [](pa_context* context, pa_subscription_event_type_t event, uint32_t number, void* itself) {
            if ((event & PA_SUBSCRIPTION_EVENT_TYPE_MASK) == PA_SUBSCRIPTION_EVENT_NEW)
                Forget(pa_context_get_sink_info_by_index(context, number, ReturnIfChosen, itself));
        };
        if (chosen.isEmpty() || format.coding != SoundCoding::Floats)
            return;
        pa_context_set_subscribe_callback(context, look, this);
        Forget(pa_context_subscribe(context, PA_SUBSCRIPTION_MASK_SINK, nullptr, nullptr));
    }

    static void ReturnIfChosen(pa_context*, const pa_sink_info* about, int, void* itself)
    {
        auto& its = *static_cast<PulseStream*>(itself);
        if (!about || its.chosen != about->name)
            return;
        its.CloseStream();
        its.clock.reset();
        its.steadyOrigin = 0;
        its.turns = {};
        its.isAwake = false;
        its.takenBack = 0;
        its.sink = its.chosen;
        its.sinkSpeakers = SpeakersOf(about->channel_map);
    }

    // The desktop hands the sound over to another sink. Only one with more speakers is worth a new stream, and only
    // where that would play there too.
    static void FollowMove(pa_stream*, void* itself)
    {
        const auto take = [](pa_context*, const pa_sink_info* about, int, void* to) {
            auto& its = *static_cast<PulseStream*>(to);
            const uint32_t speakers = about ? SpeakersOf(about->channel_map) : 0;
            if (speakers & ~its.format.speakers && about->index == pa_stream_get_device_index(its.stream))
                its.sinkSpeakers = speakers;
        };
        auto& its = *static_cast<PulseStream*>(itself);
        if (its.chosen.isEmpty())
            Forget(pa_context_get_sink_info_by_name(its.context, "@DEFAULT_SINK@", take, itself));
    }

    static void Forget(pa_operation* running)
    {
        if (running)
            pa_operation_unref(running);
    }

    void AskForSpeakers()
    {
        const auto take = [](pa_context*, const pa_sink_info* about, int, void* to) {
            auto& speakers = static_cast<PulseStream*>(to)->sinkSpeakers;
            speakers = about ? SpeakersOf(about->channel_map) : speakers.value_or(stereoSpeakers);
        };
        const char* const name = sink.isEmpty() ? "@DEFAULT_SINK@" : sink.constData();
        if (pa_operation* const asking = pa_context_get_sink_info_by_name(context, name, take, this))
            pa_operation_unref(asking);
        else
            gone = true;
    }

    void Connect()
    {
        format = Nearest(format);
        const bool isMixed = format.coding == SoundCoding::Floats;
        const pa_channel_map map = MapOf(format.speakers);
        const pa_sample_spec spec { isMixed ? PA_SAMPLE_FLOAT32NE : PA_SAMPLE_S16LE, uint32_t(format.rate),
            map.channels };
        stream = isMixed ? pa_stream_new(context, "Vantorel", &spec, &map) : NewBurstStream(context, format);
        if (!stream) {
            gone = true;
            return;
        }
        if (isMixed)
            pa_stream_set_moved_callback(stream, FollowMove, this);
        if (worksInTurns)
            pa_stream_set_latency_update_callback(stream, TakeReport, this);
        pa_buffer_attr buffer;
        buffer.maxlength = uint32_t(-1);
        buffer.tlength = uint32_t(pa_usec_to_bytes(bufferedMs * 1000, &spec));
        buffer.prebuf = 0; // plays on by itself after a gap
        buffer.minreq = uint32_t(pa_usec_to_bytes(requestMs * 1000, &spec));
        buffer.fragsize = uint32_t(-1);
        const auto flags = pa_stream_flags_t(
            PA_STREAM_AUTO_TIMING_UPDATE | PA_STREAM_ADJUST_LATENCY | (mayStandIn ? 0 : PA_STREAM_DONT_MOVE));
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

    const QByteArray chosen;
    const bool mayStandIn;
    QByteArray sink;     // where the stream is opened
    OutputFormat format; // until the stream is there, the one that is wanted
    bool hasAsked = false;
    std::optional<uint32_t> sinkSpeakers;
    pa_mainloop* loop;
    pa_context* context;
    pa_stream* stream = nullptr;
    std::optional<DeviceClock> clock; // there when the stream is ready
    bool isAwake = false;             // a sink that was idle takes up to a second, and loses what it was given before
    Time readyAt = 0, wokenAt = 0;
    bool worksInTurns = false; // as PipeWire does
    TurnReports turns;
    Time steadyOrigin = 0; // by all of them
    int64_t takenBack = 0; // bytes
    bool gone = false;
};

} // namespace

std::unique_ptr<SoundOutput> PulseOutput(const QString& sink, const OutputFormat& wanted, bool mayStandIn)
{
    return std::make_unique<PulseStream>(sink, wanted, mayStandIn);
}
