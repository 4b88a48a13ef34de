// Smooths noise along the rows, along the columns and against the picture before; the more, the less two values differ.
#pragma once

#include "video/filters/PixelPlane.h"

// One plane in place. The tables say by how much a value moves towards its neighbour, for each difference.
template <class Precision> class TDenoise3DEngine {
public:
    void SetStrengths(const std::array<double, 4>& strengths); // luma in space and in time, then colour
    void Process(TPixelPlane plane, size_t index);
    void Forget() { previous = {}; }

private:
    std::array<std::vector<int32_t>, 4> tables;
    std::vector<int32_t> line;
    std::array<std::vector<uint16_t>, 3> previous;
};

using TDenoise3DNormal = TDenoise3DEngine<struct TWholeSteps>;
using TDenoise3DHighQuality = TDenoise3DEngine<struct TFixedPoint>;

class TDenoise3D {
public:
    // Strengths are in hundredths; 0 is no smoothing in that direction.
    void Process(TPlanarImage& picture, int lum, int crom, int time, bool highQuality);
    void Forget();

private:
    TDenoise3DNormal normal;
    TDenoise3DHighQuality fine;
    std::array<int, 3> lastStrengths { -1, -1, -1 };
    QSize size;
};
