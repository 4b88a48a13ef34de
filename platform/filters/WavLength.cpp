#include "platform/filters/WavLength.h"

#include <QtEndian>

#include <algorithm>
#include <limits>

void MendWavLength(std::span<uint8_t> start, int64_t fileSize)
{
    constexpr size_t firstChunk = 12, headSize = 8;
    const auto has = [&](size_t at, const char* name) { return std::equal(name, name + 4, &start[at]); };
    if (fileSize <= std::numeric_limits<uint32_t>::max() || start.size() < firstChunk || !has(0, "RIFF")
        || !has(8, "WAVE"))
        return;
    for (size_t at = firstChunk; at + headSize <= start.size();) {
        uint8_t* const length = &start[at + 4];
        if (has(at, "data")) {
            std::fill_n(length, 4, uint8_t(0xFF));
            return;
        }
        at += headSize + (size_t(qFromLittleEndian<quint32>(length)) + 1) / 2 * 2;
    }
}
