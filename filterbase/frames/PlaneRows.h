// Rows of bytes, as planes of pictures have them: blended, smoothed, brightened.
#pragma once

#include <cstddef>
#include <cstdint>

// target = (opacity · source + (255 − opacity) · target) / 256
void BlendRowConst(const uint8_t* source, uint8_t* target, int count, uint8_t opacity);

// The same with an opacity for every byte; 0 leaves the target and 255 copies.
void BlendRowMasked(const uint8_t* source, uint8_t* target, const uint8_t* mask, int count);
void ScaleMaskRow(const uint8_t* mask, uint8_t* result, int count, uint8_t opacity); // mask · opacity / 255

void GainBytes(uint8_t* row, int count, uint8_t gain); // times gain / 64, at most 255

// Every row becomes the mean of itself (twice) and its neighbours. The planes are two, with rows `stride` apart.
void DeinterlaceBlendPlane(uint8_t* target, const uint8_t* source, int width, ptrdiff_t stride, int height);

// Copies rows whose strides differ; `flip` writes the last one first.
void CopyPlane(uint8_t* target, ptrdiff_t targetStride, const uint8_t* source, ptrdiff_t sourceStride, int width,
    int height, bool flip = false);
