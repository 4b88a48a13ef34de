// Frames in any layout become planar pictures, and planar pictures become frames.
#pragma once

#include "filterbase/frames/PlanarImage.h"

#include <atomic>
#include <cstddef>
#include <cstdint>

// A layout, in memory order. With `bottomUp` the frame's first row is the picture's last one.
using TPixelFormatCode = uint32_t;
constexpr TPixelFormatCode formatYV12 = 1; // planes: Y, V, U
constexpr TPixelFormatCode formatYUY2 = 2;
constexpr TPixelFormatCode formatUYVY = 3;
constexpr TPixelFormatCode formatI420 = 4; // planes: Y, U, V
constexpr TPixelFormatCode formatRGB555 = 8;
constexpr TPixelFormatCode formatRGB565 = 9;
constexpr TPixelFormatCode formatYVYU = 10;
constexpr TPixelFormatCode formatRGB24 = 11; // bytes blue, green, red
constexpr TPixelFormatCode formatRGB32 = 13; // bytes blue, green, red, unused: the pixels of TPixels
constexpr TPixelFormatCode formatXBGR = 14;  // bytes unused, blue, green, red
constexpr TPixelFormatCode formatRGBX = 15;  // bytes red, green, blue, unused
constexpr TPixelFormatCode bottomUp = 0x80000000;

// For frames that nobody has an opinion about: the video transform follows a person's choices by itself.
inline std::atomic<bool> UseHQRGBConversion = true; // colours of RGB24 and RGB32 are interpolated between samples
inline std::atomic<bool> UseRec709 = false;         // and come by the matrix of HD video, not by that of SD

// Strides are in pixels. Rows of RGB24 are read with the padding to 4 bytes that bitmaps have, and written without.
// In planar frames the colour planes are rounded up: FrameSize() says how much memory a frame takes.
// Other codes convert nothing.
size_t FrameSize(int stride, int height, TPixelFormatCode format);

void ConvertFrameToYV12Image(
    TPlanarImage& image, int width, int height, const void* frame, int stride, TPixelFormatCode format);

// `chromaShift` takes the colours of planar frames one sample further right, for sources that have them displaced.
void ConvertYV12ImageToFrame(const TPlanarImage& image, int width, int height, void* frame, int stride,
    TPixelFormatCode format, bool highQuality = UseHQRGBConversion, bool chromaShift = false);
