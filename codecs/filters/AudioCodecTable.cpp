#include "codecs/filters/AudioCodecTable.h"

#include "codecs/filters/AudioCodecOptions.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

using O = TAudioCodecOptions;
using TSwitch = TOption<bool> O::*;

struct TCodecRow {
    uint32_t Tag; // as wave files name it
    AVCodecID Codec;
    int CodecId;
    TSwitch IsOn;       // null: always
    TSwitch OwnLibrary; // null: the only one that there is
    const char* Name;
    bool ForReserve = false; // only where every codec is taken
};

// The first row of a codec serves all tags that have no row of their own.
// clang-format off
constexpr TCodecRow rows[] = {
    { 0x0160, AV_CODEC_ID_WMAV1,           audioWma1,         &O::CodecOLDWMA,    &O::CodecOLDWMADLL,    "Old WMA" },
    { 0x0161, AV_CODEC_ID_WMAV2,           audioWma2,         &O::CodecWMA789,    &O::CodecWMA789DLL,    "WMA7,8,9" },
    { 0x0162, AV_CODEC_ID_WMAPRO,          audioWma2,         &O::CodecWMA789,    &O::CodecWMA789DLL,    "WMA7,8,9" },
    { 0x0050, AV_CODEC_ID_MP2,             audioMpeg,         &O::CodecMPG2,      &O::CodecMPG2MAD,      "MP2 Audio" },
    { 0x0050, AV_CODEC_ID_MP1,             audioMpeg,         &O::CodecMPG2,      &O::CodecMPG2MAD,      "MP2 Audio" },
    { 0x0055, AV_CODEC_ID_MP3,             audioMpeg,         &O::CodecMPG3,      &O::CodecMPG3MAD,      "MP3 Audio" },
    { 0x2000, AV_CODEC_ID_AC3,             audioAc3,          &O::CodecA52,       &O::CodecA52DLL,       "AC3(Dolby Digital)" },
    { 0x3444, AV_CODEC_ID_AC3,             audioAc3,          nullptr,            &O::CodecA52DLL,       "AC3(Dolby Digital)" },
    { 0x2001, AV_CODEC_ID_DTS,             audioDts,          &O::CodecDTS,       &O::CodecDTSDLL,       "DTS(Digital Theater Systems)" },
    { 0x0008, AV_CODEC_ID_DTS,             audioDts,          &O::CodecDTS,       &O::CodecDTSDLL,       "DTS(Digital Theater Systems)" },
    { 0x2004, AV_CODEC_ID_COOK,            audioCook,         &O::CodecRealAudio, nullptr,               "COOK" },
    { 0x00FF, AV_CODEC_ID_AAC,             audioAac,          &O::CodecAAC,       &O::CodecAACReal,      "AAC 2" },
    { 0xAAC0, AV_CODEC_ID_AAC,             audioAac,          &O::CodecAAC,       &O::CodecAACReal,      "AAC 1" },
    { 0xF1AC, AV_CODEC_ID_FLAC,            audioFlac,         &O::CodecFLAC,      nullptr,               "FLAC" },
    { 0x77A1, AV_CODEC_ID_TTA,             audioTta,          &O::CodecTTA,       nullptr,               "TTA" },
    { 0x00FE, AV_CODEC_ID_AMR_NB,          audioAmrNarrow,    &O::CodecAMR,       nullptr,               "AMR_NB" },
    { 0x00FD, AV_CODEC_ID_AMR_WB,          audioAmrWide,      &O::CodecAMR,       nullptr,               "AMR_WB" },
    { 0x5756, AV_CODEC_ID_WAVPACK,         audioWavPack,      &O::CodecWavePack,  nullptr,               "Wave Pack" },
    { 0x566F, AV_CODEC_ID_VORBIS,          audioVorbis,       &O::CodecOggVorbis, &O::CodecOggLibavcodec, "Vorbis in WaveFormatEx(ACM)" },
    { 0x4D41, AV_CODEC_ID_ADPCM_IMA_AMV,   audioAmv,          nullptr,            nullptr,               "AMV" },
    { 0x0270, AV_CODEC_ID_ATRAC3,          audioAtrac3,       nullptr,            nullptr,               "ATRAC3" },
    { 0x1261, AV_CODEC_ID_ALAC,            audioAlac,         nullptr,            nullptr,               "ALAC" },
    { 0x5F41, AV_CODEC_ID_ALAC,            audioAlac,         nullptr,            nullptr,               "ALAC" },
    { 0x6D69, AV_CODEC_ID_ADPCM_IMA_QT,    audioImaQuickTime, nullptr,            nullptr,               "QT IMA4" },
    { 0x6C75, AV_CODEC_ID_PCM_MULAW,       audioMuLaw,        nullptr,            nullptr,               "QT MULAW" },
    { 0x0007, AV_CODEC_ID_PCM_MULAW,       audioMuLaw,        nullptr,            nullptr,               "QT MULAW" },
    { 0x6C61, AV_CODEC_ID_PCM_ALAW,        audioALaw,         nullptr,            nullptr,               "QT ALAW" },
    { 0x4451, AV_CODEC_ID_QDM2,            audioQDesign,      nullptr,            nullptr,               "QT QDM2" },
    { 0x5F51, AV_CODEC_ID_QDMC,            audioQDesign,      nullptr,            nullptr,               "QT QDMC" },
    { 0x6351, AV_CODEC_ID_QCELP,           audioQcelp,        nullptr,            nullptr,               "QT QCLEP" },
    { 0x7173, AV_CODEC_ID_QCELP,           audioQcelp,        nullptr,            nullptr,               "QCLEP" },
    { 0x1262, AV_CODEC_ID_MACE3,           audioMace3,        nullptr,            nullptr,               "QT MAC3" },
    { 0x1263, AV_CODEC_ID_MACE6,           audioMace6,        nullptr,            nullptr,               "QT MAC6" },
    { 0x1264, AV_CODEC_ID_GSM,             audioGsmQuickTime, nullptr,            nullptr,               "QT GSM" },
    { 0x6573, AV_CODEC_ID_EVRC,            audioEvrc,         nullptr,            nullptr,               "EVRC" },
    { 0xF17B, AV_CODEC_ID_ADPCM_SWF,       audioFlashAdpcm,   nullptr,            nullptr,               "SWF ADPCM" },
    { 0xABFD, AV_CODEC_ID_NELLYMOSER,      audioNellymoser,   nullptr,            nullptr,               "NellyMoser" },
    { 0x0002, AV_CODEC_ID_ADPCM_MS,        audioMsAdpcm,      nullptr,            nullptr,               "MS ADPCM" },
    { 0x0062, AV_CODEC_ID_ADPCM_IMA_DK3,   audioImaDk3,       nullptr,            nullptr,               "IMA_DK3" },
    { 0x0011, AV_CODEC_ID_ADPCM_IMA_WAV,   audioImaWav,       nullptr,            nullptr,               "IMA_WAV" },
    { 0x0061, AV_CODEC_ID_ADPCM_IMA_DK4,   audioImaDk4,       nullptr,            nullptr,               "IMA_DK4" },
    { 0x0045, AV_CODEC_ID_ADPCM_G726,      audioG726,         nullptr,            nullptr,               "G726", true },
    { 0x2002, AV_CODEC_ID_RA_144,           audioReal144,      nullptr,            nullptr,               "Real Audio" },
    { 0x2003, AV_CODEC_ID_RA_288,           audioReal288,      nullptr,            nullptr,               "Real Audio" },
    { 0x0000, AV_CODEC_ID_EAC3,            audioBroadcast,    nullptr,            nullptr,               "E-AC-3" },
    { 0x1602, AV_CODEC_ID_AAC_LATM,        audioBroadcast,    nullptr,            nullptr,               "AAC (LATM)" },
};

constexpr struct {
    TBitRate Depth;
    int CodecId;
    TSwitch IsOn;
    const char* Name;
} rawRows[] = {
    { br8BitInteger,  audioRaw8,     &O::Codec8PCM,     "8-Bits Raw PCM" },
    { br16BitInteger, audioRaw16,    &O::Codec16PCM,    "16-Bits Raw PCM" },
    { br24BitInteger, audioRaw24,    &O::Codec24PCM,    "24-Bits Raw PCM" },
    { br32BitInteger, audioRaw32,    &O::Codec32PCM,    "32-Bits Raw PCM" },
    { br32BitFloat,   audioRawFloat, &O::CodecFloatPCM, "Float(32)-Bits Raw PCM" },
};

// Interleaved, as RealMedia has them; their wrapper puts them in order. The first two are always decoded here.
constexpr uint32_t realCodes[] = { FourCC("14_4"), FourCC("28_8"), FourCC("ATRC"), FourCC("COOK"), FourCC("SIPR"),
    FourCC("RAAC"), FourCC("RACP") };
// clang-format on

constexpr int mostChannels = 6;

TAudioCodecChoice ChooseRaw(const TSoundFormat& format, const TAudioCodecRules& rules)
{
    for (const auto& row : rawRows) {
        const bool isLossless = row.Depth <= br16BitInteger; // a running connection would cut the others
        const bool isOn = !rules.IsReserve && rules.Options.*row.IsOn;
        if (row.Depth == format.Depth && format.Channels <= mostChannels && (isOn || (rules.IsLive && isLossless)))
            return { row.CodecId, false, QString::fromLatin1(row.Name) };
    }
    return {};
}

const TCodecRow* FindRow(AVCodecID codec, uint32_t tag)
{
    const TCodecRow* first = nullptr;
    for (const TCodecRow& row : rows) {
        if (codec != AV_CODEC_ID_NONE && row.Codec != codec)
            continue;
        if (row.Tag == tag)
            return &row;
        if (codec != AV_CODEC_ID_NONE && !first)
            first = &row;
    }
    return first;
}

// Deep sound has more than 16 bits. Where the track doesn't say so, its header does, which the codec reads when it
// opens.
bool IsLosslessAndDeep(const AVCodecParameters& track)
{
    const AVCodecDescriptor* about = avcodec_descriptor_get(track.codec_id);
    if (!about || !(about->props & AV_CODEC_PROP_LOSSLESS) || track.codec_id == AV_CODEC_ID_DTS)
        return false;
    const CodecPtr codec = OpenDecoder(track);
    return track.bits_per_coded_sample > 16
        || (codec && av_get_packed_sample_fmt(codec->sample_fmt) == AV_SAMPLE_FMT_S32);
}

} // namespace

std::optional<TLpcmFormat> LpcmFormatOf(const MediaType& type)
{
    const auto* wave = type.As<WaveFormat>();
    if (!wave || wave->nChannels < 1 || wave->nChannels > mostChannels || int(wave->nSamplesPerSec) <= 0)
        return {};
    const int bits = wave->wBitsPerSample;
    if (bits != 16 && bits != 20 && bits != 24)
        return {};
    const TBitRate depth = bits == 16 ? br16BitInteger : br24BitInteger;
    return TLpcmFormat { bits, { int(wave->nSamplesPerSec), wave->nChannels, depth } };
}

MediaType Unwrapped(MediaType type)
{
    type.major = MEDIATYPE_Audio;
    return type;
}

TAudioCodecChoice ChooseAudioCodec(const MediaType& offered, const TAudioCodecRules& rules)
{
    const MediaType type = Unwrapped(offered);
    const TAudioCodecOptions& options = rules.Options;
    const auto isOn = [&](TSwitch option) {
        return !option || rules.IsLive || rules.IsReserve || bool(options.*option);
    };
    const TAudioCodecInfo info = GetAudioCodecInfo(offered); // empty: it is no sound
    if (info.TagText.isEmpty() || type.format.isEmpty())
        return {};
    if (type.subtype == MEDIASUBTYPE_DVD_LPCM_AUDIO)
        return isOn(&O::CodecMPEG2LPCM) && LpcmFormatOf(type) ? TAudioCodecChoice { audioLpcm, false, "LPCM" }
                                                              : TAudioCodecChoice {};
    if (type.formatType == FORMAT_VorbisFormat2 || type.formatType == FORMAT_VorbisFormatIllustrated) {
        if (!isOn(&O::CodecOggVorbis) || uint8_t(type.format[0]) > mostChannels)
            return {};
        return { audioVorbis, options.CodecOggLibavcodec, "Vorbis in VorbisFormat" };
    }
    if (const auto raw = SoundFormatOf(type); raw && IsRawAudioType(type))
        return rules.RefusesPlain ? TAudioCodecChoice {} : ChooseRaw(*raw, rules);
    if (type.subtype == MEDIASUBTYPE_DTS_HD && !rules.PassesDts)
        return {};
    if (const auto real = std::ranges::find(realCodes, type.subtype.a);
        IsCodeSubtype(type.subtype) && real != std::end(realCodes)) {
        const bool isAlways = real < realCodes + 2;
        return isAlways || isOn(&O::CodecRealAudio) ? TAudioCodecChoice { audioReal, true, "Real Audio" }
                                                    : TAudioCodecChoice {};
    }

    // The subtype names the codec; the tag is the container's, and only counts where nobody knows the subtype.
    const ParametersPtr track = ParametersOf(type);
    const TCodecRow* row = FindRow(track ? track->codec_id : AV_CODEC_ID_NONE, info.TagText.toUInt(nullptr, 16));
    if (!row || !isOn(row->IsOn) || (row->ForReserve && !rules.IsReserve && !rules.IsLive))
        return {};
    if (row->Codec == AV_CODEC_ID_WMAPRO && !options.CodecWMA789DLL)
        return {};
    if (row->CodecId == audioBroadcast && !rules.IsNextChannel)
        return {};
    if (track && (track->ch_layout.nb_channels > mostChannels || IsLosslessAndDeep(*track)))
        return {};
    return { row->CodecId, !row->OwnLibrary || options.*row->OwnLibrary, QString::fromLatin1(row->Name) };
}

std::unique_ptr<TBaseAudioCodec> OpenAudioCodec(const TAudioCodecChoice& choice, const MediaType& type)
{
    static constexpr struct {
        int CodecId; // 0: any
        TAudioWrapper Wrapper;
        bool IsOwnLibrary = false;
        int PassedId = 0; // 0: as it is
    } candidates[] = {
        { audioCook, TAudioWrapper::RealAudio },
        { audioReal, TAudioWrapper::RealAudio },
        { audioQDesign, TAudioWrapper::QuickTime },
        { audioQcelp, TAudioWrapper::QuickTime },
        { audioEvrc, TAudioWrapper::Evrc },
        { audioAac, TAudioWrapper::RealAac, true },
        { audioAac, TAudioWrapper::Faad },
        { audioVorbis, TAudioWrapper::Vorbis, true },
        { audioMpeg, TAudioWrapper::LibMad, true },
        { audioWma1, TAudioWrapper::Wma9, true },
        { audioWma2, TAudioWrapper::Wma9, true },
        { audioDts, TAudioWrapper::LibDts, true },
        { audioAc3, TAudioWrapper::Mplayer, true },
        { audioQcelp, TAudioWrapper::Qcelp },
        { audioMpeg, TAudioWrapper::LibAVCodec, false, audioMpegLibrary },
        { 0, TAudioWrapper::LibAVCodec },
        { 0, TAudioWrapper::Mplayer },
        { audioImaQuickTime, TAudioWrapper::Adpcm },
    };
    for (const auto& candidate : candidates) {
        if ((candidate.CodecId && candidate.CodecId != choice.CodecId)
            || (candidate.IsOwnLibrary && !choice.UsesOwnLibrary))
            continue;
        auto codec = MakeAudioCodec(candidate.Wrapper);
        if (codec && codec->Open(candidate.PassedId ? candidate.PassedId : choice.CodecId, type))
            return codec;
    }
    return nullptr;
}
