/*
 * Describes decoded frames as a media type and copies ranges of them out as interleaved samples.
 * The type, the byte count and the copy all rest on one choice of sample kind, so they have to
 * agree on its width. The room at the target must be at least what BytesOfSound gives for the same
 * frame and count.
 */
#include "platform/filters/SoundSamples.h"

#include "platform/graph/Formats.h"

#include <cstring>

namespace {

struct SampleKind {
    int bits;
    bool isFloat;
};

SampleKind KindFor(AVSampleFormat format)
{
    switch (av_get_packed_sample_fmt(format)) {
    case AV_SAMPLE_FMT_U8:
        return { 8, false };
    case AV_SAMPLE_FMT_S16:
        return { 16, false };
    case AV_SAMPLE_FMT_S32:
        return { 32, false };
    // Floats, but also doubles and 64-bit integers, which CopySound turns into 32-bit floats.
    default:
        return { 32, true };
    }
}

template <class Sample> Sample AsItIs(Sample sample) { return sample; }

template <class Sample, Sample (*change)(Sample) = AsItIs<Sample>>
void Interleave(const AVFrame& frame, int skip, int count, std::byte* to)
{
    const int channels = frame.ch_layout.nb_channels;
    auto* out = reinterpret_cast<Sample*>(to);
    for (int channel = 0; channel < channels; channel++) {
        // Planar sound has one plane per channel, so skip counts samples of that channel alone.
        const auto* in = reinterpret_cast<const Sample*>(frame.extended_data[channel]) + skip;
        for (int i = 0; i < count; i++)
            out[size_t(i) * size_t(channels) + size_t(channel)] = change(in[i]);
    }
}

// Samples that have no kind of their own in the stream become floats.
template <class Sample> void ToFloats(const AVFrame& frame, int skip, int count, std::byte* to, double scale)
{
    const int channels = frame.ch_layout.nb_channels;
    const bool isPlanar = av_sample_fmt_is_planar(AVSampleFormat(frame.format));
    auto* out = reinterpret_cast<float*>(to);
    for (int i = 0; i < count; i++) {
        for (int channel = 0; channel < channels; channel++) {
            // Packed sound has a single plane: with 2 channels, sample 3 of channel 1 is at index
            // 7.
            const auto* in = reinterpret_cast<const Sample*>(frame.extended_data[isPlanar ? channel : 0]);
            *out++ = float(double(isPlanar ? in[skip + i] : in[(skip + i) * channels + channel]) * scale);
        }
    }
}

} // namespace

MediaType TypeOfSound(const AVChannelLayout& layout, int sampleRate, AVSampleFormat format)
{
    const SampleKind kind = KindFor(format);
    const int channels = layout.nb_channels;
    // The union holds a mask only in native order; otherwise 0 is passed, as for mono and stereo.
    const uint32_t mask = layout.order == AV_CHANNEL_ORDER_NATIVE ? uint32_t(layout.u.mask) : 0;
    return SoundType(channels, sampleRate, kind.bits, kind.isFloat, channels > 2 ? mask : 0);
}

size_t BytesOfSound(const AVFrame& frame, int count)
{
    // Counts bytes as written, not as decoded: 1024 stereo samples take 8192 bytes, even from
    // doubles.
    return size_t(count) * size_t(frame.ch_layout.nb_channels) * size_t(KindFor(AVSampleFormat(frame.format)).bits / 8);
}

void CopySound(const AVFrame& frame, int first, int count, std::byte* to)
{
    const auto format = AVSampleFormat(frame.format);
    const auto packed = av_get_packed_sample_fmt(format);
    // Both 64-bit kinds must leave before the plain copy below, which would take them for 4 bytes
    // wide.
    if (packed == AV_SAMPLE_FMT_DBL)
        return ToFloats<double>(frame, first, count, to, 1);
    // Dividing by 2 to the 63rd brings the full integer range to -1 to 1.
    if (packed == AV_SAMPLE_FMT_S64)
        return ToFloats<int64_t>(frame, first, count, to, 1 / 9223372036854775808.0);
    if (!av_sample_fmt_is_planar(format)) {
        std::memcpy(to, frame.data[0] + BytesOfSound(frame, first), BytesOfSound(frame, count));
        return;
    }
    if (packed == AV_SAMPLE_FMT_FLT)
        return Interleave<float, Tamed>(frame, first, count, to);
    // Only the width matters here, since the bits are moved unchanged; signed samples can pass as
    // unsigned.
    switch (KindFor(format).bits) {
    case 8:
        return Interleave<uint8_t>(frame, first, count, to);
    case 16:
        return Interleave<uint16_t>(frame, first, count, to);
    default:
        return Interleave<uint32_t>(frame, first, count, to);
    }
}
