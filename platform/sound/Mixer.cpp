#include "platform/sound/Mixer.h"

#include "platform/sound/HeardSound.h"
#include "platform/text/Log.h"
#include "platform/threads/Urgency.h"

#include <algorithm>
#include <cmath>

namespace {

using RealClock = std::chrono::steady_clock;

constexpr QStringView filePrefix = u"file:", pulse = u"pulse:", alsa = u"alsa:";
constexpr auto patience = std::chrono::seconds(1); // before a device that isn't there is tried again
constexpr auto linger = std::chrono::seconds(2);   // the next item takes over a device that is still open

// For those who draw it. What is on neither side is on both.
std::vector<float> AsStereo(std::span<const float> samples, const OutputFormat& format)
{
    const size_t channels = format.Channels();
    std::vector<float> stereo(samples.size() / channels * 2);
    uint32_t others = format.speakers;
    for (size_t channel = 0; channel < channels; ++channel, others &= others - 1) {
        const uint32_t speaker = others & -others;
        for (size_t side = 0; side < 2; ++side) {
            const bool isOpposite = speaker & (side ? leftSpeakers : rightSpeakers);
            for (size_t i = 0; !isOpposite && i < stereo.size() / 2; ++i)
                stereo[i * 2 + side] += samples[i * channels + channel];
        }
    }
    return stereo;
}

} // namespace

Mixer::Mixer(const QString& device)
    : device(device)
    , clocked(device == u"null" || device.startsWith(filePrefix))
{
}

Mixer::~Mixer() { Close(); }

void Mixer::Add(std::shared_ptr<MixedStream> stream, bool usualMayStandIn)
{
    std::unique_lock hold(lock);
    changed.wait(hold, [&] { return !closing; });
    mayStandIn = usualMayStandIn;
    stream->Wakes(bell);
    bell->Ring();
    streams.push_back(std::move(stream));
    if (running)
        return;
    if (thread.joinable())
        thread.join(); // it ended by itself
    running = true;
    mixedUntil = MachineTime();
    wanted = streams.back()->Wanted();
    files = 0;
    recent.clear();
    if (clocked) // here, so that its sound begins now
        OpenClocked(mixedUntil);
    thread = std::thread([this] { Run(); });
}

void Mixer::Close()
{
    constexpr int shortFadeMs = 50;
    std::unique_lock hold(lock);
    closing = true;
    if (clocked) // it may stand still, and nobody hears the end
        streams.clear();
    for (const auto& stream : streams)
        stream->Finish(shortFadeMs);
    changed.wait(hold, [&] { return !running; });
    if (thread.joinable())
        thread.join();
    closing = false;
    changed.notify_all();
}

void Mixer::Settle()
{
    const Time now = MachineTime();
    std::unique_lock hold(lock);
    changed.wait(hold, [&] { return !clocked || !running || mixedUntil > now; });
}

void Mixer::Run()
{
    constexpr Time glance = 20 * millisecond;
    MakeThreadUrgent();
    lastBusy = lastHeard = RealClock::now();
    while (!MayStop()) {
        SoundOutput& now = Output();
        const bool isOpening = output && &now != output.get();
        int space = now.WaitForSpace(isOpening || std::exchange(hasRested, false) ? 0 : glance);
        if (now.GetState() != SoundOutput::State::Ready)
            continue; // it went just now, and knows nothing any more
        if (&now == output.get() && space > 0)
            lastTaken = RealClock::now();
        if (FollowFormat())
            continue;
        space += TakeBackIfChanged(now);
        while (space > 0) {
            const int frames = std::min(space, now.Format().rate / 100);
            MixInto(now, frames);
            space -= frames;
        }
        if (!clocked) {
            Rest(now);
            continue;
        }
        std::lock_guard hold(lock);
        mixedUntil = now.HeardAt() + clockedPiece;
        changed.notify_all();
    }
}

// While all streams are held, the device gets silence for a second ahead, which is taken back when one of them starts.
// After a while it may sleep too. One that was put to sleep would have that silence in hand when it wakes, and more.
void Mixer::Rest(SoundOutput& now)
{
    constexpr auto settles = std::chrono::seconds(2); // a device that was opened just now may be wrong about itself
    constexpr auto atOnce = std::chrono::minutes(5);  // somebody who comes back so soon wants to hear the first sound
    constexpr auto length = std::chrono::seconds(1), forLong = std::chrono::seconds(std::chrono::years(1));
    constexpr Time enough = second + 200 * millisecond;
    const auto held = Streams();
    const bool isOpening = output && &now != output.get();
    if (held.empty() || isOpening || !std::ranges::all_of(held, &MixedStream::IsHeld)) {
        lastHeard = RealClock::now();
        return;
    }
    const auto heldFor = RealClock::now() - lastHeard;
    if (heldFor > atOnce || now.IsSuspended()) {
        output.reset();
        silence.reset();
        recent.clear();
        bell->Wait(forLong);
        lastHeard = RealClock::now();
    } else if (heldFor > settles && now.TakesMore()) {
        const Time missing = std::min(MachineTime() + enough - now.HeardAt(), enough);
        if (missing > 0)
            MixInto(now, int(missing * now.Format().rate / second));
        bell->Wait(length);
    } else {
        return;
    }
    lastTaken = RealClock::now();
    hasRested = true;
}

bool Mixer::MayStop()
{
    std::lock_guard hold(lock);
    std::erase_if(streams, [](const auto& stream) { return stream->HasEnded(); });
    if (!streams.empty())
        lastBusy = RealClock::now();
    if (!streams.empty() || (!closing && RealClock::now() - lastBusy < linger))
        return false;
    output.reset();
    silence.reset();
    attempt = 0; // the next item asks for the chosen device first
    unheard = 0;
    running = false;
    changed.notify_all();
    return true;
}

// The sound server or the chosen card, then the usual card if it may, then a pause before the next turn.
std::unique_ptr<SoundOutput> Mixer::OpenNext()
{
    const bool isFirst = attempt++ % 2 == 0 || !mayStandIn, isCard = device.startsWith(alsa);
    standsIn = isCard && !isFirst;
    if (!isFirst || !mayStandIn)
        nextTry = RealClock::now() + patience;
    if (isFirst && !isCard)
        return PulseOutput(device.startsWith(pulse) ? device.mid(pulse.size()) : QString(), wanted, mayStandIn);
    return AlsaOutput(isFirst ? device.mid(alsa.size()) : QString(), wanted);
}

// The chosen card takes over from the usual one when it comes back.
void Mixer::LookForCard()
{
    nextTry = RealClock::now() + patience;
    auto card = AlsaOutput(device.mid(alsa.size()), wanted);
    if (card->GetState() != SoundOutput::State::Ready)
        return;
    output = std::move(card);
    standsIn = false;
    recent.clear();
}

// A device may be there and yet take nothing, as one that was suspended. The film goes on, and its other devices.
bool Mixer::IsStalled()
{
    constexpr auto longest = std::chrono::seconds(2); // that a device takes to wake
    return RealClock::now() - lastTaken > longest && output->WaitForSpace(5 * millisecond) == 0;
}

// A device that is being opened says nothing yet.
bool Mixer::IsUnheard(Time more)
{
    constexpr Time longest = 3 * second; // that devices take to change over
    const auto state = output ? output->GetState() : SoundOutput::State::Gone;
    if (state == SoundOutput::State::Gone || output->IsStandIn())
        unheard += more;
    else if (state == SoundOutput::State::Ready)
        unheard = 0;
    return unheard > longest;
}

SoundOutput& Mixer::Output()
{
    if (clocked)
        return *output;
    if (output && output->GetState() == SoundOutput::State::Gone)
        output.reset();
    if (!output && RealClock::now() >= nextTry)
        output = OpenNext();
    else if (output && standsIn && RealClock::now() >= nextTry)
        LookForCard();
    if (output && output->GetState() == SoundOutput::State::Opening)
        output->WaitForSpace(5 * millisecond);
    if (output && output->GetState() == SoundOutput::State::Ready && !IsStalled()) {
        attempt = 0;
        if (std::exchange(silence, nullptr)) {
            Log("The device takes sound");
            recent.clear();
        }
        return *output;
    }
    if (!silence) {
        Log("Nothing is heard until a device takes sound; wanted is \"", device, "\"");
        silence = ClockOutput({}, wanted, MachineTime());
    }
    return *silence;
}

// A wave file holds one format: "out.wav" is followed by "out.wav.2.wav".
void Mixer::OpenClocked(Time from)
{
    QString file = device.startsWith(filePrefix) ? device.mid(filePrefix.size()) : QString();
    if (++files > 1 && !file.isEmpty())
        file += QStringLiteral(".%1.wav").arg(files);
    output = ClockOutput(file, wanted, from);
}

// True: the device was closed, to be opened with another format. Streams that overlap share the one that it has.
bool Mixer::FollowFormat()
{
    auto playing = Streams();
    std::erase_if(playing, [](const auto& stream) { return stream->HasEnded(); });
    if (playing.empty())
        return false;
    const OutputFormat newest = playing.back()->Wanted();
    if (std::ranges::any_of(playing, [&](const auto& stream) { return stream->Wanted() != newest; }))
        return false;
    wanted = newest;
    if (!output || output->GetState() != SoundOutput::State::Ready)
        return false;
    const OutputFormat has = output->Format(), better = output->Nearest(wanted);
    const bool isWorthABreak = better.speakers & ~has.speakers;
    if (better == has || (!isWorthABreak && std::ranges::any_of(playing, &MixedStream::IsUnderWay)))
        return false;
    recent.clear();
    if (clocked)
        OpenClocked(output->HeardAt());
    else
        output.reset();
    return true;
}

// A change of volume or a pause is heard at once, although much is written ahead.
int Mixer::TakeBackIfChanged(SoundOutput& from)
{
    const auto playing = Streams();
    bool changed = false;
    for (const auto& stream : playing)
        changed |= stream->TakeChange();
    const int frames = changed ? from.TakeBack() : 0;
    for (const auto& stream : playing) {
        if (frames > 0)
            stream->TakeBack(frames, from.Format().rate);
    }
    const size_t back = std::min(size_t(frames) * from.Format().Channels(), recent.size());
    replaced.assign(recent.end() - ptrdiff_t(back), recent.end());
    recent.resize(recent.size() - back);
    return frames;
}

// What is mixed anew sets in softly, for it may not meet the old to a part of a sample.
void Mixer::BlendWithReplaced(size_t channels)
{
    constexpr size_t length = 256;
    const size_t frames = std::min({ length, replaced.size() / channels, mixed.size() / channels });
    for (size_t i = 0; i < frames * channels; ++i) {
        const float part = float(i / channels) / float(frames);
        mixed[i] = replaced[i] * (1 - part) + mixed[i] * part;
    }
    replaced.clear();
}

std::vector<std::shared_ptr<MixedStream>> Mixer::Streams()
{
    std::lock_guard hold(lock);
    return streams;
}

void Mixer::MixInto(SoundOutput& to, int frames)
{
    constexpr auto patience = std::chrono::seconds(1); // a busy machine may be late; a stream that is dry waits once
    const OutputFormat format = to.Format();
    const size_t channels = format.Channels();
    const Time heardAt = to.HeardAt(), until = heardAt + frames * second / format.rate;
    mixed.assign(size_t(frames) * channels, 0);
    const bool isOpening = &to != output.get() && output && output->GetState() == SoundOutput::State::Opening;
    const bool isUnheard = IsUnheard(until - heardAt);
    for (const auto& stream : Streams()) {
        stream->SetUnheard(isUnheard);
        if (isOpening && stream->WaitsForDevice())
            continue;
        if (to.IsPatient())
            stream->WaitForData(until, patience);
        stream->Mix(mixed, format, heardAt);
    }
    limiter.Process(mixed, channels, format.rate);
    BlendWithReplaced(channels);
    to.Write(mixed);
    HeardSounds().Put(AsStereo(mixed, format), format.rate, heardAt);

    const size_t most = size_t(format.rate) * channels / 2; // more than a device holds
    recent.insert(recent.end(), mixed.begin(), mixed.end());
    if (recent.size() > 2 * most)
        recent.erase(recent.begin(), recent.end() - ptrdiff_t(most));
}
