// Four sharpeners and two smoothers, for luma. Values outside their ranges count as the nearest inside.
#pragma once

#include "video/filters/PixelPlane.h"

class TEnhanceVideoFilter {
public:
    // Draws a pixel towards the nearer of the darkest and the brightest around it. Strength up to 127.
    static void XSharpen(TPixelPlane source, TPixelPlane target, int strength, int threshold);
    static void UnsharpMask(TPixelPlane source, TPixelPlane target, int strength); // in 32nds
    // Sharpens edges only; the greater the threshold, the more are found. Strength up to 127.
    void MSharpen(TPixelPlane source, TPixelPlane target, int strength, int threshold, bool highQuality, bool showMask);
    // An unsharp mask that grows with the contrast around a pixel, by `threshold`, up to `strength`, and is damped at
    // the edges of coded blocks. All in hundredths.
    static void ASharpen(
        TPixelPlane source, TPixelPlane target, int strength, int threshold, int blockFilter, bool highQuality);

    static void Blur(TPixelPlane source, TPixelPlane target, int strength); // up to 256
    void TemporalSmooth(TPixelPlane plane, int threshold);
    void Forget() { previous.Forget(); }

private:
    TKeptPlane blurred;
    TKeptPlane previous;
};
