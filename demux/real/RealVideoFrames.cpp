#include "demux/real/RealVideoFrames.h"

#include "core/streams/ByteReader.h"
#include "platform/graph/Formats.h"

#include <QtEndian>

namespace {

enum TKind { Part, WholePacket, LastPart, OneOfSeveral };
constexpr size_t mostSlices = 256;

struct TSubPacket {
    TKind Kind = Part;
    int64_t FrameSize = 0;
    int64_t Offset = 0; // of a part, where it begins; of the last, its size; of one of several, its time
    int Number = 0;

    bool BeginsFrame() const { return Kind == Part ? Offset == 0 : Kind != LastPart || Offset >= FrameSize; }
};

int64_t ReadNumber(TByteReader& payload)
{
    const int64_t first = payload.ReadBE16() & 0x7FFF;
    return first & 0x4000 ? first & 0x3FFF : first << 16 | payload.ReadBE16();
}

TSubPacket ReadSubPacket(TByteReader& payload)
{
    TSubPacket header;
    header.Kind = TKind(payload.ReadByte() >> 6);
    if (header.Kind != OneOfSeveral)
        payload.Skip(1); // the number of the slice
    if (header.Kind != WholePacket) {
        header.FrameSize = ReadNumber(payload);
        header.Offset = ReadNumber(payload);
        header.Number = payload.ReadByte();
    }
    return header;
}

} // namespace

bool TRealVideoFrames::BeginsFrame(QByteArrayView bytes)
{
    TByteReader payload(bytes);
    return ReadSubPacket(payload).BeginsFrame();
}

std::vector<TDemuxPacket> TRealVideoFrames::Take(const TDemuxPacket& packet, Time zero)
{
    std::vector<TDemuxPacket> frames;
    TByteReader payload(packet.Data);
    for (bool isFirst = true; payload.Left() > 2; isFirst = false) {
        const TSubPacket header = ReadSubPacket(payload);
        const int64_t size = header.Kind == OneOfSeveral ? header.FrameSize
            : header.Kind == LastPart                    ? std::min(header.Offset, payload.Left())
                                                         : payload.Left();
        const QByteArrayView slice = payload.View(size);
        if (payload.HasRunOut())
            break;
        if (header.BeginsFrame() || header.Number != number)
            Finish(frames);
        if (header.BeginsFrame()) {
            const Time start = header.Kind == OneOfSeveral ? header.Offset * millisecond : *packet.Start;
            begun = { {}, start - zero, {}, 0, 0, packet.IsKey && isFirst, packet.Track, packet.Position };
            number = header.Number;
        }
        const bool isRepair = codec == FourCC("RV30") && !slices.empty() && !slice.isEmpty() && slice[0] & 0x20;
        if (begun && !isRepair && slices.size() < mostSlices) {
            slices.push_back(uint32_t(begun->Data.size()));
            begun->Data += slice;
        }
        if (header.Kind != Part || header.Offset + size >= header.FrameSize)
            Finish(frames);
    }
    return frames;
}

std::vector<TDemuxPacket> TRealVideoFrames::Flush()
{
    std::vector<TDemuxPacket> frames;
    Finish(frames);
    return frames;
}

void TRealVideoFrames::Finish(std::vector<TDemuxPacket>& frames)
{
    if (begun && !begun->Data.isEmpty()) {
        MendTime(*begun);
        QByteArray table(1, char(slices.size() - 1));
        for (const uint32_t offset : slices) {
            const quint32_le entry[] = { quint32_le(1), quint32_le(offset) };
            table.append(reinterpret_cast<const char*>(entry), sizeof entry);
        }
        begun->Data.prepend(table);
        frames.push_back(std::move(*begun));
    }
    begun.reset();
    slices.clear();
}

// The packets' times never go back, so a frame that is shown before the one it follows has a wrong one. Its slices
// have a clock of their own: 13 bits of milliseconds.
void TRealVideoFrames::MendTime(TDemuxPacket& frame)
{
    constexpr int bidirectional = 3, clockMask = 0x1FFF;
    const bool isThree = codec == FourCC("RV30");
    if ((!isThree && codec != FourCC("RV40")) || frame.Data.size() < 4)
        return;
    const uint32_t header = PeekBE32(frame.Data);
    const int type = header >> (isThree ? 27 : 29) & 3;
    const int clock = header >> (isThree ? 7 : 6) & clockMask;
    if (type != bidirectional) {
        anchorTime = frame.Start;
        anchorClock = clock;
    } else if (anchorTime) {
        frame.Start = *anchorTime - ((anchorClock - clock) & clockMask) * millisecond;
    }
}
