// Bare frames of sound on a server. They don't say their times, so libavformat counts all of them up to a place, and
// would have each sent for that. Where they aren't here yet, a place is told by its bytes.
#pragma once

#include "platform/filters/Container.h"

class DistantSound : public Container {
public:
    using Container::Container;

protected:
    bool Jump(Time position, KeyFrame which) override;

private:
    std::optional<QByteArray> table;
};

// Whether the bytes from a frame that was counted to a place are here, or soon will be. `read` is where the last ones
// were read, `ahead` how many are ready from there on; INT64_MAX: all are.
bool CanCount(int64_t from, int64_t to, int64_t read, int64_t ahead);

// The share of the bytes at a share of the time. MP3 files with a changing bit rate have a table for it in their first
// frame: for each hundredth of the time, in 256ths. Empty: the bit rate is constant.
double ShareOfBytes(const QByteArray& table, double share);
