// Numbers and blocks out of a file or out of memory. It can't run past its end: what isn't there reads as 0 or as a
// shorter block, the reader then stands at its end, and HasRunOut says so. One look after a run of reads is enough.
#pragma once

#include "core/streams/ByteSource.h"

#include <QByteArrayView>

#include <memory>

class QIODevice;

class TByteReader {
public:
    explicit TByteReader(QByteArrayView memory = {}); // only looks at it, and is cheap to make
    explicit TByteReader(IByteSource& source);        // through a buffer; passes EReadFailed on

    uint8_t ReadByte() { return at < end ? *at++ : ReadByteSlowly(); }
    uint16_t ReadBE16() { return uint16_t(ReadBE(2)); }
    uint32_t ReadBE24() { return uint32_t(ReadBE(3)); }
    uint32_t ReadBE32() { return uint32_t(ReadBE(4)); }
    uint64_t ReadBE64() { return ReadBE(8); }
    uint16_t ReadLE16() { return uint16_t(ReadLE(2)); }
    uint32_t ReadLE32() { return uint32_t(ReadLE(4)); } // also what FourCC("moov") is compared with
    uint64_t ReadLE64() { return ReadLE(8); }
    uint64_t ReadBE(int bytes);
    uint64_t ReadLE(int bytes);

    // Never allocates more than is there, nor more than `largestBlock`: such a block is skipped, and has run out.
    static constexpr int64_t largestBlock = 200 << 20;
    QByteArray ReadBlock(int64_t count);
    size_t ReadBlock(std::span<std::byte> to);

    // The next bytes without a copy; fewer at the end. Of a file they last until the next call, and are at most
    // `bufferSize`. Peek doesn't move on, and never runs out.
    static constexpr int64_t bufferSize = 64 << 10;
    QByteArrayView Peek(int64_t count);
    QByteArrayView View(int64_t count);
    TByteReader Part(int64_t count) { return TByteReader(View(count)); } // of memory: a child element

    // False: that place is not in the data. The reader then stands at the nearer end, and has run out.
    bool SeekTo(int64_t position); // to a place in the data: it has not run out any more
    bool Skip(int64_t delta);
    int64_t Tell() const { return start + (at - begin); }
    int64_t Size() const { return size; } // -1: nobody knows
    int64_t Left() const { return (size < 0 ? INT64_MAX : size) - Tell(); }
    bool AtEnd() { return at == end && Peek(1).isEmpty(); }
    bool HasRunOut() const { return hasRunOut; }

    bool LookForMore(); // asks the source for its size again

private:
    uint8_t ReadByteSlowly();
    void Fill(int64_t needed);
    void StandAt(int64_t position);

    IByteSource* source = nullptr;
    std::unique_ptr<uint8_t[]> buffer;
    const uint8_t* begin = nullptr; // the bytes at hand
    const uint8_t* at = nullptr;
    const uint8_t* end = nullptr;
    int64_t start = 0; // the place of `begin`
    int64_t size = 0;
    bool isArriving = false;
    bool hasRunOut = false;
};

// 0 where the bytes don't reach so far.
uint16_t PeekBE16(QByteArrayView bytes, qsizetype offset = 0);
uint32_t PeekBE32(QByteArrayView bytes, qsizetype offset = 0);

// The bytes at a place of the file; fewer where it ends.
QByteArray ReadAt(QIODevice& file, int64_t position, int64_t length);
