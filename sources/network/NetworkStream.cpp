#include "sources/network/NetworkStream.h"

namespace {

constexpr int64_t mostKept = 8 << 20; // more than a parser looks at before the first packet is played
constexpr int64_t nearby = 32;        // packets that come sooner than the server goes elsewhere

} // namespace

TNetworkStream::TNetworkStream(std::shared_ptr<TNetworkSource> opened, bool canSeek)
    : source(std::move(opened))
    , canSeek(canSeek && source->PacketCount > 0)
{
}

int64_t TNetworkStream::Size(int64_t& available)
{
    return available = canSeek ? source->Header.size() + source->PacketCount * source->PacketSize : -1;
}

const QByteArray* TNetworkStream::PacketAt(int64_t number)
{
    const int64_t first = next - int64_t(packets.size());
    if (number < first || (number > next + nearby && canSeek)) {
        if (!canSeek || !source->SeekToPacket(number))
            return nullptr;
        packets.clear();
        next = number;
    }
    while (next <= number) {
        auto packet = source->ReadPacket();
        if (!packet && source->PacketCount == 0 && !source->HasEnded() && source->OpenAgain())
            packet = source->ReadPacket();
        if (!packet)
            return nullptr;
        packets.push_back(std::move(*packet));
        next++;
        if (int64_t(packets.size()) * source->PacketSize > mostKept)
            packets.pop_front();
    }
    return &packets[size_t(number - (next - int64_t(packets.size())))];
}

Result TNetworkStream::Read(int64_t position, std::span<std::byte> to, size_t& actual)
{
    const QByteArray& header = source->Header;
    while (actual < to.size()) {
        const int64_t at = position + int64_t(actual), inPackets = at - header.size();
        if (source->PacketCount && canSeek && inPackets >= source->PacketCount * source->PacketSize)
            break;
        const QByteArray* piece = inPackets < 0 ? &header : PacketAt(inPackets / source->PacketSize);
        if (!piece)
            return actual > 0 || source->HasEnded() ? S_OK : VFW_E_TIMEOUT;
        const QByteArrayView rest = QByteArrayView(*piece).sliced(inPackets < 0 ? at : inPackets % source->PacketSize);
        const size_t count = std::min(size_t(rest.size()), to.size() - actual);
        std::ranges::copy(std::as_bytes(std::span(rest.data(), count)), to.begin() + ptrdiff_t(actual));
        actual += count;
    }
    return S_OK;
}
