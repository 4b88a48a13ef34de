#include "tags/AacFile.h"

#include "tags/Bytes.h"

#include <cmath>

namespace {

constexpr int sampleRates[16] = { 96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000 };
constexpr int samplesInFrame = 1024;
constexpr int adtsHeaderSize = 7;
constexpr int variableFullness = 0x7FF;

class TBits {
public:
    explicit TBits(const QByteArray& bytes)
        : bytes(bytes)
    {
    }

    int Take(int count) // zeros behind the end
    {
        int value = 0;
        for (; count > 0; count--, position++) {
            const int byte = position / 8 < bytes.size() ? uchar(bytes[position / 8]) : 0;
            value = value << 1 | (byte >> (7 - position % 8) & 1);
        }
        return value;
    }
    void Skip(int count) { position += count; }

private:
    const QByteArray& bytes;
    qsizetype position = 0;
};

// MPEG audio starts with the same twelve bits, but has a layer.
bool StartsAdts(const QByteArray& bytes)
{
    return bytes.size() >= 2 && uchar(bytes[0]) == 0xFF && (uchar(bytes[1]) & 0xF6) == 0xF0;
}

} // namespace

void TAACfile::ReadFromFile(QIODevice& file)
{
    *this = {};
    FileSize = file.size();
    ID3v2.ReadFromFile(file);
    ID3v1.ReadFromFile(file);
    APEtag.ReadFromFile(file);
    const QByteArray start = ReadAt(file, ID3v2.Size, 4);
    if (start == "ADIF")
        ReadAdif(file);
    else if (StartsAdts(start))
        ReadAdts(file);
}

// ISO/IEC 14496-3, 1.A.2.1 (adif_header) and 4.4.1.1 (program_config_element)
void TAACfile::ReadAdif(QIODevice& file)
{
    const QByteArray header = ReadAt(file, ID3v2.Size, 64);
    TBits bits(header);
    HeaderTypeID = Adif;
    MPEGVersionID = 2;
    bits.Skip(32);
    if (bits.Take(1)) // a copyright identifier
        bits.Skip(72);
    bits.Skip(2); // original, home
    BitRateTypeID = bits.Take(1) ? Variable : Constant;
    BitRate = bits.Take(23);
    bits.Skip(4); // one less than there are program elements
    if (BitRateTypeID == Constant)
        bits.Skip(20); // fullness
    bits.Skip(4);      // the element's tag
    ProfileID = bits.Take(2) + 1;
    SampleRate = sampleRates[bits.Take(4)];
    Channels = bits.Take(4) + bits.Take(4) + bits.Take(4); // elements in front, at the sides, behind
    Channels += bits.Take(2);                              // low frequencies
}

// The same, 1.A.2.2 (adts_frame)
void TAACfile::ReadAdts(QIODevice& file)
{
    HeaderTypeID = Adts;
    int64_t total = 0;
    while (ID3v2.Size + total < FileSize) {
        const QByteArray header = ReadAt(file, ID3v2.Size + total, adtsHeaderSize);
        if (!StartsAdts(header))
            break;
        TBits bits(header);
        bits.Skip(12);
        MPEGVersionID = bits.Take(1) ? 1 : 2;
        bits.Skip(3); // layer, protection
        ProfileID = bits.Take(2) + 1;
        SampleRate = sampleRates[bits.Take(4)];
        bits.Skip(1); // private
        Channels = bits.Take(3);
        bits.Skip(4); // original, home, copyright
        const int length = bits.Take(13);
        BitRateTypeID = bits.Take(11) == variableFullness ? Variable : Constant;
        if (length < adtsHeaderSize)
            break;
        total += length;
        TotalFrames++;
        if (BitRateTypeID == Constant)
            break;
    }
    if (TotalFrames > 0)
        BitRate = int(std::lround(double(SampleRate) * double(total) * 8 / samplesInFrame / double(TotalFrames)));
}

bool TAACfile::IsValid() const
{
    return HeaderTypeID != UnknownHeader && Channels != 0 && SampleRate > 0 && BitRate > 0;
}
