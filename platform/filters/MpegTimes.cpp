#include "platform/filters/MpegTimes.h"

#include <QByteArray>

namespace {

constexpr qsizetype longestHead = 256; // of a packet, as far as its times

// ISO/IEC 13818-1 section 2.4.3.6, or as MPEG-1 had it. The packet is at least that long.
std::optional<int64_t> StampOf(QByteArrayView packet)
{
    constexpr int stampSize = 5, mostStuffing = 16;
    const auto byte = [&](qsizetype at) { return int64_t(uint8_t(packet[at])); };
    qsizetype at = 6;
    int which = 0; // 2: when it is shown; 3: then also when it is decoded
    if (byte(at) >> 6 == 2) {
        which = int(byte(7) >> 6);
        at = 9;
    } else {
        while (byte(at) == 0xFF && at < 6 + mostStuffing)
            at++;
        at += byte(at) >> 6 == 1 ? 2 : 0; // size of the buffer
        which = int(byte(at) >> 4);
    }
    at += which == 3 ? stampSize : 0;
    if ((which != 2 && which != 3) || !(byte(at) & byte(at + 2) & byte(at + 4) & 1))
        return {};
    return (byte(at) >> 1 & 7) << 30 | byte(at + 1) << 22 | byte(at + 2) >> 1 << 15 | byte(at + 3) << 7
        | byte(at + 4) >> 1;
}

// Where its packet begins in a packet of the transport stream; -1: none does.
qsizetype StartInTransport(QByteArrayView bytes, int stream)
{
    constexpr int begins = 0x4000, withFields = 0x20;
    const auto byte = [&](qsizetype at) { return int(uint8_t(bytes[at])); };
    if (((byte(1) << 8 | byte(2)) & 0x5FFF) != (begins | stream))
        return -1;
    const int start = 4 + (byte(3) & withFields ? 1 + byte(4) : 0);
    return start < 180 ? start : -1;
}

} // namespace

std::optional<MpegTime> NextMpegTime(IAsyncReader& reader, int64_t from, int stream, bool isTransport)
{
    constexpr qsizetype atOnce = 64 << 10, farthest = 2 << 20;
    const QByteArrayView startCode("\0\0\1", 3);
    const char id = char(stream >= 0x100 ? stream : 0xBD); // a program stream has all others in that one
    const QByteArray mark = isTransport ? QByteArray("G") : startCode.toByteArray() + id;
    for (int64_t place = from; place < from + farthest; place += atOnce) {
        QByteArray bytes(atOnce + longestHead, Qt::Uninitialized);
        size_t got = 0;
        (void)reader.SyncRead(place, std::as_writable_bytes(std::span(bytes)), got);
        const QByteArrayView read = QByteArrayView(bytes).first(qsizetype(got));
        for (qsizetype at = -1; (at = read.indexOf(mark, at + 1)) >= 0 && at + longestHead <= read.size();) {
            const qsizetype start = isTransport ? StartInTransport(read.sliced(at), stream) : 0;
            const QByteArrayView packet = start < 0 ? QByteArrayView() : read.sliced(at + start);
            const auto stamp = packet.startsWith(startCode) && packet.size() > 40 ? StampOf(packet) : std::nullopt;
            if (stamp)
                return MpegTime { place + at, *stamp };
        }
        if (read.size() < bytes.size())
            break;
    }
    return {};
}
