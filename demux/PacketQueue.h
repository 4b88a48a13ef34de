#pragma once

#include "platform/graph/Time.h"

#include <QByteArray>

#include <deque>
#include <memory>
#include <optional>

struct AVPacket;

// Times are media time: 0 is the beginning of the earliest picture or sound track, and all tracks count from there.
// What lies before 0 is decoded and not shown: the part that an edit cuts off, an encoder's delay.
struct TDemuxPacket {
    QByteArray Data;
    std::optional<Time> Start;      // when it is shown or heard; absent: it follows the one before
    std::optional<Time> DecodeTime; // in place of Start, where the container only knows the order of decoding (AVI)
    Time Duration = 0;              // 0: unknown. Subtitles need it.
    Time CutAtEnd = 0;              // of sound: so much of it is padding, and not heard
    bool IsKey = false;             // decoding can begin here
    int Track = 0;                  // its number in the context; needed of subtitles, which share a queue
    int64_t Position = -1;          // in the file
    std::shared_ptr<const AVPacket> Original = {}; // where libavformat says more of it, as a new palette
    Time CutAtStart = 0; // of sound: what lies before 0, where Start is rounded; it may outlast the packet
};

// The packets of one kind that were read and not yet taken.
class TPacketQueue {
public:
    int StreamId = -1; // the number of the chosen track; -1: none, and its packets are left out

    void Push(TDemuxPacket packet)
    {
        bytes += packet.Data.size();
        packets.push_back(std::move(packet));
    }

    TDemuxPacket Take() // not of an empty queue
    {
        TDemuxPacket packet = std::move(packets.front());
        packets.pop_front();
        bytes -= packet.Data.size();
        return packet;
    }

    void Clear()
    {
        packets.clear();
        bytes = 0;
    }

    bool IsEmpty() const { return packets.empty(); }
    bool IsFull() const { return packets.size() >= 81'920 || bytes >= 100 << 20; }
    const std::deque<TDemuxPacket>& Packets() const { return packets; }

private:
    std::deque<TDemuxPacket> packets;
    int64_t bytes = 0;
};
