// platform/graph/Sample.h
// One piece of a stream, and the pool that it returns to.
#pragma once

#include "platform/graph/MediaType.h"
#include "platform/graph/Time.h"

#include <memory>
#include <optional>
#include <span>

struct Sample {
    std::span<std::byte> data; // the whole buffer
    size_t length = 0;         // how much of it is filled
    std::optional<Time> start; // stream time; absent: show at once
    std::optional<Time> stop;
    bool syncPoint = false;
    bool discontinuity = false;
    bool preroll = false; // decode it, don't show it

    // Every sample says what it is, so a format can't get lost with a sample that a flush drops.
    std::shared_ptr<const MediaType> type;
};

using SampleRef = std::shared_ptr<Sample>;

class Allocator : public std::enable_shared_from_this<Allocator> {
public:
    Allocator(int count, size_t size);

    // Waits until a buffer is free. Null once the pool is closed: the caller's stream has stopped.
    // A buffer that is too small grows, however many are still on their way.
    SampleRef Get(size_t atLeast = 0);

    void Open();
    void Close(); // wakes everyone who waits

    // What the downstream filter wants from now on; stays until the upstream filter has met it.
    void Want(const MediaType& type);
    std::optional<MediaType> Wanted() const;
};
