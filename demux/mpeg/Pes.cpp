/*
 * Reads what stands between a packet's prefix and its payload, and turns the numbers that tell
 * streams apart into the codecs they may hold. ReadHeader knows the two forms of header by their
 * first bits and leaves stamps and optional fields to helpers, which must read in the order of the
 * stream. The tables work without it and answer an empty list for a number they don't know.
 */
#include "demux/mpeg/Pes.h"

#include "core/streams/ByteReader.h"
#include "demux/DemuxTracks.h"

namespace {

constexpr int hasPts = 2, hasBoth = 3;

// Three pieces, each with a marker bit behind it.
std::optional<int64_t> ReadPesTimeStamp(TByteReader& header)
{
    const int64_t high = header.ReadByte(), middle = header.ReadBE16(), low = header.ReadBE16();
    if (!(high & middle & low & 1))
        return {};
    // The pieces hold 3, 15 and 15 bits. The bytes 21 00 05 BF 21 give 0, 2 and 24464, so 2 *
    // 32768 + 24464 = 90000, which is one second.
    return (high >> 1 & 7) << 30 | middle >> 1 << 15 | low >> 1;
}

void ReadStamps(TByteReader& fields, int which, Pes::THeader& header)
{
    if (which == hasPts || which == hasBoth)
        header.Pts = ReadPesTimeStamp(fields);
    if (which == hasBoth)
        header.Dts = ReadPesTimeStamp(fields);
}

int ReadIdExtension(TByteReader& fields, int flags)
{
    // The fields lie in the order of their flags, so those before the wanted number must be
    // skipped one by one.
    const auto skipIf = [&](int flag, int size) { fields.Skip(flag ? size : 0); };
    skipIf(flags & 0x20, 6); // clock
    skipIf(flags & 0x10, 3); // rate
    skipIf(flags & 0x08, 1); // trick mode
    skipIf(flags & 0x04, 1); // copying
    skipIf(flags & 0x02, 2); // checksum
    const int more = flags & 0x01 ? fields.ReadByte() : 0;
    skipIf(more & 0x80, 16); // private data
    if (more & 0x40)
        fields.Skip(fields.ReadByte()); // a pack header
    skipIf(more & 0x20, 2);             // counter
    skipIf(more & 0x10, 2);             // buffer
    return more & 0x01 ? fields.ReadBE16() & 0xFF : 0;
}

} // namespace

std::optional<Pes::THeader> Pes::ReadHeader(QByteArrayView bytes)
{
    TByteReader reader(bytes);
    const auto next = [&] { return reader.AtEnd() ? 0 : uint8_t(reader.Peek(1)[0]); };
    THeader header;
    while (next() == 0xFF)
        reader.Skip(1);
    if (next() >> 6 == 1)
        reader.Skip(2); // size of the buffer
    if (next() >> 6 == 2) {
        const int kind = reader.ReadByte(), flags = reader.ReadByte();
        header.IsScrambled = kind & 0x30;
        header.IsAligned = kind & 0x04;
        // The length also covers stuffing, so the payload begins behind the whole part, however
        // little of it is read.
        TByteReader fields = reader.Part(reader.ReadByte());
        ReadStamps(fields, flags >> 6, header);
        header.IdExtension = ReadIdExtension(fields, flags);
    } else if (next() >> 4 == hasPts || next() >> 4 == hasBoth) {
        // The four bits that choose this branch are also the top of the first stamp, so they were
        // only peeked at.
        ReadStamps(reader, next() >> 4, header);
    } else if (reader.ReadByte() != 0x0F) {
        return {};
    }
    header.Size = int(reader.Tell());
    return reader.HasRunOut() ? std::nullopt : std::optional(header);
}

// Table 2-34, and what broadcasts and discs have added.
Pes::TCodecs Pes::CodecsOfType(int streamType)
{
    switch (streamType) {
    case 0x01:
    case 0x02:
        return { mpeg2VideoCodec };
    case 0x03:
    case 0x04:
        return { mpegAudioCodec };
    case 0x0F:
        return { aacCodec };
    case 0x10:
        return { mpeg4VideoCodec };
    case 0x1B:
        return { h264Codec };
    case 0x81:
        return { ac3Codec };
    case 0x82:
    case 0x8A:
        return { dtsCodec };
    case 0xEA:
        return { vc1Codec };
    default:
        return {};
    }
}

Pes::TCodecs Pes::CodecsOfId(int streamId)
{
    if (IsVideo(streamId))
        return { mpeg2VideoCodec, mpeg4VideoCodec, h264Codec };
    if (IsAudio(streamId))
        return { mpegAudioCodec, aacCodec };
    if (streamId == privateStream)
        return { ac3Codec, dtsCodec, mpegAudioCodec, aacCodec };
    return {};
}

Pes::TCodecs Pes::CodecsOfSubStream(int number)
{
    // Bit 3 parts the two: 0x80 to 0x87 are AC-3, 0x88 to 0x8F DTS, and the same again from 0x90.
    if (number >= 0x80 && number <= 0x9F)
        return { number & 0x08 ? dtsCodec : ac3Codec };
    if (number >= 0xA0 && number <= 0xAF)
        return { lpcmCodec };
    if (number >= 0xC0 && number <= 0xCF)
        return { ac3Codec };
    return {};
}
