#include "demux/matroska/MkvCodecs.h"

#include "platform/filters/CodecTypes.h"

#include <QtEndian>

#include <zlib.h>

namespace {

constexpr uint32_t flacCodec = 0xF1AC, trueAudioCodec = 0x77A1, wavPackCodec = 0x5756;

[[noreturn]] void HandOver(const TMkvTrack& track, const QString& why)
{
    throw EHandOver(QString("track %1: %2").arg(track.Number).arg(why));
}

void NeedPrivateData(const TMkvTrack& track, qsizetype bytes)
{
    if (const qsizetype size = track.CodecPrivate.size(); size < bytes)
        HandOver(track, QString("codec description is %1 bytes, %2 expected").arg(size).arg(bytes));
}

template <class Row, size_t count> const Row& RowOf(const TMkvTrack& track, const Row (&rows)[count])
{
    for (const Row& row : rows) {
        const QByteArrayView id = row.Id;
        if (id.endsWith('*') ? track.CodecId.startsWith(id.chopped(1)) : track.CodecId == id)
            return row;
    }
    HandOver(track, QString("codec %1 is not known").arg(QString::fromLatin1(track.CodecId.left(32))));
}

template <class Number> void AppendLE(QByteArray& bytes, Number number)
{
    bytes.resize(bytes.size() + qsizetype(sizeof number));
    qToLittleEndian(number, bytes.end() - sizeof number);
}

void Name(TDemuxTrack& record, const TMkvTrack& track)
{
    record.Name = track.Name;
    record.Flags = track.Flags;
    if (track.Language != "und")
        record.Language = QString::fromLatin1(track.Language);
}

// ---- pictures -------------------------------------------------------------------------------------

struct TPictureCodec {
    const char* Id;
    uint32_t Compression; // 0: the private data are a format block
    qsizetype LeastPrivateData = 0;
};
constexpr TPictureCodec pictureCodecs[] = {
    { "V_MS/VFW/FOURCC", 0, sizeof(BitmapInfoHeader) },
    { "V_MPEG1", FourCC("MPG1") },
    { "V_MPEG2", FourCC("MPG2") },
    { "V_MPEG4/ISO/SP", FourCC("MP4V") },
    { "V_MPEG4/ISO/ASP", FourCC("MP4V") },
    { "V_MPEG4/ISO/AP", FourCC("MP4V") },
    { "V_MPEG4/ISO/AVC", FourCC("avc1"), 7 },
    { "V_THEORA", FourCC("THEO"), 1 },
    { "V_REAL/RV10", FourCC("RV10"), 34 },
    { "V_REAL/RV20", FourCC("RV20"), 34 },
    { "V_REAL/RV30", FourCC("RV30"), 34 },
    { "V_REAL/RV40", FourCC("RV40"), 34 },
};

TMkvFraming SetUpVideo(TDemuxVideoTrack& record, const TMkvTrack& track)
{
    const TPictureCodec& codec = RowOf(track, pictureCodecs);
    NeedPrivateData(track, codec.LeastPrivateData);
    TMkvFraming framing;
    if (codec.Compression) {
        record.SetFormat(codec.Compression, track.PixelWidth, track.PixelHeight, track.CodecPrivate);
    } else {
        record.Format = track.CodecPrivate;
        qToLittleEndian(uint32_t(record.Format.size()), record.Format.data()); // biSize
        record.CodecId = record.Bitmap().biCompression;
        framing.HasDecodingTimes = true;
        if (HasPlainPictures(record))
            HandOver(track, "uncompressed pictures");
    }
    Name(record, track);
    record.FrameDuration = track.DefaultDuration >= 100 ? (track.DefaultDuration + 50) / 100 : second / 25;
    record.Colours = track.Colours;
    if (track.HasDisplaySize) {
        record.AspectX = track.DisplayWidth ? track.DisplayWidth : track.PixelWidth;
        record.AspectY = track.DisplayHeight ? track.DisplayHeight : track.PixelHeight;
    }
    return framing;
}

// ---- sound ----------------------------------------------------------------------------------------

struct TSoundCodec {
    const char* Id; // a star stands for any ending
    uint32_t CodecId;
    qsizetype LeastPrivateData = 0;
    uint16_t Tag = uint16_t(CodecId);
    uint16_t BlockAlign = 0;
};
constexpr TSoundCodec soundCodecs[] = {
    { "A_MS/ACM", 0, sizeof(WaveFormat) }, // the private data are a format block
    { "A_MPEG/L2", mpegAudioCodec },
    { "A_MPEG/L3", mp3Codec },
    { "A_AC3*", ac3Codec },
    { "A_DTS", dtsCodec },
    { "A_PCM/INT/LIT", WAVE_FORMAT_PCM },
    { "A_PCM/INT/BIG", WAVE_FORMAT_PCM },
    { "A_AAC", aacCodec },
    { "A_AAC/MPEG2/*", aacCodec },
    { "A_AAC/MPEG4/*", aacCodec },
    { "A_VORBIS", FourCC("vrbs") },
    { "A_FLAC", flacCodec, 1 },
    { "A_TTA1", trueAudioCodec },
    { "A_WAVPACK4", wavPackCodec },
    { "A_QUICKTIME/QDMC", FourCC("QDMC"), 1, 0, 1486 },
    { "A_QUICKTIME/QDM2", FourCC("QDM2"), 1, 0, 1486 },
    { "A_REAL/28_8", FourCC("28_8"), 56, 0x2003 },
    { "A_REAL/ATRC", FourCC("atrc"), 56, 0x0270 },
    { "A_REAL/COOK", FourCC("cook"), 56, 0x2004 },
    { "A_REAL/DNET", FourCC("dnet"), 56, 0x2005 },
    { "A_REAL/SIPR", FourCC("sipr"), 56, 0x0130 },
};

int RateOf(double frequency) { return int(std::lround(std::clamp(frequency, 0.0, 1e7))); }

// Old files name the profile in the codec's identifier, and have no configuration.
QByteArray AacConfigurationOf(const TMkvTrack& track)
{
    if (!track.CodecPrivate.isEmpty())
        return track.CodecPrivate;
    const QByteArray& id = track.CodecId;
    const int profile = id.contains("MAIN") ? 0 : id.contains("SSR") ? 2 : id.contains("LTP") ? 3 : 1;
    return BuildAACAudioSpecificConfig(
        id.contains("SBR") ? -profile : profile, RateOf(track.SamplingFrequency), track.Channels);
}

// The head of a TTA file, which Matroska leaves out.
QByteArray TrueAudioHeaderOf(const WaveFormat& wave, Time duration)
{
    QByteArray header = "TTA1";
    for (const uint16_t field : { uint16_t(WAVE_FORMAT_PCM), wave.nChannels, wave.wBitsPerSample })
        AppendLE(header, field);
    AppendLE(header, wave.nSamplesPerSec);
    AppendLE(header, uint32_t(UnitsOfTime(duration, wave.nSamplesPerSec)));
    AppendLE(header, uint32_t(crc32(0, reinterpret_cast<const Bytef*>(header.constData()), uInt(header.size()))));
    return header;
}

TMkvFraming SetUpAudio(TDemuxAudioTrack& record, const TMkvTrack& track, Time duration)
{
    const TSoundCodec& codec = RowOf(track, soundCodecs);
    NeedPrivateData(track, codec.LeastPrivateData);
    const int rate =
        RateOf(track.OutputSamplingFrequency > 0 ? track.OutputSamplingFrequency : track.SamplingFrequency);
    if (rate == 0 || track.Channels == 0 || track.Channels > 64)
        HandOver(track, QString("%1 channels at %2 Hz").arg(track.Channels).arg(rate));

    Name(record, track);
    record.CodecId = codec.CodecId;
    const WaveFormat wave { codec.Tag, uint16_t(track.Channels), uint32_t(rate), 0, codec.BlockAlign,
        uint16_t(track.BitDepth ? track.BitDepth : 16), 0 };
    TMkvFraming framing;
    switch (codec.CodecId) {
    case 0:
        record.Format = track.CodecPrivate;
        record.SetFormat(record.Wave(), track.CodecPrivate.sliced(sizeof(WaveFormat)));
        break;
    case WAVE_FORMAT_PCM:
        framing.Pcm = TStoredPcm { .Bits = wave.wBitsPerSample, .IsBigEndian = track.CodecId.endsWith("BIG") };
        if (!framing.Pcm->IsValid())
            HandOver(track, QString("samples of %1 bits").arg(track.BitDepth));
        framing.Pcm->Describe(record, track.Channels, rate);
        break;
    case aacCodec:
        record.SetFormat(wave, AacConfigurationOf(track));
        break;
    case FourCC("vrbs"):
        if (const auto headers = SplitXiphHeaders(track.CodecPrivate))
            record.SetVorbisFormat(track.Channels, rate, *headers);
        else
            HandOver(track, "the Vorbis headers are damaged");
        break;
    case trueAudioCodec:
        record.SetFormat(wave, TrueAudioHeaderOf(wave, duration));
        break;
    case wavPackCodec:
        framing.WavPackVersion = track.CodecPrivate.size() < 2 ? 0x410 : TByteReader(track.CodecPrivate).ReadLE16();
        record.SetFormat(wave, track.CodecPrivate);
        break;
    case flacCodec:
        if (track.Channels > 2 && track.CodecPrivate.contains("WAVEFORMATEXTENSIBLE_CHANNEL_MASK"))
            HandOver(track, "its speakers are named in a comment");
        [[fallthrough]];
    default:
        record.SetFormat(wave, track.CodecPrivate);
    }
    // A block may hold several frames of these, or a part of one.
    record.IsFramed = record.CodecId != mpegAudioCodec && record.CodecId != mp3Codec && record.CodecId != ac3Codec
        && record.CodecId != dtsCodec;
    return framing;
}

// Matroska keeps of each block's header only the flags and the checksum, and of several blocks their sizes.
QByteArray WithWavPackHeaders(QByteArrayView frame, uint16_t version)
{
    constexpr uint32_t onlyBlock = 0x1800; // both the first and the last
    constexpr uint32_t headerRest = 24;    // what its size counts of the header
    TByteReader stored(frame);
    const uint32_t samples = stored.ReadLE32();
    QByteArray blocks;
    while (!stored.AtEnd()) {
        const uint32_t flags = stored.ReadLE32(), checksum = stored.ReadLE32();
        const QByteArrayView data = stored.View((flags & onlyBlock) == onlyBlock ? stored.Left() : stored.ReadLE32());
        blocks += "wvpk";
        for (const uint32_t field :
            { uint32_t(data.size()) + headerRest, uint32_t(version), 0u, 0u, samples, flags, checksum })
            AppendLE(blocks, field);
        blocks += data;
    }
    return blocks;
}

// ---- subtitles ------------------------------------------------------------------------------------

struct TSubtitleCodec {
    const char* Id;
    Guid Subtype;
};
constexpr TSubtitleCodec subtitleCodecs[] = {
    { "S_TEXT/UTF8", MEDIASUBTYPE_UTF8 },
    { "S_TEXT/ASCII", MEDIASUBTYPE_UTF8 },
    { "S_TEXT/SSA", MEDIASUBTYPE_SSA },
    { "S_SSA", MEDIASUBTYPE_SSA },
    { "S_TEXT/ASS", MEDIASUBTYPE_ASS },
    { "S_ASS", MEDIASUBTYPE_ASS },
    { "S_TEXT/USF", MEDIASUBTYPE_USF },
    { "S_TEXT/WEBVTT", SubtypeOfCodec(AV_CODEC_ID_WEBVTT) },
    { "S_VOBSUB", MEDIASUBTYPE_VOBSUB },
};

void SetUpSubtitles(TDemuxSubtitleTrack& record, const TMkvTrack& track)
{
    Name(record, track);
    record.Subtype = RowOf(track, subtitleCodecs).Subtype;
    record.Header = track.CodecPrivate;
}

} // namespace

void TMkvFraming::Restore(QByteArray& frame) const
{
    if (Pcm)
        Pcm->Convert(frame);
    else if (WavPackVersion)
        frame = WithWavPackHeaders(frame, *WavPackVersion);
}

void CheckMkvCodec(const TMkvTrack& track)
{
    if (track.Type == TMkvTrack::Video)
        RowOf(track, pictureCodecs);
    else if (track.Type == TMkvTrack::Audio)
        RowOf(track, soundCodecs);
    else if (track.Type == TMkvTrack::Subtitle)
        RowOf(track, subtitleCodecs);
}

TMkvFraming SetUpMkvTrack(TDemuxContext& context, const TMkvTrack& track)
{
    TMkvFraming framing;
    switch (track.Type) {
    case TMkvTrack::Video:
        framing = SetUpVideo(context.VideoTracks[track.Number], track);
        break;
    case TMkvTrack::Audio:
        framing = SetUpAudio(context.AudioTracks[track.Number], track, context.Duration);
        break;
    case TMkvTrack::Subtitle:
    case TMkvTrack::Metadata: // some kinds of WebVTT
        SetUpSubtitles(context.SubtitleTracks[track.Number], track);
        break;
    default:
        return {};
    }
    if (track.Unread)
        HandOver(track, track.Unread);
    return framing;
}
