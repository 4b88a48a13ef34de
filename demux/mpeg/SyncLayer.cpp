/*
 * Reads how MPEG-4 streams are packed and takes their packet headers apart. Nested descriptors
 * yield, for each stream number, a codec, the decoder's configuration and a TSyncLayer, which
 * holds the widths and switches of the header fields. ReadSyncLayerHeader needs that layer, as a
 * packet doesn't say itself which fields it has. So the descriptors of a stream must be read
 * before its packets.
 */
#include "demux/mpeg/SyncLayer.h"

#include "core/streams/BitStream.h"
#include "demux/DemuxTracks.h"

namespace {

constexpr int updateCommand = 1;
constexpr int objectTag = 1, initialObjectTag = 2, streamTag = 3, decoderTag = 4, decoderConfigTag = 5,
              syncLayerTag = 6;

template <class Read> void ForEach(TByteReader& list, Read read)
{
    // Tag and size take at least two bytes, so a single byte left over ends the list.
    while (list.Left() >= 2) {
        const int tag = list.ReadByte();
        int size = 0;
        // Seven bits a byte, highest first, while the top bit is set: 81 05 gives 1 << 7 | 5 =
        // 133. Four bytes at most keep the size within 28 bits.
        for (int i = 0, byte = 0x80; i < 4 && byte & 0x80; i++) {
            byte = list.ReadByte();
            size = size << 7 | (byte & 0x7F);
        }
        TByteReader content = list.Part(size);
        read(tag, content);
    }
}

uint32_t CodecOfObjectType(int type)
{
    return type == 0x20                                  ? mpeg4VideoCodec
        : type == 0x21                                   ? h264Codec
        : (type >= 0x60 && type <= 0x65) || type == 0x6A ? mpeg2VideoCodec
        : type == 0x40 || (type >= 0x66 && type <= 0x68) ? aacCodec
        : type == 0x69 || type == 0x6B                   ? mpegAudioCodec
                                                         : 0;
}

TSyncLayer ReadSyncLayer(TByteReader& config)
{
    TSyncLayer layer;
    if (config.ReadByte() != 0) // one of the forms without a header
        return layer;
    const int flags = config.ReadByte();
    layer.MarksStart = flags & 0x80;
    layer.MarksEnd = flags & 0x40;
    layer.MarksKey = flags & 0x20;
    layer.MayPad = flags & 0x08;
    layer.HasStamps = flags & 0x04;
    layer.MayIdle = flags & 0x02;
    layer.StampsPerSecond = config.ReadBE32();
    config.Skip(4); // rate of the clock
    // 63 bits at most, so that a stamp fits int64_t without touching its sign.
    layer.StampBits = std::min<int>(config.ReadByte(), 63);
    layer.ClockBits = config.ReadByte();
    layer.LengthBits = config.ReadByte();
    layer.RateBits = config.ReadByte();
    // 4, 5 and 5 bits from the top, the last two unused: 0x3294 gives 3, 5 and 5.
    const int lengths = config.ReadBE16();
    layer.PriorityBits = lengths >> 12;
    layer.UnitNumberBits = lengths >> 7 & 0x1F;
    layer.PacketNumberBits = lengths >> 2 & 0x1F;
    return layer;
}

void ReadDecoder(TByteReader& decoder, TEsDescriptor& stream)
{
    stream.Codec = CodecOfObjectType(decoder.ReadByte());
    stream.Kind = decoder.ReadByte() >> 2;
    decoder.Skip(11); // buffer and rates
    ForEach(decoder, [&](int tag, TByteReader& config) {
        if (tag == decoderConfigTag)
            stream.DecoderConfig = config.ReadBlock(config.Left());
    });
}

void ReadStream(TByteReader& descriptor, TEsDescriptors& into)
{
    // Entries are keyed by stream number, so what a descriptor leaves out stays as it was in the
    // entry.
    TEsDescriptor& stream = into[descriptor.ReadBE16()];
    const int flags = descriptor.ReadByte();
    descriptor.Skip(flags & 0x80 ? 2 : 0);                     // the stream that it depends on
    descriptor.Skip(flags & 0x40 ? descriptor.ReadByte() : 0); // an address
    descriptor.Skip(flags & 0x20 ? 2 : 0);                     // the stream that has its clock
    ForEach(descriptor, [&](int tag, TByteReader& content) {
        if (tag == decoderTag)
            ReadDecoder(content, stream);
        else if (tag == syncLayerTag)
            stream.Layer = ReadSyncLayer(content);
    });
}

} // namespace

void ReadObjectDescriptors(TByteReader list, TEsDescriptors& into)
{
    ForEach(list, [&](int objectKind, TByteReader& object) {
        const bool isElsewhere = object.ReadBE16() & 0x20;
        if (isElsewhere || (objectKind != objectTag && objectKind != initialObjectTag))
            return;
        // Left unskipped, these five bytes would be taken for the tag and size of a descriptor.
        object.Skip(objectKind == initialObjectTag ? 5 : 0); // profiles
        ForEach(object, [&](int tag, TByteReader& descriptor) {
            if (tag == streamTag)
                ReadStream(descriptor, into);
        });
    });
}

void ReadObjectCommands(TByteReader commands, TEsDescriptors& into)
{
    ForEach(commands, [&](int command, TByteReader& list) {
        if (command == updateCommand)
            ReadObjectDescriptors(std::move(list), into);
    });
}

// Moves `packet` on to its payload. Nothing is returned both for a packet that continues a frame
// and for one without payload; only the latter leaves `packet` empty.
std::optional<Pes::THeader> ReadSyncLayerHeader(const TSyncLayer& layer, QByteArrayView& packet)
{
    TBitStream bits(packet);
    // A flag takes up a bit only where the layer has it, so `||` and `&&` must test the layer
    // first. Without start marks, each packet counts as the beginning of a frame.
    const bool beginsFrame = !layer.MarksStart || bits.Flag();
    bits.Skip(layer.MarksEnd);
    const bool hasClock = layer.ClockBits && bits.Flag();
    const bool isIdle = layer.MayIdle && bits.Flag();
    // The three bits follow only a set padding flag; 0 means that nothing but padding comes, while
    // with another count the header goes on.
    if (const bool isPadding = layer.MayPad && bits.Flag() && bits.Number(3) == 0; isIdle || isPadding) {
        packet = {};
        return {};
    }
    bits.Skip(layer.PacketNumberBits);
    bits.Skip(layer.PriorityBits && bits.Flag() ? layer.PriorityBits : 0);
    bits.Skip(hasClock ? layer.ClockBits : 0);

    std::optional<Pes::THeader> header;
    if (beginsFrame) {
        bits.Skip(layer.MarksKey + layer.UnitNumberBits);
        // All three flags stand before the first value, so they are read ahead of the stamps.
        const bool hasDts = layer.HasStamps && bits.Flag();
        const bool hasPts = layer.HasStamps && bits.Flag();
        const bool hasRate = layer.RateBits && bits.Flag();
        const auto stamp = [&](bool isThere) -> std::optional<int64_t> {
            // The bits are consumed even if the rate is 0 and the stamp is dropped, or else the
            // fields behind it would be read from the wrong place.
            const auto count = int64_t(bits.ReadBits(isThere ? layer.StampBits : 0));
            if (!isThere || !layer.StampsPerSecond)
                return {};
            return UnitsOfTime(TimeOfUnits(count, layer.StampsPerSecond), Pes::stampsPerSecond);
        };
        header.emplace().Dts = stamp(hasDts);
        header->Pts = stamp(hasPts);
        bits.Skip(layer.LengthBits + (hasRate ? layer.RateBits : 0));
    }
    // A header that claims more than the packet holds leaves it empty, rather than slicing beyond
    // its end.
    packet = packet.sliced(std::min<int64_t>(bits.BytePosition(), packet.size()));
    return header;
}
