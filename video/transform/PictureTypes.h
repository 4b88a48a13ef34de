// The layouts that the transform takes and gives, and their types.
#pragma once

#include "filterbase/pictures/OutputLayouts.h"

struct TTransformOptions;

// Any that swscale reads, unless it has a switch and that is off.
bool IsInputAllowed(const MediaType& type, const TTransformOptions& options, bool acceptsCommonOnes);

struct TPictureShape {
    QSize Size;
    QSize Aspect;
    int Stride = 0; // pixels
    Colour Colours;
};
MediaType OutputType(TOutputLayout layout, const TPictureShape& shape, const MediaType& input); // with its rates

QString LayoutName(const MediaType& type); // "YV12", "yuv420p10le"
bool IsInterlaced(const MediaType& type);
