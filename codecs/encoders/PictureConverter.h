// Takes pictures to another layout, size, matrix and range, as exactly as swscale can. For files, not for the screen.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/gpu/Screen.h"

class TPictureConverter {
public:
    // `to` has its buffers, and says what is wanted. False: swscale can't.
    bool Convert(const Frame& from, AVFrame& to);

private:
    struct TKind {
        int Format;
        QSize Size;
        AVColorSpace Matrix;
        bool IsFullRange;
        bool operator==(const TKind&) const = default;
    };
    void Prepare();

    TKind source {}, target {};
    ScalerPtr scaler;
};
