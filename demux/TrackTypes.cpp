/*
 * Builds the media types that a pin can offer for a track, and passes on the track's own Types
 * unchanged where it has some. Pictures get a short or a long header made from the track, and
 * PictureType puts the codec's extra bytes behind it; the long one goes first, as it can hold the
 * aspect ratio and the colours. Sound keeps the container's wave block, except that plain samples
 * get a new one. The order within a result is the order of preference.
 */
#include "demux/TrackTypes.h"

#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/CodecTypes.h"

namespace {

template <class Block> MediaType PictureType(const Guid& subtype, const Block& block, QByteArrayView extra)
{
    // The block is written first and the extra bytes are appended behind it. No length is set
    // here: a block with a field for it must come with that filled in.
    MediaType type = TypeWith<Block>(MEDIATYPE_Video, subtype);
    *type.Edit<Block>() = block;
    type.format += extra;
    type.fixedSizeSamples = true;
    type.sampleSize = 1;
    return type;
}

VideoInfoHeader ShortHeaderOf(const TDemuxVideoTrack& track)
{
    VideoInfoHeader header {};
    header.dwBitRate = track.BitRate;
    header.AvgTimePerFrame = track.FrameDuration;
    header.bmiHeader = track.Bitmap();
    // The size starts at the bare header, whatever the track's own says. TypesOf adds the extra
    // bytes to the long header where they belong to it.
    header.bmiHeader.biSize = sizeof(BitmapInfoHeader);
    return header;
}

// Where the container says nothing of the picture's shape, neither does the type: the codec may know it.
VideoInfoHeader2 LongHeaderOf(const TDemuxVideoTrack& track)
{
    VideoInfoHeader2 header {};
    header.bmiHeader = ShortHeaderOf(track).bmiHeader;
    // The height is negative where rows run from the top: -1080 gives a rectangle of 1080. In 64
    // bits even INT32_MIN has a positive counterpart, which is then cut to INT32_MAX.
    header.rcSource = header.rcTarget = { 0, 0, header.bmiHeader.biWidth,
        int32_t(std::min<int64_t>(std::abs(int64_t(header.bmiHeader.biHeight)), INT32_MAX)) };
    header.dwBitRate = track.BitRate;
    header.AvgTimePerFrame = track.FrameDuration;
    if (track.AspectX > 0 && track.AspectY > 0) {
        header.dwPictAspectRatioX = uint32_t(track.AspectX);
        header.dwPictAspectRatioY = uint32_t(track.AspectY);
    }
    if (track.Colours)
        header.dwControlFlags = ControlFlagsFor(*track.Colours);
    return header;
}

MediaType WaveType(const Guid& subtype, const Guid& formatType, const QByteArray& block)
{
    return { MEDIATYPE_Audio, subtype, formatType, false, 8192, true, block };
}

// These come as the container has them, with their own header behind the block.
constexpr struct {
    uint32_t CodecId;
    Guid Subtype;
    // Where set, cbSize becomes 0, so the header behind the block doesn't count as a part of it.
    bool IsRaw;
} realSounds[] = {
    { FourCC("dnet"), SubtypeOf("DNET"), true },
    { FourCC("14_4"), SubtypeOf("14_4"), true },
    { FourCC("28_8"), SubtypeOf("28_8"), true },
    { FourCC("sipr"), SubtypeOf("SIPR"), true },
    { FourCC("atrc"), SubtypeOf("ATRC"), true },
    { FourCC("cook"), SubtypeOf("COOK"), true },
    { FourCC("raac"), SubtypeOf("RAAC"), false },
    { FourCC("racp"), SubtypeOf("RACP"), false },
};

MediaType SoundTypeOf(uint32_t codecId, const QByteArray& block, bool isAlternative)
{
    // A block that is too short is filled up with zeros, so it can be read as a WaveFormat. A
    // longer one keeps its tail.
    MediaType type = WaveType(GUID_NULL, FORMAT_WaveFormatEx, block.leftJustified(sizeof(WaveFormat), '\0'));
    const WaveFormat wave = *type.As<WaveFormat>();
    const uint16_t tag = WaveTagOf(type);
    // The codec's code decides if the block has no tag or one equal to the code's lower 16 bits.
    // Otherwise the tag wins, as 0x55 would under a code of four letters.
    const bool isCode = codecId > lpcmCodec && (tag == 0 || tag == uint16_t(codecId));
    type.subtype = codecId == lpcmCodec ? MEDIASUBTYPE_DVD_LPCM_AUDIO : SubtypeOf(isCode ? codecId : tag);
    if (const auto real = std::ranges::find(realSounds, codecId, [](const auto& one) { return one.CodecId; });
        real != std::end(realSounds)) {
        // The alternative keeps the subtype found above, so the two types offered for such a track
        // can differ.
        if (!isAlternative)
            type.subtype = real->Subtype;
        if (real->IsRaw)
            type.Edit<WaveFormat>()->cbSize = 0;
    }
    // Plain samples meet no decoder, so what files get wrong in their block is put right here.
    const int bits = wave.wBitsPerSample;
    const bool isFloat = type.subtype == MEDIASUBTYPE_IEEE_FLOAT;
    const bool isPlain = isFloat ? bits == 32 : type.subtype == MEDIASUBTYPE_PCM && bits % 8 == 0 && bits <= 32;
    // 0 bits would pass as plain, since 0 % 8 is 0, and are caught here. Formats such as 20-bit
    // PCM keep the block they came with.
    if (!isPlain || !bits || wave.nSamplesPerSec > 1 << 20 || wave.nChannels > 64)
        return type;
    return SoundType(
        wave.nChannels, int(wave.nSamplesPerSec), bits, isFloat, wave.nChannels > 2 ? ChannelMaskOf(type) : 0);
}

} // namespace

std::vector<MediaType> TypesOf(const TDemuxVideoTrack& track)
{
    if (!track.Types.empty())
        return track.Types;
    const uint32_t code = track.Bitmap().biCompression;
    const QByteArray extra = track.Format.mid(sizeof(BitmapInfoHeader));
    VideoInfoHeader shortHeader = ShortHeaderOf(track);
    VideoInfoHeader2 longHeader = LongHeaderOf(track);
    const bool saysMore = longHeader.dwPictAspectRatioX || longHeader.dwControlFlags;

    if (code == FourCC("MPG2")) {
        longHeader.bmiHeader.biCompression = 0;
        const Mpeg2VideoInfo info { longHeader, 0, uint32_t(extra.size()), track.Profile, track.Level, 0 };
        return { PictureType(MEDIASUBTYPE_MPEG2_VIDEO, info, extra) };
    }
    // A leading 1 marks the configuration record of MP4. Its bytes 1 and 3 are profile and level,
    // and the lowest two bits of byte 4 tell how long the size before each unit is: 0xFF gives 3 +
    // 1 = 4 bytes. Without parameter sets the track goes on as an ordinary one.
    if (SameFourCCText(code, FourCC("AVC1")) && extra.startsWith('\1')) {
        if (const QByteArray sets = ParameterSetsOf(extra); !sets.isEmpty()) {
            const Mpeg2VideoInfo info { longHeader, 0, uint32_t(sets.size()), uint8_t(extra[1]), uint8_t(extra[3]),
                uint32_t(extra[4] & 3) + 1 };
            return { PictureType(SubtypeOf("AVC1"), info, sets) };
        }
    }
    const bool isMpeg1 = code == FourCC("MPG1");
    const Guid subtype = isMpeg1 ? MEDIASUBTYPE_MPEG1Payload : code == BI_RGB ? MEDIASUBTYPE_RGB24 : SubtypeOf(code);
    std::vector<MediaType> types;
    // The blocks above count their extra bytes in a field of their own. This one has none, so
    // biSize covers them: 40 + 10 = 50.
    longHeader.bmiHeader.biSize += uint32_t(extra.size());
    if (saysMore)
        types.push_back(PictureType(subtype, longHeader, extra));
    if (isMpeg1) {
        shortHeader.bmiHeader.biCompression = 0;
        types.push_back(PictureType(subtype, Mpeg1VideoInfo { shortHeader, 0, uint32_t(extra.size()) }, extra));
    } else {
        types.push_back(PictureType(subtype, shortHeader, extra));
    }
    return types;
}

std::vector<MediaType> TypesOf(const TDemuxAudioTrack& track)
{
    if (!track.Types.empty())
        return track.Types;
    std::vector<MediaType> types;
    if (track.CodecId == FourCC("vrbs")) {
        // For Vorbis the alternative is the preferred form and goes first; for other codecs it
        // goes last.
        if (!track.AltFormat.isEmpty())
            types.push_back(WaveType(MEDIASUBTYPE_Vorbis2, FORMAT_VorbisFormat2, track.AltFormat));
        types.push_back(WaveType(MEDIASUBTYPE_Vorbis, FORMAT_VorbisFormatIllustrated, track.Format));
        return types;
    }
    types.push_back(SoundTypeOf(track.CodecId, track.Format, false));
    if (!track.AltFormat.isEmpty())
        types.push_back(SoundTypeOf(track.CodecId, track.AltFormat, true));
    return types;
}

std::vector<MediaType> TypesOf(const TDemuxSubtitleTrack& track)
{
    if (!track.Types.empty())
        return track.Types;
    return { SubtitleTypeOf(track.Subtype, { track.Name, track.Language, track.Flags }, track.Header) };
}
