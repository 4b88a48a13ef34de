// measures show: a decoded 1080p picture made into pixels of a window, beside swscale as it comes
#include "measure/Table.h"
#include "platform/gpu/FrameScaler.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <random>

namespace {

// Times the making of window pixels from a 1920 x 1080 picture, for four pixel formats and three
// window sizes, with FrameScaler and with swscale. Noise fills one frame per format from a fixed
// seed, and Ours and Plain both draw that frame into pictures of their own. The planes of a Frame
// point into the buffers of an AVFrame, so `owner` keeps that alive for as long as they are read.
Frame Noise(AVPixelFormat format, QSize size)
{
    std::shared_ptr<AVFrame> picture(av_frame_alloc(), [](AVFrame* frame) { av_frame_free(&frame); });
    picture->format = format;
    picture->width = size.width();
    picture->height = size.height();
    if (av_frame_get_buffer(picture.get(), 0) < 0)
        return {};
    std::minstd_rand random(1);
    // Samples of more than 8 bits take two bytes, the higher one at odd places. Masking that to 0
    // to 3 keeps a 10-bit sample within 3 * 256 + 255 = 1023.
    const bool deep = av_pix_fmt_desc_get(format)->comp[0].depth > 8;
    for (int plane = 0; plane < 4 && picture->buf[plane]; ++plane) {
        const AVBufferRef& buffer = *picture->buf[plane];
        for (size_t i = 0; i < buffer.size; ++i)
            buffer.data[i] = uint8_t(deep && (i & 1) ? random() & 3 : random() >> 8);
    }
    Frame frame;
    frame.format = format;
    frame.size = size;
    std::copy_n(picture->data, 4, frame.plane);
    std::copy_n(picture->linesize, 4, frame.pitch);
    frame.owner = picture;
    return frame;
}

double Ours(const Frame& frame, QSize window)
{
    // Lives through all 25 runs, so anything it prepares and keeps is paid for once, as with the
    // context in Plain.
    FrameScaler scaler;
    QImage pixels = PictureForScaler(window);
    return ProcessorMs([&] { scaler.Draw(frame, { {}, window }, Screen::Scaling::Bilinear, pixels); }, 25);
}

double Plain(const Frame& frame, QSize window)
{
    QImage pixels = PictureForScaler(window);
    SwsContext* const context = sws_getContext(frame.size.width(), frame.size.height(), frame.format, window.width(),
        window.height(), AV_PIX_FMT_BGR0, SWS_BICUBIC, nullptr, nullptr, nullptr);
    // BGR0 is packed, so only the first plane and pitch are set and the others are null and 0.
    uint8_t* const to[4] = { pixels.bits() };
    const int pitch[4] = { int(pixels.bytesPerLine()) };
    const double time =
        ProcessorMs([&] { sws_scale(context, frame.plane, frame.pitch, 0, frame.size.height(), to, pitch); }, 25);
    sws_freeContext(context);
    return time;
}

} // namespace

int main()
{
    PrintHeading("ms of processor time a picture", "swscale");
    for (const AVPixelFormat format :
        { AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUV420P10, AV_PIX_FMT_NV12, AV_PIX_FMT_YUV444P }) {
        const Frame frame = Noise(format, { 1920, 1080 });
        // The size of the source, two thirds of it, and one that is odd both ways and so has no
        // simple ratio.
        for (const QSize window : { QSize(1920, 1080), QSize(1280, 720), QSize(1279, 719) }) {
            const QString what = QStringLiteral("%1 to %2 x %3")
                                     .arg(av_get_pix_fmt_name(format))
                                     .arg(window.width())
                                     .arg(window.height());
            PrintRow(qPrintable(what), Ours(frame, window), Plain(frame, window));
        }
    }
}
