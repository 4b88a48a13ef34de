// What a decoder of FFmpeg gives, as the interleaved samples that flow through a graph. Depth, channels and speakers
// stay as they are; only the rare double and 64-bit samples become floats.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/MediaType.h"

#include <algorithm>

// Only damaged frames are so loud. After one, the mixer would turn all sound down for seconds.
inline float Tamed(float sample)
{
    constexpr float loudest = 2; // good ones go a little beyond 1
    return sample > -loudest ? std::min(sample, loudest) : -loudest;
}

MediaType TypeOfSound(const AVChannelLayout& layout, int sampleRate, AVSampleFormat format);

// `count` samples of every channel, from the frame's sample `first` on.
size_t BytesOfSound(const AVFrame& frame, int count);
void CopySound(const AVFrame& frame, int first, int count, std::byte* to);
