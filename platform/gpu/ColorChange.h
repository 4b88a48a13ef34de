// What the screen's colour controls do to a pixel: the same numbers for both ways of drawing.
#pragma once

#include "platform/gpu/Screen.h"

// The shares of red and blue in the luma.
struct Luma {
    double red, blue;
};
Luma WeightsOf(AVColorSpace matrix);

// Red, green and blue from 0 to 1 become (matrix x colours + offset) ^ power.
struct ColorChange {
    ColorChange(const Screen::Colors& colors, AVColorSpace space);
    void Apply(QImage& picture, QRect part) const;

    float matrix[3][3]; // row by row
    float offset, power;
};
