// From a decoded picture to the working picture: converted, turned, filtered, resized, and put between its margins.
#pragma once

#include "video/transform/FilterPasses.h"
#include "video/transform/Planes.h"
#include "video/transform/TransformSettings.h"

#include <functional>

class TFramePath {
public:
    static bool HasWork(const TGeometry& geometry, const TTransformSettings& settings);

    // `working` has the size of the output. `capture`, if set, is shown the picture before any filter has seen it, save
    // for post-processing, which comes before a turn. False: the layout can't be read.
    using TCapture = std::function<void(const TPlanarImage&)>;
    bool ProcessFrame(const Frame& source, bool isInterlaced, const TGeometry& geometry,
        const TTransformSettings& settings, TPlanarImage& working, const TCapture& capture = {});

    TFilterPasses Passes;

private:
    bool Fill(const Frame& source, TOrientation orientation, TPlanarImage& target, QPoint at, bool byFields);
    bool Convert(const Frame& from, const Frame& to, bool byFields);
    void Scale(const TPlanarImage& source, TPlanarImage& working, QRect place, const TResizeMethod& how, bool byFields);

    TLayoutConverter converter;
    TResizer resizer;

    // Made when they are first needed, and anew when their size is another.
    std::unique_ptr<TPlanarImage> converted;    // before it is turned or cut
    std::unique_ptr<TPlanarImage> intermediate; // before it is resized
    std::unique_ptr<TPlanarImage> scaled;       // before it is put between margins
};
