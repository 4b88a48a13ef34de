/*
 * Separate helpers that bring stored bytes into the form a decoder takes. Inflated and
 * SplitXiphHeaders return nothing for input they can't make sense of. Of TStoredPcm, IsValid has
 * to be asked first, since Convert divides by the bytes of a sample, and Describe names the format
 * that Convert leaves behind.
 */
#include "demux/Unpacking.h"

#include "core/streams/ByteReader.h"

#include <QtEndian>

#include <zlib.h>

std::optional<QByteArray> Inflated(QByteArrayView packed, qsizetype atMost)
{
    z_stream state {};
    if (inflateInit(&state) != Z_OK)
        return {};
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> cleanUp(&state, &inflateEnd);
    state.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    state.avail_in = uInt(packed.size());

    QByteArray bytes;
    int result = Z_OK;
    while (result == Z_OK && bytes.size() < atMost) {
        // 100 packed bytes get room for 456, then 1168, then 2592. Growing can move the buffer, so
        // next_out is worked out again from total_out.
        bytes.resize(std::min(atMost, 2 * std::max(bytes.size(), packed.size()) + 256));
        state.next_out = reinterpret_cast<Bytef*>(bytes.data()) + state.total_out;
        state.avail_out = uInt(bytes.size() - qsizetype(state.total_out));
        result = inflate(&state, Z_NO_FLUSH);
    }
    // A stream that breaks off ends with Z_BUF_ERROR, one that fills atMost before its end with
    // Z_OK.
    if (result != Z_STREAM_END)
        return {};
    bytes.truncate(qsizetype(state.total_out));
    return bytes;
}

bool TStoredPcm::IsValid() const
{
    return IsFloat ? Bits == 32 || Bits == 64 : Bits == 8 || Bits == 16 || Bits == 24 || Bits == 32;
}

void TStoredPcm::Describe(TDemuxAudioTrack& track, int channels, int sampleRate, uint32_t channelMask) const
{
    track.CodecId = IsFloat ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM;
    track.Format = SoundType(channels, sampleRate, std::min(Bits, 32), IsFloat, channelMask).format;
}

void TStoredPcm::Convert(QByteArray& samples) const
{
    const int width = Bits / 8;
    const qsizetype count = samples.size() / width;
    char* const bytes = samples.data();
    for (qsizetype i = 0; width == 1 && HasSignedBytes && i < count; i++)
        bytes[i] ^= char(0x80);
    // This has to precede the narrowing of doubles, which reads them as little-endian.
    for (qsizetype i = 0; width > 1 && IsBigEndian && i < count; i++)
        std::reverse(bytes + i * width, bytes + (i + 1) * width);
    if (Bits == 64) {
        // Works in place, as a float is written at or before the double it came from.
        for (qsizetype i = 0; i < count; i++)
            qToLittleEndian(float(qFromLittleEndian<double>(bytes + i * 8)), bytes + i * 4);
        samples.truncate(count * 4);
    }
}

bool HasPlainPictures(const TDemuxVideoTrack& track)
{
    constexpr uint32_t plain[] = { BI_RGB, BI_BITFIELDS, FourCC("YV12"), FourCC("IYUV"), FourCC("I420"), FourCC("NV12"),
        FourCC("YUY2"), FourCC("UYVY"), FourCC("YVYU") };
    return std::ranges::count(plain, track.Bitmap().biCompression) > 0;
}

std::optional<std::array<QByteArray, 3>> SplitXiphHeaders(QByteArrayView block)
{
    TByteReader reader(block);
    if (reader.ReadByte() != 2)
        return {};
    int64_t sizes[2] = {};
    for (int64_t& size : sizes) {
        // A part of 255 says that another follows: 255, 255, 10 make 520. The third header has no
        // size and takes what is left.
        for (int part = 255; part == 255; size += part)
            part = reader.ReadByte();
    }
    std::array<QByteArray, 3> headers { reader.ReadBlock(sizes[0]), reader.ReadBlock(sizes[1]), {} };
    headers[2] = reader.ReadBlock(reader.Left());
    return reader.HasRunOut() ? std::nullopt : std::optional(headers);
}
