#include "demux/asf/AsfPacket.h"

#include "core/streams/ByteReader.h"

namespace {

// Two bits say how long a field is.
uint32_t ReadField(TByteReader& reader, int lengthType)
{
    constexpr int sizes[] = { 0, 1, 2, 4 };
    return uint32_t(reader.ReadLE(sizes[lengthType & 3]));
}

// Small objects in a row, each behind its length. The offset holds the time of the first.
void ReadCompressed(TAsfPayload payload, Time step, std::vector<TAsfPayload>& payloads)
{
    payload.At = std::exchange(payload.Offset, 0) * millisecond;
    for (TByteReader objects(payload.Data); !objects.AtEnd(); payload.Object++, *payload.At += step) {
        payload.ObjectSize = objects.ReadByte();
        payload.Data = objects.View(payload.ObjectSize);
        if (!objects.HasRunOut())
            payloads.push_back(payload);
    }
}

} // namespace

std::vector<TAsfPayload> ReadAsfPacket(QByteArrayView packet, int64_t packetSize)
{
    constexpr int hasErrorCorrection = 0x80, hasSeveralPayloads = 0x01, keyFrame = 0x80;
    TByteReader reader(packet);
    int lengthTypes = reader.ReadByte();
    if (lengthTypes & hasErrorCorrection) {
        reader.Skip(lengthTypes & 0xF);
        lengthTypes = reader.ReadByte();
    }
    const int properties = reader.ReadByte();
    const int64_t length = ReadField(reader, lengthTypes >> 5);
    ReadField(reader, lengthTypes >> 1); // sequence
    const int64_t end = (length ? length : packetSize) - ReadField(reader, lengthTypes >> 3);
    reader.Skip(6); // when it is sent, and for how long
    const int several = lengthTypes & hasSeveralPayloads ? reader.ReadByte() : 1;

    std::vector<TAsfPayload> payloads;
    for (int count = several & 0x3F; count > 0 && reader.Tell() < end; count--) {
        TAsfPayload payload;
        const int stream = reader.ReadByte();
        payload.Stream = stream & ~keyFrame;
        payload.IsKey = stream & keyFrame;
        payload.Object = ReadField(reader, properties >> 4);
        payload.Offset = ReadField(reader, properties >> 2);
        TByteReader replicated = reader.Part(ReadField(reader, properties));
        payload.Data = reader.View(several >> 6 ? ReadField(reader, several >> 6) : end - reader.Tell());
        if (reader.HasRunOut())
            break;
        if (replicated.Size() == 1) {
            ReadCompressed(payload, replicated.ReadByte() * millisecond, payloads);
            continue;
        }
        if (replicated.Size() >= 8) {
            payload.ObjectSize = replicated.ReadLE32();
            payload.At = replicated.ReadLE32() * millisecond;
            payload.Extensions = replicated.View(replicated.Left());
        }
        payloads.push_back(payload);
    }
    return payloads;
}
