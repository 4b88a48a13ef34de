// For each kind of container and codec: which filter is tried, by the choice that a person has made for it.
#include "engine/builder/Candidates.h"

#include "engine/builder/CodecCategories.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"

namespace {

using TTypes = std::vector<TypePair>;
using O = TGraphOptions;

// ---- columns of the table -------------------------------------------------------------------------

// The number that a person has chosen; without an option it is 0.
struct TChoice {
    TOption<int> O::*Option = nullptr;
    TOption<int> O::*OfDVD = nullptr; // there in its place

    int In(const O& options, bool isDVD) const
    {
        const auto option = isDVD && OfDVD ? OfDVD : Option;
        return option ? int(options.*option) : 0;
    }
};

enum TOrigin {
    Own,
    Module,    // of another platform: nobody has it here, but settings from there may name it
    System,    // a certain filter of the machine
    AnySystem, // its best one for the stream
    Listed,    // an entry of the person's own list: the first for this number, the second for the next ...
};

struct TRank {
    int64_t Merit = 0; // 0: not now
    const char* Mark = "";
};
struct TSetUp {
    const TGraphItem& Item;
    const O& Options;
};
using TRankOf = TRank (*)(const TSetUp&);

constexpr TRank reserve { MeritLow, "(low merit)" };

template <int order> TRank Top(const TSetUp&) { return { MeritTop(order) }; }
template <int order> TRank Low(const TSetUp&) { return { MeritLow + order }; }
template <auto option> TRank If(const TSetUp& setUp) { return { setUp.Options.*option ? MeritTop(0) : MeritLow }; }

template <TContainerKind kind, int order = 0> TRank For(const TSetUp& setUp)
{
    const TContainerKind found = KindOf(setUp.Item.Container);
    const bool isLikely = found == kind || found == TContainerKind::Unknown
        || (kind == TContainerKind::Ogg && setUp.Item.FileName.contains(u"BUGS://", Qt::CaseInsensitive));
    return { (isLikely ? MeritTop(0) : MeritNormal) + order };
}

// The same splitters read the streams of MPEG-1 and of MPEG-2. What is chosen for one kind doesn't count for the other.
template <TRankOf rank> TRank UnlessMpeg1(const TSetUp& setUp)
{
    const TContainerCode code = setUp.Item.Container;
    return code == TContainerCode::SystemStream || code == TContainerCode::VideoCd ? TRank() : rank(setUp);
}
template <TRankOf rank> TRank UnlessMpeg2(const TSetUp& setUp)
{
    return setUp.Item.Container == TContainerCode::ProgramStream ? TRank() : rank(setUp);
}

bool PrefersOwn(const TSetUp& setUp) { return setUp.Options.UseCodecMode == O::OwnFirst; }
TRank Decoder(const TSetUp& setUp) { return PrefersOwn(setUp) ? TRank { MeritTop(0) } : reserve; }

// A DVD has its own choices for these.
template <TRankOf rank> TRank NoDVD(const TSetUp& setUp) { return setUp.Item.IsDVD ? TRank() : rank(setUp); }

// What a stream is offered as.
struct TStreams {
    TTypes Types;
    int Category = -1;
};

TTypes operator+(TTypes types, const TTypes& more)
{
    types.insert(types.end(), more.begin(), more.end());
    return types;
}
const TTypes anyStream { { MEDIATYPE_Stream, GUID_NULL } };

TStreams Of(TCodecCategory category) { return { CodecMediaTypes(category), category }; }
TStreams In(TCodecCategory container) { return { CodecMediaTypes(container) + anyStream, container }; }
TStreams In(std::initializer_list<Guid> containers)
{
    TStreams streams;
    for (const Guid& container : containers)
        streams.Types.push_back({ MEDIATYPE_Stream, container });
    streams.Types.push_back(anyStream.front());
    return streams;
}
TStreams Coded(const Guid& major, std::initializer_list<uint32_t> codes)
{
    TStreams streams;
    for (const uint32_t code : codes)
        streams.Types.push_back({ major, SubtypeOf(code) });
    return streams;
}
TStreams Packed(uint32_t waveTag)
{
    const Guid subtype = SubtypeOf(waveTag);
    return { { { MEDIATYPE_DVD_ENCRYPTED_PACK, subtype }, { MEDIATYPE_MPEG2_PACK, subtype },
        { MEDIATYPE_MPEG2_PES, subtype }, { MEDIATYPE_Audio, subtype } } };
}
TStreams OrAny(TStreams streams) { return { streams.Types + anyStream }; }

// ---- the table ------------------------------------------------------------------------------------

struct TRow {
    TChoice Choice;
    int Number; // by which it is chosen
    TOrigin Origin;
    const char* Name;
    Guid ClassID;
    TRankOf Rank;
    TStreams Streams;
};

// Modules that serve several streams.
constexpr Guid mpegModule = "{DC257063-045F-4BE2-BD5B-E12279C464F0}"_guid;
constexpr Guid mpegAudioModule = "{0E9D4BF7-CBCB-46C7-BD80-4EF223A3DC2B}"_guid;
constexpr Guid videoModule = "{39F498AF-1A09-4275-B193-673B0BA3D478}"_guid;
constexpr Guid soundModule = "{3D446B6F-71DE-4437-BE15-8CE47174340F}"_guid;
constexpr Guid ac3Module = "{A753A1EC-973E-4718-AF8E-A3F554D45C44}"_guid;

// The names under which machines have splitters and decoders of their own.
constexpr Guid systemMpeg1Splitter = "{336475D0-942A-11CE-A870-00AA002FEAB5}"_guid;
constexpr Guid systemMpeg2Splitter = "{3AE86B20-7BE8-11D1-ABE6-00A0C905F375}"_guid;
constexpr Guid systemMpegVideo = "{FEB50740-7BEF-11CE-9BD9-0000E202599C}"_guid;
constexpr Guid systemMpegAudio = "{4A2286E0-7BEF-11CE-9BD9-0000E202599C}"_guid;
constexpr Guid systemMP3 = "{38BE3000-DBF4-11D0-860E-00A024CFEF6D}"_guid;

constexpr TChoice mpeg2Video { &O::ExtCodecMPEG2Video, &O::DVDVideoDecoder };
constexpr TChoice mpeg2Audio { &O::ExtCodecMPEG2Audio, &O::DVDAudioMP2Decoder };
constexpr TChoice ac3Audio { &O::ExtCodecAC3, &O::DVDAudioAC3Decoder };
constexpr TChoice dtsAudio { &O::ExtCodecDTS, &O::DVDAudioDTSDecoder };
constexpr TChoice lpcmAudio { &O::ExtCodecLPCM, &O::DVDAudioLPCMDecoder };

constexpr uint32_t ac3InAvi = 0x2000, dtsInAvi = 0x2001;

TRank AviSoundTransform(const TSetUp& setUp)
{
    if (setUp.Item.IsTelevision) // it keeps to one codec, and the next channel may have another
        return {};
    return setUp.Options.UseAVI2DTSAC3 && PrefersOwn(setUp) ? TRank { MeritToInt64(0x680000) + 1 } : reserve;
}
TRank SpareMP3(const TSetUp& setUp) { return setUp.Options.ExtMP3Splitter > 0 ? reserve : TRank(); }
TRank SpareAvi(const TSetUp& setUp)
{
    const TContainerKind kind = KindOf(setUp.Item.Container);
    return kind == TContainerKind::Avi || kind == TContainerKind::Unknown ? reserve : TRank();
}
TRank SpareVideo(const TSetUp& setUp) { return PrefersOwn(setUp) ? TRank { MeritLow + 1 } : TRank(); }
TRank OggSound(const TSetUp& setUp)
{
    return setUp.Options.UseOGGSource ? For<TContainerKind::Ogg, 1>(setUp) : TRank();
}

const std::vector<TRow>& Rows()
{
    constexpr auto mpeg = TContainerKind::Mpeg;
    constexpr auto mp4 = TContainerKind::Mp4;
    constexpr auto ogg = TContainerKind::Ogg;
    constexpr TRankOf mpeg1 = UnlessMpeg2<Top<0>>;
    constexpr TRankOf mpeg2 = UnlessMpeg1<For<mpeg>>;
    // clang-format off
    static const std::vector<TRow> rows {
        { { &O::MPEG2SeekFix },   0, Own,       "VTL MPEG2(PS) Splitter",    CLSID_ProgramStreamParser,   mpeg2,     In(ProgramStream) },
        { { &O::MPEG2SeekFix },   1, System,    "",                          systemMpeg2Splitter,         mpeg2,     In(ProgramStream) },
        { { &O::MPEG2SeekFix },   2, Module,    "Morvin MPEG2(PS) Splitter", mpegModule,                  mpeg2,     In(ProgramStream) },
        { { &O::MPEG2SeekFix },   3, AnySystem, "",                          {},                          mpeg2,     In(ProgramStream) },
        { { &O::MPEG2SeekFix },   4, Listed,    "",                          {},                          mpeg2,     In(ProgramStream) },

        { { &O::ExtTPSplitter },  0, Own,       "VTL MPEG2(TS) Splitter",    CLSID_TransportStreamParser, For<mpeg>, In(TransportStream) },
        { { &O::ExtTPSplitter },  1, Module,    "Morvin MPEG2(TS) Splitter", mpegModule,                  For<mpeg>, In(TransportStream) },
        { { &O::ExtTPSplitter },  2, AnySystem, "",                          {},                          For<mpeg>, In(TransportStream) },
        { { &O::ExtTPSplitter },  3, Listed,    "",                          {},                          For<mpeg>, In(TransportStream) },

        { { &O::MPEG1SeekFix },   0, Own,       "VTL MPEG1 Splitter",        CLSID_ProgramStreamParser,   mpeg1,     In(SystemStream) },
        { { &O::MPEG1SeekFix },   1, System,    "",                          systemMpeg1Splitter,         mpeg1,     In(SystemStream) },
        { { &O::MPEG1SeekFix },   2, Module,    "Morvin MPEG1 Splitter",     mpegModule,                  mpeg1,     In(SystemStream) },
        { { &O::MPEG1SeekFix },   3, AnySystem, "",                          {},                          mpeg1,     In(SystemStream) },
        { { &O::MPEG1SeekFix },   4, Listed,    "",                          {},                          mpeg1,     In(SystemStream) },

        { { &O::ExtMP3Splitter }, 0, Own,       "VTL MP3 Splitter(BASS)",    CLSID_MP3Source,             Top<1>,    In(MpegAudioStream) },
        { { &O::ExtMP3Splitter }, 1, Own,       "VTL MP3 Splitter",          CLSID_MpegAudioParser,       Top<1>,    In(MpegAudioStream) },
        { { &O::ExtMP3Splitter }, 2, Module,    "Morvin MP3 Splitter",       mpegAudioModule,             Top<1>,    In(MpegAudioStream) },
        { { &O::ExtMP3Splitter }, 3, System,    "",                          systemMpeg1Splitter,         Top<1>,    In(MpegAudioStream) },
        { { &O::ExtMP3Splitter }, 4, AnySystem, "",                          {},                          Top<1>,    In(MpegAudioStream) },
        { { &O::ExtMP3Splitter }, 5, Listed,    "",                          {},                          Top<1>,    In(MpegAudioStream) },
        { {},                     0, Own,       "VTL MP3 Splitter(BASS)",    CLSID_MP3Source,             SpareMP3,  In(MpegAudioStream) },

        { { &O::MPEG4Splitter },  0, Own,       "VTL MOV/MP4 Splitter",      CLSID_Mp4Parser,             For<mp4>,  In(WaveStream) },
        { { &O::MPEG4Splitter },  1, Module,    "Morvin MP4 Splitter",       "{61F47056-E400-43D3-AF1E-AB7DFFD4C4AD}"_guid, For<mp4>, In(WaveStream) },
        { { &O::MPEG4Splitter },  2, Own,       "VTL MOV/MP4 Splitter",      CLSID_Mp4Parser,             For<mp4>,  In(WaveStream) },
        { { &O::MPEG4Splitter },  3, AnySystem, "",                          {},                          For<mp4>,  In(WaveStream) },
        { { &O::MPEG4Splitter },  4, Listed,    "",                          {},                          For<mp4>,  In(WaveStream) },

        { {}, 0, Own, "VTL AVI<->AC3/DTS Transform", CLSID_AVI2DTSTransform, AviSoundTransform, Coded(MEDIATYPE_Audio, { ac3InAvi, dtsInAvi }) },

        { { &O::ExtMKVSplitter }, 0, Own,    "VTL MKV Splitter",          CLSID_MatroskaParser,  Top<0>, In({ "{1AC0BEBD-4D2B-45AD-BCEB-F2C41C5E3788}"_guid }) },
        { { &O::ExtMKVSplitter }, 1, Module, "Morvin Matroska Splitter",  "{149D2E01-C32E-4939-80F6-C07B81015A7A}"_guid, Top<0>, In({ "{1AC0BEBD-4D2B-45AD-BCEB-F2C41C5E3788}"_guid }) },
        { { &O::ExtRMSplitter },  0, Own,    "VTL RealMedia Splitter",    CLSID_RealMediaParser, Top<0>, In({ "{57428EC6-C2B2-44A2-AA9C-28F0B6A5C48E}"_guid }) },
        { { &O::ExtRMSplitter },  1, Module, "Morvin RealMedia Splitter", "{E21BE468-5C18-43EB-B0CC-DB93A847D769}"_guid, Top<0>, In({ "{57428EC6-C2B2-44A2-AA9C-28F0B6A5C48E}"_guid }) },
        { {}, 0, Module, "Morvin RealVideo Decoder", "{238D0F23-5DC9-45A6-9BE2-666160C324DD}"_guid, Top<0>, Coded(MEDIATYPE_Video, { FourCC("RV10"), FourCC("RV20"), FourCC("RV30"), FourCC("RV40") }) },
        { {}, 0, Module, "Morvin RealAudio Decoder", "{941A4793-A705-4312-8DFC-C11CA05F397E}"_guid, Top<0>, Coded(MEDIATYPE_Audio, { FourCC("14_4"), FourCC("28_8"), FourCC("ATRC"), FourCC("COOK"), FourCC("DNET"), FourCC("SIPR"), FourCC("RAAC") }) },
        { {}, 0, Module, "Morvin Audio Decoder for PS2 PCM(low merit)",   soundModule, Low<0>, Packed(0xF521) },
        { {}, 0, Module, "Morvin Audio Decoder for PS2 ADPCM(low merit)", soundModule, Low<0>, Packed(0xF522) },
        { {}, 0, Module, "Morvin Dirac Splitter",      "{5899CFB9-948F-4869-A999-5544ECB38BA5}"_guid, If<&O::UseDiracSource>, In({ "{A29DA00F-A22B-40EA-98DE-2F7FECADA5DE}"_guid }) },
        { {}, 0, Module, "Morvin Dirac Video Decoder", "{F78CF248-180E-4713-B107-B13F7B5C31E1}"_guid, If<&O::UseDiracSource>, OrAny(Coded(MEDIATYPE_Video, { FourCC("vcrd") })) },
        { {}, 0, Module, "Morvin RadGt Splitter",      "{48B51CD7-D8FA-4452-B00C-5BBFDE92B9AB}"_guid, If<&O::UseRagdtSource>, In({ "{DAD425C4-CD7E-4A13-98C2-DE435B0834A1}"_guid, "{A66089BD-B57C-4C53-B16F-75513295FFE7}"_guid }) },
        { {}, 0, Module, "Morvin Roq Splitter",        "{C73DF7C1-21F2-44C7-A430-D35FB9BB298F}"_guid, If<&O::UseRoqSource>, In({ "{48B93619-A959-45D9-B5FD-E12A67A96CF1}"_guid }) },
        { {}, 0, Module, "Morvin Roq Video Decoder",   "{FBEFC5EC-ABA0-4E6C-ACA3-D05FDFEFB853}"_guid, If<&O::UseRoqSource>, OrAny(Coded(MEDIATYPE_Video, { FourCC("RoQV") })) },
        { {}, 0, Module, "Morvin Roq Audio Decoder",   "{226FAF85-E358-4502-8C98-F4224BE76953}"_guid, If<&O::UseRoqSource>, OrAny(Coded(MEDIATYPE_Audio, { FourCC("RoQA") })) },
        { {}, 0, Module, "Morvin Nut Splitter",        "{90514D6A-76B7-4405-88A8-B4B1EF6061C6}"_guid, If<&O::UseNutSource>, In({ "{5EB7173E-AA71-4A54-BDD1-1CA57D20405F}"_guid }) },
        { {}, 0, Module, "Morvin DSM Splitter",        "{0912B4DD-A30A-4568-B590-7179EBB420EC}"_guid, If<&O::UseDSMSource>, In({ "{5E9C9EE0-2E4A-4F22-9906-7BBBB75AA2B6}"_guid }) },

        { { &O::ExtOGGSplitter }, 0, Own,       "VTL OGG/OGM Splitter",    CLSID_OggParser, For<ogg>, In(OggStream) },
        { { &O::ExtOGGSplitter }, 1, Module,    "Morvin OGG/OGM Splitter", "{9FF48807-E133-40AA-826F-9B2959E5232D}"_guid, For<ogg>, In(OggStream) },
        { { &O::ExtOGGSplitter }, 2, AnySystem, "",                        {},              For<ogg>, In(OggStream) },
        { { &O::ExtOGGSplitter }, 3, Listed,    "",                        {},              For<ogg>, In(OggStream) },
        { {},                     0, Own,       "VTL OGG Splitter(BASS)",  CLSID_OggSource, OggSound, In(OggStream) },

        { { &O::ExtAACSplitter }, 0, Own,    "VTL AAC Splitter",    CLSID_AacParser, Low<10>, In({ SubtypeOf(0xFF) }) },
        { { &O::ExtAACSplitter }, 1, Module, "Morvin AAC Splitter", mpegAudioModule, Low<10>, In({ SubtypeOf(0xFF) }) },
        { { &O::ExtAACSplitter }, 2, Module, "AAC Parser",          "{3C78B8E2-6C4D-11D1-AEE2-0000F7754B98}"_guid, Low<2>, In({ SubtypeOf(0xFF) }) },
        { { &O::ExtFLVSplitter }, 0, Own,    "VTL FLV Splitter",    CLSID_FlvParser, Top<0>,  In({ "{F2FAC0F1-3852-4670-AAC0-9051D400AC54}"_guid }) },
        { { &O::ExtFLVSplitter }, 1, Module, "Morvin FLV Splitter", "{47E792CF-0BBE-4F7A-859C-194B0768650A}"_guid, Top<0>, In({ "{F2FAC0F1-3852-4670-AAC0-9051D400AC54}"_guid }) },
        { {},                     0, Module, "Morvin AVI Splitter", "{9736D831-9D6C-4E72-B6E7-560EF9181001}"_guid, SpareAvi, In(SystemStream) },

        { { &O::ExtCodecMPEG1Video }, 0, System,    "",                                    systemMpegVideo, NoDVD<Top<0>>,  Of(Mpeg1Video) },
        { { &O::ExtCodecMPEG1Video }, 1, Module,    "Morvin MPEG Video Deocder for MPEG1", videoModule,     NoDVD<Decoder>, Of(Mpeg1Video) },
        { { &O::ExtCodecMPEG1Video }, 2, AnySystem, "",                                    {},              NoDVD<Top<0>>,  Of(Mpeg1Video) },
        { { &O::ExtCodecMPEG1Video }, 3, Listed,    "",                                    {},              NoDVD<Decoder>, Of(Mpeg1Video) },
        { {},                         0, Module,    "Morvin MPEG Video Deocder for MPEG2", videoModule,     SpareVideo,     Of(Mpeg2Video) },
        { mpeg2Video,                 0, Module,    "Morvin MPEG Video Deocder for MPEG2", videoModule,     Decoder,        Of(Mpeg2Video) },
        { mpeg2Video,                 1, AnySystem, "",                                    {},              Top<0>,         Of(Mpeg2Video) },
        { mpeg2Video,                 2, Listed,    "",                                    {},              Decoder,        Of(Mpeg2Video) },

        { { &O::ExtXvidVideo },  1, AnySystem, "", {}, Top<0>,  Of(XvidVideo) },
        { { &O::ExtXvidVideo },  2, Listed,    "", {}, Decoder, Of(XvidVideo) },
        { { &O::ExtDivX3Video }, 1, AnySystem, "", {}, Top<0>,  Of(DivX3Video) },
        { { &O::ExtDivX3Video }, 2, Listed,    "", {}, Decoder, Of(DivX3Video) },
        { { &O::ExtDivX4Video }, 1, AnySystem, "", {}, Top<0>,  Of(DivX4Video) },
        { { &O::ExtDivX4Video }, 2, Listed,    "", {}, Decoder, Of(DivX4Video) },
        { { &O::ExtDivX5Video }, 1, AnySystem, "", {}, Top<0>,  Of(DivX5Video) },
        { { &O::ExtDivX5Video }, 2, Listed,    "", {}, Decoder, Of(DivX5Video) },
        { { &O::ExtH264Video },  1, AnySystem, "", {}, Top<0>,  Of(H264Video) },
        { { &O::ExtH264Video },  2, Listed,    "", {}, Decoder, Of(H264Video) },
        { { &O::ExtAVC1Video },  1, AnySystem, "", {}, Top<0>,  Of(Avc1Video) },
        { { &O::ExtAVC1Video },  2, Listed,    "", {}, Decoder, Of(Avc1Video) },
        { { &O::ExtWVC1Video },  1, AnySystem, "", {}, Top<0>,  Of(Vc1Video) },
        { { &O::ExtWVC1Video },  2, Listed,    "", {}, Decoder, Of(Vc1Video) },

        { { &O::ExtCodecMP3Audio },   0, System,    "",                               systemMP3,       NoDVD<Top<0>>,  Of(Mp3Audio) },
        { { &O::ExtCodecMP3Audio },   1, Module,    "Morvin Audio Decoder for MP3",   soundModule,     NoDVD<Decoder>, Of(Mp3Audio) },
        { { &O::ExtCodecMP3Audio },   2, AnySystem, "",                               {},              NoDVD<Top<0>>,  Of(Mp3Audio) },
        { { &O::ExtCodecMP3Audio },   3, Listed,    "",                               {},              NoDVD<Decoder>, Of(Mp3Audio) },
        { { &O::ExtCodecMPEG1Audio }, 0, System,    "",                               systemMpegAudio, NoDVD<Top<0>>,  Of(Mpeg1Audio) },
        { { &O::ExtCodecMPEG1Audio }, 1, Module,    "AC3 Filter for MPEG1",           ac3Module,       NoDVD<Decoder>, Of(Mpeg1Audio) },
        { { &O::ExtCodecMPEG1Audio }, 2, Module,    "Morvin Audio Decoder for MPEG1", soundModule,     NoDVD<Decoder>, Of(Mpeg1Audio) },
        { { &O::ExtCodecMPEG1Audio }, 3, AnySystem, "",                               {},              NoDVD<Top<0>>,  Of(Mpeg1Audio) },
        { { &O::ExtCodecMPEG1Audio }, 4, Listed,    "",                               {},              NoDVD<Decoder>, Of(Mpeg1Audio) },

        { mpeg2Audio, 0, Module,    "AC3 Filter for MPEG2",           ac3Module,   Decoder, Of(Mpeg2Audio) },
        { mpeg2Audio, 1, Module,    "Morvin Audio Decoder for MPEG2", soundModule, Decoder, Of(Mpeg2Audio) },
        { mpeg2Audio, 2, AnySystem, "",                               {},          Top<0>,  Of(Mpeg2Audio) },
        { mpeg2Audio, 3, Listed,    "",                               {},          Decoder, Of(Mpeg2Audio) },
        { ac3Audio,   0, Module,    "AC3 Filter for AC3",             ac3Module,   Decoder, Of(Ac3Audio) },
        { ac3Audio,   1, Module,    "Morvin Audio Decoder for AC3",   soundModule, Decoder, Of(Ac3Audio) },
        { ac3Audio,   2, AnySystem, "",                               {},          Top<0>,  Of(Ac3Audio) },
        { ac3Audio,   3, Listed,    "",                               {},          Decoder, Of(Ac3Audio) },
        { dtsAudio,   0, Module,    "AC3 Filter for DTS",             ac3Module,   Decoder, Of(DtsAudio) },
        { dtsAudio,   1, Module,    "Morvin Audio Decoder for DTS",   soundModule, Decoder, Of(DtsAudio) },
        { dtsAudio,   2, AnySystem, "",                               {},          Top<0>,  Of(DtsAudio) },
        { dtsAudio,   3, Listed,    "",                               {},          Decoder, Of(DtsAudio) },
        { lpcmAudio,  0, Module,    "AC3 Filter for LPCM",            ac3Module,   Decoder, Of(LpcmAudio) },
        { lpcmAudio,  1, Module,    "Morvin Audio Decoder for LPCM",  soundModule, Decoder, Of(LpcmAudio) },
        { lpcmAudio,  2, AnySystem, "",                               {},          Top<0>,  Of(LpcmAudio) },
        { lpcmAudio,  3, Listed,    "",                               {},          Decoder, Of(LpcmAudio) },

        { { &O::ExtAACSound },    1, Module,    "Morvin Audio Decoder for AAC",    soundModule, Decoder, Of(AacAudio) },
        { { &O::ExtAACSound },    2, AnySystem, "",                                {},          Top<0>,  Of(AacAudio) },
        { { &O::ExtAACSound },    3, Listed,    "",                                {},          Decoder, Of(AacAudio) },
        { { &O::ExtVorbisSound }, 1, Module,    "Morvin Audio Decoder for Vorbis", soundModule, Decoder, Of(VorbisAudio) },
        { { &O::ExtVorbisSound }, 2, AnySystem, "",                                {},          Top<0>,  Of(VorbisAudio) },
        { { &O::ExtVorbisSound }, 3, Listed,    "",                                {},          Decoder, Of(VorbisAudio) },
    };
    // clang-format on
    return rows;
}

} // namespace

void OfferCodecs(TCustomGraphBuilder& builder, const TGraphItem& item, const TGraphOptions& options,
    const std::vector<TUserFilter>& codecs)
{
    for (const TRow& row : Rows()) {
        const int choice = row.Choice.In(options, item.IsDVD);
        const TRank rank = row.Rank({ item, options });
        if (!rank.Merit || (row.Origin == Listed ? choice < row.Number : choice != row.Number))
            continue;
        TTypes types = row.Streams.Types;
        if (item.IsDVD && row.Streams.Category == Mpeg2Video) // there it decodes both
            types = CodecMediaTypes(Mpeg1Video) + types;
        const QString name = QLatin1String(row.Name) + QLatin1String(rank.Mark);
        switch (row.Origin) {
        case Own:
            builder.AddCandidate(std::make_unique<TBuiltInGraphFilter>(row.ClassID, rank.Merit, name, types));
            break;
        case Module:
            builder.AddCandidate(std::make_unique<TModuleGraphFilter>(row.ClassID, rank.Merit, name, types));
            break;
        case System:
            builder.AddCandidate(std::make_unique<TRegisteredGraphFilter>(row.ClassID, rank.Merit));
            break;
        case AnySystem:
            builder.AddRegisteredCandidates(types);
            break;
        case Listed:
            builder.AddCandidate(
                CreateExtFilterCandidate(codecs, choice - row.Number, 1u << row.Streams.Category, types, rank.Merit));
            break;
        }
    }
}
