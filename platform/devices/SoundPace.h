// A sound card counts its samples by a clock of its own. Here they are stretched by a hair, so that they stay on the
// machine's: otherwise the sound would drift away from the picture, or break off now and then.
#pragma once

#include "platform/filters/Ffmpeg.h"

extern "C" {
#include <libswresample/swresample.h>
}

#include <optional>
#include <span>

class SoundPace {
public:
    SoundPace(int rate, int channels);

    // `end`: when the last of them sounded, as far as anybody knows. Answers the next samples with their time on the
    // machine's clock; null: there are none yet.
    PacketPtr Take(std::span<const float> samples, Time end);

private:
    void Begin(Time from);

    const int rate, channels;
    std::unique_ptr<SwrContext, FfmpegFree<swr_free>> stretcher;
    std::optional<Time> begin;
    int64_t given = 0; // frames since then
    double behind = 0; // by how much the samples lie before their true time, smoothed
};
