// The builder of a DVD's graph: it brings the source too.
#pragma once

#include "engine/builder/CustomGraphBuilder.h"
#include "platform/disc/DvdNavigator.h"

class TDVDGraphBuilder : public TCustomGraphBuilder {
public:
    // `path`: a device, an image, a disc's folder or a file of its VIDEO_TS. `prepare` sees the source before it
    // plays.
    Result RenderDvdVolume(
        FilterGraph& graph, const QString& path, const std::function<void(DvdNavigator&)>& prepare = {});
};
