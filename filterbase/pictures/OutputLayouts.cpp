/*
 * Turns the user's output switches into the list of layouts to offer, and checks media types
 * against it. One table ties switches to layouts, and its order is the order of offering.
 * OutputLayouts filters it by the options; the two checks compare subtypes only.
 */
#include "filterbase/pictures/OutputLayouts.h"

#include <algorithm>

namespace {

// One switch may own several rows, as OutputRGB32 also brings ARGB32. The RGB rows must stay
// behind the others, because OutputLayouts looks only at the last chosen one.
constexpr struct {
    TOption<bool> TOutputOptions::*Switch;
    TOutputLayout Layout;
} outputLayouts[] = {
    { &TOutputOptions::Output_YV12, { MEDIASUBTYPE_YV12 } },
    { &TOutputOptions::OutputIYUV, { MEDIASUBTYPE_IYUV } },
    { &TOutputOptions::OutputYUY2, { MEDIASUBTYPE_YUY2 } },
    { &TOutputOptions::OutputUYVY, { MEDIASUBTYPE_UYVY } },
    { &TOutputOptions::OutputYVYU, { MEDIASUBTYPE_YVYU } },
    { &TOutputOptions::OutputRGB32, { MEDIASUBTYPE_RGB32 } },
    { &TOutputOptions::OutputRGB32, { MEDIASUBTYPE_ARGB32 } },
    { &TOutputOptions::OutputRGB32BF, { MEDIASUBTYPE_RGB32, true } },
    { &TOutputOptions::OutputRGB32BF, { MEDIASUBTYPE_ARGB32, true } },
    { &TOutputOptions::OutputRGB24, { MEDIASUBTYPE_RGB24 } },
    { &TOutputOptions::OutputRGB24BF, { MEDIASUBTYPE_RGB24, true } },
    { &TOutputOptions::OutputRGB565, { MEDIASUBTYPE_RGB565 } },
    { &TOutputOptions::OutputRGB565BF, { MEDIASUBTYPE_RGB565, true } },
    { &TOutputOptions::OutputRGB555, { MEDIASUBTYPE_RGB555 } },
    { &TOutputOptions::OutputRGB555BF, { MEDIASUBTYPE_RGB555, true } },
};

} // namespace

std::vector<TOutputLayout> OutputLayouts(const TOutputOptions& options)
{
    std::vector<TOutputLayout> layouts;
    for (const auto& row : outputLayouts) {
        if (options.*row.Switch)
            layouts.push_back(row.Layout);
    }
    // A last layout that isn't RGB means that no RGB was chosen. With Output_YV12 alone the list
    // becomes YV12, YUY2, RGB32, ARGB32 and the last two again with bit fields.
    if (layouts.empty() || IsCodeSubtype(layouts.back().Subtype)) { // RGB is always offered
        layouts.insert(layouts.end(),
            { { MEDIASUBTYPE_YUY2 }, { MEDIASUBTYPE_RGB32 }, { MEDIASUBTYPE_ARGB32 }, { MEDIASUBTYPE_RGB32, true },
                { MEDIASUBTYPE_ARGB32, true } });
    }
    return layouts;
}

bool IsOutputLayout(const MediaType& type)
{
    return type.major == MEDIATYPE_Video && BitmapOf(type)
        && std::ranges::any_of(outputLayouts, [&](const auto& row) { return row.Layout.Subtype == type.subtype; });
}

bool IsOutputSwitchedOff(const MediaType& type, const std::vector<TOutputLayout>& layouts)
{
    // Bit fields don't count here: with OutputRGB32 off and OutputRGB32BF on, RGB32 isn't switched
    // off. Types outside the table give false.
    return IsOutputLayout(type) && std::ranges::find(layouts, type.subtype, &TOutputLayout::Subtype) == layouts.end();
}
