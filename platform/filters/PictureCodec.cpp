#include "platform/filters/PictureCodec.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <QtEndian>

#include <algorithm>

namespace {

// Most films with an alpha are, and finding that takes a fraction of the time for looking at each colour.
template <class Value> bool IsOpaque(const AVFrame& frame, const AVPixFmtDescriptor& about)
{
    const AVComponentDescriptor& alpha = about.comp[about.nb_components - 1];
    const int step = alpha.step / int(sizeof(Value));
    const Value opaque = Value((1 << alpha.depth) - 1);
    for (int y = 0; y < frame.height; y++) {
        const auto* value = reinterpret_cast<const Value*>(
            frame.data[alpha.plane] + ptrdiff_t(frame.linesize[alpha.plane]) * y + alpha.offset);
        for (int x = 0; x < frame.width; x++, value += step) {
            if (*value != opaque)
                return false;
        }
    }
    return true;
}

template <class Value> void Darken(AVFrame& frame, const AVPixFmtDescriptor& about)
{
    const auto line = [&](const AVComponentDescriptor& part, int row) {
        return reinterpret_cast<Value*>(
            frame.data[part.plane] + ptrdiff_t(frame.linesize[part.plane]) * row + part.offset);
    };
    const bool isRgb = about.flags & AV_PIX_FMT_FLAG_RGB;
    const int colours = about.nb_components - 1;
    const AVComponentDescriptor& alpha = about.comp[colours];
    const int opaque = (1 << alpha.depth) - 1;
    const int alphaStep = alpha.step / int(sizeof(Value));
    for (int i = 0; i < colours; i++) {
        const AVComponentDescriptor& part = about.comp[i];
        const bool isChroma = i && !isRgb;
        const int acrossShift = isChroma ? about.log2_chroma_w : 0, downShift = isChroma ? about.log2_chroma_h : 0;
        const int lowest = isRgb || frame.color_range == AVCOL_RANGE_JPEG ? 0 : 16 << (part.depth - 8);
        const int64_t black = isChroma ? 1 << (part.depth - 1) : lowest;
        const int step = part.step / int(sizeof(Value));
        for (int y = 0; y < AV_CEIL_RSHIFT(frame.height, downShift); y++) {
            Value* value = line(part, y);
            const Value* opacity = line(alpha, y << downShift);
            for (int x = 0; x < AV_CEIL_RSHIFT(frame.width, acrossShift); x++, value += step) {
                const int64_t share = opacity[(x << acrossShift) * alphaStep];
                if (share != opaque)
                    *value = Value(black + ((*value - black) * share >> alpha.depth));
            }
        }
    }
}

// Behind what is transparent, drawing programs leave any colour; glows and shadows are solid without their alpha.
void LayOnBlack(AVFrame& frame)
{
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(AVPixelFormat(frame.format));
    constexpr auto others = AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_FLOAT | AV_PIX_FMT_FLAG_HWACCEL;
    if (!about || !(about->flags & AV_PIX_FMT_FLAG_ALPHA) || about->flags & others)
        return;
    const auto lay = [&]<class Value>(Value) {
        if (!IsOpaque<Value>(frame, *about) && av_frame_make_writable(&frame) >= 0)
            Darken<Value>(frame, *about);
    };
    if (about->comp[0].depth == 8)
        lay(uint8_t());
    else if (about->flags & AV_PIX_FMT_FLAG_BE)
        lay(quint16_be());
    else
        lay(quint16_le());
}

// Screen recorders leave the fourth byte empty in most others. Transparent parts of a GIF come white, as on a page.
bool HasUsableAlpha(AVCodecID codec)
{
    constexpr AVCodecID drawn[] = { AV_CODEC_ID_PRORES, AV_CODEC_ID_PNG, AV_CODEC_ID_APNG, AV_CODEC_ID_QTRLE,
        AV_CODEC_ID_CFHD };
    return std::ranges::find(drawn, codec) != std::end(drawn);
}

} // namespace

bool LibavPictureCodec::Open(
    const AVCodecParameters& track, int threads, const std::function<void(AVCodecContext&)>& adjust)
{
    codec = OpenDecoder(track, threads, adjust);
    return codec != nullptr;
}

bool LibavPictureCodec::Send(const AVPacket* packet)
{
    if (packet)
        codec->pkt_timebase = packet->time_base;
    return avcodec_send_packet(codec.get(), packet) != AVERROR(EAGAIN); // what is broken is passed over
}

FramePtr LibavPictureCodec::Take()
{
    // At the end each thread still has a picture, and a good one may follow a broken one.
    constexpr int mostBroken = 100;
    FramePtr frame(av_frame_alloc());
    for (int i = 0; frame && i < mostBroken; i++) {
        const int result = avcodec_receive_frame(codec.get(), frame.get());
        if (result >= 0) {
            if (HasUsableAlpha(Id()))
                LayOnBlack(*frame);
            return frame;
        }
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF)
            break;
    }
    return nullptr;
}

int ThreadsFor(const MediaType& type)
{
    constexpr double pixelsOfOne = 60e6; // that a slow processor decodes in a second
    const QSize size = PictureSizeOf(type);
    const Time frameTime = FrameTimeOf(type) > 0 ? FrameTimeOf(type) : second / 60;
    const double pixels = double(size.width()) * size.height() * second / double(frameTime);
    return int(std::min(3 + pixels / pixelsOfOne, double(av_cpu_count() + 1)));
}
