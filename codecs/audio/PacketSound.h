// What a library has made of one packet, on its way to the sink. It puts the channels in the order of their speakers'
// bits, and leaves out the samples that the packet says to skip, of which only libavcodec knows by itself.
#pragma once

#include "codecs/audio/BaseAudioCodec.h"

struct TSpeakerPlane {
    const float* Samples;
    uint32_t Speaker; // its bit; 0: unknown, and then all channels stay where they are
};

class TPacketSound {
public:
    // `step`: floats from one sample of a channel to its next.
    void Append(int rate, std::span<const TSpeakerPlane> planes, size_t frames, size_t step = 1);
    // Planes that lie one behind the other. Null: silence.
    void Append(int rate, std::span<const uint32_t> speakers, const float* samples, size_t frames);

    bool IsEmpty() const { return samples.empty(); }
    void Give(const AVPacket& packet, ISoundSink& sink);
    void Reset(); // another place of the stream follows

private:
    TSoundFormat format;
    std::vector<float> samples;
    size_t toSkip = 0; // frames, of this packet and the next ones
};
