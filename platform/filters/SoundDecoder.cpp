#include "platform/filters/SoundDecoder.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <algorithm>
#include <cstring>

namespace {

struct SampleKind {
    AVSampleFormat packed;
    int bits;
    bool isFloat;
};

// What comes out for what the codec gives. The rare double and 64-bit samples become floats.
SampleKind KindFor(AVSampleFormat format)
{
    switch (av_get_packed_sample_fmt(format)) {
    case AV_SAMPLE_FMT_U8:
        return { AV_SAMPLE_FMT_U8, 8, false };
    case AV_SAMPLE_FMT_S16:
        return { AV_SAMPLE_FMT_S16, 16, false };
    case AV_SAMPLE_FMT_S32:
        return { AV_SAMPLE_FMT_S32, 32, false };
    default:
        return { AV_SAMPLE_FMT_FLT, 32, true };
    }
}

MediaType TypeFor(const AVChannelLayout& layout, int sampleRate, AVSampleFormat format)
{
    const SampleKind kind = KindFor(format);
    const int channels = layout.nb_channels;
    const uint32_t mask = layout.order == AV_CHANNEL_ORDER_NATIVE ? uint32_t(layout.u.mask) : 0;
    return SoundType(channels, sampleRate, kind.bits, kind.isFloat, channels > 2 ? mask : 0);
}

template <class Sample> void Interleave(const AVFrame& frame, int skip, int count, std::byte* to)
{
    const int channels = frame.ch_layout.nb_channels;
    auto* out = reinterpret_cast<Sample*>(to);
    for (int channel = 0; channel < channels; channel++) {
        const auto* in = reinterpret_cast<const Sample*>(frame.extended_data[channel]) + skip;
        for (int i = 0; i < count; i++)
            out[size_t(i) * size_t(channels) + size_t(channel)] = in[i];
    }
}

// Of what has no kind of its own in the stream: to floats.
template <class Sample> void ToFloats(const AVFrame& frame, int skip, int count, std::byte* to, double scale)
{
    const int channels = frame.ch_layout.nb_channels;
    const bool isPlanar = av_sample_fmt_is_planar(AVSampleFormat(frame.format));
    auto* out = reinterpret_cast<float*>(to);
    for (int i = 0; i < count; i++) {
        for (int channel = 0; channel < channels; channel++) {
            const auto* in = reinterpret_cast<const Sample*>(frame.extended_data[isPlanar ? channel : 0]);
            *out++ = float(double(isPlanar ? in[skip + i] : in[(skip + i) * channels + channel]) * scale);
        }
    }
}

void CopySamples(const AVFrame& frame, int skip, int count, const SampleKind& kind, std::byte* to)
{
    const auto format = AVSampleFormat(frame.format);
    const auto packed = av_get_packed_sample_fmt(format);
    if (packed == AV_SAMPLE_FMT_DBL)
        return ToFloats<double>(frame, skip, count, to, 1);
    if (packed == AV_SAMPLE_FMT_S64)
        return ToFloats<int64_t>(frame, skip, count, to, 1 / 9223372036854775808.0);
    const size_t frameBytes = size_t(kind.bits / 8) * size_t(frame.ch_layout.nb_channels);
    if (!av_sample_fmt_is_planar(format)) {
        std::memcpy(to, frame.data[0] + size_t(skip) * frameBytes, size_t(count) * frameBytes);
        return;
    }
    switch (kind.bits) {
    case 8:
        return Interleave<uint8_t>(frame, skip, count, to);
    case 16:
        return Interleave<uint16_t>(frame, skip, count, to);
    default:
        return Interleave<uint32_t>(frame, skip, count, to);
    }
}

} // namespace

SoundDecoder::SoundDecoder()
    : TransformFilter("Input", "Output")
{
}

bool SoundDecoder::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Audio && HasDecoder(type);
}

Result SoundDecoder::SetInputType(const MediaType& type)
{
    if (codec && GetState() != State::Stopped)
        EndOfStream(); // what the old one still holds comes first
    const auto track = ParametersOf(type);
    CodecPtr opened = track ? OpenDecoder(*track) : nullptr;
    if (!opened)
        return VFW_E_TYPE_NOT_ACCEPTED;
    codec = std::move(opened);
    frames.Reset();
    return S_OK;
}

std::vector<MediaType> SoundDecoder::OutputTypes() const
{
    if (!codec || codec->ch_layout.nb_channels <= 0)
        return {};
    const auto format = codec->sample_fmt == AV_SAMPLE_FMT_NONE ? AV_SAMPLE_FMT_FLT : codec->sample_fmt;
    return { TypeFor(codec->ch_layout, codec->sample_rate, format) };
}

void SoundDecoder::Disconnected(Pin& pin)
{
    if (&pin == &Input())
        codec.reset();
}

Result SoundDecoder::Receive(SampleRef sample)
{
    if (!codec)
        return VFW_E_NOT_CONNECTED;
    const PacketPtr packet = times.Take(std::move(sample), Input().Rate());
    codec->pkt_timebase = times.Base();
    if (nextStart == 0 && !leastNextStamp && packet->pts != AV_NOPTS_VALUE) // lossless WMA passes no times on
        nextStart = times.OnSegment(packet->pts);
    return times.IsFramed() ? Decode(packet.get()) : DecodePiece(packet.get());
}

Result SoundDecoder::DecodePiece(const AVPacket* piece)
{
    for (const PacketPtr& frame : frames.Add(*codec, piece)) {
        if (const Result result = Decode(frame.get()); result != S_OK)
            return result;
    }
    return S_OK;
}

Result SoundDecoder::Decode(const AVPacket* packet)
{
    FramePtr frame(av_frame_alloc());
    bool isSent = false;
    while (!isSent) {
        isSent = avcodec_send_packet(codec.get(), packet) != AVERROR(EAGAIN); // what is broken is passed over
        while (avcodec_receive_frame(codec.get(), frame.get()) >= 0) {
            const Result result = Deliver(*frame);
            if (result != S_OK)
                return result;
        }
    }
    return S_OK;
}

// Where the times stand, creep or fall back the samples are counted, until the times have caught up with them.
Time SoundDecoder::StartOf(const AVFrame& frame)
{
    constexpr Time rounding = 2 * millisecond;
    if (frame.best_effort_timestamp == AV_NOPTS_VALUE)
        return nextStart;
    const Time stamp = times.OnSegment(frame.best_effort_timestamp);
    const bool stands = leastNextStamp && stamp < *leastNextStamp;
    isCounting = (stands || isCounting) && stamp < nextStart - rounding;
    leastNextStamp = stamp + av_rescale(frame.nb_samples, second, frame.sample_rate) / 2;
    return isCounting ? nextStart : stamp;
}

Result SoundDecoder::Deliver(const AVFrame& frame)
{
    if (frame.sample_rate <= 0 || frame.ch_layout.nb_channels <= 0 || frame.nb_samples <= 0)
        return S_OK;
    const auto format = AVSampleFormat(frame.format);
    const MediaType type = TypeFor(frame.ch_layout, frame.sample_rate, format);
    if (type != Output().Type()) {
        const Result result = Output().ChangeType(type);
        if (Failed(result))
            return result;
    }

    // On the media's time line, so that the speed changes nothing about the samples.
    Time start = StartOf(frame);
    const Time length = av_rescale(frame.nb_samples, second, frame.sample_rate);
    nextStart = start + length;

    // Nothing from before the asked-for time is heard.
    const int skip =
        start < 0 ? int(std::min<int64_t>(av_rescale(-start, frame.sample_rate, second), frame.nb_samples)) : 0;
    const int count = frame.nb_samples - skip;
    if (count <= 0)
        return S_OK;
    start = std::max<Time>(start, 0);

    const SampleKind kind = KindFor(format);
    const size_t bytes = size_t(count) * size_t(frame.ch_layout.nb_channels) * size_t(kind.bits / 8);
    SampleRef sample = Output().GetBuffer(bytes);
    if (!sample)
        return S_FALSE;
    CopySamples(frame, skip, count, kind, sample->Buffer().data());
    sample->SetLength(bytes);
    sample->start = times.ToStream(start);
    sample->stop = times.ToStream(nextStart);
    sample->syncPoint = true;
    return Output().Deliver(std::move(sample));
}

void SoundDecoder::EndOfStream()
{
    if (codec && DecodePiece(nullptr) == S_OK && Decode(nullptr) == S_OK)
        avcodec_flush_buffers(codec.get());
}

void SoundDecoder::Reset()
{
    if (codec)
        avcodec_flush_buffers(codec.get());
    frames.Reset();
    nextStart = 0;
    leastNextStamp.reset();
    isCounting = false;
}
