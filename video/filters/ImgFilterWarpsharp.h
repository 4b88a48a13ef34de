// Sharpens by narrowing edges: each pixel is fetched from a little further away from the edge next to it.
#pragma once

#include "video/filters/PixelPlane.h"

class TimgFilterWarpsharp {
public:
    void WarpSharp(TPixelPlane source, TPixelPlane target, int threshold, int depth);

    enum { ChromaUntouched, ChromaFollowsLuma, ChromaByItself };
    static constexpr int singleBlur = 2; // the other blur modes make three passes for each
    // Depth and threshold are in hundredths.
    void AdaptiveWarpSharp(const TPlanarImage& source, TPlanarImage& target, int depth, int threshold, int blur,
        int chromaMode, int blurMode);

private:
    TPixelPlane MakeBumps(TPixelPlane source, int threshold, int blurPasses);

    TKeptPlane bumps, chromaBumps;
    std::vector<uint16_t> sums;
};
