// Length and seeking in a file that needs no index: its packets carry times, and can be found from any byte.
#pragma once

#include "demux/PacketQueue.h"

#include <functional>

// A picture or sound packet as seen in passing.
struct TPacketMark {
    int64_t Position = 0; // reading from here brings it
    Time Start = 0;
    Time Duration = 0; // 0: unknown
    int Track = 0;
    bool IsPicture = false;
    bool IsKey = false;
};

// Where reading goes on after a seek.
class TSeekPlace {
public:
    TSeekPlace() = default;
    TSeekPlace(int64_t position, std::optional<Time> key)
        : Position(position)
        , Key(key)
        , awaitsKey(key.has_value())
    {
    }

    int64_t Position = 0;
    std::optional<Time> Key;

    // Sound may have to be read from further back. The pictures that come with it are left out.
    bool Admits(const TDemuxPacket& picture)
    {
        awaitsKey = awaitsKey && !(picture.IsKey && picture.Start >= Key);
        return !awaitsKey;
    }

private:
    bool awaitsKey = false;
};

struct TPacketChain {
    using TVisitor = std::function<bool(const TPacketMark&)>; // false: enough

    // A file that isn't whole yet may be mostly zeros. Who meets more without a packet while opening gives up.
    static constexpr int64_t largestHole = 1 << 20;

    int64_t Begin = 0, End = 0;
    Time Length = 0;                                               // where it is known, searching takes fewer steps
    std::function<void(int64_t from, const TVisitor& visit)> Walk; // from the first packet behind that byte

    // The end of the last packet, from the file's tail; 0: none was found.
    Time EndTime() const;

    // A few samples tell whether times go back, as where recordings were joined.
    bool ClockJumps() const;

    // As TDemuxParser::Seek says it. A track of -1 isn't wanted. `near` is a place before the target, if one is known.
    TSeekPlace Find(
        Time target, bool forward, int pictureTrack, int soundTrack, std::optional<int64_t> near = {}) const;
};
