#include "codecs/filters/AudioCodecOutput.h"

#include "audio/transform/AudioTransform.h"
#include "codecs/filters/AudioCodecOptions.h"
#include "platform/graph/Formats.h"

#include <QtEndian>

#include <cmath>

namespace {

Time LengthOf(size_t frames, int rate) { return av_rescale(int64_t(frames), second, rate); }

uint32_t SpeakersOf(const TSoundFormat& format)
{
    return format.Speakers ? format.Speakers : DefaultSpeakers(format.Channels);
}

} // namespace

// ---- what is wanted -------------------------------------------------------------------------------

TOutputChoice TAudioOutputWishes::ChoiceFor(const TSoundFormat& input) const
{
    TOutputChoice choice { input };
    // Bursts have a mode of their own here, which the conversion doesn't know. What can't pass becomes stereo.
    choice.Mode = Mode == TAudioFamilyOptions::PassThrough ? int(TAudioFamilyOptions::Stereo)
        : Mode > TAudioFamilyOptions::PassThrough          ? Mode - 1
                                                           : Mode;
    if (EncodedBitRateIndex && !choice.Mode && !TReceiverEncoder::Takes(SpeakersOf(input)))
        choice.Mode = TAudioFamilyOptions::FivePointOne;
    const bool isResampled = Rate && (!RateOnlyBelow || input.Rate < *RateOnlyBelow);
    const int rate = EncodedBitRateIndex ? TReceiverEncoder::Rate : isResampled ? Rate : input.Rate;
    choice.Rate = rate == input.Rate ? 0 : rate;
    const bool isDeep = KeepsDeep && (input.Depth == br24BitInteger || input.Depth == br32BitInteger);
    choice.Bits = EncodedBitRateIndex || IsDiscPcm ? br16BitInteger : isDeep ? std::max(Depth, input.Depth) : Depth;
    choice.Quality = Quality;
    choice.HeadphoneDim = HeadphoneDim;
    choice.SurroundDelay = SurroundDelay;
    choice.Mixing = Mixing;
    const TSoundFormat output = choice.Output();
    for (int channel = 0; Bass && channel < output.Channels; channel++) {
        if (output.SpeakerOf(channel) == SpeakerBit::Lfe)
            choice.Bass = Bass;
    }
    return choice;
}

MediaType TAudioOutputWishes::TypeFor(const TSoundFormat& format) const
{
    MediaType type = MediaTypeOf(format);
    if (IsDiscPcm)
        type.subtype = MEDIASUBTYPE_DVD_LPCM_AUDIO;
    return type;
}

// ---- the stream -----------------------------------------------------------------------------------

void TAudioCodecOutput::Start(TAudioTransform* below)
{
    transform = below;
    sentFormat.reset();
}

void TAudioCodecOutput::Follow(const TAudioOutputWishes& newWishes)
{
    if (wishes == newWishes)
        return;
    wishes = newWishes;
    if (!wishes.EncodedBitRateIndex || (encoder && encoder->BitRateIndex != *wishes.EncodedBitRateIndex))
        encoder.reset();
    sentFormat.reset();
}

void TAudioCodecOutput::Reset()
{
    conversion.reset();
    encoder.reset();
    Marks = {};
}

Result TAudioCodecOutput::SendSound(const TSoundFormat& format, std::span<const std::byte> frames, Time start)
{
    if (const TOutputChoice choice = wishes.ChoiceFor(format); !conversion || conversion->Choice != choice)
        conversion.emplace(choice);
    nextInput = start + LengthOf(frames.size() / format.FrameBytes(), format.Rate);
    if (!wishes.EncodedBitRateIndex && !wishes.IsDiscPcm && conversion->LeavesAlone() && sentFormat == format)
        return Send(frames, start, nextInput - start);
    const double held = conversion->HeldFrames();
    block.Assign(format, frames);
    conversion->Process(block);
    return SendConverted(start - Time(held * second / block.Format().Rate));
}

Result TAudioCodecOutput::SendConverted(Time start)
{
    if (!block.Frames())
        return S_OK;
    if (wishes.EncodedBitRateIndex)
        return Encode(start);
    if (sentFormat != block.Format()) {
        const MediaType type = wishes.TypeFor(block.Format());
        const Result result = type == pin.Type() ? S_OK : pin.ChangeType(type);
        if (Failed(result))
            return result;
        sentFormat = block.Format();
    }
    if (wishes.IsDiscPcm)
        qbswap<2>(block.Bytes().data(), qsizetype(block.Bytes().size() / 2), block.Bytes().data());
    return Send(block.Bytes(), start, LengthOf(block.Frames(), block.Format().Rate));
}

// Silence pushes out what the conversion still holds.
Result TAudioCodecOutput::PushOut()
{
    constexpr size_t frames = 256;
    constexpr int mostRounds = 400;
    const Time end = nextInput;
    for (int round = 0; conversion && conversion->HeldFrames() > 1 && round < mostRounds && nextInput < end + second;
         round++) {
        const TSoundFormat format = conversion->Choice.Input;
        const double held = conversion->HeldFrames();
        block.Assign(format, std::vector<std::byte>(frames * format.FrameBytes()));
        conversion->Process(block);
        const Time start = nextInput - Time(held * second / block.Format().Rate);
        nextInput += LengthOf(frames, format.Rate);
        if (start >= end)
            break;
        block.Resize(std::min(block.Frames(), size_t(av_rescale(end - start, block.Format().Rate, second))));
        if (const Result result = SendConverted(start); result != S_OK)
            return result;
    }
    conversion.reset();
    const Result result = encoder ? SendBursts(encoder->Finish()) : S_OK;
    encoder.reset();
    return result;
}

// ---- for a receiver -------------------------------------------------------------------------------

Result TAudioCodecOutput::Encode(Time start)
{
    constexpr Time jump = 100 * millisecond;
    const TSoundFormat& format = block.Format();
    if (!encoder || encoder->Speakers != SpeakersOf(format) || std::abs(start - encoder->End()) > jump) {
        encoder.emplace(SpeakersOf(format), *wishes.EncodedBitRateIndex, start);
        nextBurst = start;
    }
    if (transform)
        transform->ApplyEffects(block);
    block.ConvertTo(br16BitInteger);
    if (const double volume = EncodedVolume; volume != 1) {
        for (int16_t& sample : block.Samples<int16_t>())
            sample = int16_t(std::lrint(sample * std::clamp(volume, 0.0, 1.0)));
    }
    return SendBursts(encoder->Encode(block));
}

Result TAudioCodecOutput::SendBursts(const std::vector<TAudioBurst>& bursts)
{
    for (const TAudioBurst& burst : bursts) {
        if (const Result result = SendBurst(burst, nextBurst); result != S_OK)
            return result;
        nextBurst += LengthOf(size_t(burst.Samples), burst.SampleRate);
    }
    return S_OK;
}

Result TAudioCodecOutput::SendBurst(const TAudioBurst& burst, Time start)
{
    const MediaType type = BurstTypeOf(burst.SampleRate, burst.Data);
    sentFormat.reset();
    if (type != pin.Type()) {
        if (const Result result = pin.ChangeType(type); Failed(result))
            return result;
    }
    return Send(std::as_bytes(std::span(burst.Bytes)), start, LengthOf(size_t(burst.Samples), burst.SampleRate));
}

Result TAudioCodecOutput::Send(std::span<const std::byte> bytes, Time start, Time length)
{
    const SampleRef sample = pin.GetBuffer(bytes.size());
    if (!sample)
        return S_FALSE;
    std::ranges::copy(bytes, sample->Buffer().begin());
    sample->SetLength(bytes.size());
    sample->start = times.ToStream(start);
    sample->stop = times.ToStream(start + length);
    sample->syncPoint = true;
    sample->preroll = Marks.preroll;
    sample->discontinuity = std::exchange(Marks.discontinuity, false);
    return pin.Deliver(sample);
}
