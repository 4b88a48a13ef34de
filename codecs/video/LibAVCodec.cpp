/*
 * Opens a libavcodec decoder with the player's options put into the library's own fields, and
 * leaves the work on packets and pictures to the codec object it wraps. Open hands that object a
 * callback, through which Adjust reaches the context.
 */
#include "codecs/video/LibAVCodec.h"

namespace {

// The choices keep the numbers of older versions of the library; what it has no more is left out.
constexpr struct {
    TOption<bool> TDecoderOptions::*Option;
    int Flags;
} workarounds[] = {
    { &TDecoderOptions::LavBugAutoSelect, FF_BUG_AUTODETECT },
    { &TDecoderOptions::LavBugXvidDivxChroma, FF_BUG_QPEL_CHROMA },
    { &TDecoderOptions::LavBugDivX52Chroma, FF_BUG_QPEL_CHROMA2 },
    { &TDecoderOptions::LavBugStandardChroma, FF_BUG_STD_QPEL },
    { &TDecoderOptions::LavBugXvidInterlace, FF_BUG_XVID_ILACE },
    { &TDecoderOptions::LavBugUMP4, FF_BUG_UMP4 },
    { &TDecoderOptions::LavBugDBlockSize, FF_BUG_DIRECT_BLOCKSIZE },
    { &TDecoderOptions::LavBugPadding, FF_BUG_NO_PADDING },
    { &TDecoderOptions::LavBugEdge, FF_BUG_EDGE },
};

// Level 1 asks for no special checks. Below it errors are ignored, 2 adds careful and compliant
// checks, and 3 or more adds aggressive ones.
int StrictnessOf(int level)
{
    constexpr int usual = 1;
    if (level == usual)
        return 0;
    return level < usual ? AV_EF_IGNORE_ERR
        : level == 2     ? AV_EF_CAREFUL | AV_EF_COMPLIANT
                         : AV_EF_CAREFUL | AV_EF_COMPLIANT | AV_EF_AGGRESSIVE;
}

void Adjust(AVCodecContext& context, int codecId, const TDecoderOptions& options)
{
    // Starts from zero because the choices are joined bit by bit; with none set, no workaround is
    // left on, not even the automatic one.
    context.workaround_bugs = 0;
    for (const auto& workaround : workarounds) {
        if (options.*workaround.Option)
            context.workaround_bugs |= workaround.Flags;
    }
    context.error_concealment = options.LavErrorConceal;
    context.err_recognition = StrictnessOf(options.LavErrorResil);
    context.idct_algo = options.LavIDCT;
    // Later pictures are predicted from filtered ones, so this gains speed at the price of errors
    // that add up until the next key frame.
    if (codecId == videoH264 && options.LaFastH264Dec)
        context.skip_loop_filter = AVDISCARD_ALL;
    if ((codecId == videoMpeg1 || codecId == videoMpeg2) && options.LaFsstMPEG2)
        context.flags2 |= AV_CODEC_FLAG2_FAST;
}

} // namespace

bool TLibAVCodec::Open(const TVideoStream& stream)
{
    return codec.Open(stream.Track, stream.Threads,
        [&](AVCodecContext& context) { Adjust(context, stream.CodecId, stream.Options); });
}

void TLibAVCodec::ExportQuantisers(bool does)
{
    // Changes one bit alone, so that other exports asked for stay on.
    int& exported = codec.Context().export_side_data;
    exported =
        does ? exported | AV_CODEC_EXPORT_DATA_VIDEO_ENC_PARAMS : exported & ~AV_CODEC_EXPORT_DATA_VIDEO_ENC_PARAMS;
}
