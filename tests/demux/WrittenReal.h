// RealMedia and RealAudio, written by hand.
#pragma once

#include "tests/demux/WrittenBytes.h"

// One byte of length, so the text may have 255 bytes at most.
inline QByteArray Counted(const QByteArray& text) { return char(text.size()) + text; }

// Rows times frame is the size of an interleaved block. The rate has only 16 bits, so it must stay
// below 65536.
inline QByteArray SoundHeader(
    const QByteArray& codec, const QByteArray& interleaver, int rate, int coded, int rows, int frame, int subPacket = 0)
{
    return ".ra\xFD" + Big(4, 2) + Zeros(2) + ".ra4" + Zeros(4) + Big(4, 2) + Zeros(6) + Big(coded, 4) + Zeros(4)
        + Big(114'000, 4) + Zeros(4) + Big(rows, 2) + Big(frame, 2) + Big(subPacket, 2) + Zeros(2) + Big(rate, 2)
        + Zeros(2) + Big(16, 2) + Big(1, 2) + Counted(interleaver) + Counted(codec) + Zeros(3);
}

inline QByteArray Chunk(const char* id, const QByteArray& body)
{
    // The size counts the chunk's own ten bytes: id, size and two zeros.
    return id + Big(10 + body.size(), 4) + Zeros(2) + body;
}

inline QByteArray Stream(int number, const QByteArray& type, const QByteArray& specific, int bitRate = 32'000)
{
    return Chunk("MDPR",
        Big(number, 2) + Zeros(4) + Big(bitRate, 4) + Zeros(21) + Counted(type) + Big(specific.size(), 4) + specific);
}

inline QByteArray Packet(int stream, int stamp, bool isKey, const QByteArray& payload)
{
    // The length covers these 12 bytes as well, so a payload can't exceed 65523.
    return Zeros(2) + Big(12 + payload.size(), 2) + Big(stream, 2) + Big(stamp, 4) + Big(isKey ? 2 : 0, 2) + payload;
}

// The index is the position of the INDX chunk in the file, or 0 without one. Its value doesn't
// change the size of the headers, so callers may measure them first.
inline QByteArray Headers(const QByteArray& streams, int64_t index = 0)
{
    return Chunk(".RMF", Zeros(8)) + Chunk("PROP", Zeros(28) + Big(index, 4) + Zeros(8)) + streams;
}

inline QByteArray Data(const QByteArray& packets) { return Chunk("DATA", Zeros(8) + packets); }
