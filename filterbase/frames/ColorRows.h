// Rows of pixels between the colour spaces: the inner loops of FrameConvert.
//
// Between RGB and YCbCr there is one set of formulas, with luma 16 to 235 and colours 16 to 240:
//   Y = (66 R + 129 G + 25 B) / 256 + 16
//   U = (112 B − 74 G − 38 R) / 256 + 128, V = (112 R − 94 G − 18 B) / 256 + 128, of the mean of 2 x 2 pixels
//   R = (19077 (Y − 16) + red · 2 (V − 128)) / 16384, and so on with the numbers of TColorMatrix
#pragma once

#include <cstdint>

// Frames needn't lie at multiples of 4.
using TPixel32 __attribute__((aligned(1), may_alias)) = uint32_t;
using TPixel16 __attribute__((aligned(1), may_alias)) = uint16_t;

struct TColorMatrix {
    int16_t red, greenU, greenV, blue;
};
constexpr TColorMatrix matrixRec601 = { 13075, -3209, -6660, 16525 };
constexpr TColorMatrix matrixRec709 = { 14688, -1744, -4363, 17307 };

// What the colour samples add to red, green and blue: one entry for every pixel, times 32.
struct TChromaShare {
    int16_t *red, *green, *blue;
};
void ShareOfChroma(
    const uint8_t* u, const uint8_t* v, const TChromaShare& share, int samples, const TColorMatrix& matrix);
void ShareOfChromaSmoothly( // every other pixel lies between two samples
    const uint8_t* u, const uint8_t* v, const TChromaShare& share, int samples, const TColorMatrix& matrix);
void MixChromaRows(const uint8_t* near, const uint8_t* far, uint8_t* mixed, int count); // 3 : 1

void YuvToRGB32(const uint8_t* y, const TChromaShare& share, TPixel32* pixels, int width, uint32_t unusedByte);

// 15 and 16 bits: what a pixel loses in its lowest bits goes to its right neighbour.
void YuvToRGB16(const uint8_t* y, const TChromaShare& share, TPixel16* pixels, int width, bool hasSixGreenBits);

void RGB32ToLuma(const TPixel32* pixels, uint8_t* y, int width);
void RGB32ToChroma(const TPixel32* top, const TPixel32* bottom, uint8_t* u, uint8_t* v, int width);

// Between RGB32 and its relatives.
void RGB24ToRGB32(const uint8_t* from, TPixel32* to, int width);
void RGB32ToRGB24(const TPixel32* from, uint8_t* to, int width);
void RGB16ToRGB32(const TPixel16* from, TPixel32* to, int width, bool hasSixGreenBits);
void SwapRedAndBlue(const TPixel32* from, TPixel32* to, int width);

// Packed 4:2:2, two bytes a pixel. `chroma` holds the colour samples of the row as they alternate in it.
void JoinPacked(const uint8_t* y, const uint8_t* chroma, TPixel16* pixels, int width, bool lumaFirst);
void SplitPacked(const TPixel16* pixels, uint8_t* y, uint8_t* chroma, int width, bool lumaFirst);
void Interleave(const uint8_t* first, const uint8_t* second, uint8_t* both, int count);
void MeanOfRowsApart(const uint8_t* top, const uint8_t* bottom, uint8_t* first, uint8_t* second, int count);
