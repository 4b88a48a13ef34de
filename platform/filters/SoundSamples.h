// platform/filters/SoundSamples.h
// What a decoder of FFmpeg gives, as the interleaved samples that flow through a graph. Depth, channels and speakers
// stay as they are; only the rare double and 64-bit samples become floats.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/MediaType.h"

MediaType TypeOfSound(const AVChannelLayout& layout, int sampleRate, AVSampleFormat format);

// `count` samples of every channel, from the frame's sample `first` on.
size_t BytesOfSound(const AVFrame& frame, int count);
void CopySound(const AVFrame& frame, int first, int count, std::byte* to);
