#include "filterbase/formats/AudioFrameHeader.h"

#include "core/streams/BitStream.h"

#include <algorithm>
#include <cstdint>

// https://www.atsc.org/atsc-documents/a522012-digital-audio-compression-ac-3-e-ac-3-standard-12172012/ section 5.3
std::optional<TAudioFrameHeader> ParseAC3Header(QByteArrayView bytes)
{
    static constexpr int rates[] = { 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384, 448, 512, 576,
        640 };
    static constexpr int sampleRates[] = { 48000, 44100, 32000 };
    static constexpr int channels[] = { 2, 1, 2, 3, 3, 4, 4, 5 };
    constexpr uint64_t lastPlainVersion = 8; // those after it halve the rates, once more each

    TBitStream bits(bytes);
    const uint64_t syncWord = bits.ReadBits(16);
    bits.Skip(16); // checksum
    const uint64_t sampleRateCode = bits.ReadBits(2);
    const uint64_t sizeCode = bits.ReadBits(6);
    const uint64_t version = bits.ReadBits(5);
    bits.Skip(3); // kind of service
    const uint64_t mode = bits.ReadBits(3);
    if ((mode & 1) && mode != 1)
        bits.Skip(2); // level of the centre
    if (mode & 4)
        bits.Skip(2); // level of the surround channels
    if (mode == 2)
        bits.Skip(2); // whether surround is hidden in the two
    const bool hasBass = bits.Flag();
    if (bits.IsShort() || syncWord != 0x0B77 || version >= 12 || sizeCode / 2 >= std::size(rates)
        || sampleRateCode == 3)
        return {};

    const int rate = rates[sizeCode / 2];
    const int halvings = int(std::max(version, lastPlainVersion) - lastPlainVersion);
    TAudioFrameHeader header;
    header.Length = sampleRateCode == 0 ? 4 * rate
        : sampleRateCode == 1           ? 2 * (320 * rate / 147 + int(sizeCode & 1))
                                        : 6 * rate;
    header.SampleRate = sampleRates[sampleRateCode] >> halvings;
    header.BitRate = rate * 1000 >> halvings;
    header.Channels = channels[mode] + hasBass;
    header.Samples = 1536;
    return header;
}

// https://www.etsi.org/deliver/etsi_ts/102100_102199/102114/ section 5.3
std::optional<TAudioFrameHeader> ParseDTSHeader(QByteArrayView bytes)
{
    static constexpr int sampleRates[] = { 0, 8000, 16000, 32000, 0, 0, 11025, 22050, 44100, 0, 0, 12000, 24000, 48000,
        0, 0 };
    static constexpr int bitRates[32] = { 32000, 56000, 64000, 96000, 112000, 128000, 192000, 224000, 256000, 320000,
        384000, 448000, 512000, 576000, 640000, 754500, 960000, 1024000, 1152000, 1280000, 1344000, 1408000, 1411200,
        1472000, 1509750, 1920000, 2048000, 3072000, 3840000 };
    static constexpr int channels[] = { 1, 2, 2, 2, 2, 3, 3, 4, 4, 5, 6, 6, 6, 7, 8, 8 };

    TBitStream bits(bytes);
    const uint64_t syncWord = bits.ReadBits(32);
    bits.Skip(7); // frame type, samples missing at the end, checksum
    const uint64_t blocks = bits.ReadBits(7);
    const uint64_t size = bits.ReadBits(14);
    const uint64_t arrangement = bits.ReadBits(6);
    const uint64_t sampleRateCode = bits.ReadBits(4);
    const uint64_t bitRateCode = bits.ReadBits(5);
    bits.Skip(8); // a down-mix, dynamics, time stamps, more data, its source, the kind of extension
    const bool hasExtension = bits.Flag(); // false where the header is cut off there
    if (bytes.size() < 10 || syncWord != 0x7FFE8001)
        return {};
    TAudioFrameHeader header;
    header.Length = int(size) + 1;
    header.SampleRate = sampleRates[sampleRateCode];
    header.BitRate = bitRates[bitRateCode];
    header.Channels = arrangement < std::size(channels) ? channels[arrangement] : 0;
    header.Samples = 32 * (int(blocks) + 1);
    header.HasExtension = hasExtension;
    return header;
}

// ISO/IEC 11172-3 section 2.4.1.3; ISO/IEC 13818-3 for the lower sample rates, which version 2.5 halves once more.
std::optional<TMpegAudioHeader> ParseMpegAudioHeader(QByteArrayView bytes)
{
    static constexpr int bitRates[5][16] = {
        { 0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448 }, // version 1: layer 1
        { 0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384 },    // layer 2
        { 0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320 },     // layer 3
        { 0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256 },    // version 2: layer 1
        { 0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160 },         // layers 2 and 3
    };
    static constexpr int sampleRates[] = { 44100, 48000, 32000 };

    TBitStream bits(bytes);
    TMpegAudioHeader header;
    const uint64_t syncWord = bits.ReadBits(11);
    header.Version = bits.Number(2);
    header.Layer = 4 - bits.Number(2);
    bits.Skip(1); // whether a checksum follows
    header.BitRateIndex = bits.Number(4);
    const uint64_t sampleRateCode = bits.ReadBits(2);
    header.Padding = bits.Flag();
    header.Private = bits.Flag();
    header.Mode = bits.Number(2);
    header.ModeExtension = bits.Number(2);
    header.Copyright = bits.Flag();
    header.Original = bits.Flag();
    header.Emphasis = bits.Number(2);
    if (bits.IsShort() || syncWord != 0x7FF || header.Version == TMpegAudioHeader::ReservedVersion || header.Layer == 4
        || sampleRateCode == 3)
        return {};

    const bool isFirst = header.Version == TMpegAudioHeader::Mpeg1;
    const int rate = bitRates[isFirst ? header.Layer - 1 : header.Layer == 1 ? 3 : 4][header.BitRateIndex];
    if (!rate) // the length isn't said, or it is no rate at all
        return {};
    header.BitRate = rate * 1000;
    header.SampleRate = sampleRates[sampleRateCode] >> (isFirst             ? 0
                                : header.Version == TMpegAudioHeader::Mpeg2 ? 1
                                                                            : 2);
    header.Samples = header.Layer == 1 ? 384 : header.Layer == 2 || isFirst ? 1152 : 576;
    header.Channels = header.Mode == 3 ? 1 : 2;
    const int slot = header.Layer == 1 ? 4 : 1; // bytes by which lengths go
    header.Length = (header.Samples / 8 / slot * header.BitRate / header.SampleRate + header.Padding) * slot;
    return header;
}

// ISO/IEC 13818-7 section 6.2
std::optional<TADTSHeader> ParseADTSHeader(QByteArrayView bytes)
{
    static constexpr int sampleRates[] = { 96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025,
        8000 };

    TBitStream bits(bytes);
    TADTSHeader header;
    const uint64_t syncWord = bits.ReadBits(12);
    bits.Skip(1); // MPEG-2 or MPEG-4
    const uint64_t layer = bits.ReadBits(2);
    const bool hasNoChecksum = bits.Flag();
    header.Profile = bits.Number(2);
    const uint64_t sampleRateCode = bits.ReadBits(4);
    bits.Skip(1);
    header.ChannelConfiguration = bits.Number(3);
    bits.Skip(4); // copyright
    header.Length = bits.Number(13);
    bits.Skip(11); // fullness of the buffer
    header.Blocks = bits.Number(2) + 1;
    header.HeaderLength = hasNoChecksum ? 7 : 9;
    if (bits.IsShort() || syncWord != 0xFFF || layer != 0 || sampleRateCode >= std::size(sampleRates)
        || header.Length < header.HeaderLength)
        return {};
    header.SampleRate = sampleRates[sampleRateCode];
    header.Channels = header.ChannelConfiguration == 7 ? 8 : header.ChannelConfiguration;
    header.Samples = 1024 * header.Blocks;
    return header;
}
