#include "demux/mpeg/TableSections.h"

#include "core/streams/ByteReader.h"

std::vector<QByteArray> TTableSections::Add(bool beginsUnit, QByteArrayView payload)
{
    std::vector<QByteArray> whole;
    TByteReader reader(payload);
    // The first byte of a unit says where a section begins. Before it lies the end of another.
    const QByteArrayView rest = reader.View(beginsUnit ? reader.ReadByte() : reader.Left());
    if (!begun.isEmpty()) {
        begun += rest;
        TakeWhole(whole);
    }
    if (beginsUnit) {
        begun = reader.ReadBlock(reader.Left());
        TakeWhole(whole);
    }
    return whole;
}

void TTableSections::TakeWhole(std::vector<QByteArray>& whole)
{
    constexpr int lengthEnds = 3;
    constexpr char stuffing = '\xFF'; // up to the end of the packet
    while (begun.size() >= lengthEnds && begun[0] != stuffing) {
        const int size = lengthEnds + (PeekBE16(begun, 1) & 0xFFF);
        if (begun.size() < size)
            return;
        const bool isInForce = size >= HeadSize + ChecksumSize && begun[5] & 1;
        if (isInForce)
            whole.push_back(begun.first(size));
        begun.remove(0, size);
    }
    if (begun.startsWith(stuffing))
        begun.clear();
}

// Annex A
uint32_t ChecksumOfSection(QByteArrayView section)
{
    uint32_t sum = 0xFFFFFFFF;
    for (const char byte : section) {
        sum ^= uint32_t(uint8_t(byte)) << 24;
        for (int bit = 0; bit < 8; bit++)
            sum = sum << 1 ^ (sum >> 31 ? 0x04C11DB7 : 0);
    }
    return sum;
}
