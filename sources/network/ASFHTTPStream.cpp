#include "sources/network/ASFHTTPStream.h"

#include "tags/Asf.h"

using namespace std::chrono_literals;

namespace {

// The header lists all streams that the server has, and a parser would wait for those that weren't asked for.
void LeaveOutOtherStreams(QByteArray& header, TASFStreamSelect chosen)
{
    constexpr qsizetype typeAt = 24, typeSize = 16, numberAt = 72;
    static_assert(std::endian::native == std::endian::little); // so that identifiers lie in memory as in files
    const QByteArrayView properties(reinterpret_cast<const char*>(&Asf::StreamProperties), sizeof(Guid));
    for (qsizetype at = header.indexOf(properties); at >= 0; at = header.indexOf(properties, at + typeAt)) {
        const int number = LittleEndian(header, at + numberAt, 1) & 0x7F;
        if (number != chosen.Audio && number != chosen.Video)
            header.replace(at + typeAt, typeSize, QByteArray(typeSize, '\0'));
    }
}

} // namespace

std::optional<TASFChunk> ReadASFChunk(TIncomingReader& from)
{
    constexpr qsizetype headSize = 4;
    const QByteArray head = from.Peek(headSize).toByteArray();
    const auto size = qsizetype(LittleEndian(head, 2, 2)); // of all that follows
    if (!head.startsWith('$') || from.Peek(size_t(headSize + size)).size() < headSize + size)
        return {};
    TASFChunk chunk;
    chunk.Type = head[1];
    from.Skip(headSize);
    auto bytes = from.Read(size);
    if (chunk.Type == TASFChunk::Header || chunk.Type == TASFChunk::Data) {
        constexpr qsizetype numbers = 8; // place in the sequence, two bytes, the size again
        if (size < numbers || LittleEndian(*bytes, 6, 2) != uint32_t(size))
            return {};
        bytes->remove(0, numbers);
    }
    chunk.Bytes = std::move(*bytes);
    return chunk;
}

TASFStreamSelect SelectASFStreams(const std::map<int, TAsfStream>& streams, uint32_t limit)
{
    const auto bestBelow = [&](bool isVideo, uint32_t most) {
        int best = 0;
        int64_t rate = -1;
        for (const auto& [number, stream] : streams) {
            if (stream.Video.has_value() == isVideo && stream.BitRate <= most && int64_t(stream.BitRate) > rate) {
                best = number;
                rate = stream.BitRate;
            }
        }
        return best;
    };
    uint32_t leastAudio = limit;
    for (const auto& [number, stream] : streams) {
        if (stream.Audio)
            leastAudio = std::min(leastAudio, stream.BitRate);
    }
    TASFStreamSelect chosen;
    chosen.Video = bestBelow(true, limit - (leastAudio == limit ? 0 : leastAudio));
    if (!chosen.Video)
        chosen.Video = bestBelow(true, limit);
    const uint32_t ofVideo = chosen.Video ? streams.at(chosen.Video).BitRate : 0;
    chosen.Audio = bestBelow(false, limit - ofVideo);
    return chosen;
}

TASFHTTPStream::TASFHTTPStream(const TURLParts& address, std::optional<TURLParts> proxy, bool onlyBroadcasts)
    : onlyBroadcasts(onlyBroadcasts)
    , url(address)
{
    url.Protocol = "http";
    client.Proxy = std::move(proxy);
    client.MostRedirects = 10;
}

bool TASFHTTPStream::Ask(int count)
{
    THTTPMessage request;
    request.AddHeader("User-Agent", "NSPlayer/4.1.0.3856");
    request.AddHeader("Pragma", "xClientGUID=" + GuidText(NewGuid()).toLatin1());
    request.AddHeader("Pragma",
        "no-cache,rate=1.000000,stream-time=0,stream-offset=0:0,request-context=" + QByteArray::number(count)
            + ",max-duration=0");
    if (count > 1) {
        const TASFStreamSelect chosen = SelectASFStreams(about.Streams);
        QByteArray entries;
        int number = 0;
        for (const int stream : { chosen.Audio, chosen.Video }) {
            if (stream) {
                entries += "ffff:" + QByteArray::number(stream) + ":0 ";
                number++;
            }
        }
        request.AddHeader("Pragma", "xPlayStrm=1");
        request.AddHeader("Pragma", "stream-switch-entry=" + entries);
        request.AddHeader("Pragma", "stream-switch-count=" + QByteArray::number(number));
    }
    client.Connection.WaitFor(20s);
    if (!client.Get(url, request) || client.Answer().Status != 200)
        return false;
    chunks.emplace(client);
    return true;
}

bool TASFHTTPStream::ReadHeader()
{
    for (QByteArray bytes; bytes.size() <= longestHeader;) {
        const auto chunk = ReadASFChunk(*chunks);
        if (!chunk || chunk->Type != TASFChunk::Header)
            return false;
        bytes += chunk->Bytes;
        if (TakeHeader(bytes))
            return true;
    }
    return false;
}

bool TASFHTTPStream::Open()
{
    if (!Ask(1) || !ReadHeader() || (onlyBroadcasts && PacketCount > 0) || !Ask(2) || !ReadHeader())
        return false;
    LeaveOutOtherStreams(Header, SelectASFStreams(about.Streams));
    return true;
}

// A broadcast may go from one programme to the next, which has a header of its own. Its packets are alike.
std::optional<QByteArray> TASFHTTPStream::ReadPacket()
{
    client.Connection.WaitFor(60s);
    while (auto chunk = ReadASFChunk(*chunks)) {
        if (chunk->Type == TASFChunk::Data)
            return chunk->Bytes.size() <= PacketSize ? std::optional(Padded(std::move(chunk->Bytes))) : std::nullopt;
        hasEnded = chunk->Type == TASFChunk::End && LittleEndian(chunk->Bytes, 0) == 0;
        if (hasEnded)
            break;
    }
    return {};
}
