// Makes the colours of HDR pictures, and of those with wide primaries, fit for an ordinary screen: the same numbers for
// both ways of drawing.
#pragma once

#include "platform/gpu/Screen.h"

#include <array>

// Red, green and blue from 0 to 1 become light by the curve, and then (matrix x light) ^ power.
struct HdrChange {
    static const HdrChange* For(const Frame& frame); // null: its colours are ordinary
    void Apply(QImage& picture, QRect part) const;
    // The way back, for what is drawn into an HDR picture: its white is as bright there as a white page.
    QImage Undone(const QImage& picture) const;

    static constexpr size_t steps = 4 * 255 + 1; // each value of 8 bits is one of them
    std::array<float, steps> light;              // for values from 0 to 1
    std::array<uint8_t, 256> values;             // for those of an ordinary picture with the wide primaries

    // From the wide primaries to those of ordinary screens, row by row: ITU-R BT.2087.
    static constexpr float matrix[3][3] {
        { 1.6605f, -0.5876f, -0.0729f },
        { -0.1246f, 1.1329f, -0.0083f },
        { -0.0182f, -0.1006f, 1.1188f },
    };
    static constexpr float power = 1 / 2.2f;
};
