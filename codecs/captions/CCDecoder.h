// codecs/captions/CCDecoder.h
// Closed captions: pairs of bytes, two for each picture, become lines of text.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/graph/Time.h"

#include <cstdint>
#include <optional>
#include <span>

class TCCDecoder {
public:
    // What it reads is shown as subtitles, if the person wants that.
    explicit TCCDecoder(const TFilterContext& context);
    ~TCCDecoder();

    // A disc's block, without its first four bytes. No time: what is read is shown at once.
    void ParsePacket(std::span<const uint8_t> block, std::optional<Time> at);

    // What libavcodec brings with a picture (AV_FRAME_DATA_A53_CC): three bytes for each pair. Media time.
    void TakePairs(std::span<const uint8_t> triplets, Time at);

    void Reset(); // after a seek

private:
    struct TState;
    std::unique_ptr<TState> state;
};
