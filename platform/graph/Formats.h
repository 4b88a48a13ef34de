// The published names of streams, and the format blocks that describe them. Identifiers and fields are
// called as the published documents call them; the blocks have their byte layout.
#pragma once

#include "platform/graph/MediaType.h"
#include "platform/graph/Time.h"
#include "platform/graph/TrackChoice.h"

#include <QSize>

#include <cstddef>

// "YV12" as the number that its characters make, the first one lowest.
constexpr uint32_t FourCC(const char (&text)[5])
{
    return uint32_t(uint8_t(text[0])) | uint32_t(uint8_t(text[1])) << 8 | uint32_t(uint8_t(text[2])) << 16
        | uint32_t(uint8_t(text[3])) << 24;
}

// The subtype of a four-character code or of a wave format tag.
constexpr Guid SubtypeOf(uint32_t code)
{
    return { code, 0x0000, 0x0010, { 0x80, 0x00, 0x00, 0xAA, 0x00, 0x38, 0x9B, 0x71 } };
}
constexpr Guid SubtypeOf(const char (&text)[5]) { return SubtypeOf(FourCC(text)); }
constexpr bool IsCodeSubtype(const Guid& subtype) { return subtype == SubtypeOf(subtype.a); }

// clang-format off

inline constexpr Guid GUID_NULL {};

inline constexpr Guid MEDIATYPE_Video              = SubtypeOf("vids");
inline constexpr Guid MEDIATYPE_Audio              = SubtypeOf("auds");
inline constexpr Guid MEDIATYPE_Text               = SubtypeOf("txts");
inline constexpr Guid MEDIATYPE_Midi               = SubtypeOf("mids");
inline constexpr Guid MEDIATYPE_Interleaved        = SubtypeOf("iavs");
inline constexpr Guid MEDIATYPE_ScriptCommand      = SubtypeOf("scmd");
inline constexpr Guid MEDIATYPE_Stream             = "{E436EB83-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIATYPE_Subtitle           = "{E487EB08-6B26-4BE9-9DD3-993434D313FD}"_guid;
inline constexpr Guid MEDIATYPE_AUXLine21Data      = "{670AEA80-3A82-11D0-B79B-00AA003767A7}"_guid;
inline constexpr Guid MEDIATYPE_AnalogVideo        = "{0482DDE1-7817-11CF-8A03-00AA006ECB65}"_guid;
inline constexpr Guid MEDIATYPE_MPEG2_PACK         = "{36523B13-8EE5-11D1-8CA3-0060B057664A}"_guid;
inline constexpr Guid MEDIATYPE_MPEG2_PES          = "{E06D8020-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIATYPE_DVD_ENCRYPTED_PACK = "{ED0B916A-044D-11D1-AA78-00C04FC31D60}"_guid;

inline constexpr Guid MEDIASUBTYPE_NULL     = GUID_NULL;
inline constexpr Guid MEDIASUBTYPE_RGB1     = "{E436EB78-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_RGB4     = "{E436EB79-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_RGB8     = "{E436EB7A-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_RGB565   = "{E436EB7B-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_RGB555   = "{E436EB7C-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_RGB24    = "{E436EB7D-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_RGB32    = "{E436EB7E-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_ARGB32   = "{773C9AC0-3274-11D0-B724-00AA006C1A01}"_guid;
inline constexpr Guid MEDIASUBTYPE_YV12     = SubtypeOf("YV12");
inline constexpr Guid MEDIASUBTYPE_IYUV     = SubtypeOf("IYUV");
inline constexpr Guid MEDIASUBTYPE_I420     = SubtypeOf("I420");
inline constexpr Guid MEDIASUBTYPE_NV12     = SubtypeOf("NV12");
inline constexpr Guid MEDIASUBTYPE_YUY2     = SubtypeOf("YUY2");
inline constexpr Guid MEDIASUBTYPE_UYVY     = SubtypeOf("UYVY");
inline constexpr Guid MEDIASUBTYPE_YVYU     = SubtypeOf("YVYU");

inline constexpr Guid MEDIASUBTYPE_PCM             = SubtypeOf(0x0001);
inline constexpr Guid MEDIASUBTYPE_IEEE_FLOAT      = SubtypeOf(0x0003);
inline constexpr Guid MEDIASUBTYPE_DRM_Audio       = SubtypeOf(0x0009);
inline constexpr Guid MEDIASUBTYPE_DOLBY_AC3_SPDIF = SubtypeOf(0x0092);
inline constexpr Guid MEDIASUBTYPE_RAW_SPORT       = SubtypeOf(0x0240);
inline constexpr Guid MEDIASUBTYPE_SPDIF_TAG_241h  = SubtypeOf(0x0241);

inline constexpr Guid MEDIASUBTYPE_Avi               = "{E436EB88-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_QTMovie           = "{E436EB89-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_WAVE              = "{E436EB8B-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_AU                = "{E436EB8C-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_AIFF              = "{E436EB8D-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1Packet       = "{E436EB80-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1Payload      = "{E436EB81-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1System       = "{E436EB84-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1VideoCD      = "{E436EB85-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1Video        = "{E436EB86-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1Audio        = "{E436EB87-524F-11CE-9F53-0020AF0BA770}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG1AudioPayload = SubtypeOf(0x0050);
inline constexpr Guid MEDIASUBTYPE_MPEG2_PROGRAM     = "{E06D8022-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG2_TRANSPORT   = "{E06D8023-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG2_VIDEO       = "{E06D8026-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_MPEG2_AUDIO       = "{E06D802B-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_DOLBY_AC3         = "{E06D802C-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_DVD_SUBPICTURE    = "{E06D802D-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_DVD_LPCM_AUDIO    = "{E06D8032-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_DTS               = "{E06D8033-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_DTS_HD            = "{A2E58EB7-0FA9-48BB-A40C-FA0E156D0645}"_guid;
inline constexpr Guid MEDIASUBTYPE_SDDS              = "{E06D8034-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid MEDIASUBTYPE_Vorbis            = "{CDDCA2D5-6D75-4F98-840E-737BEDD5C63B}"_guid;
inline constexpr Guid MEDIASUBTYPE_Vorbis2           = "{8D2FD10B-5841-4A6B-8905-588FEC1ADED9}"_guid;

inline constexpr Guid MEDIASUBTYPE_UTF8   = "{87C0B230-03A8-4FDF-8010-B27A5848200D}"_guid;
inline constexpr Guid MEDIASUBTYPE_SSA    = "{3020560F-255A-4DDC-806E-6C5CC6DCD70A}"_guid;
inline constexpr Guid MEDIASUBTYPE_ASS    = "{326444F7-686F-47FF-A4B2-C8C96307B4C2}"_guid;
inline constexpr Guid MEDIASUBTYPE_USF    = "{B753B29A-0A96-45BE-985F-68351D9CAB90}"_guid;
inline constexpr Guid MEDIASUBTYPE_VOBSUB = "{F7239E31-9599-4E43-8DD5-FBAF75CF37F1}"_guid;

inline constexpr Guid FORMAT_None                    = "{0F6417D6-C318-11D0-A43F-00A0C9223196}"_guid;
inline constexpr Guid FORMAT_VideoInfo               = "{05589F80-C356-11CE-BF01-00AA0055595A}"_guid;
inline constexpr Guid FORMAT_VideoInfo2              = "{F72A76A0-EB0A-11D0-ACE4-0000C0CC16BA}"_guid;
inline constexpr Guid FORMAT_WaveFormatEx            = "{05589F81-C356-11CE-BF01-00AA0055595A}"_guid;
inline constexpr Guid FORMAT_MPEGVideo               = "{05589F82-C356-11CE-BF01-00AA0055595A}"_guid;
inline constexpr Guid FORMAT_MPEG2Video              = "{E06D80E3-DB46-11CF-B4D1-00805F6CBBEA}"_guid;
inline constexpr Guid FORMAT_DvInfo                  = "{05589F84-C356-11CE-BF01-00AA0055595A}"_guid;
inline constexpr Guid FORMAT_AnalogVideo             = "{0482DDE0-7817-11CF-8A03-00AA006ECB65}"_guid;
inline constexpr Guid FORMAT_VorbisFormat2           = "{B36E107F-A938-4387-93C7-55E966757473}"_guid;
inline constexpr Guid FORMAT_VorbisFormatIllustrated = "{6BDDFA7E-9F22-46A9-AB5E-884EFF294D9F}"_guid;
inline constexpr Guid FORMAT_SubtitleInfo            = "{A33D2F7D-96BC-4337-B23B-A8B9FBC295E9}"_guid;

// clang-format on

#pragma pack(push, 1)

struct Rect32 {
    int32_t left, top, right, bottom;
};

struct BitmapInfoHeader {
    uint32_t biSize;  // 40, or more when the codec's own data follow
    int32_t biWidth;  // of a row in memory
    int32_t biHeight; // of RGB: positive when the lowest row comes first
    uint16_t biPlanes;
    uint16_t biBitCount;
    uint32_t biCompression; // a four-character code, BI_RGB or BI_BITFIELDS
    uint32_t biSizeImage;
    int32_t biXPelsPerMeter, biYPelsPerMeter;
    uint32_t biClrUsed, biClrImportant;
};
constexpr uint32_t BI_RGB = 0;
constexpr uint32_t BI_BITFIELDS = 3;

struct VideoInfoHeader {
    static constexpr Guid formatId = FORMAT_VideoInfo;
    Rect32 rcSource, rcTarget; // the part that is picture; empty: all of it
    uint32_t dwBitRate, dwBitErrorRate;
    int64_t AvgTimePerFrame;
    BitmapInfoHeader bmiHeader;
};

struct VideoInfoHeader2 {
    static constexpr Guid formatId = FORMAT_VideoInfo2;
    Rect32 rcSource, rcTarget;
    uint32_t dwBitRate, dwBitErrorRate;
    int64_t AvgTimePerFrame;
    uint32_t dwInterlaceFlags, dwCopyProtectFlags;
    uint32_t dwPictAspectRatioX, dwPictAspectRatioY; // of the whole picture
    uint32_t dwControlFlags;                         // see ColourOf
    uint32_t dwReserved2;
    BitmapInfoHeader bmiHeader;
};

struct Mpeg1VideoInfo { // the sequence header follows
    static constexpr Guid formatId = FORMAT_MPEGVideo;
    VideoInfoHeader hdr;
    uint32_t dwStartTimeCode;
    uint32_t cbSequenceHeader;
};

struct Mpeg2VideoInfo { // the sequence header follows
    static constexpr Guid formatId = FORMAT_MPEG2Video;
    VideoInfoHeader2 hdr;
    uint32_t dwStartTimeCode;
    uint32_t cbSequenceHeader;
    uint32_t dwProfile, dwLevel, dwFlags;
};

struct WaveFormat { // cbSize bytes of the codec's own follow
    static constexpr Guid formatId = FORMAT_WaveFormatEx;
    uint16_t wFormatTag;
    uint16_t nChannels;
    uint32_t nSamplesPerSec;
    uint32_t nAvgBytesPerSec;
    uint16_t nBlockAlign;
    uint16_t wBitsPerSample;
    uint16_t cbSize;
};

constexpr uint16_t WAVE_FORMAT_PCM = 1;
constexpr uint16_t WAVE_FORMAT_IEEE_FLOAT = 3;
constexpr uint16_t WAVE_FORMAT_EXTENSIBLE = 0xFFFE;

struct WaveFormatExtensible { // what a block holds whose tag is WAVE_FORMAT_EXTENSIBLE
    static constexpr Guid formatId = FORMAT_WaveFormatEx;
    WaveFormat Format;
    uint16_t wValidBitsPerSample;
    uint32_t dwChannelMask;
    Guid SubFormat;
};

struct SubtitleInfo { // the script's header follows at dwOffset
    static constexpr Guid formatId = FORMAT_SubtitleInfo;
    uint32_t dwOffset;
    char IsoLang[4];
    char16_t TrackName[256];
};

struct SubtitleTrackInfo { // the same with what the player's own splitters add between the two
    static constexpr Guid formatId = FORMAT_SubtitleInfo;
    SubtitleInfo Info;
    char LanguageTag[32]; // "pt-BR", where three letters don't say it all
    TrackFlags Flags;
};

#pragma pack(pop)

static_assert(sizeof(Guid) == 16 && sizeof(BitmapInfoHeader) == 40);
static_assert(offsetof(BitmapInfoHeader, biCompression) == 16);
static_assert(sizeof(VideoInfoHeader) == 88 && offsetof(VideoInfoHeader, bmiHeader) == 48);
static_assert(sizeof(VideoInfoHeader2) == 112 && offsetof(VideoInfoHeader2, bmiHeader) == 72);
static_assert(offsetof(VideoInfoHeader2, dwPictAspectRatioX) == 56);
static_assert(sizeof(Mpeg1VideoInfo) == 96 && offsetof(Mpeg1VideoInfo, cbSequenceHeader) == 92);
static_assert(sizeof(Mpeg2VideoInfo) == 132 && offsetof(Mpeg2VideoInfo, cbSequenceHeader) == 116);
static_assert(sizeof(WaveFormat) == 18 && offsetof(WaveFormat, wBitsPerSample) == 14);
static_assert(sizeof(WaveFormatExtensible) == 40 && offsetof(WaveFormatExtensible, SubFormat) == 24);
static_assert(sizeof(SubtitleInfo) == 520);

// A type with a zeroed format block of that kind, `extra` bytes longer.
template <class Block> MediaType TypeWith(const Guid& major, const Guid& subtype, size_t extra = 0)
{
    MediaType type;
    type.major = major;
    type.subtype = subtype;
    type.formatType = Block::formatId;
    type.format = QByteArray(qsizetype(sizeof(Block) + extra), '\0');
    return type;
}

// Any of the four video blocks starts with these fields; null when the block is none of them.
const BitmapInfoHeader* BitmapOf(const MediaType& type);
Time FrameTimeOf(const MediaType& type);    // 0: unknown
QSize PictureSizeOf(const MediaType& type); // the part that is picture, not the rows in memory
QSize AspectOf(const MediaType& type);      // of the whole picture; its size when the type doesn't say

// How the numbers of a picture mean colours, as dwControlFlags says it.
struct Colour {
    enum class Matrix { Unknown, Bt709, Bt601, Smpte240, Bt2020 };
    // What the numbers mean in light. Pq and Hlg are HDR. Wide: as usual, but with the primaries of BT.2020.
    enum class Light { Usual, Pq, Hlg, Wide };
    Matrix matrix = Matrix::Unknown;
    bool fullRange = false;
    Light light = Light::Usual;
    bool operator==(const Colour&) const = default;
};
Colour StatedColourOf(const MediaType& type);
Colour ColourOf(const MediaType& type); // an unknown matrix is guessed from the size
uint32_t ControlFlagsFor(const Colour& colour);

// Uncompressed sound of that kind; more than two channels, or a mask, need the longer block.
MediaType SoundType(int channels, int samplesPerSecond, int bits, bool isFloat, uint32_t channelMask = 0);

// The wave format tag, with the one of an extensible block looked up. 0: no sound block.
uint16_t WaveTagOf(const MediaType& type);
uint32_t ChannelMaskOf(const MediaType& type); // 0: the usual one
