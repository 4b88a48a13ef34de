#include "platform/filters/PictureCodec.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <algorithm>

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
        if (result >= 0)
            return frame;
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
