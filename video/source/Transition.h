// The way from one picture to the next, a step with each frame.
#pragma once

#include "filterbase/pictures/FastDIB.h"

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

    void Begin(const TFastDIB& shown, int effect);
    void End() { step = lastStep; }
    bool IsRunning() const { return step < lastStep; }

    // All pictures have one size. The last step leaves `next` in the frame.
    void Draw(TFastDIB& frame, const TFastDIB& next, int speed);

private:
    static constexpr int lastStep = 256;

    TFastDIB previous;
    TEffect effect = None;
    int step = lastStep;
};
