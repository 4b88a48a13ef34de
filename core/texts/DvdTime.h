// Times as DVDs write them: in binary-coded decimal, two digits a byte.
// Nobody needs them yet, since platform/disc tells the time of a DVD: they are for a module that speaks in time codes.
#pragma once

#include <array>
#include <cstdint>

// Hour units, hour tens, the same of minutes, seconds and frames, then the code of the frame rate.
std::array<uint8_t, 9> UnpackDvdTimecode(uint32_t timecode);

// Hours, minutes, seconds and frames, the lowest byte first, each turned into two digits.
uint32_t HmsfToBcd(uint32_t hmsf);
