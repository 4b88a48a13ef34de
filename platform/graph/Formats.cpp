#include "platform/graph/Formats.h"

#include <cstdlib>

namespace {

// https://learn.microsoft.com/windows/win32/api/dxva2api/ns-dxva2api-dxva2_extendedformat
// The colours stand in the upper 24 bits of dwControlFlags once these two flags say so.
constexpr uint32_t controlFlagsUsed = 0x01;
constexpr uint32_t colourPresent = 0x80;
constexpr int rangeShift = 12;
constexpr int matrixShift = 15;
constexpr uint32_t rangeFull = 1;
constexpr uint32_t rangeLimited = 2;
constexpr int lightShift = 27;

struct MatrixCode {
    Colour::Matrix matrix;
    uint32_t code;
};
constexpr MatrixCode matrixCodes[] = {
    { Colour::Matrix::Bt709, 1 },
    { Colour::Matrix::Bt601, 2 },
    { Colour::Matrix::Smpte240, 3 },
    { Colour::Matrix::Bt2020, 4 },
};

// https://learn.microsoft.com/windows/win32/api/mfobjects/ne-mfobjects-mfvideotransferfunction
struct LightCode {
    Colour::Light light;
    uint32_t code;
};
constexpr LightCode lightCodes[] = {
    { Colour::Light::Wide, 13 },
    { Colour::Light::Pq, 15 },
    { Colour::Light::Hlg, 16 },
};

template <class Block> const VideoInfoHeader2* Header2(const Block* block)
{
    if constexpr (std::is_same_v<Block, Mpeg2VideoInfo>)
        return block ? &block->hdr : nullptr;
    else
        return block;
}

const VideoInfoHeader2* Header2Of(const MediaType& type)
{
    const auto* header = type.As<VideoInfoHeader2>();
    return header ? header : Header2(type.As<Mpeg2VideoInfo>());
}

const VideoInfoHeader* HeaderOf(const MediaType& type)
{
    if (const auto* header = type.As<VideoInfoHeader>())
        return header;
    const auto* mpeg = type.As<Mpeg1VideoInfo>();
    return mpeg ? &mpeg->hdr : nullptr;
}

} // namespace

const BitmapInfoHeader* BitmapOf(const MediaType& type)
{
    if (const auto* header = Header2Of(type))
        return &header->bmiHeader;
    const auto* header = HeaderOf(type);
    return header ? &header->bmiHeader : nullptr;
}

Time FrameTimeOf(const MediaType& type)
{
    if (const auto* header = Header2Of(type))
        return header->AvgTimePerFrame;
    const auto* header = HeaderOf(type);
    return header ? header->AvgTimePerFrame : 0;
}

QSize PictureSizeOf(const MediaType& type)
{
    const auto* bitmap = BitmapOf(type);
    if (!bitmap)
        return {};
    const auto* header2 = Header2Of(type);
    const Rect32 part = header2 ? header2->rcSource : HeaderOf(type)->rcSource;
    if (part.right > part.left && part.bottom > part.top)
        return { part.right - part.left, part.bottom - part.top };
    return { bitmap->biWidth, std::abs(bitmap->biHeight) };
}

QSize AspectOf(const MediaType& type)
{
    const auto* header = Header2Of(type);
    if (header && header->dwPictAspectRatioX && header->dwPictAspectRatioY)
        return { int(header->dwPictAspectRatioX), int(header->dwPictAspectRatioY) };
    return PictureSizeOf(type);
}

Colour StatedColourOf(const MediaType& type)
{
    Colour colour;
    const auto* header = Header2Of(type);
    if (header && (header->dwControlFlags & colourPresent)) {
        colour.fullRange = (header->dwControlFlags >> rangeShift & 7) == rangeFull;
        for (const auto& known : matrixCodes) {
            if ((header->dwControlFlags >> matrixShift & 7) == known.code)
                colour.matrix = known.matrix;
        }
        for (const auto& known : lightCodes) {
            if (header->dwControlFlags >> lightShift == known.code)
                colour.light = known.light;
        }
    }
    return colour;
}

Colour ColourOf(const MediaType& type)
{
    Colour colour = StatedColourOf(type);
    if (colour.matrix == Colour::Matrix::Unknown) {
        const QSize size = PictureSizeOf(type);
        const bool high = size.width() >= 1280 || size.height() > 576;
        colour.matrix = high ? Colour::Matrix::Bt709 : Colour::Matrix::Bt601;
    }
    return colour;
}

uint32_t ControlFlagsFor(const Colour& colour)
{
    uint32_t flags = controlFlagsUsed | colourPresent;
    flags |= (colour.fullRange ? rangeFull : rangeLimited) << rangeShift;
    for (const auto& known : matrixCodes) {
        if (known.matrix == colour.matrix)
            flags |= known.code << matrixShift;
    }
    for (const auto& known : lightCodes) {
        if (known.light == colour.light)
            flags |= known.code << lightShift;
    }
    return flags;
}

MediaType SoundType(int channels, int samplesPerSecond, int bits, bool isFloat, uint32_t channelMask)
{
    const Guid subtype = isFloat ? MEDIASUBTYPE_IEEE_FLOAT : MEDIASUBTYPE_PCM;
    const bool isLong = channels > 2 || channelMask;
    const size_t extra = isLong ? sizeof(WaveFormatExtensible) - sizeof(WaveFormat) : 0;
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, subtype, extra);
    auto& wave = *type.Edit<WaveFormat>();
    wave.wFormatTag = isLong ? WAVE_FORMAT_EXTENSIBLE : isFloat ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM;
    wave.nChannels = uint16_t(channels);
    wave.nSamplesPerSec = uint32_t(samplesPerSecond);
    wave.wBitsPerSample = uint16_t(bits);
    wave.nBlockAlign = uint16_t(channels * bits / 8);
    wave.nAvgBytesPerSec = wave.nSamplesPerSec * wave.nBlockAlign;
    wave.cbSize = uint16_t(extra);
    if (isLong) {
        auto& more = *type.Edit<WaveFormatExtensible>();
        more.wValidBitsPerSample = uint16_t(bits);
        more.dwChannelMask = channelMask;
        more.SubFormat = subtype;
    }
    type.fixedSizeSamples = true;
    type.sampleSize = wave.nBlockAlign;
    return type;
}

uint16_t WaveTagOf(const MediaType& type)
{
    const auto* wave = type.As<WaveFormat>();
    if (!wave)
        return 0;
    const auto* more = type.As<WaveFormatExtensible>();
    return wave->wFormatTag == WAVE_FORMAT_EXTENSIBLE && more ? uint16_t(more->SubFormat.a) : wave->wFormatTag;
}

uint32_t ChannelMaskOf(const MediaType& type)
{
    const auto* more = type.As<WaveFormatExtensible>();
    return more && more->Format.wFormatTag == WAVE_FORMAT_EXTENSIBLE ? more->dwChannelMask : 0;
}
