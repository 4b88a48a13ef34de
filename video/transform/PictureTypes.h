// video/transform/PictureTypes.h
// The layouts that the transform takes and gives, and their types.
#pragma once

#include "platform/graph/Formats.h"

struct TTransformOptions;

// Any that swscale reads, unless it has a switch and that is off.
bool IsInputAllowed(const MediaType& type, const TTransformOptions& options, bool acceptsCommonOnes);

struct TOutputLayout {
    Guid Subtype;
    bool HasBitFields = false; // masks of the colours follow the header
};
std::vector<TOutputLayout> OutputLayouts(const TTransformOptions& options); // in the order of offering; never empty
bool IsOutputSwitchedOff(const MediaType& type, const std::vector<TOutputLayout>& layouts);
bool IsOutputLayout(const MediaType& type); // one that can be among them

struct TPictureShape {
    QSize Size;
    QSize Aspect;
    int Stride = 0; // pixels
    Colour Colours;
};
MediaType OutputType(TOutputLayout layout, const TPictureShape& shape, const MediaType& input); // with its rates

QString LayoutName(const MediaType& type); // "YV12", "yuv420p10le"
bool IsInterlaced(const MediaType& type);
bool NamesMatrix(const MediaType& type);
