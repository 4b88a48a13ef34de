// The two deinterlacers that libpostproc hasn't got, and its five for systems without it.
#pragma once

#include "video/filters/PixelPlane.h"

// By the numbers that the settings store.
enum TDeinterlacer {
    LinearInterpolation = 1,
    LinearBlend,
    CubicInterpolation,
    CubicBlending,
    FieldMedian,
    VerticalFilter,
    MotionCompensation,
};

// Gives the very pixels of libpostproc's "li", "lb", "ci", "md" and "fd".
void DeinterlacePlane(int deinterlacer, TPixelPlane source, TPixelPlane target);

// Each row becomes the mean of itself and what a cubic through the other field gives in its place.
void CubicBlend(TPixelPlane source, TPixelPlane target);

// Keeps the upper field, and of the lower what hasn't moved since the picture before. The rest is interpolated along
// edges; the greater the search effort, the flatter they may be.
class TMotionDeinterlacer {
public:
    void Process(const TPlanarImage& source, TPlanarImage& target, int searchEffort, bool verticalFilter);
    void Forget() { previous = {}; }

private:
    std::array<TKeptPlane, 3> previous;
    TKeptPlane unfiltered;
};
