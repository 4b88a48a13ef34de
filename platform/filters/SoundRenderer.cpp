#include "platform/filters/SoundRenderer.h"

#include "platform/filters/Tee.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/sound/Receivers.h"
#include "platform/text/Log.h"
#include "platform/threads/Urgency.h"

#include <QtEndian>

#include <algorithm>
#include <cmath>

namespace {

constexpr int shortFade = 20; // ms: no click when it begins or breaks off

// With so much in hand the graph may start.
constexpr Time enoughAhead = 120 * millisecond;

// No more is taken than this, so that what a filter above is told to change is soon heard.
constexpr Time mostAhead = 400 * millisecond;

// Times of samples are rounded, so single ones may be off. A mean this far off, or one sample very far, is real.
constexpr double driftLimit = 8 * millisecond;
constexpr Time jumpLimit = 80 * millisecond;

std::optional<SoundFormat::Sample> SampleOf(int tag, int bits)
{
    using Sample = SoundFormat::Sample;
    if (tag == WAVE_FORMAT_IEEE_FLOAT)
        return bits == 32 ? std::optional(Sample::Float) : bits == 64 ? std::optional(Sample::Double) : std::nullopt;
    if (tag != WAVE_FORMAT_PCM)
        return {};
    switch (bits) {
    case 8:
        return Sample::U8;
    case 16:
        return Sample::S16;
    case 24:
        return Sample::S24;
    case 32:
        return Sample::S32;
    default:
        return {};
    }
}

// Behind the usual block may stand what the bursts are, by the number that each of them carries.
SoundFormat::Sample BurstsOf(const MediaType& type, const WaveFormat& wave)
{
    constexpr uint16_t ac3 = 1;
    const QByteArrayView rest = QByteArrayView(type.format).sliced(sizeof(WaveFormat));
    const bool isStated = wave.cbSize >= sizeof ac3 && rest.size() >= qsizetype(sizeof ac3);
    const bool isAc3 = !isStated || qFromLittleEndian<uint16_t>(rest.data()) == ac3;
    return isAc3 ? SoundFormat::Sample::Ac3Bursts : SoundFormat::Sample::DtsBursts;
}

std::optional<SoundFormat> FormatOf(const MediaType& type)
{
    const auto* wave = type.As<WaveFormat>();
    const bool isCompressed = wave && WaveTagOf(type) == MEDIASUBTYPE_DOLBY_AC3_SPDIF.a && wave->nBlockAlign == 4;
    const auto sample = isCompressed ? BurstsOf(type, *wave)
        : wave                       ? SampleOf(WaveTagOf(type), wave->wBitsPerSample)
                                     : std::nullopt;
    if (!sample || !wave->nChannels || !wave->nSamplesPerSec)
        return {};
    SoundFormat format;
    format.sample = *sample;
    format.rate = int(wave->nSamplesPerSec);
    format.channels = wave->nChannels;
    format.speakers = ChannelMaskOf(type);
    return format;
}

OutputFormat ForReceiver(const SoundFormat& format)
{
    const bool isDts = format.sample == SoundFormat::Sample::DtsBursts;
    return { format.rate, stereoSpeakers, isDts ? SoundCoding::Dts : SoundCoding::Ac3 };
}

} // namespace

// Where the sound of one item goes over into that of the next.
struct SoundRenderer::TJoint {
    // Fixed.
    const std::shared_ptr<SoundStream> Sound;
    const SoundFormat Format;
    const double Speed;
    const int Volume, Balance;

    std::atomic<Time> Behind { 0 };       // so much was written by the next one into the same stream
    std::atomic<bool> HasEnded { false }; // the first one, and all of it was heard
    std::atomic<bool> IsBroken { false }; // nothing more can follow in that stream

    Time Place() const { return Sound->End() - Behind; } // when it is heard
};

SoundRenderer::SoundRenderer()
    : RendererFilter("Audio Input pin (rendered)")
{
}

SoundRenderer::~SoundRenderer() { Close(shortFade); }

// ---- settings -------------------------------------------------------------------------------------

Result SoundRenderer::SetVolume(int newVolume)
{
    std::lock_guard hold(soundLock);
    newVolume = std::clamp(newVolume, -10000, 0);
    if (std::exchange(volume, newVolume) != newVolume && sound)
        sound->SetVolume(volume);
    return S_OK;
}

int SoundRenderer::Volume() const
{
    std::lock_guard hold(soundLock);
    return volume;
}

Result SoundRenderer::SetBalance(int newBalance)
{
    std::lock_guard hold(soundLock);
    newBalance = std::clamp(newBalance, -10000, 10000);
    if (std::exchange(balance, newBalance) != newBalance && sound)
        sound->SetBalance(balance);
    return S_OK;
}

int SoundRenderer::Balance() const
{
    std::lock_guard hold(soundLock);
    return balance;
}

void SoundRenderer::MuteFrom(Time position)
{
    const bool fadesOver = FadeFor(Turn::Seek) > shortFade; // into the sound that is sought, and needs some for it
    const bool mutes = position > 0 && !fadesOver && Graph();
    const Time streamTime = mutes ? Graph()->StreamTimeOf(position) : 0;
    std::lock_guard hold(soundLock);
    if (sound && isHeard)
        sound->MuteFrom(mutes ? MachineTimeOf(streamTime) : 0);
}

void SoundRenderer::SetDevice(const QString& id)
{
    std::lock_guard hold(soundLock);
    device = id;
}

void SoundRenderer::StayOnDevice()
{
    std::lock_guard hold(soundLock);
    mayStandIn = false;
}

void SoundRenderer::LetCompressedGoElsewhere(bool isAllowed)
{
    std::lock_guard hold(soundLock);
    mayGoElsewhere = isAllowed;
}

bool SoundRenderer::LacksDevice() const
{
    std::lock_guard hold(soundLock);
    return mayStandIn && sound && sound->IsUnheard();
}

// ---- states ---------------------------------------------------------------------------------------

Result SoundRenderer::Pause()
{
    const Result result = RendererFilter::Pause();
    std::lock_guard hold(soundLock);
    if (sound && std::exchange(isHeard, false))
        sound->Hold(FadeFor(Turn::Pause));
    return result;
}

Result SoundRenderer::Run(Time start)
{
    const Result result = RendererFilter::Run(start);
    {
        std::lock_guard hold(soundLock);
        if (std::exchange(toPrevious, nullptr) && isHeard && Graph()) // it sounds already, and the clock follows
            Graph()->ShiftClock(sound->End() - MachineTimeOf(writtenTo));
    }
    StartHearing();
    return result;
}

void SoundRenderer::StartHearing()
{
    std::lock_guard hold(soundLock);
    if (!sound || isHeard || GetState() != State::Running)
        return;
    if (writtenTo < steppedTo) // all that has come is left out
        return;
    sound->Start(MachineTimeOf(writtenTo - NotHeardYet()), FadeFor(Turn::Start));
    isHeard = true;
    beginsItem = false;
}

// How much of what is written, while it is held. With soundLock held, as the next.
Time SoundRenderer::NotHeardYet() const { return (toNext ? toNext->Place() : sound->End()) - MachineTime(); }

void SoundRenderer::StepTo(Time streamTime)
{
    std::lock_guard hold(soundLock);
    steppedTo = streamTime;
    LeaveOutPassed();
}

// What belongs to pictures that a person has stepped over. What comes of it later is written, too, and then left out.
void SoundRenderer::LeaveOutPassed()
{
    if (!sound || isHeard || !steppedTo)
        return;
    if (const Time passed = *steppedTo - (writtenTo - NotHeardYet()); passed > 0)
        sound->LeaveOut(passed);
}

// ---- the stream -----------------------------------------------------------------------------------

bool SoundRenderer::AcceptsInput(const MediaType& type) const
{
    const auto wanted = type.major == MEDIATYPE_Audio ? FormatOf(type) : std::nullopt;
    if (!wanted || !wanted->IsCompressed())
        return wanted.has_value();
    const auto target = DeviceFor(*wanted);
    return target && !IsSharedDevice(*target); // samples are heard beside other programs
}

std::optional<QString> SoundRenderer::DeviceFor(const SoundFormat& wanted) const
{
    std::unique_lock hold(soundLock);
    const QString usual = device;
    const bool mayBeAnother = mayGoElsewhere && usual.isEmpty();
    hold.unlock();
    return wanted.IsCompressed() ? DeviceForBursts(usual, ForReceiver(wanted), mayBeAnother) : usual;
}

Result SoundRenderer::SetInputType(const MediaType& type)
{
    const auto wanted = FormatOf(type);
    if (!wanted)
        return VFW_E_TYPE_NOT_ACCEPTED;
    if (*wanted == format)
        return S_OK;
    LetPlayOut();
    format = *wanted;
    return S_OK;
}

void SoundRenderer::NewSegment(Time, Time, double rate)
{
    if (std::exchange(speed, rate) != rate)
        LetPlayOut();
}

// What was written is heard to its end as it is; the next sample begins a new stream.
void SoundRenderer::LetPlayOut()
{
    std::lock_guard hold(soundLock);
    if (!sound)
        return;
    sound->Finish(0, sound->End());
    sound.reset();
    if (toPrevious)
        toPrevious->IsBroken = true;
}

Time SoundRenderer::TimeOfBytes(size_t bytes) const
{
    const double seconds = double(bytes / format.FrameBytes()) / format.rate;
    return Time(seconds * double(second) / speed);
}

size_t SoundRenderer::BytesOfTime(Time time) const
{
    const double frames = double(time) / double(second) * speed * format.rate;
    return size_t(std::max(frames + 0.5, 0.0)) * format.FrameBytes();
}

// ---- two items without a gap ----------------------------------------------------------------------

bool SoundRenderer::GoOnWith(SoundRenderer& next)
{
    std::shared_ptr<TJoint> joint;
    {
        std::lock_guard hold(soundLock);
        if (!isEnding || !isHeard || toNext || format.IsCompressed() || next.format.IsCompressed())
            return false;
        joint = toNext = std::shared_ptr<TJoint>(new TJoint { sound, format, speed, volume, balance });
    }
    std::lock_guard hold(next.soundLock);
    next.toPrevious = std::move(joint);
    if (&next == this) { // neither a pause nor a seek ends what was written
        toNext.reset();
        sound.reset();
        isHeard = false;
        outlastsSeek = true;
    }
    return true;
}

bool SoundRenderer::IsEnding() const
{
    std::lock_guard hold(soundLock);
    return isEnding;
}

bool SoundRenderer::IsBound() const
{
    std::lock_guard hold(soundLock);
    return toPrevious && !toPrevious->HasEnded;
}

// Null: the item begins by itself.
std::shared_ptr<SoundRenderer::TJoint> SoundRenderer::TakeJoint()
{
    constexpr Time least = 50 * millisecond;
    std::lock_guard hold(soundLock);
    if (toPrevious && (toPrevious->IsBroken || toPrevious->Place() < MachineTime() + least))
        toPrevious.reset();
    return toPrevious;
}

void SoundRenderer::Open(Time firstHeard)
{
    MakeThreadUrgent(); // it has little more in hand than the mixer
    drift = 0;
    isBehind = false;
    const auto joint = TakeJoint();
    const bool goesOn = joint && joint->Format == format && joint->Speed == speed; // in the same stream
    const QString target = DeviceFor(format).value_or(QStringLiteral("null"));     // silence is better than noise
    Result result = S_OK;
    auto opened = goesOn ? joint->Sound : SoundStream::Open(target, format, result, mayStandIn);
    std::lock_guard hold(soundLock);
    sound = std::move(opened);
    Log("Sound at ", format.rate, " Hz with ", format.channels, " channels for the device \"", target, "\": ", result);
    isHeard = beginsItem = false;
    writtenTo = writtenFrom = firstHeard;
    bytesWritten = 0;
    if (!sound)
        return;
    if (joint) {
        volume = joint->Volume;
        balance = joint->Balance;
    }
    if (!goesOn) {
        sound->SetLead(mostAhead + LongestFade() * millisecond);
        sound->SetVolume(volume);
        sound->SetBalance(balance);
        sound->SetSpeed(speed);
    }
    isHeard = goesOn || (joint && joint->Sound->GoOnWith(sound));
    if (isHeard)
        return;
    beginsItem = Input().SegmentStart() + firstHeard < second / 10; // some put the first sample a little later
    toPrevious.reset();
    if (mayStandIn)
        sound->BeginWhole();
}

Result SoundRenderer::Receive(SampleRef sample)
{
    std::span<const std::byte> bytes = sample->Data();
    const bool begins = !sound;
    if (begins) { // a seek may bring what lies before its place; a burst can't be cut
        const Time start = sample->start.value_or(writtenTo);
        if (start + TimeOfBytes(bytes.size()) < 0)
            return S_OK;
        Open(format.IsCompressed() ? start : std::max<Time>(start, 0));
    }
    if (!sound)
        return E_FAIL;
    if (format.IsCompressed())
        return ReceiveBurst(*sample);
    if (sample->start) {
        const Time apart = *sample->start - writtenTo;
        drift += (double(apart) - drift) / 16;
        if (begins || sample->discontinuity || isBehind || std::abs(apart) > jumpLimit
            || std::abs(drift) > driftLimit) {
            drift = 0;
            isBehind = BytesOfTime(-apart) > bytes.size();
            if (!begins)
                Log("A gap of ", InSeconds(apart), " s in the sound, ", InSeconds(writtenTo), " s after the last seek");
            if (apart > 0 && !WriteSilence(apart))
                return S_FALSE;
            if (apart < 0 && Hurry(-apart))
                isBehind = false;
            else if (apart < 0)
                bytes = bytes.subspan(std::min(BytesOfTime(-apart), bytes.size()));
        }
    }
    if (!Write(bytes))
        return S_FALSE;
    AwaitLiveSound(TimeOfBytes(bytes.size()));
    return S_OK;
}

// Loudspeakers over the network take sound seconds before it is heard. A film is read ahead for them; what comes live
// has to be seen and heard later. Where two devices play, that is no help: neither gets it sooner than the other.
void SoundRenderer::AwaitLiveSound(Time length)
{
    constexpr Time reserve = 300 * millisecond, most = 4 * second;
    const OutputPin* const from = Input().Peer();
    const bool isAlone = from && from->filter.ClassId() != CLSID_InfTee;
    std::lock_guard hold(soundLock);
    const Time late = sound && isHeard && isAlone ? sound->TooLateBy() : 0;
    missed = late > 0 ? missed + length : 0;
    if (missed < second || !Graph() || Graph()->LiveDelay() > most)
        return;
    missed = 0;
    Log("The sound comes too late for the device: ", InSeconds(late), " s");
    Graph()->DelayLive(late + reserve);
}

// Nothing can be cut from a burst, nor put between two of them.
Result SoundRenderer::ReceiveBurst(Sample& sample)
{
    const Time apart = sample.start ? *sample.start - writtenTo : 0;
    if (apart < -jumpLimit)
        return S_OK;
    if ((apart > jumpLimit && !WriteSilence(apart)) || !Write(sample.Data()))
        return S_FALSE;
    FollowReceiver();
    return S_OK;
}

// It plays as fast as its own clock beats, which nobody can change: so the picture goes with it.
void SoundRenderer::FollowReceiver()
{
    std::lock_guard hold(soundLock);
    const Time behind = BehindClock();
    drift += (double(behind) - drift) / 16;
    if (std::abs(behind) <= jumpLimit && std::abs(drift) <= driftLimit)
        return;
    drift = 0;
    if (Graph())
        Graph()->ShiftClock(behind);
}

// Samples stay on the clock, unless the device was late for the first of them: then the clock waits, and with it the
// picture and the sound of other devices.
void SoundRenderer::StayTogether()
{
    constexpr Time unheard = 5 * millisecond;
    std::lock_guard hold(soundLock);
    const Time behind = BehindClock();
    if (format.IsCompressed() || std::abs(behind) <= unheard)
        return;
    if (!mayStandIn)
        sound->Start(MachineTime() - behind, FadeFor(Turn::Start));
    else if (Graph()) {
        Log("The device is late, and the film waits for it: ", InSeconds(behind), " s");
        Graph()->ShiftClock(behind);
    }
}

// So that nothing is left out where times overlap a little.
bool SoundRenderer::Hurry(Time by)
{
    std::lock_guard hold(soundLock);
    if (!isHeard || toPrevious || !sound->Hurry(by))
        return false;
    writtenFrom -= by;
    writtenTo -= by;
    return true;
}

// How far what is written lies behind the clock. With soundLock held.
Time SoundRenderer::BehindClock() const
{
    const bool isOnClock = sound && isHeard && !toPrevious && GetState() == State::Running;
    return isOnClock ? sound->End() - MachineTimeOf(writtenTo) : 0;
}

bool SoundRenderer::WriteSilence(Time length)
{
    const std::vector<std::byte> silence(
        BytesOfTime(second / 10), format.sample == SoundFormat::Sample::U8 ? std::byte { 128 } : std::byte { 0 });
    for (size_t left = BytesOfTime(length); left;) {
        const size_t count = std::min(left, silence.size());
        if (!Write(std::span(silence).first(count)))
            return false;
        left -= count;
    }
    return true;
}

bool SoundRenderer::Write(std::span<const std::byte> bytes)
{
    std::unique_lock hold(soundLock);
    const auto stream = sound; // this thread alone replaces it
    const std::stop_token stop = interrupt.get_token();
    while (!bytes.empty()) {
        if (IsInterrupted())
            return false;
        const size_t written = stream->Write(bytes);
        bytes = bytes.subspan(written);
        bytesWritten += written;
        writtenTo = writtenFrom + TimeOfBytes(bytesWritten); // the parts of single pieces would add up to a gap
        if (toPrevious && toPrevious->Sound == stream)
            toPrevious->Behind += TimeOfBytes(written);
        LeaveOutPassed();
        const bool isEnough = isHeard || !bytes.empty() || stream->End() - MachineTime() >= enoughAhead;
        hold.unlock();
        if (isEnough)
            SetReady();
        StartHearing();
        StayTogether();
        if (!bytes.empty() && !stream->WaitForRoom(std::min(bytes.size(), BytesOfTime(second / 50)), stop))
            return false;
        hold.lock();
    }
    return true;
}

void SoundRenderer::EndOfStream()
{
    StartHearing();
    Time end = 0;
    {
        std::lock_guard hold(soundLock);
        end = writtenTo;
        isEnding = true;
    }
    if (Graph())
        Graph()->Notify({ EC_SOUND_ENDING });
    if (!WaitForStreamTime(end))
        return;
    std::lock_guard hold(soundLock);
    isEnding = false;
    if (toNext) {
        toNext->HasEnded = true;
        sound.reset(); // it is the next one's now
    }
}

bool SoundRenderer::FadeOverEnd(int fadeMs)
{
    constexpr Time notice = 300 * millisecond; // the device has taken less than this
    constexpr Time opening = 50 * millisecond; // what follows takes about so long to be heard
    if (format.IsCompressed())                 // it can't sound together with the next
        fadeMs = 0;
    StartHearing();
    std::unique_lock hold(soundLock);
    const Time fadeFrom = writtenTo - fadeMs * millisecond;
    hold.unlock();
    if (!WaitForStreamTime(fadeFrom - notice))
        return false;
    StartHearing();
    hold.lock();
    if (sound)
        sound->Finish(fadeMs, sound->End() - fadeMs * millisecond);
    hold.unlock();
    if (!WaitForStreamTime(fadeFrom - opening))
        return false;
    hold.lock();
    sound.reset();
    return true;
}

// A knock or a shot is over as fast as the fade, and would lose its strike.
int SoundRenderer::FadeFor(Turn turn) { return turn == Turn::Start && beginsItem ? 0 : shortFade; }

void SoundRenderer::Interrupted()
{
    std::lock_guard hold(soundLock);
    interrupt.request_stop();
}

void SoundRenderer::Close(int fadeMs)
{
    std::lock_guard hold(soundLock);
    if (toNext && !toNext->HasEnded)
        toNext->IsBroken = true;
    if (sound && (!toPrevious || toPrevious->HasEnded))
        sound->Finish(fadeMs);
    else if (sound && !toPrevious->IsBroken) // the one before still plays to its end
        sound->Finish(0, toPrevious->Place());
    sound.reset();
    toNext.reset();
    if (!std::exchange(outlastsSeek, false))
        toPrevious.reset();
    isHeard = isEnding = false;
    writtenTo = 0;
    steppedTo.reset();
    interrupt = {};
}

void SoundRenderer::Reset() { Close(FadeFor(GetState() == State::Stopped ? Turn::Stop : Turn::Seek)); }
