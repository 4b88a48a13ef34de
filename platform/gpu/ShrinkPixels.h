// A picture of 32-bit pixels made smaller. That's what a large photo on the screen costs, once it is decoded: swscale
// takes four times as long, and halves the width of the colours.
#pragma once

#include <QSize>

#include <cstddef>
#include <cstdint>

// Neither side grows. A negative pitch means that the rows run upwards.
constexpr int narrowestToShrink = 8; // the old one's width
void ShrinkPixels(
    const uint8_t* from, ptrdiff_t fromPitch, QSize fromSize, uint8_t* to, ptrdiff_t toPitch, QSize toSize);
