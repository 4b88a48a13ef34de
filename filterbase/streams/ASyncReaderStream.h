// The bytes of any reader's pin, for a parser.
#pragma once

#include "core/streams/ByteSource.h"
#include "platform/graph/Roles.h"

#include <atomic>

class TASyncReaderStream : public IByteSource {
public:
    explicit TASyncReaderStream(std::shared_ptr<IAsyncReader> reader);

    int64_t Size() override;
    size_t ReadAt(int64_t position, std::span<std::byte> to) override; // never asks for what hasn't arrived yet
    TSupply Supply() override;
    int64_t Arrived() override;
    int64_t ReadyAhead() const override;
    void Interrupt(bool interrupted) override;
    const std::shared_ptr<IAsyncReader>& Reader() const { return reader; }

private:
    const std::shared_ptr<IAsyncReader> reader;
    std::atomic<int64_t> total { 0 }, available { 0 };
};
