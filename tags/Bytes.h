// tags/Bytes.h
// Bytes of a file, read in order and never past their end: what is missing there reads as zero and empty.
#pragma once

#include "platform/graph/Guid.h"

#include <QByteArray>
#include <QIODevice>

#include <algorithm>
#include <cstdint>

// The bytes at a place of the file; fewer where it ends.
QByteArray ReadAt(QIODevice& file, int64_t position, int64_t length);

class TBytes {
public:
    TBytes(QByteArrayView bytes)
        : rest(bytes)
    {
    }

    int64_t Left() const { return rest.size(); }
    bool IsShort() const { return isShort; } // more was asked for than there was

    QByteArrayView Take(uint64_t length)
    {
        isShort |= length > uint64_t(rest.size());
        const QByteArrayView taken = rest.first(qsizetype(std::min(length, uint64_t(rest.size()))));
        rest = rest.sliced(taken.size());
        return taken;
    }
    void Skip(uint64_t length) { Take(length); }

    uint64_t Big(int size) // most significant byte first
    {
        uint64_t value = 0;
        for (const char byte : Take(uint64_t(size)))
            value = value << 8 | uchar(byte);
        return value;
    }
    uint64_t Little(int size)
    {
        uint64_t value = 0;
        int shift = 0;
        for (const char byte : Take(uint64_t(size))) {
            value |= uint64_t(uchar(byte)) << shift;
            shift += 8;
        }
        return value;
    }
    uint8_t Byte() { return uint8_t(Little(1)); }
    Guid Identifier()
    {
        Guid guid;
        guid.a = uint32_t(Little(4));
        guid.b = uint16_t(Little(2));
        guid.c = uint16_t(Little(2));
        for (uint8_t& byte : guid.d)
            byte = Byte();
        return guid;
    }

private:
    QByteArrayView rest;
    bool isShort = false;
};

// Tags pad their texts with zeros and blanks. A text cut inside a character loses the piece of it.
QString TagText(QByteArrayView bytes); // of unknown code page
QString TagTextUtf8(QByteArrayView bytes);
QString TagTextUtf16(QByteArrayView bytes, bool bigEndian = false); // a mark at the start decides instead
QString TrimmedTag(const QString& text);

int TagNumber(const QString& text, int otherwise); // "5/12" is 5
