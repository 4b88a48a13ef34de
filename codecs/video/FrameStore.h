// Memory for the pictures of libraries that keep their own to themselves. It is used again once nobody has the picture.
#pragma once

#include "platform/filters/Ffmpeg.h"

#include <QSize>

class TFrameStore {
public:
    // In planes of 8 bits a sample. The memory reaches to whole blocks of 16 x 16 pixels; the rows of the first plane
    // are `stride` apart, or as far as suits the processor. Null: such a picture can't be.
    FramePtr Make(AVPixelFormat format, QSize size, int stride = 0);

private:
    struct Release {
        void operator()(AVBufferPool* pool) const { av_buffer_pool_uninit(&pool); }
    };
    std::unique_ptr<AVBufferPool, Release> pool;
    size_t bytes = 0;
};
