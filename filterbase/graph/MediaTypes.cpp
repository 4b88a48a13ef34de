/*
 * Answers questions about media types: whether two are equal, whether video is uncompressed,
 * whether sound is raw, and which codec a sound type means. RGB is told by the subtype, YUV by the
 * code in the bitmap header. For sound, GetAudioCodecInfo first checks that the type carries any;
 * TagOf then boils subtype, format type and format block down to one number, which is looked up in
 * knownTags. The functions keep no state and leave the type they are given unchanged.
 */
#include "filterbase/graph/MediaTypes.h"

#include "platform/graph/Formats.h"

#include <algorithm>
#include <cstring>

namespace {

template <class Value, size_t count> bool IsOneOf(const Value& value, const Value (&list)[count])
{
    return std::find(std::begin(list), std::end(list), value) != std::end(list);
}

// Matched against the code in the bitmap header, where small letters count as capitals.
constexpr uint32_t yuvCodes[] = { FourCC("YV12"), FourCC("NV12"), FourCC("Y41P"), FourCC("IYUV"), FourCC("I420"),
    FourCC("DXVA"), FourCC("YUY2"), FourCC("UYVY"), FourCC("YVYU"), FourCC("YVU9"), FourCC("Y800"), FourCC("444P"),
    FourCC("422P"), FourCC("411P") };

constexpr Guid rgbSubtypes[] = { MEDIASUBTYPE_RGB8, MEDIASUBTYPE_RGB565, MEDIASUBTYPE_RGB555, MEDIASUBTYPE_RGB24,
    MEDIASUBTYPE_RGB32, MEDIASUBTYPE_ARGB32 };

// The modes of decoding on the graphics card differ in their first number only.
constexpr Guid cardDecoding = "{1B81BE00-A0C7-11D3-B984-00C04F2E73C5}"_guid;

constexpr uint16_t tagMpeg = 0x50;
constexpr uint16_t tagMp3 = 0x55;
constexpr uint16_t tagSpdif = 0x92;
constexpr uint16_t tagAc3 = 0x2000;
constexpr uint16_t tagDts = 0x2001;
constexpr uint16_t tagDtsDisc = 8;
constexpr uint16_t tagAac = 0xFF;
constexpr uint16_t tagAacMp4 = 0xAAC0;
constexpr uint16_t tagVorbis = 0x674F;
constexpr uint16_t vorbisTags[] = { tagVorbis, 0x6750, 0x6751, 0x676F, 0x6770, 0x6771 };

constexpr Guid KSDATAFORMAT_SUBTYPE_SPDIF = "{6DBA3190-67BD-11CF-A0F7-0020AFD156E4}"_guid;

struct TKnownTag {
    uint32_t tag;
    TAudioCodec code;
    const char* name;
};
// Several tags may lead to one codec. LPCM from a disc is listed under the first number of its
// subtype, which is what TagOf returns for it.
constexpr TKnownTag knownTags[] = {
    { 0x160, TAudioCodec::Wma, "wma" },
    { 0x161, TAudioCodec::Wma, "wma" },
    { 0x162, TAudioCodec::Wma, "wma" },
    { tagMpeg, TAudioCodec::Mp2, "mp2" },
    { tagMp3, TAudioCodec::Mp3, "mp3" },
    { tagAc3, TAudioCodec::Ac3, "ac3" },
    { tagDts, TAudioCodec::Dts, "dts" },
    { tagDtsDisc, TAudioCodec::Dts, "dts" },
    { tagAac, TAudioCodec::Aac, "aac" },
    { tagAacMp4, TAudioCodec::Aac, "aac" },
    { tagVorbis, TAudioCodec::Ogg, "ogg" },
    { MEDIASUBTYPE_DVD_LPCM_AUDIO.a, TAudioCodec::Lpcm, "lpcm" },
};

// Sound, or what a disc wraps sound in.
bool CarriesSound(const MediaType& type)
{
    // The same wrappings can hold pictures, so they count only with a subtype that names sound.
    constexpr Guid wrappings[] = { MEDIATYPE_DVD_ENCRYPTED_PACK, MEDIATYPE_MPEG2_PACK, MEDIATYPE_MPEG2_PES };
    constexpr Guid wrapped[] = { MEDIASUBTYPE_MPEG2_AUDIO, MEDIASUBTYPE_DOLBY_AC3, MEDIASUBTYPE_DTS,
        MEDIASUBTYPE_DVD_LPCM_AUDIO };
    return type.major == MEDIATYPE_Audio || (IsOneOf(type.major, wrappings) && IsOneOf(type.subtype, wrapped));
}

// MPEG sound of any layer shares a tag; the longer format block tells them apart.
// https://learn.microsoft.com/windows/win32/api/mmreg/ns-mmreg-mpeg1waveformat
uint32_t TagOfMpegLayer(const MediaType& type)
{
    // Each layer is a bit of its own. A block that sets several of them matches none and gives 0.
    constexpr uint16_t layer1 = 1, layer2 = 2, layer3 = 4;
    uint16_t layer = 0;
    // The layer is the word right behind the wave format. A shorter block leaves it at 0, and
    // memcpy reads it at any alignment.
    if (type.As<WaveFormat>() && size_t(type.format.size()) >= sizeof(WaveFormat) + sizeof layer)
        std::memcpy(&layer, type.format.constData() + sizeof(WaveFormat), sizeof layer);
    return layer == layer1 || layer == layer2 ? tagMpeg : layer == layer3 ? tagMp3 : 0;
}

// 0: the subtype doesn't tell.
uint32_t TagOfSubtype(const MediaType& type)
{
    const Guid& subtype = type.subtype;
    if (subtype == MEDIASUBTYPE_MPEG1AudioPayload)
        return TagOfMpegLayer(type);
    if (subtype == MEDIASUBTYPE_DOLBY_AC3 || subtype == SubtypeOf(tagAc3))
        return tagAc3;
    if (subtype == MEDIASUBTYPE_MPEG2_AUDIO)
        return tagMpeg;
    // These subtypes all come out as tag 8, so the text for the codec is 8 even where the subtype
    // was made from 0x2001.
    if (subtype == MEDIASUBTYPE_DTS || subtype == MEDIASUBTYPE_DTS_HD || subtype == SubtypeOf(tagDts))
        return tagDtsDisc;
    return subtype == SubtypeOf("MP4A") ? tagAacMp4 : 0;
}

bool IsVorbis(const MediaType& type)
{
    // These format types settle it, without a look at the block.
    if (type.formatType == FORMAT_VorbisFormat2 || type.formatType == FORMAT_VorbisFormatIllustrated)
        return true;
    const auto* wave = type.As<WaveFormat>();
    // The name is searched for in the whole format block, not only in the wave format at its
    // start. The MPEG tags are ruled out first, so stray bytes can't turn such sound into Vorbis.
    return wave && wave->wFormatTag != tagMpeg && wave->wFormatTag != tagMp3
        && (type.format.indexOf("vorbis") > 0 || IsOneOf(uint16_t(wave->wFormatTag), vorbisTags));
}

uint32_t TagOf(const MediaType& type)
{
    if (type.subtype == MEDIASUBTYPE_DVD_LPCM_AUDIO)
        return type.subtype.a;
    if (IsVorbis(type))
        return tagVorbis;
    // A subtype that is known wins over the tag in the wave format: an MPEG-1 payload whose layer
    // is 4 becomes 0x55 even if its wave format says 0x50. A 0 goes on to the next line.
    if (const uint32_t tag = TagOfSubtype(type))
        return tag;
    const auto* wave = type.As<WaveFormat>();
    // Without a wave format, the first number of the subtype is all that is left to show.
    return wave ? wave->wFormatTag : type.subtype.a;
}

} // namespace

bool IsEqualMediaType(const MediaType& a, const MediaType& b)
{
    // The format blocks are compared byte for byte, so a difference in any of their fields counts.
    // Nothing beyond these four parts is looked at.
    return a.major == b.major && a.subtype == b.subtype && a.formatType == b.formatType && a.format == b.format;
}

bool SameFourCCText(uint32_t a, uint32_t b)
{
    const auto upper = [](uint32_t code) {
        for (int shift = 0; shift < 32; shift += 8) {
            // Only a to z are changed; digits and all other bytes must match exactly. A small
            // letter is at least 97 and loses 32, so the subtraction never borrows from the byte
            // above.
            const uint32_t letter = code >> shift & 0xFF;
            if (letter >= 'a' && letter <= 'z')
                code -= uint32_t('a' - 'A') << shift;
        }
        return code;
    };
    return upper(a) == upper(b);
}

QString BitmapCompressionName(uint32_t compression)
{
    static constexpr const char* numbered[] = { "RGB", "RLE8", "RLE4", "BITFIELDS" };
    // The lowest numbers are the plain bitmap formats of Windows, which have no four letters.
    if (compression < std::size(numbered))
        return QString::fromLatin1(numbered[compression]);
    QString name;
    // The lowest byte is the first letter: 0x32315659 becomes YV12.
    for (int shift = 0; shift < 32; shift += 8)
        name += QChar(char16_t(compression >> shift & 0xFF));
    return name;
}

bool HasBitmapCode(const MediaType& type, uint32_t code)
{
    if (type.major != MEDIATYPE_Video)
        return false;
    // The two video formats keep their bitmap header in different places. A type with neither has
    // no code and matches nothing.
    if (const auto* header = type.As<VideoInfoHeader>())
        return SameFourCCText(header->bmiHeader.biCompression, code);
    const auto* header = type.As<VideoInfoHeader2>();
    return header && SameFourCCText(header->bmiHeader.biCompression, code);
}

bool IsRGBVideoType(const MediaType& type)
{
    // The subtype alone isn't enough: without a format block the size of the picture is unknown.
    return type.major == MEDIATYPE_Video && !type.format.isEmpty() && IsOneOf(type.subtype, rgbSubtypes);
}

bool IsYUVVideoType(const MediaType& type)
{
    // Goes by the header and not by the subtype, so a type that has only a YUV subtype doesn't
    // pass.
    return std::any_of(
        std::begin(yuvCodes), std::end(yuvCodes), [&](uint32_t code) { return HasBitmapCode(type, code); });
}

bool IsUncompressedVideoType(const MediaType& type)
{
    // With the first number made equal, the comparison below depends on the rest of the subtype
    // alone.
    Guid family = type.subtype;
    family.a = cardDecoding.a;
    const bool isOnCard = type.major == MEDIATYPE_Video && !type.format.isEmpty() && family == cardDecoding;
    return isOnCard || IsRGBVideoType(type) || IsYUVVideoType(type);
}

bool IsRawAudioType(const MediaType& type)
{
    // AC3 for S/PDIF counts as raw too, although what it carries is compressed.
    constexpr Guid raw[] = { MEDIASUBTYPE_PCM, MEDIASUBTYPE_IEEE_FLOAT, MEDIASUBTYPE_DOLBY_AC3_SPDIF,
        MEDIASUBTYPE_DVD_LPCM_AUDIO };
    return type.major == MEDIATYPE_Audio && type.formatType == FORMAT_WaveFormatEx && IsOneOf(type.subtype, raw);
}

bool IsRawAudioTypeStdDepth(const MediaType& type)
{
    const auto* wave = type.As<WaveFormat>();
    // Without a wave format the depth is 0 and fails the test, as do the 20 bits that sound from a
    // disc may have.
    const int bits = wave ? wave->wBitsPerSample : 0;
    return IsRawAudioType(type) && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
}

bool IsPCMWaveFormat(const MediaType& type)
{
    constexpr uint16_t tags[] = { WAVE_FORMAT_PCM, WAVE_FORMAT_IEEE_FLOAT, tagSpdif };
    constexpr Guid subFormats[] = { MEDIASUBTYPE_PCM, MEDIASUBTYPE_IEEE_FLOAT, KSDATAFORMAT_SUBTYPE_SPDIF };
    const auto* wave = type.As<WaveFormat>();
    // Stricter than IsRawAudioType: LPCM from a disc is left out, and the tag or the inner format
    // must be on a list as well.
    if (!wave || !IsRawAudioType(type) || type.subtype == MEDIASUBTYPE_DVD_LPCM_AUDIO)
        return false;
    // An extensible format names its content in SubFormat, and its tag only says to look there.
    // Where the longer structure isn't to be had, the answer is false.
    if (wave->wFormatTag != WAVE_FORMAT_EXTENSIBLE)
        return IsOneOf(uint16_t(wave->wFormatTag), tags);
    const auto* more = type.As<WaveFormatExtensible>();
    return more && IsOneOf(Guid(more->SubFormat), subFormats);
}

TAudioCodecInfo GetAudioCodecInfo(const MediaType& type)
{
    TAudioCodecInfo info;
    // Without sound the result keeps its defaults.
    if (!CarriesSound(type))
        return info;
    const uint32_t tag = TagOf(type);
    // Set before the search, so that an unknown codec can still be shown by its number. Tag 0x2000
    // gives the text 2000 and then the name ac3.
    info.TagText = QString::number(tag, 16).toUpper();
    for (const auto& known : knownTags) {
        if (known.tag == tag) {
            info.Code = known.code;
            info.Name = QString::fromLatin1(known.name);
        }
    }
    return info;
}
