// Mixes into each block of 8 x 8 pixels the more of the picture before, the less has changed there.
#pragma once

#include "video/filters/PixelPlane.h"

class TNoiseReducer {
public:
    using TLimits = std::array<int, 3>; // of a block's squared changes, for seven eighths, three quarters and half

    void Process(TPlanarImage& picture, const TLimits& limits);

private:
    void ProcessPlane(TPixelPlane now, TPixelPlane before, std::vector<int>& changes, const TLimits& limits);

    std::array<TKeptPlane, 3> previous;
    std::array<std::vector<int>, 3> changes; // of each block, with an empty one on all sides
};
