#include "demux/DemuxTracks.h"

#include "core/streams/ByteReader.h"

#include <cstring>

namespace {

template <class Block> QByteArray BytesOf(const Block& block)
{
    return { reinterpret_cast<const char*>(&block), sizeof(Block) };
}

template <class Block> Block BlockOf(const QByteArray& bytes)
{
    Block block {};
    std::memcpy(&block, bytes.constData(), std::min(sizeof(Block), size_t(bytes.size())));
    return block;
}

int FrequencyIndexOf(int sampleRate)
{
    constexpr int least[] = { 92017, 75132, 55426, 46009, 37566, 27713, 23004, 18783, 13856, 11502, 9391 };
    return int(std::ranges::count_if(least, [&](int rate) { return sampleRate < rate; }));
}

// Far enough from the ends of the type that sums of a few don't overflow.
int64_t Scaled(int64_t number, int64_t by, int64_t over)
{
    constexpr int64_t most = INT64_MAX / 16;
    if (over <= 0)
        return 0;
    __extension__ const __int128 product = __int128(number) * by;
    const auto scaled = (product + (product < 0 ? -over : over) / 2) / over;
    return scaled > most ? most : scaled < -most ? -most : int64_t(scaled);
}

} // namespace

void TDemuxVideoTrack::SetFormat(uint32_t compression, int width, int height, QByteArrayView extra, int bitCount)
{
    BitmapInfoHeader bitmap {};
    bitmap.biSize = uint32_t(sizeof bitmap + size_t(extra.size()));
    bitmap.biWidth = width;
    bitmap.biHeight = height;
    bitmap.biPlanes = 1;
    bitmap.biBitCount = uint16_t(bitCount);
    bitmap.biCompression = compression;
    bitmap.biSizeImage = uint32_t(width) * uint32_t(height) * 3;
    Format = BytesOf(bitmap).append(extra);
    if (!CodecId)
        CodecId = compression;
}

BitmapInfoHeader TDemuxVideoTrack::Bitmap() const { return BlockOf<BitmapInfoHeader>(Format); }

void TDemuxAudioTrack::SetFormat(WaveFormat wave, QByteArrayView extra)
{
    wave.cbSize = uint16_t(std::min<qsizetype>(extra.size(), UINT16_MAX));
    Format = BytesOf(wave).append(extra);
    if (!CodecId)
        CodecId = wave.wFormatTag;
}

void TDemuxAudioTrack::SetVorbisFormat(int channels, int sampleRate, std::span<const QByteArray, 3> headers)
{
    const struct {
        uint32_t channels, sampleRate, bitRates[3];
        float quality;
    } first { uint32_t(channels), uint32_t(sampleRate), {}, -1 };
    const uint32_t other[] = { uint32_t(channels), uint32_t(sampleRate), 0, uint32_t(headers[0].size()),
        uint32_t(headers[1].size()), uint32_t(headers[2].size()) };
    const QByteArray all = headers[0] + headers[1] + headers[2];
    CodecId = FourCC("vrbs");
    Format = BytesOf(first) + all;
    AltFormat = BytesOf(other) + all;
}

WaveFormat TDemuxAudioTrack::Wave() const
{
    if (CodecId != FourCC("vrbs"))
        return BlockOf<WaveFormat>(Format);
    TByteReader block(Format);
    WaveFormat wave {};
    wave.nChannels = uint16_t(block.ReadLE32());
    wave.nSamplesPerSec = block.ReadLE32();
    return wave;
}

std::optional<Colour> ColourOfCodes(
    int matrixCoefficients, int transferCharacteristics, std::optional<bool> isFullRange)
{
    using enum Colour::Matrix;
    constexpr Colour::Matrix matrices[] = { Unknown, Bt709, Unknown, Unknown, Unknown, Bt601, Bt601, Smpte240, Unknown,
        Bt2020, Bt2020 };
    const auto matrix = size_t(matrixCoefficients) < std::size(matrices) ? matrices[matrixCoefficients] : Unknown;
    constexpr int pq = 16, hlg = 18;
    const auto light = transferCharacteristics == pq ? Colour::Light::Pq
        : transferCharacteristics == hlg             ? Colour::Light::Hlg
        : matrix == Bt2020                           ? Colour::Light::Wide
                                                     : Colour::Light::Usual;
    if (matrix == Unknown && light == Colour::Light::Usual && !isFullRange)
        return {};
    return Colour { matrix, isFullRange.value_or(false), light };
}

QByteArray BuildAACAudioSpecificConfig(int profile, int sampleRate, int channels)
{
    const int index = FrequencyIndexOf(sampleRate);
    QByteArray config;
    config += char((std::abs(profile) + 1) << 3 | index >> 1);
    config += char((index & 1) << 7 | (channels & 15) << 3);
    if (profile < 0)
        config.append("\x56\xE5").append(char(0x80 | FrequencyIndexOf(std::min(sampleRate, 1 << 20) * 2) << 3));
    return config;
}

Time TimeOfUnits(int64_t count, int64_t perSecond) { return Scaled(count, second, perSecond); }

int64_t UnitsOfTime(Time time, int64_t perSecond) { return Scaled(time, perSecond, second); }
