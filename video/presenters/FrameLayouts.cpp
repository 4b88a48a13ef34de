/*
 * Translates media subtypes into frame layouts and picks the layout to ask for from a list ordered
 * by preference. Several subtypes can share one layout.
 */
#include "video/presenters/FrameLayouts.h"

#include "platform/graph/Formats.h"

#include <algorithm>

using enum FrameBufferFormat;

std::optional<FrameBufferFormat> LayoutOf(const MediaType& type)
{
    static constexpr std::pair<Guid, FrameBufferFormat> layouts[] = {
        { MEDIASUBTYPE_YUY2, YUY2 },
        { MEDIASUBTYPE_RGB32, RGB32 },
        { MEDIASUBTYPE_ARGB32, RGB32 },
        { MEDIASUBTYPE_RGB24, RGB24 },
        { MEDIASUBTYPE_RGB565, RGB565 },
        { MEDIASUBTYPE_RGB555, RGB555 },
        { MEDIASUBTYPE_YV12, YV12 },
        { MEDIASUBTYPE_IYUV, IYUV },
        { MEDIASUBTYPE_I420, IYUV },
        { MEDIASUBTYPE_YVYU, YVYU },
        { MEDIASUBTYPE_UYVY, UYVY },
    };
    for (const auto& [subtype, layout] : layouts) {
        if (type.subtype == subtype)
            return layout;
    }
    // No value means an unknown subtype, which callers can tell from every real layout.
    return std::nullopt;
}

FrameBufferFormat FirstAllowedLayout(std::span<const FrameBufferFormat> known, const TAllowedLayouts& allowed)
{
    for (const FrameBufferFormat layout : known) {
        // This relies on the four RGB values standing together in the enum, from RGB32 to RGB555.
        const bool isRgb = layout >= RGB32 && layout <= RGB555;
        // With everyLayout and only YUY2 allowed, YUY2 wins; with nothing allowed, RGB32 does.
        if (isRgb || std::ranges::count(allowed, layout))
            return layout;
    }
    return RGB32;
}
