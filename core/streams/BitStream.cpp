/*
 * Takes numbers out of a run of bytes, bit by bit from one position, which moves on even past the
 * end.
 */
#include "core/streams/BitStream.h"

#include <algorithm>

uint64_t TBitStream::GetBits(int count, bool peek)
{
    uint64_t value = 0;
    int64_t at = position;
    while (count > 0) {
        const unsigned byte = at / 8 < data.size() ? uint8_t(data[at / 8]) : 0;
        const int unread = 8 - int(at % 8);
        const int taken = std::min(count, unread);
        value = value << taken | (byte >> (unread - taken) & ((1u << taken) - 1));
        at += taken;
        count -= taken;
    }
    if (!peek)
        position = at;
    return value;
}

// ITU-T H.264 section 9.1
uint32_t TBitStream::ReadExpGolomb()
{
    int zeros = 0;
    while (!Flag()) {
        if (++zeros == 32) {
            Skip(BitsLeft() + 1);
            return 0;
        }
    }
    // The bits 00101 give two zeros, then 01 after the one: 4 - 1 + 1 = 4.
    return (1u << zeros) - 1 + uint32_t(ReadBits(zeros));
}

int32_t TBitStream::ReadSignedExpGolomb()
{
    const uint32_t code = ReadExpGolomb();
    // Odd codes are positive: 3 gives 2, 4 gives -2.
    return code & 1 ? int32_t(code / 2 + 1) : -int32_t(code / 2);
}
