// Whether a picture file can be as large as it says, asked before memory is taken for it.
#pragma once

#include <cstdint>

// A deflated byte holds 1032 at most, and no other packing here comes near it.
inline bool IsPictureSizePlausible(int64_t width, int64_t height, int bitsPerPixel, int64_t fileBytes)
{
    constexpr int64_t mostPixels = 1 << 28; // 1 GB of memory
    constexpr int64_t bestPacking = 1032;
    return width > 0 && height > 0 && width <= mostPixels / height
        && width * height * bitsPerPixel / 8 <= fileBytes * bestPacking;
}
