// A streamed Windows Media file as its bytes would lie on a disk. What was read last can be read again; other places
// are asked of the server, where it knows them.
#pragma once

#include "sources/network/NetworkSource.h"
#include "sources/readers/AsyncIo.h"

#include <deque>

class TNetworkStream : public TAsyncStream {
public:
    explicit TNetworkStream(std::shared_ptr<TNetworkSource> source, bool canSeek);

    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override;
    int64_t Size(int64_t& available) override;
    void Interrupt(bool interrupted) override { source->Interrupt(interrupted); }

private:
    const QByteArray* PacketAt(int64_t number); // null: it can't be had

    const std::shared_ptr<TNetworkSource> source;
    const bool canSeek;
    std::deque<QByteArray> packets; // the last ones
    int64_t next = 0;               // the one that comes behind them
};
