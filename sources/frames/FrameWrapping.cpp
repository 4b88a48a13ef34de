#include "sources/frames/FrameWrapping.h"

#include <QtEndian>

#include <algorithm>

namespace {

constexpr Guid majorTypes[] = { MEDIATYPE_Audio, MEDIATYPE_MPEG2_PES, MEDIATYPE_DVD_ENCRYPTED_PACK };

// ISO/IEC 13818-1 sections 2.5.3.3 and 2.4.3.6; the four bytes of a DVD's sub-stream follow.
constexpr unsigned char packHeader[] = { 0, 0, 1, 0xBA, 0x44, 0, 4, 0, 4, 1, 1, 0x89, 0xC3, 0xF8 };
constexpr unsigned char packetHeader[] = { 0, 0, 1, 0xBD, 0, 0, 0x81, 0x80, 8, 0x21, 0, 1, 0, 1, 0xFF, 0xFF, 0xFF, 0x80,
    1, 0, 1 };
constexpr size_t lengthAt = 4, subStreamAt = 17, pointerAt = 19;
constexpr char dtsSubStream = char(0x88);

template <size_t size> QByteArray BytesOf(const unsigned char (&bytes)[size])
{
    return QByteArray(reinterpret_cast<const char*>(bytes), size);
}

} // namespace

bool IsWrapping(const Guid& majorType) { return std::ranges::count(majorTypes, majorType) > 0; }

std::vector<MediaType> WrappedTypesOf(const MediaType& format)
{
    std::vector<MediaType> types { format };
    for (const Guid& major : { majorTypes[1], majorTypes[2] }) {
        MediaType type = format;
        type.major = major;
        MediaType bare = type;
        bare.formatType = FORMAT_None;
        bare.format.clear();
        types.push_back(bare);
        types.push_back(type);
    }
    return types;
}

QByteArray WrappingOf(const Guid& majorType, bool isDts, size_t length, size_t firstFrame)
{
    if (majorType == MEDIATYPE_Audio)
        return {};
    QByteArray packet = BytesOf(packetHeader);
    qToBigEndian(
        uint16_t(std::min(length, mostInPacket) + sizeof packetHeader - lengthAt - 2), packet.data() + lengthAt);
    qToBigEndian(uint16_t(firstFrame + 1), packet.data() + pointerAt);
    if (isDts)
        packet[subStreamAt] = dtsSubStream;
    return majorType == MEDIATYPE_DVD_ENCRYPTED_PACK ? BytesOf(packHeader) + packet : packet;
}
