#include "audio/transform/AudioTransform.h"

#include "audio/switchers/SoundSwitcher.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

#include <cmath>

namespace {

// The automatic gain and the visualisations count on small, even blocks. The gain moves once in each: in sound of few
// bytes a second, such as an old camera's, it would hardly rise if only the bytes were limited.
constexpr size_t chunkBytes = 4096, chunksASecond = 20;
constexpr double slowestStretched = 0.1;

// Some files hold whole numbers as floats. What is beyond these is damage, for which all that follows would be silent.
bool IsDamaged(TSoundBlock& block)
{
    constexpr float loudest = 0x1p32f;
    return block.Format().IsFloat()
        && !std::ranges::all_of(block.Samples<float>(), [](float sample) { return std::abs(sample) < loudest; });
}

std::vector<std::byte> Silence(const TSoundFormat& format, size_t frames)
{
    return std::vector(frames * format.FrameBytes(), std::byte(format.Depth == br8BitInteger ? 128 : 0));
}

bool ComesOfAc3OrDts(const InputPin& input)
{
    for (const InputPin* pin = &input; pin && pin->Peer();) {
        if (const auto codec = GetAudioCodecInfo(pin->Type()).Code;
            codec == TAudioCodec::Ac3 || codec == TAudioCodec::Dts)
            return true;
        Filter& above = pin->Peer()->filter;
        const auto switcher = Query<TSoundSwitcher>(&above);
        pin = switcher ? &switcher->Chosen() : GetPinByIndex<InputPin>(above, 0);
    }
    return false;
}

} // namespace

TAudioTransform::TAudioTransform(std::shared_ptr<TSoundLink> soundLink, bool inPlace, std::stop_token closed)
    : TransformFilter(inPlace ? "Input" : "XForm In", inPlace ? "Output" : "XForm Out")
    , link(std::move(soundLink))
    , inPlace(inPlace)
    , closed(std::move(closed))
    , effects(link->Options)
    , ringing(link->Options)
{
}

// ---- types ----------------------------------------------------------------------------------------

bool TAudioTransform::AcceptsInput(const MediaType& type) const { return SoundFormatOf(type) || IsRawAudioType(type); }

TOutputChoice TAudioTransform::ChoiceFor(const TSoundFormat& format) const
{
    TOutputChoice choice = inPlace ? TOutputChoice { format } : TOutputChoice::For(format, link->Options);
    if (choice.Output().Depth == br8BitInteger) // too coarse for the effects
        choice.Bits = br16BitInteger;
    return choice;
}

std::vector<MediaType> TAudioTransform::OutputTypes() const
{
    const MediaType type = Input().Type();
    const auto format = SoundFormatOf(type);
    if (!format || ChoiceFor(*format).Output() == *format)
        return { type };
    return { MediaTypeOf(ChoiceFor(*format).Output()) };
}

Result TAudioTransform::SetInputType(const MediaType& type)
{
    const auto format = SoundFormatOf(type);
    if (format != input && GetState() != State::Stopped)
        PushOut(); // what is held of the old format comes first
    input = format;
    return S_OK;
}

// ---- the stream -----------------------------------------------------------------------------------

Result TAudioTransform::StartStreaming()
{
    const auto filters = Graph() ? Graph()->Filters() : std::vector<std::shared_ptr<Filter>>();
    const auto first = std::ranges::find(filters, CLSID_AudioTransform, &Filter::ClassId);
    isMain = first == filters.end() || first->get() == this;
    if (isMain)
        effects.SetGainPercent(link->GainPercent);
    sentFormat.reset();
    return S_OK;
}

void TAudioTransform::NewSegment(Time start, Time stop, double rate)
{
    segmentStop = stop;
    rendererSpeed = rate;
    Output().DeliverNewSegment(start, stop, rate);
}

void TAudioTransform::TellSpeed(double speed)
{
    if (std::exchange(rendererSpeed, speed) != speed)
        Output().DeliverNewSegment(Input().SegmentStart(), segmentStop, speed);
}

void TAudioTransform::Reset()
{
    if (isMain && Graph() && !closed.stop_requested())
        link->Outlets.TakeBack(Graph()->Position());
    conversion.reset();
    effects.Reset();
    if (goesRound.exchange(false))
        RingOn(*this);
    ring.ResetPosition();
    for (TRecentSound& each : recent)
        each.Clear();
    wasAc3OrDts.reset();
    nextInput = held = toSkip = 0;
    lastDelay.reset();
    isDiscontinuous = comesAgain = false;
}

Result TAudioTransform::PassOn(SampleRef sample)
{
    TellSpeed(Input().Rate());
    sentFormat.reset();
    if (const MediaType type = Input().Type(); type != Output().Type()) {
        if (const Result result = Output().ChangeType(type); Failed(result))
            return result;
    }
    return Output().Deliver(std::move(sample));
}

Result TAudioTransform::Receive(SampleRef sample)
{
    if (!input || !isMain)
        return PassOn(std::move(sample));
    if (!wasAc3OrDts)
        wasAc3OrDts = ComesOfAc3OrDts(Input());
    if (sample->start)
        nextInput = double(*sample->start);
    isDiscontinuous |= sample->discontinuity;

    const size_t frameBytes = input->FrameBytes();
    if (sample->Length() >= frameBytes)
        lastFrame.assign(sample->Data().end() - ptrdiff_t(frameBytes), sample->Data().end());
    const size_t chunk = std::min(chunkBytes / frameBytes, size_t(input->Rate) / chunksASecond);
    const size_t most = inPlace ? sample->Length() : std::max<size_t>(chunk, 1) * frameBytes;
    for (auto rest = sample->Data(); rest.size() >= frameBytes;) {
        const size_t count = std::min(most, rest.size());
        if (const Result result = ProcessChunk(rest.first(count)); result != S_OK)
            return result;
        rest = rest.subspan(count);
    }
    return S_OK;
}

void TAudioTransform::EndOfStream()
{
    PushOut();
    std::lock_guard hold(ringingLock);
    ringing.GoOnFrom(effects);
    ringingConversion = std::move(conversion);
}

// What the stages still hold is pushed out: from a stretcher with silence, and else with more of the last frame, so
// that the next song can follow without a click.
void TAudioTransform::PushOut()
{
    constexpr size_t frames = 256;
    constexpr int mostRounds = 400;
    if (!input || held <= 0)
        return;
    std::vector<std::byte> more = Silence(*input, frames);
    const bool isStretched = effects.HeldFrames() != 0;
    for (size_t i = 0; !isStretched && i < more.size(); i++)
        more[i] = lastFrame[i % lastFrame.size()];
    soundEnd = nextInput;
    for (int round = 0; round < mostRounds && nextInput - held < *soundEnd; round++) {
        if (ProcessChunk(more) != S_OK)
            break;
    }
    soundEnd.reset();
    conversion.reset();
    if (isStretched)
        effects.Reset();
    held = 0;
}

std::optional<TEffectWishes> TAudioTransform::Wishes() const
{
    if (link->Options.IgnoreAudioFilter)
        return {};
    TEffectWishes wishes { link->AudioRmLeft, link->AudioRmRight, link->AudioMergeRL, wasAc3OrDts.value_or(false) };
    if (Input().Rate() > slowestStretched)
        wishes.Speed = Input().Rate();
    const double pitch = link->AudioPitch / 1000.0;
    if (link->Options.FAudioUsePitch && Input().Rate() == 1 && pitch > slowestStretched)
        wishes.Pitch = pitch;
    return wishes;
}

Result TAudioTransform::ProcessChunk(std::span<const std::byte> frames)
{
    block.Assign(*input, frames);
    if (IsDamaged(block))
        std::ranges::fill(block.Bytes(), std::byte());
    const double rate = Input().Rate(), start = nextInput - held;
    nextInput += double(block.Frames()) * second / input->Rate / rate;

    if (const TOutputChoice choice = ChoiceFor(*input); !conversion || conversion->Choice != choice)
        conversion = std::make_unique<TOutputConversion>(choice);
    conversion->Process(block);

    const auto wishes = Wishes();
    const bool isStretched = wishes && wishes->Speed != 1;
    TellSpeed(isStretched ? 1 : rate);
    if (soundEnd && !isStretched) {
        const auto left = std::max(0LL, std::llround((*soundEnd - start) / TimeOfFrame()));
        block.Resize(std::min(block.Frames(), size_t(left)));
    }
    ProcessBlock(wishes, start);
    held = conversion->HeldFrames() * second / block.Format().Rate / rate + effects.HeldFrames() * TimeOfFrame();
    return DeliverInSync(start);
}

void TAudioTransform::ProcessBlock(const std::optional<TEffectWishes>& wishes, double start)
{
    if (!soundEnd)
        FeedRecorders(TSoundTap::BeforeProcess, start + effects.HeldFrames() * TimeOfFrame());
    RunOrLeaveAlone(wishes);
    FeedRecorders(TSoundTap::AfterProcess, start);
}

// When all effects are switched at once, the sound fades over. At another speed the renderer begins anew instead.
void TAudioTransform::RunOrLeaveAlone(const std::optional<TEffectWishes>& wishes)
{
    const auto before = std::exchange(lastWishes, wishes);
    const bool isSwitched =
        lastDelay && before.has_value() != wishes.has_value() && (before ? before : wishes)->Speed == 1;
    TSoundBlock old;
    if (isSwitched) {
        old.Assign(block.Format(), block.Bytes());
        if (before)
            RunEffects(old, *before);
        Fade(old, TFade::Out);
        Fade(block, TFade::In);
    }
    if (wishes)
        RunEffects(block, *wishes);
    else
        effects.Reset();
    if (isSwitched)
        Add(block, old);
}

void TAudioTransform::RunEffects(TSoundBlock& sound, TEffectWishes wishes)
{
    const auto plugins = link->Outlets.Plugins();
    wishes.Plugins = plugins.get();
    effects.Process(sound, wishes);
    link->GainPercent = effects.GetGainPercent();
}

void TAudioTransform::ApplyEffects(TSoundBlock& sound)
{
    std::lock_guard hold(Input().receiveLock);
    auto wishes = isMain ? Wishes() : std::nullopt;
    if (!wishes)
        return;
    wishes->Speed = wishes->Pitch = 1; // the times are those of the bursts
    RunEffects(sound, *wishes);
}

void TAudioTransform::GoOnFrom(TAudioTransform& ended)
{
    if (&ended == this) {
        goesRound = true; // its thread may still wait for the end to be heard
        return;
    }
    std::lock_guard hold(Input().receiveLock);
    RingOn(ended);
}

void TAudioTransform::RingOn(TAudioTransform& ended)
{
    std::lock_guard hold(ended.ringingLock);
    effects.GoOnFrom(ended.ringing);
    conversion = std::move(ended.ringingConversion);
}

void TAudioTransform::FeedRecorders(TSoundTap::TPlace place, double start)
{
    if (block.Frames() == 0 || closed.stop_requested())
        return;
    const double heard = start + double(link->AudioSyncOffset * millisecond);
    if (heard + double(block.Frames()) * second / block.Format().Rate / Input().Rate() <= 0)
        return; // it comes before the place that was looked for
    const Time position = Input().SegmentStart() + Time(heard * Input().Rate());
    link->Outlets.Feed(place, block, position, recent[place]);
    recent[place].Keep(block, position);
}

// ---- delivery -------------------------------------------------------------------------------------

double TAudioTransform::TimeOfFrame() const { return double(second) / block.Format().Rate / rendererSpeed; }

// A short piece of the block, from a frame on.
TSoundBlock TAudioTransform::Faded(size_t firstFrame, TFade fade) const
{
    constexpr size_t length = 240;
    const size_t frameBytes = block.Format().FrameBytes(), frames = std::min(block.Frames() - firstFrame, length);
    TSoundBlock piece(block.Format(), block.Bytes().subspan(firstFrame * frameBytes, frames * frameBytes));
    Fade(piece, fade);
    return piece;
}

// When the delay changes, silence is put in or sound left out, so the renderer gets an unbroken stream. The sound dies
// away before, and comes again behind.
Result TAudioTransform::DeliverInSync(double start)
{
    if (block.Frames() == 0)
        return S_OK;
    const TSoundFormat& format = block.Format();
    const double delay = double(link->AudioSyncOffset * millisecond);
    const auto before = std::exchange(lastDelay, delay);
    start += delay;
    toSkip += before ? *before - delay : std::max(0.0, std::min(-start, -delay));
    if (before && *before != delay) {
        const TSoundBlock last = Faded(0, TFade::Out);
        if (const Result result = Deliver(last.Bytes(), start + toSkip); result != S_OK)
            return result;
        toSkip += double(last.Frames()) * TimeOfFrame();
        comesAgain = true;
    }

    while (toSkip <= -TimeOfFrame()) {
        const size_t frames = std::min(size_t(-toSkip / TimeOfFrame()), chunkBytes);
        if (const Result result = Deliver(Silence(format, frames), start + toSkip); result != S_OK)
            return result;
        toSkip += double(frames) * TimeOfFrame();
    }
    const size_t skipped = std::min(size_t(std::max(0.0, toSkip / TimeOfFrame())), block.Frames());
    toSkip -= double(skipped) * TimeOfFrame();
    if (skipped == block.Frames())
        return S_OK;
    if (std::exchange(comesAgain, false))
        std::ranges::copy(Faded(skipped, TFade::In).Bytes(), &block.Bytes()[skipped * format.FrameBytes()]);
    FeedVisuals(Time(start));
    return Deliver(block.Bytes().subspan(skipped * format.FrameBytes()), start + double(skipped) * TimeOfFrame());
}

Result TAudioTransform::Deliver(std::span<const std::byte> frames, double start)
{
    const TSoundFormat& format = block.Format();
    if (sentFormat != format && SoundFormatOf(Output().Type()) != format) {
        if (const Result result = Output().ChangeType(MediaTypeOf(format)); Failed(result))
            return result;
    }
    sentFormat = format;

    SampleRef sample = Output().GetBuffer(frames.size());
    if (!sample)
        return S_FALSE;
    std::ranges::copy(frames, sample->Buffer().begin());
    sample->SetLength(frames.size());
    sample->start = std::llround(start);
    sample->stop = std::llround(start + double(frames.size() / format.FrameBytes()) * TimeOfFrame());
    sample->syncPoint = true;
    sample->discontinuity = std::exchange(isDiscontinuous, false);
    return Output().Deliver(std::move(sample));
}

void TAudioTransform::FeedVisuals(Time start)
{
    if (!link->Outlets.IsTapped(TSoundTap::WhenHeard))
        return ring.ResetPosition();
    ring.Store(block, start, TimeOfFrame());
    if (GetState() != State::Running || !Graph())
        return;
    const Time now = Graph()->GetClock().Now() - RunStart();
    if (const TSoundBlock* heard = ring.NextStretch(now))
        link->Outlets.Feed(TSoundTap::WhenHeard, *heard, now);
}
