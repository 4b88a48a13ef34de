// The fields of a header in the order in which they stand there, most significant bit first.
// What lies past the end reads as zeros, and IsShort says so: ask once, when all is read.
#pragma once

#include <QByteArrayView>

#include <cstdint>

class TBitStream {
public:
    explicit TBitStream(QByteArrayView data) // which must outlive it
        : data(data)
    {
    }

    uint64_t GetBits(int count, bool peek); // up to 64
    uint64_t ReadBits(int count) { return GetBits(count, false); }
    int Number(int count) { return int(ReadBits(count)); } // up to 31
    bool Flag() { return ReadBits(1) != 0; }
    void Skip(int64_t count) { position += count; }
    void ByteAlign() { position = BytePosition() * 8; }

    uint32_t ReadExpGolomb(); // a code of more than 32 bits counts as short
    int32_t ReadSignedExpGolomb();

    int64_t BytePosition() const { return (position + 7) / 8; } // of the first byte of which no bit was read
    int64_t BitsLeft() const { return IsShort() ? 0 : data.size() * 8 - position; }
    bool IsShort() const { return position > data.size() * 8; } // more was read than there is

private:
    QByteArrayView data;
    int64_t position = 0; // in bits
};
