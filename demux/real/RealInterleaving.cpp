/*
 * Undoes three ways of scattering coded frames over a block, so that they come out in sequence.
 * InterleavedBlockSize tells from the header whether a block can be put in order and how long it
 * is, and InOrder picks the routine by the interleaver's name. The routines don't check their
 * sizes, so InOrder needs a header for which that size is above zero, and a block of just that
 * length.
 */
#include "demux/real/RealInterleaving.h"

#include "core/streams/ByteReader.h"

#include <algorithm>

namespace {

constexpr uint32_t alternating = FourCC("Int4"), general = FourCC("genr"), sipro = FourCC("sipr");

// Each row holds Rows / 2 coded frames that lie Rows places apart in the result. With four rows,
// the eight frames of the block go to places 0, 4, 1, 5, 2, 6, 3, 7.
QByteArray FromAlternating(const TRealAudioHeader& header, const QByteArray& block)
{
    QByteArray ordered(block.size(), '\0');
    const char* from = block.constData();
    for (qsizetype row = 0; row < header.Rows; row++) {
        for (qsizetype chunk = 0; chunk < header.Rows / 2; chunk++, from += header.CodedFrameSize)
            std::copy_n(from, header.CodedFrameSize,
                ordered.data() + (header.Rows * chunk + row) * qsizetype(header.CodedFrameSize));
    }
    return ordered;
}

// The even rows hold the first half of each group of frames, the odd ones the second.
QByteArray FromGeneral(const TRealAudioHeader& header, const QByteArray& block)
{
    QByteArray ordered(block.size(), '\0');
    const char* from = block.constData();
    const qsizetype rows = header.Rows, size = header.SubPacketSize;
    for (qsizetype row = 0; row < rows; row++) {
        // Rounding up leaves room for the additional even row when their number is odd: of five
        // rows, 0, 2 and 4 go to places 0 to 2 of each group, 1 and 3 to places 3 and 4.
        for (qsizetype chunk = 0; chunk < header.FrameSize / size; chunk++, from += size)
            std::copy_n(from, size, ordered.data() + size * (rows * chunk + (rows + 1) / 2 * (row & 1) + row / 2));
    }
    return ordered;
}

// The block has 96 parts, of which these are exchanged. They begin in the middle of bytes, too.
QByteArray FromSipro(QByteArray block)
{
    static constexpr uint8_t pairs[][2] = { { 0, 63 }, { 1, 22 }, { 2, 44 }, { 3, 90 }, { 5, 81 }, { 7, 31 }, { 8, 86 },
        { 9, 58 }, { 10, 36 }, { 12, 68 }, { 13, 39 }, { 14, 73 }, { 15, 53 }, { 16, 69 }, { 17, 57 }, { 19, 88 },
        { 20, 34 }, { 21, 71 }, { 24, 46 }, { 25, 94 }, { 26, 54 }, { 28, 75 }, { 29, 50 }, { 32, 70 }, { 33, 92 },
        { 35, 74 }, { 38, 85 }, { 40, 56 }, { 42, 87 }, { 43, 65 }, { 45, 59 }, { 48, 79 }, { 49, 93 }, { 51, 89 },
        { 55, 95 }, { 61, 76 }, { 67, 83 }, { 77, 80 } };
    char* const bytes = block.data();
    // The lower four bits of a byte come first: of 0xA5, half 0 is 5 and half 1 is 10.
    const auto half = [&](qsizetype at) { return bytes[at / 2] >> (at % 2 * 4) & 15; };
    const auto setHalf = [&](qsizetype at, int value) {
        const int shift = int(at % 2 * 4);
        bytes[at / 2] = char((bytes[at / 2] & ~(15 << shift)) | value << shift);
    };
    // Counted in half bytes: a block of 240 bytes has parts of 5, so part 1 begins within byte 2.
    // What is left over by the division stays in place.
    const qsizetype length = block.size() * 2 / 96;
    for (const auto& [first, second] : pairs) {
        for (qsizetype i = 0; i < length; i++) {
            // Both halves are read before either is written, or one would be lost.
            const int one = half(first * length + i), other = half(second * length + i);
            setHalf(first * length + i, other);
            setHalf(second * length + i, one);
        }
    }
    return block;
}

} // namespace

int64_t InterleavedBlockSize(const TRealAudioHeader& header)
{
    const int64_t size = int64_t(header.Rows) * header.FrameSize;
    // Int4 needs an even number of rows, each filled by Rows / 2 coded frames: 12 rows of 228
    // bytes fit frames of 38, as 12 * 38 = 2 * 228. For genr, whole sub-packets must fill a row.
    // The products are taken in 64 bits, so large fields can't overflow.
    const bool isWhole = header.Interleaver == alternating
        ? header.Rows % 2 == 0 && int64_t(header.Rows) * header.CodedFrameSize == 2 * int64_t(header.FrameSize)
        : header.Interleaver == general ? header.SubPacketSize > 0 && header.FrameSize % header.SubPacketSize == 0
                                        : header.Interleaver == sipro;
    return isWhole && size <= TByteReader::largestBlock ? size : 0;
}

QByteArray InOrder(const TRealAudioHeader& header, const QByteArray& block)
{
    if (header.Interleaver == alternating)
        return FromAlternating(header, block);
    return header.Interleaver == general ? FromGeneral(header, block) : FromSipro(block);
}
