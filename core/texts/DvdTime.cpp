#include "core/texts/DvdTime.h"

std::array<uint8_t, 9> UnpackDvdTimecode(uint32_t timecode)
{
    std::array<uint8_t, 9> fields {};
    for (int i = 0; i < 7; i++)
        fields[i] = timecode >> (4 * i) & 15;
    fields[7] = timecode >> 28 & 3; // the tens of the frames share their digit with the code of the frame rate
    fields[8] = timecode >> 30;
    return fields;
}

uint32_t HmsfToBcd(uint32_t hmsf)
{
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const uint32_t value = hmsf >> shift & 255;
        result += (value / 10 * 16 + value % 10) << shift;
    }
    return result;
}
