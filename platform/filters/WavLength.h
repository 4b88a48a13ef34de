// A WAV file states the length of its sound in 32 bits. Past 4 GB many recorders write what is left of it, so most
// would be missing, and the sound behind it would be taken for more headers.
#pragma once

#include <cstdint>
#include <span>

// Of the first bytes of such a file: says that the sound goes on to the end.
void MendWavLength(std::span<uint8_t> start, int64_t fileSize);
