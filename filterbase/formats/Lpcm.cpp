/*
 * Turns the big-endian samples of `packed` into little-endian ones: those of 16 bits are swapped
 * at once, those of 20 and 24 bits are put together group by group, as three bytes each.
 */
#include "filterbase/formats/Lpcm.h"

#include <QtEndian>

QByteArray UnpackLpcm(QByteArrayView packed, int bits, int channels)
{
    QByteArray plain;
    if (bits == 16) {
        plain.resize(packed.size() & ~1);
        qbswap<2>(packed.data(), packed.size() / 2, plain.data());
        return plain;
    }
    // A stereo group of 20 bits has 10 bytes: 8 with the upper parts, then 2 with the rest.
    const int group = channels == 1 ? 2 : 4, groupBytes = group * bits / 8;
    for (; packed.size() >= groupBytes; packed = packed.sliced(groupBytes)) {
        for (int i = 0; i < group; i++) {
            // At 20 bits two samples share a byte: even ones take its upper half, odd ones its
            // lower.
            plain += bits == 24 ? packed[2 * group + i] : char(uint8_t(packed[2 * group + i / 2]) << i % 2 * 4 & 0xF0);
            plain.append(packed[2 * i + 1]).append(packed[2 * i]);
        }
    }
    return plain;
}
