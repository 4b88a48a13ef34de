/*
 * Decodes the header of a RealAudio file or of a sound stream, and makes from it the audio track
 * that the decoder is connected with. The signature and version are read first, a reader for that
 * version fills in the fields, and the place reached is kept as the header's size. The codec's own
 * data is later found from that size, so the later calls need the same bytes that the header was
 * read from.
 */
#include "demux/real/RealAudioHeader.h"

#include "demux/DemuxContext.h"

namespace {

constexpr struct {
    uint32_t Name;
    uint16_t Tag;
} codecs[] = {
    { FourCC("14_4"), 0x2002 },
    { FourCC("28_8"), 0x2003 },
    { FourCC("cook"), 0x2004 },
    { FourCC("dnet"), 0x2005 },
    { FourCC("raac"), 0x2006 },
    { FourCC("racp"), 0x2007 },
    { FourCC("sipr"), 0x0130 },
    { FourCC("atrc"), 0x0270 },
};

// The length in front counts what follows it, so skipping that much leaves the reader at the
// header's end. The sound's format is fixed: 60,000 bytes a minute are 1,000 a second.
void ReadVersion3(TByteReader& fields, TRealAudioHeader& header)
{
    fields.Skip(fields.ReadBE16());
    header.Codec = FourCC("14_4");
    header.BytesPerMinute = 60'000;
    header.FrameSize = 240;
    header.SampleRate = 8000;
    header.Bits = 16;
    header.Channels = 1;
}

void ReadVersion4Or5(TByteReader& fields, TRealAudioHeader& header)
{
    const bool isFive = header.Version == 5;
    // Version 5 has names of four bytes, version 4 puts a length byte before each. Part steps over
    // the whole name, so the next field is found even if the length isn't four.
    const auto readName = [&] { return fields.Part(isFive ? 4 : fields.ReadByte()).ReadLE32(); };
    fields.Skip(16); // a second signature and version, the sizes of the data and of the header
    header.Flavour = fields.ReadBE16();
    header.CodedFrameSize = fields.ReadBE32();
    fields.Skip(4);
    header.BytesPerMinute = fields.ReadBE32();
    fields.Skip(4);
    header.Rows = fields.ReadBE16();
    header.FrameSize = fields.ReadBE16();
    header.SubPacketSize = fields.ReadBE16();
    fields.Skip(isFive ? 8 : 2);
    header.SampleRate = fields.ReadBE16();
    fields.Skip(2);
    header.Bits = fields.ReadBE16();
    header.Channels = fields.ReadBE16();
    header.Interleaver = readName();
    header.Codec = readName();
    if (header.Rows == 0x1234)
        header.Rows = 30;
    if (header.Codec == FourCC("test"))
        header.Codec = FourCC("cook");
    if (header.Codec == FourCC("lpcJ")) // as version 3 calls it
        header.Codec = FourCC("14_4");
}

} // namespace

std::optional<TRealAudioHeader> ReadRealAudioHeader(QByteArrayView bytes)
{
    TByteReader fields(bytes);
    if (fields.ReadLE32() != FourCC(".ra\xFD"))
        return {};
    TRealAudioHeader header;
    header.Version = fields.ReadBE16();
    if (header.Version == 3)
        ReadVersion3(fields, header);
    else if (header.Version == 4 || header.Version == 5)
        ReadVersion4Or5(fields, header);
    header.Size = int(fields.Tell());
    // Another version than 3, 4 or 5 has left rate and channels at zero, and is refused here
    // together with a header that ended early.
    return header.SampleRate && header.Channels && !fields.HasRunOut() ? std::optional(header) : std::nullopt;
}

// Between the codec's name and the length of its data lie three bytes in version 4 and four in
// version 5.
QByteArray RealCodecDataOf(const TRealAudioHeader& header, QByteArrayView bytes)
{
    TByteReader fields(bytes);
    fields.Skip(header.Size + (header.Version == 5 ? 4 : 3));
    return fields.ReadBlock(fields.ReadBE32());
}

QByteArray RealAacConfigurationOf(const TRealAudioHeader& header, QByteArrayView bytes)
{
    constexpr char configurationFollows = 2;
    constexpr int lowComplexity = 1;
    const QByteArray data = RealCodecDataOf(header, bytes);
    // The marker byte is dropped and the rest is the configuration: 02 12 10 yields 12 10. Without
    // it, one is built from the rate and channels.
    if (data.size() >= 3 && data[0] == configurationFollows)
        return data.sliced(1);
    return BuildAACAudioSpecificConfig(lowComplexity, header.SampleRate, header.Channels);
}

TDemuxAudioTrack RealAudioTrackOf(
    const TRealAudioHeader& header, QByteArrayView bytes, uint32_t bytesPerSecond, int blockAlign)
{
    const auto codec = std::ranges::find_if(codecs, [&](const auto& one) { return one.Name == header.Codec; });
    if (codec == std::end(codecs))
        throw EHandOver(
            "sound codec " + QString::fromLatin1(reinterpret_cast<const char*>(&header.Codec), 4) + " is not known");
    WaveFormat wave { 0, uint16_t(header.Channels), uint32_t(header.SampleRate), bytesPerSecond, uint16_t(blockAlign),
        uint16_t(header.Bits), 0 };
    TDemuxAudioTrack track;
    track.CodecId = header.IsAac() ? FourCC("MP4A") : header.Codec;
    track.IsFramed = header.Codec != FourCC("dnet");
    // AAC and AC-3 get two formats. The one with the general tag is set first and copied to
    // AltFormat, because the SetFormat below replaces it with RealAudio's own tag and header.
    if (header.IsAac() || header.Codec == FourCC("dnet")) {
        wave.wFormatTag = header.IsAac() ? uint16_t(aacCodec) : swappedAc3Tag;
        track.SetFormat(wave, header.IsAac() ? RealAacConfigurationOf(header, bytes) : bytes.toByteArray());
        track.AltFormat = track.Format;
    }
    wave.wFormatTag = codec->Tag;
    track.SetFormat(wave, bytes);
    return track;
}

void SwapBytePairs(QByteArray& bytes)
{
    char* const data = bytes.data();
    // An odd last byte stays where it is: 1 2 3 becomes 2 1 3.
    for (qsizetype i = 0; i + 1 < bytes.size(); i += 2)
        std::swap(data[i], data[i + 1]);
}
