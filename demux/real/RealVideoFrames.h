// Makes frames of RealVideo's packets, which hold a slice of one, or several whole ones.
// A frame comes out as the number of its slices less one, a 1 and an offset for each slice, and the slices.
#pragma once

#include "demux/PacketQueue.h"

#include <vector>

class TRealVideoFrames {
public:
    explicit TRealVideoFrames(uint32_t codec = 0)
        : codec(codec)
    {
    }

    // The frames that this packet completes. Its time is as the file states it; `zero` is taken off.
    std::vector<TDemuxPacket> Take(const TDemuxPacket& packet, Time zero);
    std::vector<TDemuxPacket> Flush(); // the one that has begun

    static bool BeginsFrame(QByteArrayView payload);

private:
    void Finish(std::vector<TDemuxPacket>& frames);
    void MendTime(TDemuxPacket& frame);

    uint32_t codec;

    // The frame that has begun.
    std::optional<TDemuxPacket> begun;
    std::vector<uint32_t> slices;
    int number = 0;

    // The last frame that others are predicted from.
    std::optional<Time> anchorTime;
    int anchorClock = 0;
};
