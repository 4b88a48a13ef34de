// platform/filters/Packets.h
// What both decoders do with a sample: make a packet of it, and know how the packet's times become stream time.
#pragma once

#include "platform/filters/Ffmpeg.h"

class PacketTimes {
public:
    // With all that the container said about it, when the machine's splitter sent it. `rate` is the stream's.
    PacketPtr Take(SampleRef sample, double rate);

    AVRational Base() const { return base; }
    Time OnSegment(int64_t time) const { return av_rescale_q(time, base, graphTime) - zero; } // at normal speed
    Time Length(int64_t duration) const { return av_rescale_q(duration, base, graphTime); }
    Time ToStream(Time onSegment) const { return Time(double(onSegment) / rate); }

private:
    AVRational base = graphTime;
    Time zero = 0;
    double rate = 1;
};
