// Where a block that is copied from one picture onto another really begins and ends, along one axis.
#pragma once

#include <algorithm>
#include <cstdint>

struct TCut {
    int At = 0;       // in the target
    int SourceAt = 0; // in the source
    int Length = 0;   // 0 or less: nothing is left
};

// A block of `length` that lies at `at` in a target of `targetLength` and comes from `sourceAt` in a source of
// `sourceLength`; `from` and `to` bound it in the target once more.
inline TCut CutBlock(int64_t at, int64_t length, int64_t sourceAt, int64_t targetLength, int64_t sourceLength,
    int64_t from = 0, int64_t to = INT32_MAX)
{
    const int64_t shift = sourceAt - at; // from a place in the target to its place in the source
    const int64_t first = std::max({ at, from, int64_t(0), -shift });
    const int64_t end = std::min({ at + length, to, targetLength, sourceLength - shift });
    if (end <= first)
        return {};
    return { int(first), int(first + shift), int(end - first) };
}
