#include "filterbase/graph/MediaTypes.h"

#include "platform/graph/Formats.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

template <class Block> MediaType Picture(const Guid& subtype, uint32_t code)
{
    MediaType type = TypeWith<Block>(MEDIATYPE_Video, subtype);
    type.template Edit<Block>()->bmiHeader.biCompression = code;
    return type;
}

MediaType Sound(const Guid& subtype, uint16_t tag, const QByteArray& extra = {})
{
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, subtype);
    type.Edit<WaveFormat>()->wFormatTag = tag;
    type.format += extra;
    return type;
}

MediaType Bare(const Guid& major, const Guid& subtype, const Guid& format = FORMAT_None)
{
    MediaType type;
    type.major = major;
    type.subtype = subtype;
    type.formatType = format;
    return type;
}

} // namespace

TEST(MediaTypes, TellUncompressedPictures)
{
    const MediaType yv12 = Picture<VideoInfoHeader>(MEDIASUBTYPE_YUY2, FourCC("yv12"));
    EXPECT_TRUE(HasBitmapCode(yv12, FourCC("YV12")));
    EXPECT_FALSE(HasBitmapCode(yv12, FourCC("YUY2"))); // the subtype isn't asked

    MediaType cut = yv12;
    cut.format.truncate(60);
    const struct {
        MediaType type;
        bool isUncompressed;
    } cases[] = {
        { yv12, true },
        { Picture<VideoInfoHeader2>(SubtypeOf("H264"), FourCC("NV12")), true },
        { Picture<VideoInfoHeader2>(SubtypeOf("H264"), FourCC("H264")), false },
        { Picture<VideoInfoHeader>(MEDIASUBTYPE_RGB565, BI_BITFIELDS), true },
        { Picture<VideoInfoHeader>("{1B81BE0A-A0C7-11D3-B984-00C04F2E73C5}"_guid, 0), true },
        { cut, false },
        { Bare(MEDIATYPE_Video, MEDIASUBTYPE_YV12, FORMAT_VideoInfo), false },
        { Bare(MEDIATYPE_Audio, MEDIASUBTYPE_PCM), false },
    };
    for (const auto& one : cases)
        EXPECT_EQ(IsUncompressedVideoType(one.type), one.isUncompressed) << &one - cases;
}

TEST(MediaTypes, TellRawSound)
{
    MediaType receiver = SoundType(6, 48000, 16, false);
    receiver.Edit<WaveFormatExtensible>()->SubFormat = "{6DBA3190-67BD-11CF-A0F7-0020AFD156E4}"_guid;
    MediaType strange = receiver;
    strange.Edit<WaveFormatExtensible>()->SubFormat = MEDIASUBTYPE_DTS;
    MediaType cut = receiver;
    cut.format.truncate(20);
    const struct {
        MediaType type;
        bool isRaw, isStandard, isPcm;
    } cases[] = {
        { SoundType(2, 44100, 16, false), true, true, true },
        { SoundType(6, 48000, 32, true), true, true, true },
        { SoundType(2, 44100, 20, false), true, false, true },
        { receiver, true, true, true },
        { strange, true, true, false },
        { cut, true, true, false },
        { Sound(MEDIASUBTYPE_PCM, 0x2000), true, false, false },
        { Sound(MEDIASUBTYPE_DVD_LPCM_AUDIO, 1), true, false, false },
        { Sound(SubtypeOf(0x55), 0x55), false, false, false },
        { Bare(MEDIATYPE_Audio, MEDIASUBTYPE_PCM, FORMAT_WaveFormatEx), true, false, false },
    };
    for (const auto& one : cases) {
        EXPECT_EQ(IsRawAudioType(one.type), one.isRaw) << &one - cases;
        EXPECT_EQ(IsRawAudioTypeStdDepth(one.type), one.isStandard) << &one - cases;
        EXPECT_EQ(IsPCMWaveFormat(one.type), one.isPcm) << &one - cases;
    }
}

TEST(MediaTypes, NameTheSound)
{
    using enum TAudioCodec;
    const QByteArray layer3("\4\0", 2), layer2("\2\0", 2);
    const struct {
        MediaType type;
        TAudioCodec code;
        const char* tag;
        const char* name;
    } cases[] = {
        { Sound(SubtypeOf(0x161), 0x161), Wma, "161", "wma" },
        { Sound(MEDIASUBTYPE_MPEG1AudioPayload, 0x50, layer3), Mp3, "55", "mp3" },
        { Sound(MEDIASUBTYPE_MPEG1AudioPayload, 0x50, layer2), Mp2, "50", "mp2" },
        { Sound(MEDIASUBTYPE_MPEG1AudioPayload, 0x50), Mp2, "50", "mp2" },
        { Bare(MEDIATYPE_MPEG2_PES, MEDIASUBTYPE_DOLBY_AC3), Ac3, "2000", "ac3" },
        { Bare(MEDIATYPE_MPEG2_PES, MEDIASUBTYPE_MPEG2_VIDEO), Unknown, "", "" },
        { Bare(MEDIATYPE_Audio, MEDIASUBTYPE_DTS), Dts, "8", "dts" },
        { Bare(MEDIATYPE_Audio, MEDIASUBTYPE_DVD_LPCM_AUDIO), Lpcm, "E06D8032", "lpcm" },
        { Bare(MEDIATYPE_Audio, MEDIASUBTYPE_Vorbis2, FORMAT_VorbisFormat2), Ogg, "674F", "ogg" },
        { Sound(SubtypeOf(0x1234), 0x1234, "\1vorbis"), Ogg, "674F", "ogg" },
        { Sound(SubtypeOf("MP4A"), 0xFF), Aac, "AAC0", "aac" },
        { Sound(SubtypeOf(0xF1AC), 0xF1AC), Unknown, "F1AC", "" },
        { Picture<VideoInfoHeader>(MEDIASUBTYPE_YV12, 0), Unknown, "", "" },
    };
    for (const auto& one : cases) {
        const TAudioCodecInfo info = GetAudioCodecInfo(one.type);
        EXPECT_EQ(info.Code, one.code) << &one - cases;
        EXPECT_EQ(info.TagText, one.tag) << &one - cases;
        EXPECT_EQ(info.Name, one.name) << &one - cases;
    }
    EXPECT_EQ(BitmapCompressionName(0x34363248), "H264");
    EXPECT_EQ(BitmapCompressionName(BI_BITFIELDS), "BITFIELDS");
}
