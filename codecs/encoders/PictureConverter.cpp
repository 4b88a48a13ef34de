/*
 * Converts a picture into a frame's buffers through swscale, and keeps the scaler for the next
 * call. Convert describes both sides by format, size, matrix and range, and has Prepare build a
 * new scaler only when one of these changes or there is none.
 */
#include "codecs/encoders/PictureConverter.h"

extern "C" {
#include <libavutil/opt.h>
}

bool TPictureConverter::Convert(const Frame& from, AVFrame& to)
{
    const TKind given { from.format, from.size, from.matrix, from.range == AVCOL_RANGE_JPEG };
    const TKind wanted { to.format, { to.width, to.height }, to.colorspace, to.color_range == AVCOL_RANGE_JPEG };
    if (!scaler || given != source || wanted != target) {
        source = given;
        target = wanted;
        Prepare();
    }
    // sws_scale returns the rows it has written, so 0 or less is a failure.
    return scaler && sws_scale(scaler.get(), from.plane, from.pitch, 0, from.size.height(), to.data, to.linesize) > 0;
}

// The ranges must be known before it starts, or it takes a short cut that ignores them.
void TPictureConverter::Prepare()
{
    const std::pair<const char*, int> options[] = {
        { "srcw", source.Size.width() },
        { "srch", source.Size.height() },
        { "src_format", source.Format },
        { "src_range", source.IsFullRange },
        { "dstw", target.Size.width() },
        { "dsth", target.Size.height() },
        { "dst_format", target.Format },
        { "dst_range", target.IsFullRange },
        { "sws_flags", SWS_BICUBIC | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP },
    };
    scaler.reset(sws_alloc_context());
    for (const auto& [name, value] : options)
        av_opt_set_int(scaler.get(), name, value, 0);
    // Without a scaler Convert returns false, and its next call tries again.
    if (!scaler || sws_init_context(scaler.get(), nullptr, nullptr) < 0)
        return scaler.reset();
    // Contrast and saturation are 16.16 fixed point, so this is 1.0.
    constexpr int unchanged = 1 << 16;
    sws_setColorspaceDetails(scaler.get(), sws_getCoefficients(source.Matrix), source.IsFullRange,
        sws_getCoefficients(target.Matrix), target.IsFullRange, 0, unchanged, unchanged);
}
