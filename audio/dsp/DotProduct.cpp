#include "audio/dsp/DotProduct.h"

#include "filterbase/Vectorised.h"

#include <numeric>

VECTORISED float DotProduct(const float* a, const float* b, size_t count)
{
    constexpr size_t lanes = 16; // sums of their own, since the compiler keeps the order of one
    float sums[lanes] {};
    size_t i = 0;
    for (; i + lanes <= count; i += lanes) {
        for (size_t lane = 0; lane < lanes; lane++)
            sums[lane] += a[i + lane] * b[i + lane];
    }
    return std::inner_product(a + i, a + count, b + i, std::accumulate(sums, sums + lanes, 0.f));
}
