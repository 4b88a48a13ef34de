// Pictures on their way into the planar working picture and out of it.
#pragma once

#include "filterbase/frames/PlanarImage.h"
#include "platform/filters/Ffmpeg.h"
#include "platform/gpu/Screen.h"
#include "video/transform/Geometry.h"

inline QSize VisibleSize(const TPlanarImage& picture) { return { picture.VisibleWidth, picture.Height }; }

// A picture whose rows in memory are a multiple of `alignment` long.
std::unique_ptr<TPlanarImage> MakePlanar(QSize size, int alignment = 64);
TPlanarImage& KeepPlanar(std::unique_ptr<TPlanarImage>& picture, QSize size); // made anew when the size is another

Frame ViewOf(const TPlanarImage& picture, AVColorSpace matrix = AVCOL_SPC_UNSPECIFIED);
bool IsPlainPlanar(const Frame& frame); // laid out as the working picture is
Frame UpsideDown(Frame frame);

// Copies what of a plain planar frame falls into `target` when it is turned and its corner put at `at`, which is even.
void PlacePlanes(const Frame& frame, TOrientation orientation, TPlanarImage& target, QPoint at);

void ClearFrameMargins(TPlanarImage& picture, QRect video); // black all around it

// From any layout and range to another of the same size and matrix.
class TLayoutConverter {
public:
    // `to` names the memory that is written; 64 bytes behind each plane may be too. False: swscale can't.
    bool Convert(const Frame& from, const Frame& to, bool isExact = true);

private:
    struct TSetting {
        AVPixelFormat From, To;
        AVColorRange FromRange, ToRange;
        AVColorSpace Matrix;
        QSize Size;
        bool IsExact;
        bool operator==(const TSetting&) const = default;
    };
    TSetting setting {};
    ScalerPtr scaler;
};
