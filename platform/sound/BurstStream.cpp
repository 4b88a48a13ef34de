#include "platform/sound/BurstStream.h"

#include "platform/threads/Urgency.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr QStringView filePrefix = u"file:";

} // namespace

BurstStream::BurstStream(const QString& device, const SoundFormat& sound)
    : device(device)
    , format { sound.rate, stereoSpeakers,
        sound.sample == SoundFormat::Sample::DtsBursts ? SoundCoding::Dts : SoundCoding::Ac3 }
    , clockedUntil(MachineTime())
    , thread([this](const std::stop_token& stop) { Run(stop); })
{
}

void BurstStream::Close()
{
    Finish(0, 0);
    if (thread.joinable())
        thread.join();
}

void BurstStream::Abandon()
{
    if (std::unique_lock hold(lock); isFinishing)
        return;
    Finish(0, 0);
}

void BurstStream::Settle()
{
    const Time now = MachineTime();
    std::unique_lock hold(lock);
    const bool isClocked = device == u"null" || device.startsWith(filePrefix);
    moved.wait(hold, thread.get_stop_token(), [&] { return !isClocked || clockedUntil > now; });
}

// ---- filling --------------------------------------------------------------------------------------

void BurstStream::SetLead(Time newLead)
{
    std::lock_guard hold(lock);
    lead = newLead;
}

size_t BurstStream::Room() const
{
    constexpr size_t longest = 1 << 16;
    std::lock_guard hold(lock);
    return HasRoom() ? longest : 0;
}

size_t BurstStream::Write(std::span<const std::byte> burst)
{
    std::lock_guard hold(lock);
    if (!HasRoom())
        return 0;
    std::vector<float> frames(burst.size() / sizeof(float));
    memcpy(frames.data(), burst.data(), frames.size() * sizeof(float));
    bursts.push_back({ written, std::move(frames) });
    written = bursts.back().End();
    moved.notify_all();
    return burst.size();
}

bool BurstStream::WaitForRoom(size_t, std::stop_token stop)
{
    std::unique_lock hold(lock);
    moved.wait(hold, stop, [&] { return isFinishing || HasRoom(); });
    return !stop.stop_requested() && !isFinishing;
}

// ---- playing --------------------------------------------------------------------------------------

void BurstStream::Start(Time heardAt, int)
{
    std::lock_guard hold(lock);
    playing = true;
    flows = false;
    nextHeard = heardAt;
}

// A receiver begins with a whole burst, so the one that is heard now comes again.
void BurstStream::Hold(int)
{
    std::lock_guard hold(lock);
    if (!std::exchange(playing, false))
        return;
    GoTo(next - std::max<Time>(nextHeard - MachineTime(), 0) * format.rate / second);
    takesBack = true;
}

void BurstStream::LeaveOut(Time length)
{
    std::lock_guard hold(lock);
    if (!playing)
        GoTo(next + length * format.rate / second);
    moved.notify_all();
}

void BurstStream::SetVolume(int hundredthsOfDecibel)
{
    constexpr int silence = -10000;
    std::lock_guard hold(lock);
    isSilent = hundredthsOfDecibel <= silence;
}

void BurstStream::GoTo(int64_t frame)
{
    const Burst* const heard = BurstAt(std::max<int64_t>(frame, 0));
    next = heard ? heard->first : written;
}

void BurstStream::Finish(int, Time from)
{
    std::lock_guard hold(lock);
    isFinishing = true;
    if (!playing || from <= MachineTime())
        thread.request_stop();
    moved.notify_all();
}

Time BurstStream::End() const
{
    std::lock_guard hold(lock);
    return (playing ? nextHeard : MachineTime()) + TimeOf(written - next);
}

// ---- the device -----------------------------------------------------------------------------------

std::unique_ptr<SoundOutput> BurstStream::Open() const
{
    constexpr QStringView pulse = u"pulse:", alsa = u"alsa:";
    if (device.startsWith(alsa))
        return AlsaOutput(device.mid(alsa.size()), format);
    if (device == u"null" || device.startsWith(filePrefix))
        return ClockOutput(device.mid(filePrefix.size()), format, MachineTime());
    return PulseOutput(device.startsWith(pulse) ? device.mid(pulse.size()) : QString(), format);
}

void BurstStream::Run(const std::stop_token& stop)
{
    constexpr Time glance = 20 * millisecond;
    constexpr auto patience = std::chrono::seconds(1);
    MakeThreadUrgent();
    auto output = Open();
    while (!stop.stop_requested()) {
        if (output->GetState() == SoundOutput::State::Gone) { // time goes on in silence, and it may come back
            output = ClockOutput({}, format, MachineTime());
            const auto nextTry = std::chrono::steady_clock::now() + patience;
            while (!stop.stop_requested() && std::chrono::steady_clock::now() < nextTry)
                Feed(*output, output->WaitForSpace(glance));
            output = Open();
        }
        int space = output->WaitForSpace(glance);
        if (output->GetState() != SoundOutput::State::Ready)
            continue;
        if (TakeOrder())
            space += output->TakeBack();
        Feed(*output, space);
        std::lock_guard hold(lock);
        if (isFinishing && next >= written && MachineTime() >= nextHeard)
            break;
    }
    std::lock_guard hold(lock);
    clockedUntil = INT64_MAX;
    moved.notify_all();
}

bool BurstStream::TakeOrder()
{
    std::lock_guard hold(lock);
    return std::exchange(takesBack, false);
}

const BurstStream::Burst* BurstStream::BurstAt(int64_t frame) const
{
    const auto found = std::ranges::upper_bound(bursts, frame, {}, &Burst::End);
    return found == bursts.end() ? nullptr : &*found;
}

// Bursts from their time on, each whole and one after the other, and silence where there are none.
void BurstStream::Feed(SoundOutput& output, int space)
{
    constexpr auto patience = std::chrono::milliseconds(200);
    std::vector<float> silence;
    std::unique_lock hold(lock);
    for (auto left = size_t(std::max(space, 0)); left;) {
        if (output.IsPatient() && playing && !isFinishing)
            moved.wait_for(hold, patience, [&] { return next < written || isFinishing || !playing; });
        const int64_t early = playing && !flows ? (nextHeard - output.HeardAt()) * format.rate / second : 0;
        const Burst* const burst = playing && early <= 0 ? BurstAt(next) : nullptr;
        const int64_t there = burst ? burst->End() - next : early > 0 ? early : format.rate / 100;
        const size_t count = std::min(left, size_t(there));
        if (burst && !isSilent) {
            output.Write(std::span(burst->frames).subspan(size_t(next - burst->first), count));
        } else {
            silence.resize(count);
            output.Write(silence);
        }
        left -= count;
        if (burst) {
            next += int64_t(count);
            flows = true;
        }
        if (playing && early <= 0)
            nextHeard = output.HeardAt();
    }
    const Time ahead = std::max<Time>(nextHeard - MachineTime(), 0); // a device that is late still gets all of them
    while (playing && !bursts.empty() && TimeOf(next - bursts.front().End()) > ahead)
        bursts.pop_front();
    clockedUntil = output.HeardAt() + clockedPiece;
    moved.notify_all();
}
