// The simple picture filters: kernels of 3 x 3 pixels, and what is done to a plane in place.
#pragma once

#include "video/filters/PixelPlane.h"

// The first row and column, and the last two, are the source's.
void MeanFilter3x3(TPixelPlane source, TPixelPlane target);
void HighPassFilter3x3(TPixelPlane source, TPixelPlane target);
void SharpenFilter3x3(TPixelPlane source, TPixelPlane target);
void CrossMeanFilterY(TPixelPlane source, TPixelPlane target);
void LaplaceFilter3x3(TPixelPlane source, TPixelPlane target);
void EdgeFindFilter3x3(TPixelPlane source, TPixelPlane target);
void EdgeEnhanceFilter3x3(TPixelPlane source, TPixelPlane target);
void EmbossFilter3x3(TPixelPlane source, TPixelPlane target);

// Every other row, or column, becomes the median of itself and its two neighbours.
void MedianVertical3(TPixelPlane plane);
void MedianHorizontal3(TPixelPlane plane);

void MirrorPlanes(TPlanarImage& picture);
void GrayChroma(TPlanarImage& picture);
void InvertPlanes(TPlanarImage& picture);
void ShiftPlane(TPixelPlane plane, int right, int down, uint8_t fill);

// Blends each picture half and half with the one before it, from the eleventh on.
class TMotionBlur {
public:
    void Process(TPlanarImage& picture);
    void Forget() { pictures = 0; }

private:
    std::array<TKeptPlane, 3> previous;
    int pictures = 0;
};
