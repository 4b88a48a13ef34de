/*
 * Builds frames on pooled memory. The pool serves one buffer size at a time, and a frame's buffer
 * goes back to it when its last reference goes.
 */
#include "codecs/video/FrameStore.h"

FramePtr TFrameStore::Make(AVPixelFormat format, QSize size, int stride)
{
    // For the halved chroma rows: 720 wide gives a stride of 768, and 384 for chroma.
    constexpr int chromaAlignment = 64;
    if (av_image_check_size(unsigned(size.width()), unsigned(size.height()), 0, nullptr) < 0)
        return nullptr;
    if (stride < size.width())
        stride = FFALIGN(size.width(), 2 * chromaAlignment);
    const int height = FFALIGN(size.height(), 16);
    const int needed = av_image_get_buffer_size(format, stride, height, 1);
    if (needed <= 0)
        return nullptr;
    // Another size needs another pool. Buffers still in use outlive the old one.
    if (!pool || bytes != size_t(needed)) {
        bytes = size_t(needed);
        pool.reset(av_buffer_pool_init(bytes + AV_INPUT_BUFFER_PADDING_SIZE, av_buffer_allocz));
    }
    FramePtr frame(av_frame_alloc());
    frame->buf[0] = pool ? av_buffer_pool_get(pool.get()) : nullptr;
    if (!frame->buf[0])
        return nullptr;
    frame->format = format;
    frame->width = size.width();
    frame->height = size.height();
    av_image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, format, stride, height, 1);
    frame->extended_data = frame->data;
    return frame;
}
