// A file in memory that counts what is read of it.
#pragma once

#include "platform/graph/Roles.h"

#include <QByteArray>

#include <algorithm>

class CountingReader : public IAsyncReader {
public:
    explicit CountingReader(QByteArray bytes)
        : Bytes(std::move(bytes))
    {
    }
    Result SyncRead(int64_t position, std::span<std::byte> to, size_t& actual) override
    {
        const QByteArray part = Bytes.mid(position, qsizetype(to.size()));
        std::ranges::copy(std::as_bytes(std::span(part)), to.begin());
        actual = size_t(part.size());
        Count += part.size();
        return actual == to.size() ? S_OK : S_FALSE;
    }
    Result Length(int64_t& total, int64_t& available) override
    {
        total = available = Bytes.size();
        return S_OK;
    }
    void BeginFlush() override { }
    void EndFlush() override { }

    const QByteArray Bytes;
    int64_t Count = 0;
};
