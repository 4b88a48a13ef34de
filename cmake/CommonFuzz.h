// Common.h for clang, with what only GCC has built in.
#pragma once

#include "Common.h"

// Both vectors count as one, laid end to end, and indices wrap: with four elements each, index 6
// takes second[2] and index 9 takes first[1].
template <class Vector> Vector __builtin_shuffle(Vector first, Vector second, Vector order)
{
    constexpr size_t count = sizeof(Vector) / sizeof(first[0]);
    Vector result;
    for (size_t i = 0; i < count; i++) {
        const size_t from = size_t(order[i]) % (2 * count);
        result[i] = from < count ? first[from] : second[from - count];
    }
    return result;
}
template <class Vector> Vector __builtin_shuffle(Vector from, Vector order)
{
    return __builtin_shuffle(from, from, order);
}
