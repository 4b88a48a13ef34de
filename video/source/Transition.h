// The way from one picture to the next, a step with each frame.
#pragma once

#include "filterbase/pictures/Pixels.h"

class TTransition {
public:
    enum TEffect { // as "SVSelectEffect" stores it
        None,
        CrossFade,
        Grow,
        FromRight,
        FromRightToo,
        FromTop,
        FromBottom,
        FromTopLeft,
        FromBottomLeft,
        FromTopRight,
        FromBottomRight,
        Any,
    };

    void Begin(const TPixels& shown, int effect);
    void End() { step = lastStep; }
    bool IsRunning() const { return step < lastStep; }

    // All pictures have one size. The last step leaves `next` in the frame.
    void Draw(TPixels& frame, const TPixels& next, int speed);

private:
    static constexpr int lastStep = 256;

    TPixels previous;
    TEffect effect = None;
    int step = lastStep;
};
