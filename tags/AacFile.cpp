#include "tags/AacFile.h"

#include "core/streams/BitStream.h"
#include "core/streams/ByteReader.h"
#include "filterbase/formats/AudioFrameHeader.h"

#include <QIODevice>
#include <cmath>

namespace {

constexpr int sampleRates[16] = { 96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000 };
constexpr int adtsHeaderSize = 7;
constexpr int variableFullness = 0x7FF;

} // namespace

void TAACfile::ReadFromFile(QIODevice& file)
{
    *this = {};
    FileSize = file.size();
    ID3v2.ReadFromFile(file);
    ID3v1.ReadFromFile(file);
    APEtag.ReadFromFile(file);
    const QByteArray start = ReadAt(file, ID3v2.Size, adtsHeaderSize);
    if (start.startsWith("ADIF"))
        ReadAdif(file);
    else if (ParseADTSHeader(start))
        ReadAdts(file);
}

// ISO/IEC 14496-3, 1.A.2.1 (adif_header) and 4.4.1.1 (program_config_element)
void TAACfile::ReadAdif(QIODevice& file)
{
    const QByteArray header = ReadAt(file, ID3v2.Size, 64);
    TBitStream bits(header);
    HeaderTypeID = Adif;
    MPEGVersionID = 2;
    bits.Skip(32);
    if (bits.Flag()) // a copyright identifier
        bits.Skip(72);
    bits.Skip(2); // original, home
    BitRateTypeID = bits.Flag() ? Variable : Constant;
    BitRate = bits.Number(23);
    bits.Skip(4); // one less than there are program elements
    if (BitRateTypeID == Constant)
        bits.Skip(20); // fullness
    bits.Skip(4);      // the element's tag
    ProfileID = bits.Number(2) + 1;
    SampleRate = sampleRates[bits.Number(4)];
    Channels = bits.Number(4) + bits.Number(4) + bits.Number(4); // elements in front, at the sides, behind
    Channels += bits.Number(2);                                  // low frequencies
}

void TAACfile::ReadAdts(QIODevice& file)
{
    HeaderTypeID = Adts;
    int64_t total = 0, samples = 0;
    while (BitRateTypeID != Constant) {
        const QByteArray bytes = ReadAt(file, ID3v2.Size + total, adtsHeaderSize);
        const auto frame = ParseADTSHeader(bytes);
        if (!frame)
            break;
        TBitStream bits(bytes);
        bits.Skip(12);
        MPEGVersionID = bits.Flag() ? 1 : 2;
        bits.Skip(30); // what the frame tells already
        BitRateTypeID = bits.Number(11) == variableFullness ? Variable : Constant;
        ProfileID = frame->Profile + 1;
        SampleRate = frame->SampleRate;
        Channels = frame->Channels;
        total += frame->Length;
        samples += frame->Samples;
        TotalFrames++;
    }
    if (samples > 0)
        BitRate = int(std::lround(double(SampleRate) * double(total) * 8 / double(samples)));
}

bool TAACfile::IsValid() const
{
    return HeaderTypeID != UnknownHeader && Channels != 0 && SampleRate > 0 && BitRate > 0;
}
