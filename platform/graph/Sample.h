// One piece of a stream, and the pool that it returns to.
#pragma once

#include "platform/graph/MediaType.h"
#include "platform/graph/Time.h"

#include <array>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

// What a sample says about itself. Assign it to hand everything but the bytes to another sample.
struct SampleProperties {
    std::optional<Time> start; // stream time; absent: show at once
    std::optional<Time> stop;
    Time into = 0; // a seek may lead into the middle of a picture: how long before `start` it began
    bool syncPoint = false;
    bool discontinuity = false;
    bool preroll = false; // decode it, don't show it

    // Every sample says what it is, so a format can't get lost with a sample that a flush drops.
    // Null until delivery: the connection's type.
    std::shared_ptr<const MediaType> type;
};

// What the bytes of a sample are a part of: a decoded picture, a packet of a file. A filter further down that
// knows the kind finds there what the bytes alone don't say. Who changes the bytes thereby lets go of it.
struct SampleSource {
    virtual ~SampleSource() = default;
};

// Bytes that stay where their maker left them, so that a picture reaches the screen without a copy. The planes
// stand in the order in which the sample's type lays them out one after another.
struct SamplePlanes {
    struct Plane {
        const std::byte* rows = nullptr;
        ptrdiff_t pitch = 0; // from one row to the next
        int rowBytes = 0;
        int rowCount = 0;
    };
    std::array<Plane, 4> plane {};
    std::shared_ptr<const SampleSource> source; // keeps them alive
};

class Sample : public SampleProperties {
public:
    // The whole buffer in one piece, to read or to write. Bytes that lie elsewhere are gathered here on the
    // first call, and the sample is an ordinary one from then on.
    std::span<std::byte> Buffer();

    std::span<std::byte> Data() { return Buffer().first(length); } // the part that is filled
    size_t Length() const { return length; }
    void SetLength(size_t filled);

    // The bytes lie elsewhere instead of in the buffer.
    void SetPlanes(SamplePlanes elsewhere);
    const SamplePlanes* Planes() const { return planes ? &*planes : nullptr; }

    // Grows the buffer and keeps what is in it.
    void Reserve(size_t size);

private:
    friend class Allocator;
    void Clear();

    struct Release {
        void operator()(std::byte* bytes) const;
    };
    std::unique_ptr<std::byte[], Release> bytes; // made when it is first asked for
    size_t capacity = 0;
    size_t wanted = 0;
    size_t length = 0;
    std::optional<SamplePlanes> planes;
};

using SampleRef = std::shared_ptr<Sample>;

// Buffers start at this alignment and are followed by this many bytes that decoders may read.
constexpr size_t bufferAlignment = 64;

class Allocator : public std::enable_shared_from_this<Allocator> {
public:
    Allocator(int count, size_t size);
    virtual ~Allocator() = default;

    int Count() const;

    void Open();
    void Close(); // wakes everyone who waits

    // Waits until a buffer is free. Null once the pool is closed: the caller's stream has stopped.
    // A buffer that is too small grows, however many are still on their way.
    virtual SampleRef Get(size_t atLeast = 0);

    // What the downstream filter wants from now on. It stands until the upstream filter, which looks at
    // it after each Get, has sent a sample of that type. Null takes the wish back.
    void Want(std::shared_ptr<const MediaType> type);
    std::shared_ptr<const MediaType> Wanted() const;
    void Sent(const MediaType& type); // called on delivery

private:
    mutable std::mutex lock;
    std::condition_variable changed;
    // Guarded by lock.
    int count;
    size_t size;
    int taken = 0;
    bool isOpen = false;
    std::vector<std::unique_ptr<Sample>> free;
    std::shared_ptr<const MediaType> wish;
};
