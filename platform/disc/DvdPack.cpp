/*
 * Finds the one piece of picture, sound or sub-picture that a sector carries. ReadDvdPack steps
 * over the pack's head and walks the packets behind it; ReadPacket takes the times from a packet's
 * own head, and ReadPrivate goes by the first byte of the payload, as several sounds and the
 * sub-pictures share one packet id. The first packet of a known kind ends the walk. The bytes
 * handed back are a view into the caller's sector and last no longer than it.
 */
#include "platform/disc/DvdPack.h"

namespace {

using Bytes = std::span<const uint8_t>;

constexpr uint8_t systemHeader = 0xBB, privateStream = 0xBD, padding = 0xBE, navigation = 0xBF;

Bytes Behind(Bytes bytes, size_t count) { return count <= bytes.size() ? bytes.subspan(count) : Bytes(); }

bool HasStartCode(Bytes bytes) { return bytes.size() >= 6 && !bytes[0] && !bytes[1] && bytes[2] == 1; }

// ISO/IEC 13818-1 section 2.4.3.7: 33 bits with marks between them.
int64_t ReadTime(Bytes five)
{
    // The bytes 21 00 05 BF 21 (hex) give 2 << 15 | 191 << 7 | 16, which is 90000: one second.
    return int64_t(five[0] >> 1 & 7) << 30 | five[1] << 22 | (five[2] >> 1) << 15 | five[3] << 7 | five[4] >> 1;
}

void ReadPrivate(DvdPiece& piece)
{
    if (piece.Bytes.empty())
        return;
    constexpr size_t soundHead = 4; // the number, the frames that begin here, and where the first one does
    // 0x8A is Dts with the number 2. A sub-picture has only this byte before its data, a sound all
    // four of soundHead.
    const uint8_t number = piece.Bytes[0];
    piece.Stream = number & 7;
    if (number >= 0x20 && number < 0x40) {
        piece.Of = DvdPiece::Subpicture;
        piece.Stream = number & 0x1F;
        piece.Bytes = Behind(piece.Bytes, 1);
        return;
    }
    piece.Of = number >= 0x80 && number < 0x88 ? DvdPiece::Ac3
        : number >= 0x88 && number < 0x90      ? DvdPiece::Dts
        : number >= 0xA0 && number < 0xA8      ? DvdPiece::Lpcm
                                               : DvdPiece::Other;
    piece.Bytes = Behind(piece.Bytes, soundHead);
}

DvdPiece ReadPacket(uint8_t id, Bytes packet)
{
    constexpr size_t head = 3; // flags, which times there are, and the length of what follows
    DvdPiece piece;
    if (packet.size() < head || packet[0] >> 6 != 2)
        return piece;
    const size_t extras = packet[2];
    const Bytes times = packet.subspan(head).first(std::min(extras, packet.size() - head));
    if (packet[1] & 0x80 && times.size() >= 5)
        piece.ShownAt = ReadTime(times);
    if ((packet[1] & 0xC0) == 0xC0 && times.size() >= 10)
        piece.DecodedAt = ReadTime(times.subspan(5));
    piece.Bytes = Behind(packet, head + extras);
    if (id == privateStream) {
        ReadPrivate(piece);
    } else if (id >= 0xE0) {
        piece.Of = DvdPiece::Picture;
    } else if (id >= 0xC0) {
        piece.Of = DvdPiece::MpegSound;
        piece.Stream = id & 7;
    }
    return piece;
}

} // namespace

DvdPiece ReadDvdPack(Bytes sector)
{
    constexpr size_t packHead = 14;
    if (!HasStartCode(sector) || sector[3] != 0xBA || sector.size() < packHead)
        return {};
    Bytes rest = Behind(sector, packHead + (sector[13] & 7));
    while (HasStartCode(rest)) {
        const uint8_t id = rest[3];
        const size_t length = size_t(rest[4] << 8 | rest[5]);
        const Bytes packet = rest.subspan(6, std::min(length, rest.size() - 6));
        if (id > systemHeader && id != padding && id != navigation) {
            const DvdPiece piece = ReadPacket(id, packet);
            if (piece.Of != DvdPiece::Other)
                return piece;
        }
        // The length is taken unclipped here: where it reaches past the sector, Behind answers
        // with nothing and the walk ends.
        rest = Behind(rest, 6 + length);
    }
    return {};
}
