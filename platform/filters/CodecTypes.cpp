#include "platform/filters/CodecTypes.h"

#include "platform/filters/FfmpegVersions.h"
#include "platform/filters/PrivateTypes.h"
#include "platform/graph/Formats.h"

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/stereo3d.h>
}

#include <algorithm>
#include <cstring>
#include <numeric>

namespace {

// For codecs and layouts that no published identifier stands for: the number goes into the first field.
constexpr Guid codecBase = SubtypeOfCodec(AV_CODEC_ID_NONE);
constexpr Guid pixelBase = "{00000000-7B1E-4C0A-9D53-2F6A8E41C07E}"_guid;

Guid Numbered(Guid base, uint32_t number)
{
    base.a = number;
    return base;
}

bool IsNumbered(const Guid& guid, const Guid& base) { return guid == Numbered(base, guid.a); }

const AVCodecTag* PictureTags() { return avformat_get_riff_video_tags(); }
const AVCodecTag* SoundTags() { return avformat_get_riff_audio_tags(); }

AVCodecID CodecOfTag(const AVCodecTag* table, uint32_t tag)
{
    const AVCodecTag* const tables[] = { table, nullptr };
    return av_codec_get_id(tables, tag); // ignores case
}

// As AVI and wave files name codecs, else as QuickTime does, else as no table has it.
AVCodecID CodecOfCode(const Guid& subtype, const AVCodecTag* riff, const AVCodecTag* quickTime)
{
    constexpr std::pair<uint32_t, AVCodecID> unlisted[] = { { FourCC("AMVV"), AV_CODEC_ID_AMV },
        { 0x4D41, AV_CODEC_ID_ADPCM_IMA_AMV }, { 0x77A1, AV_CODEC_ID_TTA }, { 0x5756, AV_CODEC_ID_WAVPACK },
        { FourCC("DSVD"), AV_CODEC_ID_DVVIDEO }, { FourCC("DIVA"), AV_CODEC_ID_MPEG4 },
        { FourCC("3IVX"), AV_CODEC_ID_MPEG4 }, { FourCC("VP3 "), AV_CODEC_ID_VP3 }, { FourCC("VC1 "), AV_CODEC_ID_VC1 },
        { FourCC("SP5X"), AV_CODEC_ID_SP5X } };
    if (!IsCodeSubtype(subtype))
        return AV_CODEC_ID_NONE;
    for (const auto& [code, codec] : unlisted) {
        if (code == subtype.a)
            return codec;
    }
    const AVCodecTag* const tables[] = { riff, quickTime, nullptr };
    return av_codec_get_id(tables, subtype.a);
}

uint32_t TagOfCodec(const AVCodecTag* table, AVCodecID codec)
{
    const AVCodecTag* const tables[] = { table, nullptr };
    const uint32_t tag = av_codec_get_tag(tables, codec);
    return tag && CodecOfTag(table, tag) == codec ? tag : 0; // some tags stand for several codecs
}

Guid CodecSubtype(const AVCodecTag* table, AVCodecID codec)
{
    const uint32_t tag = TagOfCodec(table, codec);
    return tag ? SubtypeOf(tag) : SubtypeOfCodec(codec);
}

QByteArrayView ExtraOf(const AVCodecParameters& track)
{
    return { reinterpret_cast<const char*>(track.extradata), track.extradata ? track.extradata_size : 0 };
}

void SetExtra(AVCodecParameters& track, QByteArrayView extra)
{
    if (extra.isEmpty())
        return;
    track.extradata = static_cast<uint8_t*>(av_mallocz(size_t(extra.size()) + AV_INPUT_BUFFER_PADDING_SIZE));
    std::memcpy(track.extradata, extra.data(), size_t(extra.size()));
    track.extradata_size = int(extra.size());
}

// ---- H.264 parameter sets -------------------------------------------------------------------------
// ISO/IEC 14496-15: the configuration record of the container holds each set with a 2-byte length; a type
// carries the sets alone, first those of sequences, then those of pictures.

constexpr qsizetype recordHead = 6; // version, profile, compatibility, level, length size, count of sequence sets

QByteArray SetsOfRecord(QByteArrayView record)
{
    QByteArray sets;
    qsizetype at = recordHead - 1;
    for (int list = 0; list < 2 && at < record.size(); list++) {
        int count = uint8_t(record[at++]) & 0x1F;
        for (; count > 0 && at + 2 <= record.size(); count--) {
            const qsizetype size = 2 + (uint8_t(record[at]) << 8 | uint8_t(record[at + 1]));
            if (at + size > record.size())
                return sets;
            sets += record.sliced(at, size);
            at += size;
        }
    }
    return sets;
}

QByteArray RecordOfSets(QByteArrayView sets, const Mpeg2VideoInfo& info)
{
    constexpr int sequenceSet = 7;
    QByteArray lists[2];
    int counts[2] = {};
    for (qsizetype at = 0; at + 3 <= sets.size();) {
        const qsizetype size = 2 + (uint8_t(sets[at]) << 8 | uint8_t(sets[at + 1]));
        if (at + size > sets.size())
            break;
        const int list = (sets[at + 2] & 0x1F) == sequenceSet ? 0 : 1;
        lists[list] += sets.sliced(at, size);
        counts[list]++;
        at += size;
    }
    if (!counts[0])
        return {};
    QByteArray record;
    record += char(1);
    record += char(info.dwProfile);
    record += lists[0].size() > 4 ? lists[0][4] : char(0);
    record += char(info.dwLevel);
    record += char(0xFC | (std::clamp<uint32_t>(info.dwFlags, 1, 4) - 1));
    record += char(0xE0 | counts[0]);
    record += lists[0];
    record += char(counts[1]);
    record += lists[1];
    return record;
}

// ---- pictures -------------------------------------------------------------------------------------

AVRational FrameRateOf(const AVStream& stream)
{
    return stream.avg_frame_rate.num ? stream.avg_frame_rate : stream.r_frame_rate;
}

void FillHeader(VideoInfoHeader2& header, const AVStream& stream)
{
    const auto& track = *stream.codecpar;
    const AVRational rate = FrameRateOf(stream);
    header.rcSource = header.rcTarget = { 0, 0, track.width, track.height };
    header.dwBitRate = uint32_t(std::clamp<int64_t>(track.bit_rate, 0, UINT32_MAX));
    if (rate.num > 0 && rate.den > 0)
        header.AvgTimePerFrame = av_rescale(second, rate.den, rate.num);
    const AVRational pixel = stream.sample_aspect_ratio.num ? stream.sample_aspect_ratio : track.sample_aspect_ratio;
    AVRational aspect { track.width, track.height };
    if (pixel.num > 0 && pixel.den > 0)
        av_reduce(
            &aspect.num, &aspect.den, int64_t(track.width) * pixel.num, int64_t(track.height) * pixel.den, INT32_MAX);
    if (HoldsBothEyes(SideDataOf(stream, AV_PKT_DATA_STEREO3D)))
        aspect = ShapeForOneEye(aspect);
    header.dwPictAspectRatioX = uint32_t(aspect.num);
    header.dwPictAspectRatioY = uint32_t(aspect.den);
    const Colour colour = ColourFrom(track.color_space, track.color_range, track.color_trc, track.color_primaries);
    if (track.color_range != AVCOL_RANGE_UNSPECIFIED || track.color_space != AVCOL_SPC_UNSPECIFIED
        || colour.light != Colour::Light::Usual)
        header.dwControlFlags = ControlFlagsFor(colour);
    auto& bitmap = header.bmiHeader;
    bitmap.biSize = sizeof(BitmapInfoHeader);
    bitmap.biWidth = track.width;
    bitmap.biHeight = track.height;
    bitmap.biPlanes = 1;
    bitmap.biBitCount = uint16_t(track.bits_per_coded_sample ? track.bits_per_coded_sample : 24);
    bitmap.biSizeImage = uint32_t(track.width) * uint32_t(track.height) * 3;
}

MediaType MpegTwoType(const AVStream& stream, const Guid& subtype, uint32_t compression, QByteArrayView sequence)
{
    MediaType type = TypeWith<Mpeg2VideoInfo>(MEDIATYPE_Video, subtype, size_t(sequence.size()));
    auto& info = *type.Edit<Mpeg2VideoInfo>();
    FillHeader(info.hdr, stream);
    info.hdr.bmiHeader.biCompression = compression;
    info.cbSequenceHeader = uint32_t(sequence.size());
    info.dwProfile = uint32_t(std::max(stream.codecpar->profile, 0));
    info.dwLevel = uint32_t(std::max(stream.codecpar->level, 0));
    std::copy(sequence.begin(), sequence.end(), type.format.end() - sequence.size());
    return type;
}

MediaType PictureType(const AVStream& stream)
{
    const auto& track = *stream.codecpar;
    const auto extra = ExtraOf(track);
    if (track.codec_id == AV_CODEC_ID_MPEG2VIDEO)
        return MpegTwoType(stream, MEDIASUBTYPE_MPEG2_VIDEO, 0, extra);
    if (track.codec_id == AV_CODEC_ID_H264 && extra.size() > recordHead && extra[0] == 1) {
        MediaType type = MpegTwoType(stream, SubtypeOf("AVC1"), FourCC("AVC1"), SetsOfRecord(extra));
        auto& info = *type.Edit<Mpeg2VideoInfo>();
        info.dwProfile = uint8_t(extra[1]);
        info.dwLevel = uint8_t(extra[3]);
        info.dwFlags = (uint8_t(extra[4]) & 3) + 1; // bytes in the length of a unit
        return type;
    }
    // The codec's own data follow the bitmap header, and biSize counts them.
    const Guid subtype = track.codec_id == AV_CODEC_ID_MPEG1VIDEO ? MEDIASUBTYPE_MPEG1Payload
        : track.codec_id == AV_CODEC_ID_NONE                      ? SubtypeOf(track.codec_tag)
                                                                  : CodecSubtype(PictureTags(), track.codec_id);
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, subtype, size_t(extra.size()));
    auto& header = *type.Edit<VideoInfoHeader2>();
    FillHeader(header, stream);
    header.bmiHeader.biSize += uint32_t(extra.size());
    // Raw pictures are told apart by their own tag, or by having none.
    const bool isRaw = track.codec_id == AV_CODEC_ID_RAWVIDEO;
    header.bmiHeader.biCompression = track.codec_tag || isRaw ? track.codec_tag
        : IsCodeSubtype(subtype)                              ? subtype.a
                                                              : 0;
    std::copy(extra.begin(), extra.end(), type.format.end() - extra.size());
    return type;
}

uint32_t InCapitals(uint32_t code)
{
    uint32_t capitals = 0;
    for (int shift = 0; shift < 32; shift += 8)
        capitals |= uint32_t(av_toupper(int(code >> shift & 0xFF))) << shift;
    return capitals;
}

// Several codes stand for one codec ("XVID", "DX50"). The file's own comes second: other people's decoders may know
// only that.
std::vector<MediaType> PictureTypes(const AVStream& stream)
{
    std::vector<MediaType> types { PictureType(stream) };
    const Guid first = types.front().subtype;
    const uint32_t code = InCapitals(stream.codecpar->codec_tag);
    const AVCodecID codec = stream.codecpar->codec_id;
    if (IsCodeSubtype(first) && first.a != code && codec != AV_CODEC_ID_RAWVIDEO
        && CodecOfTag(PictureTags(), code) == codec) {
        types.push_back(types.front());
        types.back().subtype = SubtypeOf(code);
    }
    return types;
}

AVCodecID PictureCodecOf(const MediaType& type)
{
    if (IsNumbered(type.subtype, codecBase))
        return AVCodecID(type.subtype.a);
    if (type.subtype == MEDIASUBTYPE_MPEG2_VIDEO)
        return AV_CODEC_ID_MPEG2VIDEO;
    if (type.subtype == MEDIASUBTYPE_MPEG1Payload || type.subtype == MEDIASUBTYPE_MPEG1Packet)
        return AV_CODEC_ID_MPEG1VIDEO;
    if (PixelsOf(type) != AV_PIX_FMT_NONE)
        return AV_CODEC_ID_NONE;
    if (type.subtype == SubtypeOf("AVC1"))
        return AV_CODEC_ID_H264;
    if (type.subtype == SubtypeOf("s263")) // of 3GPP; in capitals it is Sorenson's
        return AV_CODEC_ID_H263;
    return CodecOfCode(type.subtype, PictureTags(), avformat_get_mov_video_tags());
}

QByteArray PictureExtraOf(const MediaType& type)
{
    const QByteArrayView block(type.format);
    if (const auto* info = type.As<Mpeg2VideoInfo>()) {
        const auto sequence = block.sliced(sizeof(Mpeg2VideoInfo));
        const auto sets = sequence.first(std::min<qsizetype>(sequence.size(), info->cbSequenceHeader));
        return type.subtype == SubtypeOf("AVC1") ? RecordOfSets(sets, *info) : sets.toByteArray();
    }
    if (const auto* info = type.As<Mpeg1VideoInfo>()) {
        const auto sequence = block.sliced(sizeof(Mpeg1VideoInfo));
        return sequence.first(std::min<qsizetype>(sequence.size(), info->cbSequenceHeader)).toByteArray();
    }
    return block.sliced(type.As<VideoInfoHeader2>() ? sizeof(VideoInfoHeader2) : sizeof(VideoInfoHeader)).toByteArray();
}

bool FillPicture(AVCodecParameters& track, const MediaType& type)
{
    const auto* bitmap = BitmapOf(type);
    if (!bitmap)
        return false;
    track.codec_type = AVMEDIA_TYPE_VIDEO;
    track.codec_id = PictureCodecOf(type);
    track.codec_tag = bitmap->biCompression;
    track.width = bitmap->biWidth;
    track.height = std::abs(bitmap->biHeight);
    track.bits_per_coded_sample = bitmap->biBitCount;
    const auto* mpeg = type.As<Mpeg2VideoInfo>();
    const auto* header = mpeg ? &mpeg->hdr : type.As<VideoInfoHeader2>();
    const QSize aspect = AspectOf(type);
    const QSize size = PictureSizeOf(type);
    if (header && header->dwPictAspectRatioX && !aspect.isEmpty() && !size.isEmpty()) { // else the codec says it
        av_reduce(&track.sample_aspect_ratio.num, &track.sample_aspect_ratio.den,
            int64_t(aspect.width()) * size.height(), int64_t(aspect.height()) * size.width(), 65535);
    }
    if (header && header->dwControlFlags) {
        track.color_space = SpaceOf(StatedColourOf(type)); // many films state the range alone
        track.color_range = RangeOf(StatedColourOf(type));
        track.color_trc = TransferOf(StatedColourOf(type));
        if (track.color_trc == AVCOL_TRC_UNSPECIFIED && StatedColourOf(type).matrix == Colour::Matrix::Bt2020)
            track.color_primaries = AVCOL_PRI_BT709; // else the matrix would speak for the primaries too
    }
    SetExtra(track, PictureExtraOf(type));
    return track.codec_id != AV_CODEC_ID_NONE;
}

// ---- sound ----------------------------------------------------------------------------------------

struct PlainSound {
    AVCodecID codec;
    int bits;
    bool isFloat;
};
constexpr PlainSound plainSounds[] = {
    { AV_CODEC_ID_PCM_U8, 8, false },
    { AV_CODEC_ID_PCM_S16LE, 16, false },
    { AV_CODEC_ID_PCM_S24LE, 24, false },
    { AV_CODEC_ID_PCM_S32LE, 32, false },
    { AV_CODEC_ID_PCM_F32LE, 32, true },
};

MediaType SoundTypeOf(const AVStream& stream)
{
    const auto& track = *stream.codecpar;
    const int channels = track.ch_layout.nb_channels;
    const uint32_t mask = track.ch_layout.order == AV_CHANNEL_ORDER_NATIVE ? uint32_t(track.ch_layout.u.mask) : 0;
    for (const auto& plain : plainSounds) {
        if (plain.codec == track.codec_id)
            return SoundType(channels, track.sample_rate, plain.bits, plain.isFloat, channels > 2 ? mask : 0);
    }
    const auto extra = ExtraOf(track);
    const Guid plainSubtype =
        track.codec_id == AV_CODEC_ID_NONE ? SubtypeOf(track.codec_tag) : CodecSubtype(SoundTags(), track.codec_id);
    // A core has more channels, a higher rate or all bits behind it.
    const bool isMoreThanCore = track.codec_id == AV_CODEC_ID_DTS && track.profile > AV_PROFILE_DTS;
    const Guid subtype = isMoreThanCore ? MEDIASUBTYPE_DTS_HD : plainSubtype;
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, subtype, size_t(extra.size()));
    auto& wave = *type.Edit<WaveFormat>();
    const bool isTag = IsCodeSubtype(plainSubtype) && plainSubtype.a <= UINT16_MAX; // else MP4's four letters
    wave.wFormatTag = isTag ? uint16_t(plainSubtype.a) : 0;
    wave.nChannels = uint16_t(channels);
    wave.nSamplesPerSec = uint32_t(track.sample_rate);
    wave.nAvgBytesPerSec = uint32_t(std::clamp<int64_t>(track.bit_rate / 8, 0, UINT32_MAX));
    wave.nBlockAlign = uint16_t(track.block_align);
    wave.wBitsPerSample = uint16_t(track.bits_per_coded_sample);
    wave.cbSize = uint16_t(std::min<qsizetype>(extra.size(), UINT16_MAX));
    std::copy(extra.begin(), extra.end(), type.format.end() - extra.size());
    return type;
}

AVCodecID SoundCodecOf(const MediaType& type, const WaveFormat& wave)
{
    if (IsNumbered(type.subtype, codecBase))
        return AVCodecID(type.subtype.a);
    if (type.subtype == MEDIASUBTYPE_DOLBY_AC3)
        return AV_CODEC_ID_AC3;
    if (type.subtype == MEDIASUBTYPE_DTS || type.subtype == MEDIASUBTYPE_DTS_HD)
        return AV_CODEC_ID_DTS;
    if (type.subtype == MEDIASUBTYPE_MPEG2_AUDIO)
        return AV_CODEC_ID_MP2;
    if (type.subtype == SubtypeOf("MP4A"))
        return AV_CODEC_ID_AAC;
    if (type.subtype == MEDIASUBTYPE_DVD_LPCM_AUDIO) // more bits come in groups, which nothing here can read
        return wave.wBitsPerSample == 16 ? AV_CODEC_ID_PCM_S16BE : AV_CODEC_ID_NONE;
    const int tag = WaveTagOf(type);
    for (const auto& plain : plainSounds) {
        if (tag == (plain.isFloat ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM) && plain.bits == wave.wBitsPerSample)
            return plain.codec;
    }
    if (type.subtype == MEDIASUBTYPE_PCM || type.subtype == MEDIASUBTYPE_IEEE_FLOAT) // the table knows one width only
        return tag == WAVE_FORMAT_IEEE_FLOAT && wave.wBitsPerSample == 64 ? AV_CODEC_ID_PCM_F64LE : AV_CODEC_ID_NONE;
    return CodecOfCode(type.subtype, SoundTags(), avformat_get_mov_audio_tags());
}

bool FillSound(AVCodecParameters& track, const MediaType& type)
{
    const auto* wave = type.As<WaveFormat>();
    if (!wave)
        return false;
    track.codec_type = AVMEDIA_TYPE_AUDIO;
    track.codec_id = SoundCodecOf(type, *wave);
    track.codec_tag = wave->wFormatTag;
    track.sample_rate = int(wave->nSamplesPerSec);
    track.bit_rate = int64_t(wave->nAvgBytesPerSec) * 8;
    track.block_align = wave->nBlockAlign;
    track.bits_per_coded_sample = wave->wBitsPerSample;
    av_channel_layout_default(&track.ch_layout, wave->nChannels);
    if (const uint32_t mask = ChannelMaskOf(type))
        av_channel_layout_from_mask(&track.ch_layout, mask);
    const bool isExtensible = wave->wFormatTag == WAVE_FORMAT_EXTENSIBLE;
    SetExtra(track, type.format.mid(isExtensible ? sizeof(WaveFormatExtensible) : sizeof(WaveFormat)));
    return track.codec_id != AV_CODEC_ID_NONE && wave->nChannels > 0;
}

// ---- codecs that nobody knows ---------------------------------------------------------------------
// They get a type all the same, so that a person can be told what is missing.

bool IsNamedByCode(const AVCodecParameters& track)
{
    return track.codec_tag && (track.codec_type == AVMEDIA_TYPE_VIDEO || track.sample_rate > 0);
}

// Nothing is left to describe but the word by which the container calls it.
std::vector<MediaType> WordedType(const AVStream& stream)
{
    const bool isPicture = stream.codecpar->codec_type == AVMEDIA_TYPE_VIDEO;
    const auto* word = av_dict_get(stream.metadata, codecWordKey, nullptr, 0);
    if (!word || (!isPicture && stream.codecpar->codec_type != AVMEDIA_TYPE_AUDIO))
        return {};
    return { { .major = isPicture ? MEDIATYPE_Video : MEDIATYPE_Audio,
        .subtype = codecBase,
        .formatType = FORMAT_None,
        .format = word->value } };
}

// ---- subtitles ------------------------------------------------------------------------------------

// Whose packets are what a published type says. Every other codec is named by its number, and has to be decoded.
constexpr struct {
    AVCodecID codec;
    Guid subtype;
} plainSubtitles[] = {
    { AV_CODEC_ID_SUBRIP, MEDIASUBTYPE_UTF8 },
    { AV_CODEC_ID_TEXT, MEDIASUBTYPE_UTF8 },
    { AV_CODEC_ID_MOV_TEXT, MEDIASUBTYPE_UTF8 }, // see MakePlainText
    { AV_CODEC_ID_SSA, MEDIASUBTYPE_ASS },
    { AV_CODEC_ID_ASS, MEDIASUBTYPE_ASS },
    { AV_CODEC_ID_DVD_SUBTITLE, MEDIASUBTYPE_VOBSUB },
};

MediaType SubtitleType(const AVStream& stream)
{
    const auto& track = *stream.codecpar;
    Guid subtype = SubtypeOfCodec(track.codec_id);
    for (const auto& plain : plainSubtitles) {
        if (plain.codec == track.codec_id)
            subtype = plain.subtype;
    }
    const auto text = [&](const char* key) {
        const auto* entry = av_dict_get(stream.metadata, key, nullptr, 0);
        return QString::fromUtf8(entry ? entry->value : "");
    };
    return SubtitleTypeOf(subtype, { text("title"), text("language"), FlagsOf(stream) }, ExtraOf(track));
}

bool FillSubtitles(AVCodecParameters& track, const MediaType& type)
{
    if (!IsNumbered(type.subtype, codecBase))
        return false;
    track.codec_type = AVMEDIA_TYPE_SUBTITLE;
    track.codec_id = AVCodecID(type.subtype.a);
    if (const auto* info = type.As<SubtitleInfo>())
        SetExtra(track, type.format.mid(info->dwOffset));
    return track.codec_id != AV_CODEC_ID_NONE;
}

// ---- uncompressed pictures ------------------------------------------------------------------------

struct PixelName {
    Guid subtype;
    AVPixelFormat format;
};
constexpr PixelName pixelNames[] = {
    { MEDIASUBTYPE_YV12, AV_PIX_FMT_YUV420P }, // the planes of the two colours are exchanged
    { MEDIASUBTYPE_IYUV, AV_PIX_FMT_YUV420P },
    { MEDIASUBTYPE_I420, AV_PIX_FMT_YUV420P },
    { MEDIASUBTYPE_NV12, AV_PIX_FMT_NV12 },
    { MEDIASUBTYPE_YUY2, AV_PIX_FMT_YUYV422 },
    { MEDIASUBTYPE_UYVY, AV_PIX_FMT_UYVY422 },
    { MEDIASUBTYPE_YVYU, AV_PIX_FMT_YVYU422 },
    { MEDIASUBTYPE_RGB32, AV_PIX_FMT_BGR0 },
    { MEDIASUBTYPE_ARGB32, AV_PIX_FMT_BGR0 }, // nobody looks through a film
    { MEDIASUBTYPE_RGB24, AV_PIX_FMT_BGR24 },
    { MEDIASUBTYPE_RGB565, AV_PIX_FMT_RGB565LE },
    { MEDIASUBTYPE_RGB555, AV_PIX_FMT_RGB555LE },
};

constexpr struct {
    AVColorSpace space;
    Colour::Matrix matrix;
} spaces[] = {
    { AVCOL_SPC_BT709, Colour::Matrix::Bt709 },
    { AVCOL_SPC_SMPTE170M, Colour::Matrix::Bt601 },
    { AVCOL_SPC_BT470BG, Colour::Matrix::Bt601 },
    { AVCOL_SPC_SMPTE240M, Colour::Matrix::Smpte240 },
    { AVCOL_SPC_BT2020_NCL, Colour::Matrix::Bt2020 },
    { AVCOL_SPC_BT2020_CL, Colour::Matrix::Bt2020 },
};

} // namespace

TrackFlags FlagsOf(const AVStream& stream)
{
    const auto has = [&](int flag) { return (stream.disposition & flag) != 0; };
    const bool isSubtitle = stream.codecpar->codec_type == AVMEDIA_TYPE_SUBTITLE; // some writers flag all sound
    const AVDictionaryEntry* const about = av_dict_get(stream.metadata, "comment", nullptr, 0);
    const bool isFront = has(AV_DISPOSITION_ATTACHED_PIC) && about && !std::strcmp(about->value, "Cover (front)");
    return { has(AV_DISPOSITION_DEFAULT) || isFront, isSubtitle && has(AV_DISPOSITION_FORCED),
        has(AV_DISPOSITION_COMMENT), has(AV_DISPOSITION_ATTACHED_PIC) };
}

MediaType SubtitleTypeOf(const Guid& subtype, const TrackFacts& track, QByteArrayView header)
{
    MediaType type = TypeWith<SubtitleTrackInfo>(MEDIATYPE_Subtitle, subtype);
    auto& [info, tag, flags] = *type.Edit<SubtitleTrackInfo>();
    info.dwOffset = sizeof(SubtitleTrackInfo);
    const QByteArray language = track.language.toLatin1();
    std::ranges::copy(language.first(std::min<qsizetype>(language.size(), 3)), info.IsoLang);
    std::ranges::copy(language.first(std::min<qsizetype>(language.size(), sizeof tag - 1)), tag);
    flags = track.flags;
    for (qsizetype i = 0; i < std::min<qsizetype>(track.title.size(), 255); i++)
        info.TrackName[i] = track.title[i].unicode();
    type.format += header;
    return type;
}

QByteArray ParameterSetsOf(QByteArrayView record) { return SetsOfRecord(record); }

bool HasDecoder(const MediaType& type)
{
    const auto track = ParametersOf(type);
    return track && avcodec_find_decoder(track->codec_id);
}

QString CodecNameOf(const MediaType& type)
{
    if (type.subtype == codecBase)
        return QString::fromLatin1(type.format);
    const auto track = ParametersOf(type);
    if (const auto* codec = track ? avcodec_descriptor_get(track->codec_id) : nullptr)
        return QString::fromUtf8(codec->long_name ? codec->long_name : codec->name);
    char text[AV_FOURCC_MAX_STRING_SIZE];
    return IsCodeSubtype(type.subtype) && type.subtype.a > UINT16_MAX
        ? QString::fromLatin1(av_fourcc_make_string(text, type.subtype.a))
        : "0x" + QString::number(type.subtype.a, 16);
}

bool HoldsBothEyes(std::span<const uint8_t> stereo)
{
    if (stereo.empty())
        return false;
    const auto type = reinterpret_cast<const AVStereo3D*>(stereo.data())->type;
    return type == AV_STEREO3D_SIDEBYSIDE || type == AV_STEREO3D_SIDEBYSIDE_QUINCUNX || type == AV_STEREO3D_TOPBOTTOM
        || type == AV_STEREO3D_LINES || type == AV_STEREO3D_COLUMNS;
}

AVRational ShapeForOneEye(AVRational aspect)
{
    constexpr AVRational narrowest { 5, 4 }, tooWide { 5, 2 }, half { 1, 2 }, twice { 2, 1 };
    if (aspect.num <= 0 || aspect.den <= 0)
        return aspect;
    while (av_cmp_q(aspect, tooWide) >= 0)
        aspect = av_mul_q(aspect, half);
    while (av_cmp_q(aspect, narrowest) < 0)
        aspect = av_mul_q(aspect, twice);
    return aspect;
}

Colour ColourFrom(
    AVColorSpace space, AVColorRange range, AVColorTransferCharacteristic transfer, AVColorPrimaries primaries)
{
    const bool isWide = primaries == AVCOL_PRI_UNSPECIFIED
        ? space == AVCOL_SPC_BT2020_NCL || space == AVCOL_SPC_BT2020_CL || transfer == AVCOL_TRC_BT2020_10
        : primaries == AVCOL_PRI_BT2020;
    Colour colour;
    colour.fullRange = range == AVCOL_RANGE_JPEG;
    colour.light = transfer == AVCOL_TRC_SMPTE2084 ? Colour::Light::Pq
        : transfer == AVCOL_TRC_ARIB_STD_B67       ? Colour::Light::Hlg
        : isWide                                   ? Colour::Light::Wide
                                                   : Colour::Light::Usual;
    for (const auto& one : spaces) {
        if (one.space == space)
            colour.matrix = one.matrix;
    }
    return colour;
}

AVColorSpace SpaceOf(const Colour& colour)
{
    for (const auto& one : spaces) {
        if (one.matrix == colour.matrix)
            return one.space;
    }
    return AVCOL_SPC_UNSPECIFIED;
}

AVColorRange RangeOf(const Colour& colour) { return colour.fullRange ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG; }

AVColorTransferCharacteristic TransferOf(const Colour& colour)
{
    switch (colour.light) {
    case Colour::Light::Wide:
        return AVCOL_TRC_BT2020_10;
    case Colour::Light::Pq:
        return AVCOL_TRC_SMPTE2084;
    case Colour::Light::Hlg:
        return AVCOL_TRC_ARIB_STD_B67;
    default:
        return AVCOL_TRC_UNSPECIFIED;
    }
}

std::vector<MediaType> TypesOf(const AVStream& stream)
{
    const auto& track = *stream.codecpar;
    if (track.codec_id == AV_CODEC_ID_NONE && track.codec_type != AVMEDIA_TYPE_SUBTITLE && !IsNamedByCode(track))
        return WordedType(stream);
    switch (track.codec_type) {
    case AVMEDIA_TYPE_VIDEO:
        return PictureTypes(stream);
    case AVMEDIA_TYPE_AUDIO:
        return { SoundTypeOf(stream) };
    case AVMEDIA_TYPE_SUBTITLE:
        return { SubtitleType(stream) };
    default:
        return {};
    }
}

ParametersPtr ParametersOf(const MediaType& type)
{
    ParametersPtr track(avcodec_parameters_alloc());
    const bool isKnown = type.major == MEDIATYPE_Video ? FillPicture(*track, type)
        : type.major == MEDIATYPE_Audio                ? FillSound(*track, type)
        : type.major == MEDIATYPE_Subtitle             ? FillSubtitles(*track, type)
                                                       : false;
    return FillPrivate(*track, type) || isKnown ? std::move(track) : nullptr;
}

QByteArray PaletteOf(const AVCodecParameters& track)
{
    const int bits = track.bits_per_coded_sample;
    if (bits < 1 || bits > 8)
        return {};
    const QByteArrayView extra = ExtraOf(track);
    QByteArray palette = extra.last(std::min<qsizetype>(4 << bits, extra.size() & ~3)).toByteArray();
    for (qsizetype alpha = 3; alpha < palette.size(); alpha += 4)
        palette[alpha] = '\xFF';
    return palette.isEmpty() ? palette : palette.leftJustified(AVPALETTE_SIZE, '\0');
}

Guid SubtypeOfPixels(AVPixelFormat format) { return Numbered(pixelBase, uint32_t(format)); }

AVPixelFormat PixelsOf(const MediaType& type)
{
    if (type.major != MEDIATYPE_Video)
        return AV_PIX_FMT_NONE;
    if (IsNumbered(type.subtype, pixelBase))
        return AVPixelFormat(type.subtype.a);
    for (const auto& name : pixelNames) {
        if (name.subtype == type.subtype)
            return name.format;
    }
    return AV_PIX_FMT_NONE;
}

CodecPtr OpenDecoder(const AVCodecParameters& track, int threads, const std::function<void(AVCodecContext&)>& adjust)
{
    const AVCodec* decoder = avcodec_find_decoder(track.codec_id);
    CodecPtr codec(decoder ? avcodec_alloc_context3(decoder) : nullptr);
    if (!codec || avcodec_parameters_to_context(codec.get(), &track) < 0)
        return nullptr;
    codec->thread_count = threads;
    codec->pkt_timebase = graphTime;
    if (adjust)
        adjust(*codec);
    return avcodec_open2(codec.get(), decoder, nullptr) < 0 ? nullptr : std::move(codec);
}
