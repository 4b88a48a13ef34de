// A picture of 32-bit pixels made smaller. That's what a large photo on the screen costs, once it is decoded: swscale
// takes four times as long, and halves the width of the colours.
#pragma once

#include <QSize>

#include <cstddef>
#include <cstdint>

// Neither side grows. 32 bytes after each row of the old one can be read; a negative pitch means that they run upwards.
void ShrinkPixels(
    const uint8_t* from, ptrdiff_t fromPitch, QSize fromSize, uint8_t* to, ptrdiff_t toPitch, QSize toSize);
