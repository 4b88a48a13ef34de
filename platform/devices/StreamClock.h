// Where the times of a broadcast lie on the machine's clock. The sender's clock comes with the stream, and ours follows
// it: it would drift away otherwise.
#pragma once

#include "platform/graph/Time.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

class StreamClock {
public:
    void Read(std::span<const std::byte> bytes, Time arrived); // whole packets of a transport stream, or a programme's
    void Reset() { now = before = {}; }

    // Says when a stamp in 90 kHz is due. Nothing: it has to do with no clock that has come.
    std::optional<Time> Place(int64_t stamp) const;

private:
    void ReadPacks(std::span<const std::byte> bytes, Time arrived);
    void Take(int64_t clock, Time arrived);

    struct Reading {
        int64_t Clock = 0;         // what the sender's showed
        std::optional<Time> Shown; // and when, on ours
    };
    Reading now, before; // before: it has just jumped, and packets of the old time are on their way
};
