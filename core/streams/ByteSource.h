// Bytes that can be read at any place: a file, a reader's pin, memory.
#pragma once

#include <QByteArray>

#include <algorithm>
#include <cstdint>
#include <span>
#include <stdexcept>

// A read was called off, or the disk failed. That is not the end of the data.
class EReadFailed : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// How the bytes come, for who would read ahead of what is needed.
enum class TSupply {
    AtHand, // in memory
    OnDisk,
    Growing,  // another program is writing the file
    Arriving, // over a network, and an early read holds up the others
};

// Several threads may read at once.
class IByteSource {
public:
    virtual ~IByteSource() = default;
    virtual int64_t Size() = 0; // -1: nobody knows

    // Fewer bytes than asked for: the source ends there. Throws EReadFailed.
    virtual size_t ReadAt(int64_t position, std::span<std::byte> to) = 0;

    virtual TSupply Supply() { return TSupply::AtHand; }
    virtual int64_t Arrived() { return INT64_MAX; } // up to there nobody waits, where a server only sends all in order
    virtual int64_t ReadyAhead() const { return INT64_MAX; }      // behind what was read last, without a gap
    virtual void Interrupt([[maybe_unused]] bool interrupted) { } // until it is taken back, a read fails at once
};

class TMemorySource : public IByteSource {
public:
    explicit TMemorySource(QByteArray bytes)
        : bytes(std::move(bytes))
    {
    }

    int64_t Size() override { return bytes.size(); }

    size_t ReadAt(int64_t position, std::span<std::byte> to) override
    {
        if (position < 0 || position >= bytes.size())
            return 0;
        const size_t count = std::min(to.size(), size_t(bytes.size() - position));
        std::copy_n(reinterpret_cast<const std::byte*>(bytes.constData()) + position, count, to.data());
        return count;
    }

private:
    const QByteArray bytes;
};
