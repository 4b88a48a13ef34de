/*
 * Encodes pictures with libavcodec into packets. Open turns a request into a codec context: it
 * cuts or shrinks the size to what the encoder takes, then derives the time base, the pixel shape
 * and the quality. EncodeFrame allocates a frame of the context's layout, converts the picture
 * into all of it or into a centred part, blackens the rest and sends it off. Finish drains the
 * encoder with a null frame. Without an open context these calls fail, but TimeBase dereferences
 * it, so Open must have succeeded before that.
 */
#include "codecs/encoders/LibavcodecEncoder.h"

#include "platform/filters/FfmpegVersions.h"
#include "platform/graph/Formats.h"

#include <QRegion>

extern "C" {
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
}

#include <algorithm>
#include <cmath>

namespace {

// Two rows may share an Id and differ in Code, as H.264 and AVC do. Code becomes the stream's tag,
// and Layout is what pictures are converted to.
struct TEncoder {
    const char* Name;
    AVCodecID Id;
    uint32_t Code;
    AVPixelFormat Layout = AV_PIX_FMT_YUV420P;
    bool IsLossless = false;
};

// Settings store the index.
// clang-format off
constexpr TEncoder encoders[] = {
    { "MPEG 4",              AV_CODEC_ID_MPEG4,      FourCC("FMP4") },
    { "H.264",               AV_CODEC_ID_H264,       FourCC("H264") },
    { "AVC",                 AV_CODEC_ID_H264,       FourCC("avc1") },
    { "MPEG 1",              AV_CODEC_ID_MPEG1VIDEO, FourCC("mpg1") },
    { "MPEG 2",              AV_CODEC_ID_MPEG2VIDEO, FourCC("mpg2") },
    { "FLV1",                AV_CODEC_ID_FLV1,       FourCC("FLV1") },
    { "DivX 3(MS MPEG4 v3)", AV_CODEC_ID_MSMPEG4V3,  FourCC("DIV3") },
    { "MS MPEG4 v2",         AV_CODEC_ID_MSMPEG4V2,  FourCC("MP42") },
    { "H.263+",              AV_CODEC_ID_H263P,      FourCC("H263") },
    { "MJPEG",               AV_CODEC_ID_MJPEG,      FourCC("MJPG"), AV_PIX_FMT_YUVJ420P },
    { "Lossless JPEG",       AV_CODEC_ID_LJPEG,      FourCC("LJPG"), AV_PIX_FMT_YUVJ420P, true },
    { "WMV 7",               AV_CODEC_ID_WMV1,       FourCC("WMV1") },
    { "WMV 8",               AV_CODEC_ID_WMV2,       FourCC("WMV2") },
    { "HuffYUV",             AV_CODEC_ID_HUFFYUV,    FourCC("HFYU"), AV_PIX_FMT_YUV422P, true },
    { "FFV1",                AV_CODEC_ID_FFV1,       FourCC("FFV1"), AV_PIX_FMT_YUV420P, true },
    { "SNOW (experimental)", AV_CODEC_ID_SNOW,       FourCC("SNOW") },
};
// clang-format on

constexpr AVRational mpegRates[] = { { 24000, 1001 }, { 24, 1 }, { 25, 1 }, { 30000, 1001 }, { 30, 1 }, { 50, 1 },
    { 60000, 1001 }, { 60, 1 }, { 15, 1 }, { 5, 1 }, { 10, 1 }, { 12, 1 } };

constexpr int finestQuantiser = 1, coarsestQuantiser = 31;
constexpr int keyFrameSeconds = 2;

// Gives the duration of one picture as a fraction of a second, since times count pictures.
AVRational TimeBaseFor(AVCodecID id, Time frameDuration)
{
    AVRational base { 1, 25 };
    // A duration of 10 ms or less, zero included, leaves the default of 25 pictures a second. One
    // of 40 ms reduces to the same 1/25.
    if (frameDuration > 10 * millisecond)
        av_reduce(&base.num, &base.den, frameDuration, second, 32768);
    if (id != AV_CODEC_ID_MPEG1VIDEO && id != AV_CODEC_ID_MPEG2VIDEO)
        return base;
    // MPEG 1 and 2 store a rate as an index into a fixed table, so the nearest rate wins. A
    // duration of 41.7 ms is about 23.98 pictures a second, and becomes 24000/1001.
    const auto distance = [&](AVRational rate) { return std::abs(av_q2d(rate) - 1 / av_q2d(base)); };
    return av_inv_q(std::ranges::min(mpegRates, {}, distance));
}

// Rounds down to a multiple of the step: 721x577 becomes 720x576 with a step of 2, and stays as it
// is for FFV1. A side smaller than the step becomes 0, which Open refuses.
QSize CutToFit(AVCodecID id, QSize size)
{
    const int step = id == AV_CODEC_ID_H263P ? 4 : id == AV_CODEC_ID_FFV1 ? 1 : 2;
    return { size.width() / step * step, size.height() / step * step };
}

QSize ShrunkToFit(AVCodecID id, QSize size)
{
    // A picture of 1920x1200 scales to 1843x1152 and is then cut to 1840x1152. PixelShape makes up
    // for the slight change of shape.
    constexpr QSize largestH263(2048, 1152);
    const bool fits = id != AV_CODEC_ID_H263P || size.boundedTo(largestH263) == size;
    return fits ? size : CutToFit(id, size.scaled(largestH263, Qt::KeepAspectRatio));
}

// Two fields share their colours in pairs of rows, each.
bool HasFields(AVCodecID id, QSize size)
{
    const bool isAble = id == AV_CODEC_ID_H264 || id == AV_CODEC_ID_MPEG2VIDEO || id == AV_CODEC_ID_MPEG4;
    return isAble && size.height() % 4 == 0;
}

AVRational PixelShape(const TVideoEncoding& encoding, QSize used, QSize coded)
{
    // libavutil's way to say that the shape of a pixel is unknown.
    if (encoding.Aspect.isEmpty())
        return { 0, 1 };
    // The shape of a pixel before scaling: 16:9 at 720x576 gives 16 * 576 / 9 / 720 = 1.422, or
    // 64/45. Cutting an edge doesn't change it, so only the step from `used` to `coded` is
    // corrected below.
    const double given =
        double(encoding.Aspect.width()) * encoding.Size.height() / encoding.Aspect.height() / encoding.Size.width();
    return av_d2q(given * used.width() / coded.width() * coded.height() / used.height(), 255);
}

// 704 / 720 is 2.2% away from 1, so it passes.
constexpr double sameShape = 0.03; // a broadcast's pictures of 704 and 720 pixels are the same

// Where a picture of this shape belongs. Pixels share their colours in pairs.
QRect PlaceIn(const AVCodecContext& context, double shape)
{
    const QRect whole(0, 0, context.width, context.height);
    const double pixel = context.sample_aspect_ratio.num > 0 ? av_q2d(context.sample_aspect_ratio) : 1;
    // How many times wider the picture is than the coded frame. For 4:3 in 1920x1080 with square
    // pixels it is 0.75: the picture becomes 1440x1080, with 240 columns of black on each side.
    const double wider = shape * context.height / (context.width * pixel);
    if (std::abs(wider - 1) < sameShape)
        return whole;
    const int width = std::max(int(context.width * std::min(wider, 1.0)) & ~1, 2);
    const int height = std::max(int(context.height / std::max(wider, 1.0)) & ~1, 2);
    // Dividing by 4 and doubling keeps the offsets even. The intersection matters where the least
    // size of 2 exceeds a tiny frame.
    return QRect((context.width - width) / 4 * 2, (context.height - height) / 4 * 2, width, height) & whole;
}

FramePtr PartOf(const AVFrame& frame, const QRect& place) // the same memory
{
    FramePtr part(av_frame_clone(&frame));
    if (part) {
        part->crop_left = size_t(place.left());
        part->crop_top = size_t(place.top());
        // QRect::right() is the last column inside, not the one after it, hence the 1; bottom() is
        // alike.
        part->crop_right = size_t(frame.width - place.right() - 1);
        part->crop_bottom = size_t(frame.height - place.bottom() - 1);
    }
    // Without this flag libavutil may round the left edge to keep the data aligned, and the part
    // would miss its place.
    return part && av_frame_apply_cropping(part.get(), AV_FRAME_CROP_UNALIGNED) >= 0 ? std::move(part) : nullptr;
}

void Blacken(const AVFrame& frame, const QRect& place)
{
    const FramePtr part = PartOf(frame, place);
    if (!part)
        return;
    const ptrdiff_t pitches[4] = { part->linesize[0], part->linesize[1], part->linesize[2], part->linesize[3] };
    av_image_fill_black(part->data, pitches, AVPixelFormat(part->format), part->color_range, part->width, part->height);
}

void SetQuality(AVCodecContext& context, int quality)
{
    if (context.codec_id == AV_CODEC_ID_H264) { // it ignores a picture's quantiser
        av_opt_set(context.priv_data, "preset", "veryfast", 0);
        // Runs from 51 at quality 0 to 10 at 100; the default of 90 gives 14.1.
        av_opt_set_double(context.priv_data, "crf", 51 - quality * 0.41, 0);
        return;
    }
    context.flags |= AV_CODEC_FLAG_QSCALE;
    context.qmin = finestQuantiser;
    context.qmax = coarsestQuantiser;
    // In lambda units, 118 to a quantiser step. Quality 90 gives 400, a quantiser of about 3.4;
    // 100 gives 0, which is raised to quantiser 1, and 0 gives 4000, which is lowered to 31.
    context.global_quality =
        std::clamp(4000 - quality * 40, finestQuantiser * FF_QP2LAMBDA, coarsestQuantiser * FF_QP2LAMBDA);
}

} // namespace

QStringList TLibavcodecEncoder::EncoderNames()
{
    // A name's position is the index that Open and HasQuality take.
    QStringList names;
    for (const TEncoder& encoder : encoders)
        names += encoder.Name;
    return names;
}

bool TLibavcodecEncoder::HasQuality(int encoder)
{
    // The cast turns a negative index into a huge one, so one comparison refuses both ends.
    return size_t(encoder) < std::size(encoders) && !encoders[encoder].IsLossless;
}

bool TLibavcodecEncoder::Open(const TVideoEncoding& encoding)
{
    // Comes first, so that a failed Open doesn't leave the former encoder in use.
    context.reset();
    if (size_t(encoding.Encoder) >= std::size(encoders))
        return false;
    const TEncoder& encoder = encoders[encoding.Encoder];
    const AVCodec* codec = avcodec_find_encoder(encoder.Id);
    givenSize = encoding.Size;
    usedSize = CutToFit(encoder.Id, givenSize);
    givenShape = encoding.Aspect.isEmpty() ? 0 : double(encoding.Aspect.width()) / encoding.Aspect.height();
    fourCC = encoder.Code;
    count = 0;
    context.reset(codec && !usedSize.isEmpty() ? avcodec_alloc_context3(codec) : nullptr);
    if (!context)
        return false;

    const QSize coded = ShrunkToFit(encoder.Id, usedSize);
    context->width = coded.width();
    context->height = coded.height();
    context->sample_aspect_ratio = PixelShape(encoding, usedSize, coded);

    const bool isJpeg = encoder.Layout == AV_PIX_FMT_YUVJ420P; // which has no way to name another matrix
    context->pix_fmt = encoder.Layout;
    context->color_range = isJpeg ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
    context->colorspace = isJpeg ? AVCOL_SPC_BT470BG : encoding.Matrix;
    context->color_trc = encoding.Transfer;

    context->time_base = TimeBaseFor(encoder.Id, encoding.FrameDuration);
    context->framerate = av_inv_q(context->time_base);
    // 50 pictures at 25 a second. Below one picture in two seconds the product truncates to 0,
    // which is raised to 1.
    context->gop_size = std::max(int(keyFrameSeconds * av_q2d(context->framerate)), 1);
    context->max_b_frames = 0;
    context->thread_count = encoder.Id == AV_CODEC_ID_H263P ? 1 : 0; // its slices are an option that few decoders have
    // libavcodec refuses to open an experimental encoder at a stricter level.
    context->strict_std_compliance =
        encoder.Id == AV_CODEC_ID_SNOW ? FF_COMPLIANCE_EXPERIMENTAL : FF_COMPLIANCE_UNOFFICIAL;
    if (encoder.Id == AV_CODEC_ID_FFV1) {
        context->level = 3; // in slices, so that several threads share a picture
        context->gop_size = 1;
    }
    // Only at the given size: scaling would mix the rows of the two fields.
    if (encoding.Fields != AV_FIELD_PROGRESSIVE && coded == givenSize && HasFields(encoder.Id, coded)) {
        context->flags |= AV_CODEC_FLAG_INTERLACED_DCT;
        context->field_order = encoding.Fields;
    }
    if (encoding.HasGlobalHeader || fourCC == FourCC("avc1"))
        context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    if (!encoder.IsLossless)
        SetQuality(*context, std::clamp(encoding.Quality, 0, 100));

    // Options must be in place by now, since the encoder reads them as it opens.
    if (avcodec_open2(context.get(), codec, nullptr) < 0)
        context.reset();
    return context != nullptr;
}

ParametersPtr TLibavcodecEncoder::Parameters() const
{
    ParametersPtr parameters(context ? avcodec_parameters_alloc() : nullptr);
    if (!parameters || avcodec_parameters_from_context(parameters.get(), context.get()) < 0)
        return nullptr;
    // After the copy, which sets the tag from the context.
    parameters->codec_tag = fourCC;
    return parameters;
}

bool TLibavcodecEncoder::EncodeFrame(Frame picture, double shape, TPackets& packets)
{
    const FramePtr frame(context ? av_frame_alloc() : nullptr);
    if (!frame)
        return false;
    frame->format = context->pix_fmt;
    frame->width = context->width;
    frame->height = context->height;
    frame->colorspace = context->colorspace;
    frame->color_range = context->color_range;
    frame->color_trc = context->color_trc;
    frame->sample_aspect_ratio = context->sample_aspect_ratio;
    // With AV_CODEC_FLAG_QSCALE the quantiser is read from each frame, not just from the context.
    frame->quality = context->global_quality;
    SetFields(*frame, context->flags & AV_CODEC_FLAG_INTERLACED_DCT, context->field_order == AV_FIELD_TT);
    // Counts on even if a later step fails, so the pictures after it keep their times.
    frame->pts = count++;
    const QRect whole(0, 0, frame->width, frame->height);
    QRect place = whole;
    const bool hasGivenShape = givenShape == 0 || std::abs(shape / givenShape - 1) < sameShape;
    // The usual case: the smaller size makes the converter leave out the right and bottom edge,
    // without scaling. Anything else is scaled whole into its place.
    if (picture.size == givenSize && hasGivenShape)
        picture.size = usedSize;
    else
        place = PlaceIn(*context, shape);
    if (av_frame_get_buffer(frame.get(), 0) < 0)
        return false;
    FramePtr part = PartOf(*frame, place);
    if (!part || !converter.Convert(picture, *part))
        return false;
    part.reset();                                   // an encoder copies what others hold
    for (const QRect& bar : QRegion(whole) - place) // only now: a scaler may write a little beyond its edge
        Blacken(*frame, bar);
    return EncodeWithLibavcodec(*context, frame.get(), packets);
}

bool TLibavcodecEncoder::Finish(TPackets& packets)
{
    // The null frame ends the stream; Open must come before further pictures.
    return context && EncodeWithLibavcodec(*context, nullptr, packets);
}
