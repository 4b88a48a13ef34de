// BMP files in memory. TPixels is their door.
#pragma once

#include <cstddef>
#include <cstdint>

class QIODevice;
class TPixels;

constexpr int bmpFileHeaderSize = 14;

// Every row of pixels fills whole groups of 4 bytes.
constexpr size_t BmpRowLength(int width, int bitsPerPixel)
{
    return (size_t(width) * size_t(bitsPerPixel) + 31) / 32 * 4;
}

// 1 to 32 bits, run lengths, colour masks. EInvalidGraphic when damaged; where pixels are missing, they stay 0.
void ReadBmp(QIODevice& stream, TPixels& picture);
void WriteBmp(const TPixels& picture, QIODevice& stream); // 24 bits
