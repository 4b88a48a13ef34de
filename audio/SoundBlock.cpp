/*
 * Translates between media types and the format of a sound block, and looks after the block's
 * memory. The buffer may be larger than the sound in it, so format and frame count alone say which
 * bytes are valid. They have to change together with the bytes.
 */
#include "audio/SoundBlock.h"

#include "audio/dsp/BitrateConverter.h"
#include "platform/graph/Formats.h"

#include <algorithm>

uint32_t DefaultSpeakers(int channels)
{
    // The index is the number of channels, so 6 gives 0x3F. A negative number turns huge as size_t
    // and gives 0.
    constexpr uint32_t masks[] = { 0, 0x4, 0x3, 0x103, 0x33, 0x37, 0x3F, 0x70F, 0x63F };
    return size_t(channels) < std::size(masks) ? masks[channels] : 0;
}

uint32_t TSoundFormat::SpeakerOf(int channel) const
{
    uint32_t mask = Speakers ? Speakers : DefaultSpeakers(Channels);
    // Each round clears the lowest bit that is set. For channel 2 of 0x33 the mask goes to 0x32,
    // then 0x30, whose lowest bit is 0x10. Once the bits run out it stays 0.
    for (int before = 0; before < channel; before++)
        mask &= mask - 1;
    return mask & -mask;
}

std::vector<uint32_t> TSoundFormat::EachSpeaker() const
{
    std::vector<uint32_t> speakers;
    for (int channel = 0; channel < Channels; channel++)
        speakers.push_back(SpeakerOf(channel));
    return speakers;
}

std::optional<TSoundFormat> SoundFormatOf(const MediaType& type)
{
    const auto* wave = type.major == MEDIATYPE_Audio ? type.As<WaveFormat>() : nullptr;
    // A rate too large for an int turns negative here and is refused.
    if (!wave || wave->nChannels == 0 || int(wave->nSamplesPerSec) <= 0)
        return {};
    const int tag = WaveTagOf(type), bits = wave->wBitsPerSample;
    TSoundFormat format { int(wave->nSamplesPerSec), wave->nChannels, br32BitFloat, ChannelMaskOf(type) };
    // This relies on the order of TBitRate: 16 bits give 16 / 8 - 1 = 1, which is br16BitInteger.
    if (tag == WAVE_FORMAT_PCM && bits >= 8 && bits <= 32 && bits % 8 == 0)
        format.Depth = TBitRate(bits / 8 - 1);
    else if (tag != WAVE_FORMAT_IEEE_FLOAT || bits != 32)
        return {};
    return format;
}

MediaType MediaTypeOf(const TSoundFormat& format)
{
    return SoundType(format.Channels, format.Rate, format.Bits(), format.IsFloat(), format.Speakers);
}

void TSoundBlock::Assign(const TSoundFormat& newFormat, std::span<const std::byte> from)
{
    // The division drops a broken frame: 10 bytes at 4 a frame make 2 frames, and 8 bytes are
    // copied.
    Reshape(newFormat, from.size() / newFormat.FrameBytes());
    std::copy_n(from.begin(), Bytes().size(), bytes.begin());
}

void TSoundBlock::Reshape(const TSoundFormat& newFormat, size_t newFrames)
{
    format = newFormat;
    frames = newFrames;
    if (bytes.size() < frames * format.FrameBytes())
        bytes.resize(frames * format.FrameBytes());
}

void TSoundBlock::ConvertTo(TBitRate depth)
{
    if (depth == format.Depth)
        return;
    // The old depth must stand until the conversion is done, since Bytes() measures the source by
    // it. Swapping keeps both buffers for the next conversion.
    TBitrateConverter { depth }.Process(Bytes(), format.Depth, spare);
    bytes.swap(spare);
    format.Depth = depth;
}
