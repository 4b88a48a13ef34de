/*
 * Matches a stream to a row of a fixed table, then opens a decoder for it. ChooseVideoCodec goes
 * by the decoder FFmpeg's parameters name and by the four-character codes in the media type, and
 * weighs the row's switches against the rules. Its choice is handed to OpenVideoCodec, which tries
 * the codec's own library if the choice asks for it and libavcodec after that. The order of the
 * rows matters, since the first acceptable one wins. Nothing is kept between calls.
 */
#include "codecs/filters/VideoCodecTable.h"

#include "codecs/filters/VideoCodecOptions.h"
#include "codecs/video/ClosedVideoLibraries.h"
#include "codecs/video/LibMP2Codec.h"
#include "codecs/video/TheoraVideoCodec.h"
#include "codecs/video/XvidVideoCodec.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <algorithm>
#include <optional>

namespace {

using O = TVideoCodecOptions;
using TSwitch = TOption<bool> O::*;

// Several rows may share a Decoder and differ in codes, switches or CodecId. RV20, for instance,
// stands in two rows: as videoReal under CodecRealVideo, then as videoRv20 under CodecRV20.
struct TRow {
    std::string_view Codes; // of four characters each, as files name the codec
    const char* Name;
    int CodecId;
    AVCodecID Decoder;
    TSwitch Switch = nullptr; // null: it is always taken
    // Null: the codec has no library of its own here, and goes straight to libavcodec.
    TSwitch Library = nullptr;
    // Such rows have no switch, so without this mark they would count as always taken.
    bool IsSpare = false; // taken as a reserve only

    // A row with empty Codes matches no name; it can be found only by its decoder.
    bool Has(uint32_t code) const
    {
        // Each code fills four characters and one space parts it from the next, hence the step of
        // 5. Shorter codes must be padded: "VP31 VP3  VP30" is read at 0, 5 and 10, and the second
        // code is "VP3 " with its space. A missing pad would shift all codes after it.
        for (size_t at = 0; at + 4 <= Codes.size(); at += 5) {
            uint32_t mine = 0;
            // Copying the bytes in memory order gives the number the same layout as a FourCC in a
            // media type.
            std::copy_n(Codes.data() + at, 4, reinterpret_cast<char*>(&mine));
            if (SameFourCCText(mine, code))
                return true;
        }
        return false;
    }
};

// clang-format off
constexpr TRow rows[] = {
    { "FVFW", "FVFW", videoMpeg4, AV_CODEC_ID_MPEG4 },
    { "FFDS", "FFDS", videoMpeg4, AV_CODEC_ID_MPEG4 },
    { "XVID", "Xvid", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecXVID, &O::CodecXVIDDLL },
    { "DIVX", "DivX4", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX4, &O::CodecDivX4DLL },
    { "SEDG", "SEDG", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX4, &O::CodecDivX4DLL },
    { "SMP4", "SMP4", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX4, &O::CodecDivX4DLL },
    { "DX50", "DivX5", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX5, &O::CodecDivX5DLL },
    { "BLZ0", "BLZ0", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX5, &O::CodecDivX5DLL },
    { "GLV4", "GLV4", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecXVID, &O::CodecXVIDDLL },
    { "DIV3 DVX3 COL1", "DivX3", videoMsMpeg4V3, AV_CODEC_ID_MSMPEG4V3, &O::CodecDivX3 },
    { "MP43 AP41 DIV4 DIV5 DIV6", "MS MPEG4 V3", videoMsMpeg4V3, AV_CODEC_ID_MSMPEG4V3, &O::CodecMSMPEG4_3 },
    { "MP42 DIV2", "MS MPEG4 V2", videoMsMpeg4V2, AV_CODEC_ID_MSMPEG4V2, &O::CodecMSMPEG4_2 },
    { "MP41 MPG4 DIV1", "MS MPEG4 V1", videoMsMpeg4V1, AV_CODEC_ID_MSMPEG4V1, &O::CodecMSMPEG4_1 },
    { "WMV1", "WMV7", videoWmv1, AV_CODEC_ID_WMV1, &O::CodecWMV1, &O::CodecWMV1DLL },
    { "WMV2", "WMV8", videoWmv2, AV_CODEC_ID_WMV2, &O::CodecWMV2, &O::CodecWMV2DLL },
    { "WMV3", "WMV9", videoWmv3, AV_CODEC_ID_WMV3, &O::CodecWMV3, &O::CodecWMV3DLL },
    { "MPG1 MPEG", "MPEG 1", videoMpeg1, AV_CODEC_ID_MPEG1VIDEO, &O::CodecMPEG1, &O::CodecMPEG1DLL },
    { "MPG2", "MPEG 2", videoMpeg2, AV_CODEC_ID_MPEG2VIDEO, &O::CodecMPEG2, &O::CodecMPEG2DLL },
    { "MJPG", "MJPEG", videoMjpeg, AV_CODEC_ID_MJPEG, &O::CodecMJPEG },
    { "LJPG", "LJPG", videoMjpeg, AV_CODEC_ID_MJPEG, &O::CodecMJPEG },
    { "JPEG", "JPEG", videoMjpeg, AV_CODEC_ID_MJPEG, &O::CodecMJPEG },
    { "MJPA", "MJPGA", videoMjpeg, AV_CODEC_ID_MJPEG, &O::CodecMJPEG },
    { "MJPB", "MJPEGB", videoMjpegB, AV_CODEC_ID_MJPEGB, &O::CodecMJPEG },
    { "AVRN", "AVRN", videoMjpeg, AV_CODEC_ID_AVRN, &O::CodecMJPEG },
    { "AVDJ", "AVDJ", videoMjpeg, AV_CODEC_ID_MJPEG, &O::CodecMJPEG },
    { "DVSD CDVC DSVD DV25 DV50", "Digital Video", videoDv, AV_CODEC_ID_DVVIDEO, &O::CodecDV },
    { "HFYU", "HuffYUV", videoHuffYuv, AV_CODEC_ID_HUFFYUV, &O::CodecHuffYUV },
    { "CYUV", "CYUV", videoCyuv, AV_CODEC_ID_CYUV, &O::CodecCyuv },
    { "ASV1", "AS V1", videoAsv1, AV_CODEC_ID_ASV1, &O::CodecASV1 },
    { "ASV2", "AS V2", videoAsv2, AV_CODEC_ID_ASV2, &O::CodecASV2 },
    { "SVQ1", "SVQ V1", videoSvq1, AV_CODEC_ID_SVQ1, &O::CodecSVQ1 },
    { "SVQ3", "SVQ V3", videoSvq3, AV_CODEC_ID_SVQ3, &O::CodecSVQ3 },
    { "MP4V M4S2 DXGM", "DIVX4", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX4, &O::CodecDivX4DLL },
    { "MP4S", "DIVX4", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX4 },
    { "DIVA", "DIVA", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX4, &O::CodecDivX4DLL },
    { "3IV2 3IVX RMP4 DM4V FMP4", "MPEG4", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecDivX5 },
    { "XVIX", "XVID", videoMpeg4, AV_CODEC_ID_MPEG4, &O::CodecXVID, &O::CodecXVIDDLL },
    { "H263 S263", "H263", videoH263, AV_CODEC_ID_H263, &O::CodecH263 },
    { "CRAM MSVC", "MS Video1", videoMsVideo1, AV_CODEC_ID_MSVIDEO1, &O::CodecMSVIDC },
    { "IV31", "Indeo3 V1", videoIndeo3, AV_CODEC_ID_INDEO3, &O::CodecIndeo3 },
    { "IV32", "Indeo3 V2", videoIndeo3, AV_CODEC_ID_INDEO3, &O::CodecIndeo3 },
    { "CVID", "CinePak", videoCinepak, AV_CODEC_ID_CINEPAK, &O::CodecCINEPAK },
    { "RV10", "RealVideo 1", videoRv10, AV_CODEC_ID_RV10 },
    { "RV20", "RV20", videoReal, AV_CODEC_ID_RV20, &O::CodecRealVideo, &O::CodecRealVideo },
    { "RV20", "RealVideo 2", videoRv20, AV_CODEC_ID_RV20, &O::CodecRV20 },
    { "RV30", "RV30", videoReal, AV_CODEC_ID_RV30, &O::CodecRealVideo, &O::CodecRealVideo },
    { "RV40 RV41", "RV40", videoReal, AV_CODEC_ID_RV40, &O::CodecRealVideo, &O::CodecRealVideo },
    { "FFV1", "FF V1", videoFfv1, AV_CODEC_ID_FFV1, &O::CodecFFV1 },
    { "VP31 VP3  VP30", "VP3", videoVp3, AV_CODEC_ID_VP3, &O::CodecVP3 },
    { "FLV1", "FL V1", videoFlv1, AV_CODEC_ID_FLV1, &O::CodecFLV1 },
    { "VCR1", "VCR V1", videoVcr1, AV_CODEC_ID_VCR1, &O::CodecVCR1 },
    { "", "MS RLE8", videoMsRle, AV_CODEC_ID_MSRLE, &O::CodecMSRLE },
    { "FLV4 VP6F", "Flash Video4", videoVp6Flash, AV_CODEC_ID_VP6F, &O::CodecVP6F, &O::CodecVP6FDLL },
    { "VP6A", "Flash Video4", videoVp6Alpha, AV_CODEC_ID_VP6A, &O::CodecVP6F },
    { "VP50", "VP50", videoVp5, AV_CODEC_ID_VP5, &O::CodecVP5 },
    { "VP60", "VP60", videoVp6, AV_CODEC_ID_VP6, &O::CodecVP6 },
    { "VP61", "VP61", videoVp6, AV_CODEC_ID_VP6, &O::CodecVP6 },
    { "VP62", "VP62", videoVp6, AV_CODEC_ID_VP6, &O::CodecVP6, &O::CodecVP6DLL },
    { "THEO", "theora", videoTheora, AV_CODEC_ID_THEORA, &O::CodecTheora, &O::CodecTheoraDLL },
    { "H264 X264", "H264", videoH264, AV_CODEC_ID_H264, &O::CodecH264 },
    { "AVC1", "AVC1", videoH264, AV_CODEC_ID_H264, &O::CodecAVC1 },
    { "WVC1 VC1 ", "VC1", videoVc1, AV_CODEC_ID_VC1, &O::CodecWVC1 },
    { "SNOW", "SNOW", videoSnow, AV_CODEC_ID_SNOW },
    { "ZLIB", "ZLib", videoZlib, AV_CODEC_ID_ZLIB },
    { "MSZH", "Mszh", videoMszh, AV_CODEC_ID_MSZH },
    { "8BPS", "8BPS", video8Bps, AV_CODEC_ID_8BPS },
    { "AASC", "AASC", videoAasc, AV_CODEC_ID_AASC },
    { "RPZA", "RPZA", videoRpza, AV_CODEC_ID_RPZA },
    { "PNG1", "CorePNG", videoCorePng, AV_CODEC_ID_PNG },
    { "MPNG", "MPNG", videoMPng, AV_CODEC_ID_PNG },
    { "ULTI", "ULTI", videoUlti, AV_CODEC_ID_ULTI },
    { "QPEG Q1.0 Q1.1", "QPEG", videoQpeg, AV_CODEC_ID_QPEG },
    { "ZMBV", "ZMBV", videoZmbv, AV_CODEC_ID_ZMBV },
    { "LOCO", "LOCO", videoLoco, AV_CODEC_ID_LOCO },
    { "WNV1", "WNV1", videoWnv1, AV_CODEC_ID_WNV1 },
    { "CSCD", "CSCD", videoCscd, AV_CODEC_ID_CSCD },
    { "SMC ", "SMC", videoSmc, AV_CODEC_ID_SMC },
    { "VSSH", "VSSH", videoH264, AV_CODEC_ID_H264, {}, {}, true },
    { "DAVC", "DAVC", videoH264, AV_CODEC_ID_H264, {}, {}, true },
    { "DUCK", "True Motion1", videoTrueMotion1, AV_CODEC_ID_TRUEMOTION1, {}, {}, true },
    { "TM20", "True Motion2", videoTrueMotion2, AV_CODEC_ID_TRUEMOTION2, {}, {}, true },
    { "TSCC", "TSCC", videoTscc, AV_CODEC_ID_TSCC, {}, {}, true },
    { "MSS1", "MSS1", videoWindowsScreen, AV_CODEC_ID_MSS1, {}, {}, true },
    { "MSS2", "MSS2", videoWindowsScreen, AV_CODEC_ID_MSS2, {}, {}, true },
    { "", "QTRLE", videoQtRle, AV_CODEC_ID_QTRLE, {}, {}, true },
    { "AMVV", "AMV", videoAmv, AV_CODEC_ID_AMV, {}, {}, true },
    { "SP5X SP54", "SP5X", videoSp5x, AV_CODEC_ID_SP5X, {}, {}, true },
};
// clang-format on

template <class Wrapper> std::unique_ptr<TBaseVideoCodec> Make() { return std::make_unique<Wrapper>(); }

// A codec number stands under one wrapper at most, so no more than one of these is tried for a
// stream. The closed wrappers check the number again in Open, so a number added here must be added
// to their template arguments too, or the stream falls through to libavcodec.
constexpr struct {
    std::unique_ptr<TBaseVideoCodec> (*Make)();
    // Unused places are 0, which is no codec's number.
    int CodecIds[4];
} ownLibraries[] = {
    { Make<TRealVideoCodec>, { videoReal } },
    { Make<TLibMP2Codec>, { videoMpeg1, videoMpeg2 } },
    { Make<TXvidVideoCodec>, { videoMpeg4 } },
    { Make<TTheoraVideoCodec>, { videoTheora } },
    { Make<TWMV9VideoCodec>, { videoWmv1, videoWmv2, videoWmv3, videoWindowsScreen } },
    { Make<TFLV4VideoCodec>, { videoVp6, videoVp6Flash } },
};

} // namespace

// Returns an empty choice, with CodecId 0, for a type that isn't video, has no bitmap header or
// FFmpeg parameters, has a negative height or an empty picture size, and for a codec that has no
// row or is switched off.
TVideoCodecChoice ChooseVideoCodec(const MediaType& type, const TVideoCodecRules& rules)
{
    const auto* bitmap = BitmapOf(type);
    const auto track = type.major == MEDIATYPE_Video && bitmap ? ParametersOf(type) : nullptr;
    if (!track || bitmap->biHeight < 0 || PictureSizeOf(type).isEmpty())
        return {};
    const bool takesAll = rules.IsReserve || rules.IsLive;
    // The result has three states. No value: no row fits, so the caller may look further. An empty
    // choice: a row fits but is switched off, which is an answer too. Otherwise it is the row to
    // use.
    const auto choose = [&](auto matches) -> std::optional<TVideoCodecChoice> {
        std::optional<TVideoCodecChoice> found;
        for (const TRow& row : rows) {
            // The name alone is never enough. A stream named DIVX whose parameters say MSMPEG4V3
            // passes over the DivX4 row, whose decoder is MPEG4.
            if (row.Decoder != track->codec_id || !matches(row))
                continue;
            // What a person hasn't chosen for this decoder looks as the machine's decoder would show it.
            const bool isChosen = !row.IsSpare && (!row.Switch || rules.Options.*row.Switch);
            if (isChosen || takesAll) {
                // A codec taken only because of the rules, with its switch off or its row spare,
                // goes to libavcodec whatever its library switch says.
                const bool usesOwnLibrary = isChosen && row.Library && rules.Options.*row.Library;
                return TVideoCodecChoice { row.CodecId, usesOwnLibrary, row.Name };
            }
            // The search goes on, as a later row may fit and be on: with CodecRealVideo off and
            // CodecRV20 on, RV20 passes its first row and is taken by the second.
            found.emplace(); // but it is switched off
        }
        return found;
    };
    // The name in the file tells codecs apart that are decoded alike. It may be the container's own, and mean nothing.
    const uint32_t names[] = { bitmap->biCompression, IsCodeSubtype(type.subtype) ? type.subtype.a : 0 };
    // The header's name is asked before the subtype's. A known name that is switched off ends the
    // search here. With CodecXVID off, XVID yields an empty choice; were the search to go on by
    // decoder alone, the FVFW row, which has no switch, would take the stream after all.
    for (const uint32_t name : names) {
        if (const auto choice = choose([&](const TRow& row) { return row.Has(name); }))
            return *choice;
    }
    // No name was known, so the decoder alone decides. This is the only way to the rows without
    // codes. An MPEG-4 stream with a strange name gets the FVFW row, and an H.264 one is taken if
    // either CodecH264 or CodecAVC1 is on.
    return choose([](const TRow&) { return true; }).value_or(TVideoCodecChoice());
}

// The wrappers see only the stream, so its CodecId should be the one in the choice.
std::unique_ptr<TBaseVideoCodec> OpenVideoCodec(const TVideoCodecChoice& choice, const TVideoStream& stream)
{
    for (const auto& library : ownLibraries) {
        if (!choice.UsesOwnLibrary || !std::ranges::count(library.CodecIds, choice.CodecId))
            continue;
        // A wrapper that fails to open is destroyed here, before libavcodec gets its turn with a
        // fresh one.
        if (auto codec = library.Make(); codec->Open(stream))
            return codec;
    }
    auto codec = Make<TLibAVCodec>();
    return codec->Open(stream) ? std::move(codec) : nullptr;
}
