#include "platform/sound/MixedStream.h"

#include <algorithm>
#include <cmath>
#include <cstring>

extern "C" {
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

namespace {

constexpr int storeSeconds = 2;             // what is heard now, the longest fade after it, and a second to come
constexpr Time reserve = 120 * millisecond; // beyond what the device has taken, however much that is

int SampleBytes(SoundFormat::Sample sample)
{
    switch (sample) {
    case SoundFormat::Sample::U8:
        return 1;
    case SoundFormat::Sample::S16:
    case SoundFormat::Sample::Ac3Bursts:
    case SoundFormat::Sample::DtsBursts:
        return 2;
    case SoundFormat::Sample::S24:
        return 3;
    case SoundFormat::Sample::S32:
    case SoundFormat::Sample::Float:
        return 4;
    case SoundFormat::Sample::Double:
        return 8;
    }
    return 0;
}

AVSampleFormat Interleaved(SoundFormat::Sample sample)
{
    switch (sample) {
    case SoundFormat::Sample::U8:
        return AV_SAMPLE_FMT_U8;
    case SoundFormat::Sample::S16:
        return AV_SAMPLE_FMT_S16;
    case SoundFormat::Sample::Ac3Bursts: // they aren't mixed
    case SoundFormat::Sample::DtsBursts:
        return AV_SAMPLE_FMT_NONE;
    case SoundFormat::Sample::S24: // stored with a zero byte beneath
    case SoundFormat::Sample::S32:
        return AV_SAMPLE_FMT_S32;
    case SoundFormat::Sample::Float:
        return AV_SAMPLE_FMT_FLT;
    case SoundFormat::Sample::Double:
        return AV_SAMPLE_FMT_DBL;
    }
    return AV_SAMPLE_FMT_NONE;
}

AVChannelLayout LayoutOf(const SoundFormat& format)
{
    AVChannelLayout layout {};
    if (format.speakers == 0 || av_channel_layout_from_mask(&layout, format.speakers) < 0
        || layout.nb_channels != format.channels)
        av_channel_layout_default(&layout, format.channels);
    return layout;
}

// For channels without places: they go left and right by turns. A single one is on both sides, as a card plays it.
std::vector<double> OverFrontPair(size_t from, size_t to)
{
    std::vector<double> matrix(from * to);
    for (size_t channel = 0; channel < std::max<size_t>(from, 2); ++channel)
        matrix[channel % 2 * from + channel % from] = 1 / std::sqrt(double((from + 1) / 2));
    return matrix;
}

float Amplitude(int hundredthsOfDecibel)
{
    return hundredthsOfDecibel <= -10000 ? 0.f : float(std::pow(10, hundredthsOfDecibel / 2000.0));
}

// Even to the ear: a tenth of the way is 25 dB below the end.
double FadeCurve(double part) { return std::pow(std::clamp(part, 0.0, 1.0), 1.25); }

double Part(Time done, Time length) { return length > 0 ? double(done) / double(length) : done >= 0 ? 1 : 0; }

} // namespace

size_t SoundFormat::FrameBytes() const { return size_t(SampleBytes(sample) * channels); }

MixedStream::MixedStream(const SoundFormat& format)
    : format(format)
    , storedBytes(av_get_bytes_per_sample(Interleaved(format.sample)) * format.channels)
    , capacity(int64_t(format.rate) * storeSeconds)
{
    constexpr int mostChannels = 64, leastRate = 1000;
    constexpr int64_t mostBytes = 150 << 20;
    if (format.channels < 1 || format.channels > mostChannels || format.rate < leastRate
        || capacity * storedBytes > mostBytes)
        return;
    if (OpenResampler(Wanted()))
        store.resize(size_t(capacity) * size_t(storedBytes));
}

MixedStream::~MixedStream() { swr_free(&resampler); }

OutputFormat MixedStream::Wanted() const
{
    constexpr int leastRate = 8000, mostRate = 192000;
    constexpr uint32_t aroundTheEars = 0x7FF;
    OutputFormat wanted { std::max(format.rate, leastRate) };
    while (wanted.rate > mostRate)
        wanted.rate /= 2;
    if (const AVChannelLayout layout = LayoutOf(format); layout.order == AV_CHANNEL_ORDER_NATIVE && format.channels > 1)
        wanted.speakers |= uint32_t(layout.u.mask) & aroundTheEars;
    return wanted;
}

bool MixedStream::OpenResampler(const OutputFormat& to)
{
    AVChannelLayout in = LayoutOf(format), out {};
    const int rate = int(std::lround(format.rate * speed));
    av_channel_layout_from_mask(&out, to.speakers);
    const auto open = [&](bool spreads) {
        SwrContext* fresh = nullptr;
        swr_alloc_set_opts2(
            &fresh, &out, AV_SAMPLE_FMT_FLT, to.rate, &in, Interleaved(format.sample), rate, 0, nullptr);
        if (!fresh)
            return false;
        av_opt_set_int(fresh, "flags", SWR_FLAG_RESAMPLE, 0); // at equal rates too, so that it can stretch
        if (to.rate == rate)
            av_opt_set_double(fresh, "cutoff", 1, 0); // then all comes out as it went in
        if (spreads)
            swr_set_matrix(fresh, OverFrontPair(size_t(format.channels), to.Channels()).data(), format.channels);
        const bool opened = swr_init(fresh) >= 0;
        if (opened) {
            std::swap(resampler, fresh);
            output = to;
        }
        swr_free(&fresh);
        return opened;
    };
    return (format.channels > 1 && in.order == AV_CHANNEL_ORDER_NATIVE && open(false)) || open(true);
}

void MixedStream::SetLead(Time ahead)
{
    std::lock_guard hold(lock);
    lead = ahead;
    capacity = std::max(capacity, (ahead + second) * format.rate / second);
    store.resize(size_t(capacity) * size_t(storedBytes));
}

int64_t MixedStream::FramesIn(Time time) const { return int64_t(double(time) / second * format.rate * speed); }

int64_t MixedStream::RoomInFrames() const
{
    if (silentFrom || finishing)
        return 0;
    const int64_t wanted = lead ? std::max(kept + FramesIn(*lead), read + FramesIn(reserve)) : INT64_MAX;
    return std::max<int64_t>(std::min(kept + capacity, wanted) - written, 0);
}

size_t MixedStream::Room() const
{
    std::lock_guard hold(lock);
    return size_t(RoomInFrames()) * format.FrameBytes();
}

size_t MixedStream::Write(std::span<const std::byte> samples)
{
    std::lock_guard hold(lock);
    const int64_t given = int64_t(samples.size() / format.FrameBytes());
    int64_t frames = std::min(given, RoomInFrames());
    if (format.planar && frames < given)
        return 0; // its channels can't be cut in the middle
    if (format.planar || format.sample == SoundFormat::Sample::S24) {
        StoreRearranged(samples.data(), frames);
    } else {
        Store(samples.data(), frames);
    }
    written += frames;
    changed |= adrift && frames > 0; // it may still be in time
    moved.notify_all();
    return size_t(frames) * format.FrameBytes();
}

void MixedStream::Store(const std::byte* samples, int64_t frames)
{
    const int64_t at = written % capacity;
    const int64_t first = std::min(frames, capacity - at);
    memcpy(&store[size_t(at * storedBytes)], samples, size_t(first * storedBytes));
    memcpy(store.data(), samples + first * storedBytes, size_t((frames - first) * storedBytes));
}

// Sample by sample: from planes, or from three bytes to four.
void MixedStream::StoreRearranged(const std::byte* samples, int64_t frames)
{
    const int from = SampleBytes(format.sample), to = storedBytes / format.channels;
    for (int64_t frame = 0; frame < frames; ++frame) {
        std::byte* target = &store[size_t((written + frame) % capacity * storedBytes)];
        for (int channel = 0; channel < format.channels; ++channel, target += to) {
            const int64_t index = format.planar ? channel * frames + frame : frame * format.channels + channel;
            memcpy(target + (to - from), samples + index * from, size_t(from));
            if (to > from)
                *target = {};
        }
    }
}

bool MixedStream::WaitForRoom(size_t bytes, std::stop_token stop)
{
    std::unique_lock hold(lock);
    const int64_t frames = std::min(int64_t(bytes / format.FrameBytes()), capacity / 2);
    moved.wait(hold, stop, [&] { return silentFrom || finishing || RoomInFrames() >= frames; });
    return !stop.stop_requested() && !silentFrom && !finishing;
}

double MixedStream::FrameAt(Time time) const
{
    return startFrame + double(time - startAt) / second * format.rate * speed;
}

Time MixedStream::TimeOf(double frame) const
{
    return startAt + Time(std::llround((frame - startFrame) / (format.rate * speed) * second));
}

void MixedStream::Start(Time heardAt, int fadeMs)
{
    std::lock_guard hold(lock);
    if (const auto after = next.lock())
        after->Start(heardAt + EndOfWritten() - MachineTime(), 0);
    const Entry entry { heardAt, fadeMs * millisecond };
    if (phase == Fades) { // that is cut short first
        constexpr Time quick = 10 * millisecond;
        holding.fade = std::min(holding.fade, quick);
        holding.starts = entry;
        return;
    }
    if (phase != Rests)
        startFrame = std::clamp(FrameAt(MachineTime()), double(kept), double(written));
    Begin(entry);
}

void MixedStream::BeginWhole()
{
    std::lock_guard hold(lock);
    beginsWhole = true;
}

void MixedStream::Begin(Entry entry)
{
    phase = phase == Rests ? Begins : Plays;
    changed = true;
    startAt = entry.at;
    fadeIn = entry.fade;
    loudnessBefore = loudness;
    if (mixer)
        mixer->Ring();
}

void MixedStream::Hold(int fadeMs)
{
    std::lock_guard hold(lock);
    if (const auto after = next.lock())
        after->Hold(0);
    holding.starts.reset();
    if (phase == Rests || phase == Fades)
        return;
    changed = true;
    if (phase == Begins || MachineTime() < startAt) { // nothing of it was heard
        phase = Rests;
        adrift = true;
        return;
    }
    const double now = std::clamp(FrameAt(MachineTime()), double(kept), double(written));
    holding = { {}, fadeMs * millisecond, int64_t(now), {} };
    phase = Fades;
}

void MixedStream::LeaveOut(Time length)
{
    std::lock_guard hold(lock);
    const double frames = double(length) / second * format.rate * speed;
    if (phase == Fades) {
        holding.returnTo = std::min(holding.returnTo + int64_t(frames), written);
    } else if (phase == Rests) {
        startFrame = std::min(startFrame + frames, double(written));
        kept = int64_t(startFrame);
        JumpTo(startFrame);
    }
    moved.notify_all();
}

void MixedStream::Finish(int fadeMs, Time from)
{
    std::lock_guard hold(lock);
    const bool wasHeard = phase != Rests && FrameAt(MachineTime()) >= double(written - 1);
    finishing = Finishing { {}, fadeMs * millisecond };
    if (from)
        finishing->from =
            phase != Rests ? FrameAt(from) : startFrame + double(from - MachineTime()) / second * format.rate * speed;
    else if (wasHeard || phase == Rests || MachineTime() < startAt) // nothing to fade
        silentFrom = MachineTime();
    changed |= from ? *finishing->from < double(read) : !wasHeard;
    moved.notify_all();
    if (mixer)
        mixer->Ring();
}

void MixedStream::Abandon()
{
    constexpr int shortFadeMs = 50;
    {
        std::lock_guard hold(lock);
        if (phase == Rests)
            silentFrom = MachineTime();
        if (finishing)
            return;
    }
    Finish(shortFadeMs);
}

void MixedStream::MuteFrom(Time heardAt)
{
    const double unheard = format.rate / 1000.0; // the clock is read a little differently each time
    std::lock_guard hold(lock);
    const double from = heardAt ? FrameAt(heardAt) : std::numeric_limits<double>::infinity();
    const double before = std::exchange(mutedFrom, from);
    changed |= std::min(from, before) < double(read) && std::abs(from - before) > unheard;
}

bool MixedStream::Hurry(Time by)
{
    constexpr Time most = 35 * millisecond; // more would be jumped over, see Synchronise
    std::lock_guard hold(lock);
    if (phase != Plays || late + by > most)
        return false;
    startAt -= by;
    late += by;
    return true;
}

Time MixedStream::End() const
{
    std::lock_guard hold(lock);
    return EndOfWritten();
}

Time MixedStream::TooLateBy() const
{
    std::lock_guard hold(lock);
    return phase == Plays ? std::max<Time>(mixedUntil - EndOfWritten(), 0) : 0;
}

Time MixedStream::EndOfWritten() const
{
    if (phase == Begins || phase == Plays)
        return TimeOf(double(written));
    const double next = phase == Fades ? double(holding.returnTo) : startFrame;
    return (holding.starts ? holding.starts->at : MachineTime())
        + Time(std::llround((double(written) - next) / (format.rate * speed) * second));
}

bool MixedStream::GoOnWith(const std::shared_ptr<SoundStream>& other)
{
    constexpr int goodRate = 44100, usualRate = 48000; // nobody hears these two apart; who has more wants it
    const auto after = std::dynamic_pointer_cast<MixedStream>(other);
    std::lock_guard hold(lock);
    const OutputFormat wanted = after ? after->Wanted() : OutputFormat();
    if (!after || (wanted.speakers & ~output.speakers)
        || output.rate < (wanted.rate <= usualRate ? std::min(wanted.rate, goodRate) : wanted.rate))
        return false;
    next = after;
    {
        std::lock_guard holdNext(after->lock);
        after->follows = true;
    }
    if (phase == Begins || phase == Plays)
        after->Start(EndOfWritten(), 0);
    return true;
}

void MixedStream::SetVolume(int hundredthsOfDecibel)
{
    std::lock_guard hold(lock);
    if (const auto after = next.lock())
        after->SetVolume(hundredthsOfDecibel);
    volume = std::clamp(hundredthsOfDecibel, -10000, 0);
    fadeIn = 0;
    SetLoudness();
}

void MixedStream::SetBalance(int hundredthsOfDecibel)
{
    std::lock_guard hold(lock);
    balance = std::clamp(hundredthsOfDecibel, -10000, 10000);
    SetLoudness();
}

void MixedStream::SetLoudness()
{
    const float both = Amplitude(volume);
    changed = true;
    loudness = { both * Amplitude(std::min(-balance, 0)), both * Amplitude(std::min(balance, 0)) };
}

void MixedStream::SetSpeed(double rate)
{
    std::lock_guard hold(lock);
    rate = std::clamp(rate, 0.05, 20.0);
    if (rate == speed)
        return;
    if (phase != Rests) {
        const Time now = std::max(MachineTime(), startAt);
        startFrame = FrameAt(now);
        startAt = now;
    }
    read = std::clamp(int64_t(Position()), kept, written);
    speed = rate;
    changed = adrift = true;
    OpenResampler(output);
}

// The frame that the resampler's next output belongs to.
double MixedStream::Position() const
{
    constexpr int fine = 256;
    const int64_t inside = swr_get_delay(resampler, std::lround(format.rate * speed) * fine);
    return double(read) - double(inside) / fine;
}

void MixedStream::JumpTo(double frame)
{
    constexpr int64_t lead = 32; // so many samples before it go into the resampler's curve
    const double target = std::clamp(frame, double(kept), double(written));
    read = std::max(int64_t(target) - lead, std::max<int64_t>(written - capacity, 0));
    swr_init(resampler); // forgets what is inside
    const int before = int(std::lround((target - double(read)) / (format.rate * speed) * output.rate));
    resampled.resize(size_t(std::max(before, 1)) * output.Channels());
    Resample(resampled.data(), before);
    adrift = false;
}

bool MixedStream::TakeChange()
{
    std::lock_guard hold(lock);
    return std::exchange(changed, false);
}

void MixedStream::TakeBack(int frames, int rate)
{
    std::lock_guard hold(lock);
    if (phase != Rests && !adrift)
        JumpTo(std::max(Position() - double(frames) / rate * format.rate * speed, startFrame));
}

// Small distances from the clock are stretched away within a second, large ones are jumped over.
void MixedStream::Synchronise(Time heardAt)
{
    constexpr double atMost = 0.04, unheard = 0.0005, stretch = 0.005; // seconds, seconds, part of the speed
    const double behind = (FrameAt(heardAt) - Position()) / (format.rate * speed);
    late = Time(behind * second);
    if (!adrift && std::abs(behind) > atMost && IsFresh() && MayBegin(late, heardAt)) {
        startAt += late;
        return;
    }
    if (adrift || std::abs(behind) > atMost) {
        JumpTo(FrameAt(heardAt));
        return;
    }
    const double correction = std::abs(behind) > unheard ? std::clamp(behind, -stretch, stretch) : 0;
    swr_set_compensation(resampler, -int(correction * output.rate), output.rate);
}

// The device's first reports may be wrong by as much as it had in hand.
bool MixedStream::IsFresh() const { return next.expired() && Position() < startFrame + format.rate * speed; }

// A device that slept for longer, or was out of order, has missed its part: the picture didn't wait for it either.
// Only the first sound waits for all that loudspeakers over the network have in hand: after a pause they play on
// anyway.
bool MixedStream::MayBegin(Time late, Time heardAt) const
{
    constexpr Time longest = 3 * second / 2; // less than the mixer waits for a device
    const Time inHand = startFrame > 0 ? 0 : heardAt - MachineTime();
    return beginsWhole && late >= -longest && late <= longest + inHand;
}

int MixedStream::Resample(float* to, int frames)
{
    constexpr int64_t piece = 64; // little is left inside when the output is full
    int got = 0;
    while (got < frames) {
        const int64_t at = read % capacity;
        const int64_t give = std::min({ piece, written - read, capacity - at });
        if (give == 0 && !IsWhole())
            break;
        const auto* in = reinterpret_cast<const uint8_t*>(&store[size_t(at * storedBytes)]);
        auto* out = reinterpret_cast<uint8_t*>(to + size_t(got) * output.Channels());
        const int came = swr_convert(resampler, &out, frames - got, give ? &in : nullptr, int(give));
        read += give;
        got += std::max(came, 0);
        if (came < 0 || (came == 0 && give == 0))
            break;
    }
    return got;
}

double MixedStream::SecondsTillMuted(Time from) const { return (mutedFrom - FrameAt(from)) / (format.rate * speed); }

double MixedStream::FadeAt(Time time) const
{
    constexpr double shortFade = 0.005; // seconds; no click
    double fade = FadeCurve(Part(time - startAt, fadeIn));
    if (phase == Fades && holding.from)
        fade *= FadeCurve(1 - Part(time - *holding.from, holding.fade));
    const bool cutsOff = finishing && finishing->from && (finishing->fade > 0 || *finishing->from < double(written));
    if (cutsOff) // else the last sample is as loud as the others
        fade *= FadeCurve(1 - Part(time - TimeOf(*finishing->from), finishing->fade));
    return fade * FadeCurve(SecondsTillMuted(time) / shortFade);
}

void MixedStream::Mix(std::span<float> into, const OutputFormat& to, Time heardAt)
{
    std::lock_guard hold(lock);
    const size_t channels = to.Channels();
    const Time until = mixedUntil = heardAt + Time(into.size() / channels) * second / to.rate;
    if (phase == Fades && holding.from && MachineTime() >= *holding.from + holding.fade)
        Pause();
    if (phase == Rests || until <= startAt || (silentFrom && heardAt >= *silentFrom)
        || (!next.expired() && heardAt >= TimeOf(double(written))))
        return;
    if (phase == Begins && changed && heardAt > startAt)
        return; // so much is written ahead; the mixer takes it back first
    if (heardAt < startAt) {
        into = into.subspan(size_t((startAt - heardAt) * to.rate / second) * channels);
        heardAt = startAt;
    }
    if (to != output) {
        if (!OpenResampler(to)) {
            silentFrom = heardAt;
            moved.notify_all();
            return;
        }
        adrift = true;
    }
    if (phase == Begins && heardAt > startAt) { // stretched away, the delay would be heard for seconds
        if (!MayBegin(heardAt - startAt, heardAt))
            startFrame = FrameAt(heardAt);
        startAt = heardAt;
        adrift = true;
    }
    if (phase == Begins)
        phase = Plays;
    Synchronise(heardAt);
    if (phase == Fades && !holding.from)
        holding.from = heardAt;
    if (finishing && !finishing->from)
        finishing->from = FrameAt(heardAt);

    const int wanted = int(into.size() / channels);
    resampled.resize(into.size());
    const int frames = Resample(resampled.data(), wanted);
    adrift = frames < wanted && !finishing;
    AddFaded(into, frames, heardAt, until);

    const bool allHeard = finishing && frames < wanted;
    if (allHeard || (finishing && until >= TimeOf(*finishing->from) + finishing->fade))
        silentFrom = until;
    KeepWhatIsHeard();
    moved.notify_all();
}

// Loudspeakers over the network may have more in hand than the store holds. Then there is still room for what comes.
void MixedStream::KeepWhatIsHeard()
{
    const int64_t heard = int64_t(FrameAt(MachineTime())), oldest = read + FramesIn(reserve) - capacity;
    kept = std::clamp(std::max(heard, oldest), kept, phase == Fades ? std::min(read, holding.returnTo) : read);
}

float MixedStream::Loudness::Of(uint32_t speaker) const
{
    return speaker & leftSpeakers ? left : speaker & rightSpeakers ? right : std::max(left, right);
}

// The loudness changes evenly within the piece.
void MixedStream::AddFaded(std::span<float> into, int frames, Time from, Time until)
{
    const size_t channels = output.Channels();
    if (const double left = SecondsTillMuted(from) * output.rate; left < frames) {
        frames = std::max(int(left), 0);
        into = into.first(size_t(frames) * channels);
    }
    const float fadeFrom = float(FadeAt(from)), fadeTo = float(FadeAt(until));
    const float steps = float(std::max<size_t>(into.size() / channels, 1));
    uint32_t others = output.speakers;
    for (size_t channel = 0; channel < channels; ++channel, others &= others - 1) {
        const uint32_t speaker = others & -others;
        const float first = loudnessBefore.Of(speaker) * fadeFrom;
        const float step = (loudness.Of(speaker) * fadeTo - first) / steps;
        for (size_t i = 0; i < size_t(frames); ++i)
            into[i * channels + channel] += resampled[i * channels + channel] * (first + step * float(i));
    }
    loudnessBefore = loudness;
}

void MixedStream::Pause()
{
    phase = Rests;
    kept = holding.returnTo;
    startFrame = double(kept);
    JumpTo(startFrame);
    moved.notify_all(); // what was left out while it faded makes room
    if (finishing)      // while it faded
        silentFrom = MachineTime();
    if (holding.starts)
        Begin(*std::exchange(holding.starts, {}));
}

void MixedStream::WaitForData(Time until, std::chrono::milliseconds atMost)
{
    std::unique_lock hold(lock);
    const auto enough = [&] {
        return phase == Rests || silentFrom || IsWhole() || until <= startAt || double(written) >= FrameAt(until) + 64;
    };
    if (!adrift) // else it was waited for already
        moved.wait_for(hold, atMost, enough);
}

void MixedStream::Wakes(std::shared_ptr<Bell> whoMixes)
{
    std::lock_guard hold(lock);
    mixer = std::move(whoMixes);
}

bool MixedStream::IsHeld() const
{
    std::lock_guard hold(lock);
    return phase == Rests;
}

bool MixedStream::WaitsForDevice() const
{
    std::lock_guard hold(lock);
    return beginsWhole && phase == Begins && MachineTime() < startAt + second;
}

bool MixedStream::IsUnderWay() const
{
    constexpr Time fresh = 150 * millisecond;
    std::lock_guard hold(lock);
    return phase != Rests && (follows || MachineTime() > startAt + fresh);
}

bool MixedStream::HasEnded() const
{
    std::lock_guard hold(lock);
    return silentFrom && MachineTime() >= *silentFrom;
}
