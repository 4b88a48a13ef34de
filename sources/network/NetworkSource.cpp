#include "sources/network/NetworkSource.h"

namespace {

constexpr qsizetype headerHead = 30;  // identifier, size, number of objects, two bytes
constexpr qsizetype dataHead = 50;    // identifier, size, identifier of the file, number of packets, two bytes
constexpr qsizetype countInData = 40; // the number of packets

} // namespace

void TNetworkSource::Interrupt(bool interrupted)
{
    std::lock_guard hold(lock);
    Connection().Interrupt(interrupted || isLeft);
}

void TNetworkSource::Leave()
{
    std::lock_guard hold(lock);
    isLeft = true;
    Connection().Interrupt();
}

// The parser keeps the header that it has read, and knows no other size of packets.
bool TNetworkSource::OpenAgain()
{
    constexpr std::chrono::milliseconds atFirst { 300 }, later { 1000 };
    constexpr int most = 36;
    const QByteArray header = Header;
    const int64_t packetSize = PacketSize;
    bool isOpen = false;
    for (; attempts < most && !isOpen && Connection().Rest(attempts ? later : atFirst); attempts++)
        isOpen = Open() && PacketSize == packetSize && PacketCount == 0;
    if (isOpen)
        attempts = 0;
    Header = header;
    PacketSize = packetSize;
    PacketCount = 0;
    return isOpen;
}

bool TNetworkSource::TakeHeader(const QByteArray& bytes)
try {
    const qsizetype objectsEnd = LittleEndian(bytes, 16); // no header reaches into the upper half of its size
    if (!bytes.startsWith("\x30\x26\xB2\x75") || objectsEnd < headerHead || objectsEnd > longestHeader
        || bytes.size() < objectsEnd + dataHead)
        return false;
    about = ReadAsfHeader(QByteArrayView(bytes).sliced(headerHead, objectsEnd - headerHead));
    Header = bytes.first(objectsEnd + dataHead);
    PacketSize = about.PacketSize;
    PacketCount = about.PlayDuration > 0 ? LittleEndian(bytes, objectsEnd + countInData) : 0;
    return PacketSize > 0 && !about.Streams.empty();
} catch (const EHandOver&) {
    return false; // the machine's reader may know more of it
}

QByteArray TNetworkSource::Padded(QByteArray packet) const
{
    if (packet.size() < PacketSize)
        packet.append(PacketSize - packet.size(), '\0');
    return packet;
}
