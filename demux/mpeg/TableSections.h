// The tables of a transport stream come in sections, which begin and end anywhere in its packets. ISO/IEC 13818-1
// section 2.4.4
#pragma once

#include <QByteArray>

#include <vector>

class TTableSections { // of the packets with one PID
public:
    static constexpr int HeadSize = 8, ChecksumSize = 4;

    // Takes the payload of the next packet, and gives the sections that are whole now. What is sent ahead of its time
    // is left out.
    std::vector<QByteArray> Add(bool beginsUnit, QByteArrayView payload);

private:
    void TakeWhole(std::vector<QByteArray>& whole);

    QByteArray begun;
};

uint32_t ChecksumOfSection(QByteArrayView section); // 0 with its own checksum, where nothing is damaged
