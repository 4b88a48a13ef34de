// Brings samples from one depth to another. A block does it for itself: TSoundBlock::ConvertTo.
#pragma once

#include "audio/SoundBlock.h"

struct TBitrateConverter {
    TBitRate BitRate = br16BitInteger; // what comes out

    // `output` grows as far as needed, and isn't where `input` lies. Answers with the bytes written.
    size_t Process(std::span<const std::byte> input, TBitRate inputDepth, std::vector<std::byte>& output) const;
};
