// VECTORISED stands before a function whose loops run over pixels: the compiler builds it once for every
// processor and once for those with AVX2, and the program picks the right one when it starts.
#pragma once

#include <cstdint>

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)
#define VECTORISED __attribute__((target_clones("avx2", "default")))
#else
#define VECTORISED
#endif

// For the few loops whose vectors the compiler doesn't find by itself.
using TBytes16 __attribute__((vector_size(16))) = uint8_t;
using TBytes32 __attribute__((vector_size(32))) = uint8_t;
using TWords16 __attribute__((vector_size(32))) = uint16_t;

// SHUFFLED(vector, places): element i is the one at places[i]. In (first, second, places) it counts on into the second.
#ifdef __clang__
template <class Vector, class Places> inline Vector ShuffledByOne(Vector first, Vector second, Places places)
{
    constexpr int count = sizeof(Vector) / sizeof(first[0]);
    Vector result;
    for (int i = 0; i < count; i++)
        result[i] = places[i] & count ? second[places[i] & (count - 1)] : first[places[i] & (count - 1)];
    return result;
}
template <class Vector, class Places> inline Vector ShuffledByOne(Vector from, Places places)
{
    return ShuffledByOne(from, from, places);
}
#define SHUFFLED ShuffledByOne
#else
#define SHUFFLED __builtin_shuffle
#endif
