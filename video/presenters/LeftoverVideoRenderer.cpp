/*
 * Accepts video in a layout that LayoutOf knows, or in one of four further subtypes that have no
 * FrameBufferFormat.
 */
#include "video/presenters/LeftoverVideoRenderer.h"

#include "platform/graph/Formats.h"
#include "video/presenters/FrameLayouts.h"

bool TLeftoverVideoRenderer::AcceptsInput(const MediaType& type) const
{
    constexpr Guid planar[] = { SubtypeOf("YVU9"), SubtypeOf("Y800"), SubtypeOf("444P"), SubtypeOf("422P") };
    return type.major == MEDIATYPE_Video && (LayoutOf(type) || std::ranges::count(planar, type.subtype));
}
