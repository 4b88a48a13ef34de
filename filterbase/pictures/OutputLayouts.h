// The published layouts in which the player's own filters offer their pictures, as a person has chosen them.
#pragma once

#include "core/settings/Option.h"
#include "platform/graph/Formats.h"

// They hold from the next connection on.
struct TOutputOptions : TOptionGroup {
    TOption<bool> Output_YV12 { *this, "Output_YV12", true };
    TOption<bool> OutputIYUV { *this, "OutputIYUV", false };
    TOption<bool> OutputYUY2 { *this, "OutputYUY2", true };
    TOption<bool> OutputUYVY { *this, "OutputUYVY", true };
    TOption<bool> OutputYVYU { *this, "OutputYVYU", true };
    TOption<bool> OutputRGB32 { *this, "OutputRGB32", true };
    TOption<bool> OutputRGB32BF { *this, "OutputRGB32BF", true };
    TOption<bool> OutputRGB24 { *this, "OutputRGB24", true };
    TOption<bool> OutputRGB24BF { *this, "OutputRGB24BF", true };
    TOption<bool> OutputRGB565 { *this, "OutputRGB565", true };
    TOption<bool> OutputRGB565BF { *this, "OutputRGB565BF", true };
    TOption<bool> OutputRGB555 { *this, "OutputRGB555", true };
    TOption<bool> OutputRGB555BF { *this, "OutputRGB555BF", true };
};

struct TOutputLayout {
    Guid Subtype;
    bool HasBitFields = false; // masks of the colours follow the header
};
std::vector<TOutputLayout> OutputLayouts(const TOutputOptions& options); // in the order of offering; never empty
bool IsOutputSwitchedOff(const MediaType& type, const std::vector<TOutputLayout>& layouts);
bool IsOutputLayout(const MediaType& type); // one that can be among them
