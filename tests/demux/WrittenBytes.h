// For tests that write a file by hand.
#pragma once

#include <QByteArray>

#include <algorithm>

// Lowest byte first: Little(0x1234, 2) gives 34 12. Bytes beyond the size are dropped.
inline QByteArray Little(uint64_t number, int size)
{
    QByteArray bytes;
    for (int i = 0; i < size; i++)
        bytes += char(number >> 8 * i);
    return bytes;
}

// The same bytes turned round: Big(0x1234, 2) gives 12 34.
inline QByteArray Big(uint64_t number, int size)
{
    QByteArray bytes = Little(number, size);
    std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

inline QByteArray Zeros(int count) { return QByteArray(count, '\0'); }
