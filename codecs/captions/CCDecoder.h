// Closed captions: pairs of bytes, two for each picture, become lines of text.
#pragma once

#include "codecs/captions/CaptionChoice.h"
#include "filterbase/FilterContext.h"
#include "platform/graph/Time.h"

#include <cstdint>
#include <optional>
#include <span>

class TCCDecoder {
public:
    // What it reads is shown as subtitles, if that is what the person has chosen. Nothing: always.
    explicit TCCDecoder(const TFilterContext& context,
        std::optional<TClosedCaptionOptions::TChoice> shownFor = TClosedCaptionOptions::AsSubtitles);
    ~TCCDecoder();

    // A disc's block, which begins with "CC". The media time of its picture; none: that of the block before it.
    void ParsePacket(std::span<const uint8_t> block, std::optional<Time> at);

    // What libavcodec brings with a picture (AV_FRAME_DATA_A53_CC): three bytes for each pair. Media time.
    void TakePairs(std::span<const uint8_t> triplets, Time at);

    void Reset(); // after a seek
    void Clear(); // what is shown goes

private:
    struct TState;
    std::unique_ptr<TState> state;
};
