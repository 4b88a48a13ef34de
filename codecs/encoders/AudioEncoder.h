// What every encoder of sound does: interleaved 16-bit samples in, packets out. It is opened once, and used by one
// thread at a time.
#pragma once

#include "platform/filters/Ffmpeg.h"

#include <span>
#include <vector>

using TPackets = std::vector<PacketPtr>;

class IAudioEncoder {
public:
    virtual ~IAudioEncoder() = default;

    virtual bool TakesRate(int sampleRate) const = 0;
    // Channels are in the order of their speakers' bits. False: the library is missing, or refuses these values.
    virtual bool OpenEncoder(int sampleRate, int channels, int bitsPerSecond) = 0;

    // What a container says of the stream. `initial_padding` frames come before the first one that was given.
    virtual ParametersPtr Parameters() const = 0;

    // Any number of whole frames. Packets are appended; their times count frames, from minus the padding.
    virtual bool EncodeAudio(std::span<const int16_t> samples, TPackets& packets) = 0;
    virtual bool Finish(TPackets& packets) = 0; // gives what it still holds
};

// Gives libavcodec a frame, or null at the end, and appends all that it has ready.
bool EncodeWithLibavcodec(AVCodecContext& context, const AVFrame* frame, TPackets& packets);
