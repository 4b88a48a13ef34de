/*
 * Accepts a stream by its major type, and by its subtype for DVD subpictures, which are taken
 * whatever major type they come with.
 */
#include "engine/builder/NullTextRenderer.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"

#include <algorithm>

TNullTextRenderer::TNullTextRenderer()
    : RendererFilter("Input")
{
}

Guid TNullTextRenderer::ClassId() const { return CLSID_NullTextRenderer; }

bool TNullTextRenderer::AcceptsInput(const MediaType& type) const
{
    constexpr Guid majors[] = { MEDIATYPE_Text, MEDIATYPE_ScriptCommand, MEDIATYPE_Subtitle };
    return std::find(std::begin(majors), std::end(majors), type.major) != std::end(majors)
        || type.subtype == MEDIASUBTYPE_DVD_SUBPICTURE;
}
