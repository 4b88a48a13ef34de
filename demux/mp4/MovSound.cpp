/*
 * Turns the sound description of a track into the format record for a decoder and into the size of
 * the blocks its samples come in. ReadSoundDescription gathers the fields of all description
 * versions. SetupMovAudioTrack then tries uncompressed formats, codecs with fixed blocks and
 * finally the codecs with headers of their own, which may overrule those fields. The block it
 * returns is what TMovTrack::ReadSamples takes, so setup precedes the reading of samples.
 * CompleteMovAudioTrack comes last, as it needs the first sample. What can't be described leaves
 * through HandOver, which throws.
 */
#include "demux/mp4/MovFormats.h"

#include "core/streams/BitStream.h"
#include "filterbase/formats/AudioFrameHeader.h"

#include <QtEndian>

#include <bit>

namespace {

// What the entry in "stsd" says, before a codec's own header corrects it. The setup functions that
// change it take it by value, so the caller's copy keeps the stated values.
struct TSoundDescription {
    int Channels = 0, Bits = 0, SampleRate = 0;
    TMovSoundBlock Block; // of all channels; from version 1 on
    TAtom Extensions;

    // QuickTime wraps some of them into a "wave" atom.
    TAtom Extension(uint32_t type) const
    {
        const TAtom own = Extensions.Child(type);
        return own ? own : Extensions.Child(FourCC("wave")).Child(type);
    }

    WaveFormat Wave(uint16_t tag) const
    {
        // Bytes of a block times blocks per second. Stereo "ima4" at 44100 Hz gives 44100 * 68 /
        // 64 = 46856. Without a known block the rate is 0, which also avoids dividing by 0.
        const uint64_t byteRate = Block.Frames ? uint64_t(SampleRate) * Block.Bytes / Block.Frames : 0;
        return { tag, uint16_t(Channels), uint32_t(SampleRate), uint32_t(byteRate), uint16_t(Block.Bytes),
            uint16_t(Bits), 0 };
    }
};

bool BeginsWithAtom(QByteArrayView bytes)
{
    // The type must be four printable characters. The numbers of QuickTime's version 1 fail here:
    // a small number behind the first one has zero bytes where the letters would be.
    return bytes.size() >= 8 && PeekBE32(bytes) >= 8 && PeekBE32(bytes) <= bytes.size()
        && std::ranges::all_of(bytes.sliced(4, 4), [](char letter) { return letter >= ' ' && letter <= '~'; });
}

TSoundDescription ReadSoundDescription(const TMovTrack& track)
{
    // The first 8 bytes of an entry are reserved ones and the index of its data reference.
    TByteReader fields(track.Description.From(8).Bytes);
    TSoundDescription sound;
    const int version = fields.ReadBE16();
    fields.Skip(6); // revision, vendor
    sound.Channels = fields.ReadBE16();
    sound.Bits = fields.ReadBE16();
    fields.Skip(4);
    sound.SampleRate = int(fields.ReadBE32() >> 16);
    if (version == 1 && !BeginsWithAtom(fields.Peek(fields.Left()))) { // ISO's version 1 has no further fields
        sound.Block.Frames = fields.ReadBE32();
        fields.Skip(4);
        sound.Block.Bytes = fields.ReadBE32();
        fields.Skip(4);
    } else if (version == 2) {
        fields.Skip(4);
        const auto rate = std::bit_cast<double>(fields.ReadBE64());
        // A NaN or a negative rate fails the first comparison, and the upper bound keeps the
        // conversion to int defined. The 0 is then replaced by the track's time scale.
        sound.SampleRate = rate > 0 && rate < 1e7 ? int(rate) : 0;
        sound.Channels = int(std::min(fields.ReadBE32(), 0xFFFFu));
        fields.Skip(4);
        sound.Bits = int(std::min(fields.ReadBE32(), 0xFFFFu));
        fields.Skip(4);
        sound.Block.Bytes = fields.ReadBE32();
        sound.Block.Frames = fields.ReadBE32();
    }
    // Only now is it known how many fields the version has. The atoms begin right behind them.
    sound.Extensions = track.Description.From(8 + fields.Tell());
    // The field holds no more than 65535. Nearly always the track counts its time in samples.
    if (sound.SampleRate < 4000 || int(track.TimeScale & 0xFFFF) == sound.SampleRate)
        sound.SampleRate = int(std::min(track.TimeScale, 10'000'000u));
    // An example of the cut rate: 96000 doesn't fit, and its low 16 bits are 30464. A time scale
    // of 96000 has the same low bits, so the full number is taken from there.
    return sound;
}

// ---- uncompressed ---------------------------------------------------------------------------------

std::optional<TStoredPcm> PcmOf(uint32_t format, const TSoundDescription& sound)
{
    // A value other than 0 in "enda" means little-endian samples. "sowt" and "swot" are
    // little-endian by name and don't look at it.
    const bool isBig = PeekBE16(sound.Extension(FourCC("enda")).Bytes) == 0;
    // clang-format off
    switch (format) {
    case FourCC("NONE"):
    case FourCC("raw "): return TStoredPcm { sound.Bits, false, true, false };
    case FourCC("twos"): return TStoredPcm { sound.Bits, false, isBig, true };
    case FourCC("swot"):
    case FourCC("sowt"): return TStoredPcm { sound.Bits, false, false, true };
    // From here on the name fixes the depth, so the Bits of the description are not used.
    case FourCC("in16"): return TStoredPcm { 16, false, isBig };
    case FourCC("in24"): return TStoredPcm { 24, false, isBig };
    case FourCC("in32"): return TStoredPcm { 32, false, isBig };
    case FourCC("fl32"): return TStoredPcm { 32, true, isBig };
    case FourCC("fl64"): return TStoredPcm { 64, true, isBig };
    default:             return {};
    }
    // clang-format on
}

// Only those layouts of a "chan" atom have a mask whose channels stand in the order of a wave file.
uint32_t ChannelMaskOf(const TMovTrack& track, const TSoundDescription& sound)
{
    constexpr uint32_t byMask = 1 << 16;
    // The low half of each key is the number of channels, and its mask has as many bits: 108 << 16
    // | 4 goes with 0x33, which has four.
    static const std::map<uint32_t, uint32_t> masks = { { 108 << 16 | 4, 0x33 }, { 113 << 16 | 3, 0x07 },
        { 115 << 16 | 4, 0x107 }, { 117 << 16 | 5, 0x607 }, { 121 << 16 | 6, 0x60F } };
    const TAtom atom = sound.Extension(FourCC("chan"));
    // Mono and stereo need no mask. An absent atom isn't an error either, it just leaves the
    // speakers unstated.
    if (!atom || sound.Channels <= 2)
        return 0;
    TByteReader fields = atom.Fields();
    const uint32_t layout = fields.ReadBE32();
    const uint32_t mask = layout == byMask ? fields.ReadBE32() : masks.contains(layout) ? masks.at(layout) : 0;
    // An unknown layout has the mask 0 and so fails here too, since there are more than two
    // channels at this point.
    if (std::popcount(mask) != sound.Channels)
        track.HandOver("its speakers stand in another order");
    return mask;
}

// ---- named by an ES descriptor --------------------------------------------------------------------

// ISO/IEC 14496-3, 1.6.2.1. The description often says "2 channels" whatever there is.
void SetUpAac(TDemuxAudioTrack& record, const TMovTrack& track, TSoundDescription sound, const TESDescriptor& stream)
{
    constexpr int escape = 31, explicitRate = 15, lowComplexity = 1;
    constexpr int channelCounts[] = { 0, 1, 2, 3, 4, 5, 6, 8, 0, 0, 0, 7, 8, 24, 8, 0 };
    QByteArray configuration = stream.DecoderSpecific.toByteArray();
    // Without a configuration one is built from the description, so the bits read below are there
    // in either case.
    if (configuration.isEmpty())
        configuration = BuildAACAudioSpecificConfig(lowComplexity, sound.SampleRate, sound.Channels);
    TBitStream bits(configuration);
    if (bits.Number(5) == escape) // lossless sound and MP3 hide among these
        track.HandOver("a later kind of MPEG-4 sound");
    if (bits.Number(4) == explicitRate)
        bits.Skip(24);
    // The bytes 12 10 read as 00010 0100 0010: type 2, rate index 4, channel entry 2, hence 2
    // channels. Where the table has 0 the description's number stays.
    if (const int channels = channelCounts[bits.Number(4)])
        sound.Channels = channels;
    WaveFormat wave = sound.Wave(aacCodec);
    // Replaces the rate computed from the block. It is 0 where the descriptor was missing.
    wave.nAvgBytesPerSec = stream.AverageBitRate / 8;
    record.SetFormat(wave, configuration);
}

// Either laced, or each behind a length of 16 bits.
void SetUpVorbis(TDemuxAudioTrack& record, const TMovTrack& track, QByteArrayView block)
{
    constexpr int identificationSize = 30;
    auto headers = SplitXiphHeaders(block);
    // The identification header of Vorbis has 30 bytes, so a block with 16-bit lengths begins with
    // 30. A laced one begins with the byte 2, the number of headers less one, which makes at least
    // 512 here. The second form replaces whatever the split found.
    if (TByteReader reader(block); PeekBE16(block) == identificationSize) {
        for (QByteArray& header : headers.emplace())
            header = reader.ReadBlock(reader.ReadBE16());
    }
    if (!headers)
        track.HandOver("the Vorbis headers are damaged");
    TByteReader identification(headers->front());
    identification.Skip(11); // "\1vorbis", version
    const int channels = identification.ReadByte();
    // The mask keeps a damaged rate from turning negative.
    record.SetVorbisFormat(channels, int(identification.ReadLE32() & INT32_MAX), *headers);
}

void SetUpSpeech(TDemuxAudioTrack& record, uint32_t format)
{
    // These have no wave format tag, so the tag is 0 and CodecId names the codec. Channels and
    // rate come from the codec, not from the description.
    record.CodecId = format;
    record.SetFormat({ 0, 1, format == FourCC("sawb") ? 16'000u : 8'000u, 0, 0, 16, 0 });
}

void SetUpMpeg4Sound(TDemuxAudioTrack& record, const TMovTrack& track, const TSoundDescription& sound)
{
    constexpr int mpeg4Audio = 0x40, aacMain = 0x66, aacLowComplexity = 0x67, aacScalable = 0x68, mpeg2Audio = 0x69,
                  mpeg1Audio = 0x6B, vorbis = 0xDD, qcelp = 0xE1;
    // Without a descriptor it is taken for MPEG-4 audio with no configuration, which SetUpAac then
    // builds.
    const auto stream =
        ParseESDescriptor(sound.Extension(FourCC("esds"))).value_or(TESDescriptor { mpeg4Audio, 0, {} });
    switch (stream.ObjectType) {
    case mpeg4Audio:
    case aacMain:
    case aacLowComplexity:
    case aacScalable:
        return SetUpAac(record, track, sound, stream);
    case mpeg1Audio:
    case mpeg2Audio:
        // These object types cover more than layer 3. CompleteMovAudioTrack corrects the codec
        // from the first frame.
        return record.SetFormat(sound.Wave(mp3Codec));
    case vorbis:
        return SetUpVorbis(record, track, stream.DecoderSpecific);
    case qcelp:
        return SetUpSpeech(record, FourCC("sqcp"));
    default:
        track.HandOver(QString("sound of object type 0x%1").arg(stream.ObjectType, 0, 16));
    }
}

// ---- others ---------------------------------------------------------------------------------------

// Its decoder wants the whole atom.
void SetUpAlac(TDemuxAudioTrack& record, const TMovTrack& track, TSoundDescription sound)
{
    const QByteArrayView value = sound.Extension(FourCC("alac")).Bytes;
    // 4 bytes of version and flags and 24 of configuration. The check must come before the fixed
    // offsets below, and before stepping back to the atom's header.
    if (value.size() < 28)
        track.HandOver(QString("codec description is %1 bytes, 28 expected").arg(value.size()));
    sound.Bits = uint8_t(value[9]);
    sound.Channels = uint8_t(value[13]);
    sound.SampleRate = int(PeekBE32(value, 24) & INT32_MAX);
    record.CodecId = FourCC("alac");
    // The 8 bytes before the value are the atom's size and type. They are there because the value
    // is a view into the enclosing atom, not a copy.
    record.SetFormat(sound.Wave(0), QByteArrayView(value.data() - 8, value.size() + 8));
}

// ETSI TS 102 366, F.4
void SetUpAc3(TDemuxAudioTrack& record, TSoundDescription sound)
{
    constexpr int channelCounts[] = { 2, 1, 2, 3, 3, 4, 4, 5 };
    if (const TAtom atom = sound.Extension(FourCC("dac3"))) {
        // Behind 10 bits come three for the channel mode and one for the bass channel. 0x103D has
        // mode 7 and the bass bit set: 5 + 1 = 6 channels.
        const int fields = PeekBE16(atom.Bytes);
        sound.Channels = channelCounts[fields >> 3 & 7] + (fields >> 2 & 1);
    }
    record.SetFormat(sound.Wave(ac3Codec));
    record.IsFramed = false;
}

// "ms" and a wave format tag. The block of a wave file may come with it.
void SetUpWaveSound(TDemuxAudioTrack& record, uint32_t format, const TSoundDescription& sound)
{
    // FourCC keeps the first letter in the lowest byte, so the tag's two bytes stand swapped: "ms"
    // 00 55 gives 0x5500 here and becomes 0x0055.
    const auto tag = qToBigEndian(uint16_t(format >> 16));
    const TAtom block = sound.Extension(format);
    record.Format = block.Bytes.toByteArray();
    // The size is compared first, as Wave() looks at the bytes just stored. A block with another
    // tag isn't believed, and the description's fields are used.
    const bool isWhole = size_t(block.Bytes.size()) >= sizeof(WaveFormat) && record.Wave().wFormatTag == tag;
    record.SetFormat(isWhole ? record.Wave() : sound.Wave(tag), block.From(sizeof(WaveFormat)).Bytes);
    record.IsFramed = tag != ac3Codec;
}

// Codecs whose blocks are always alike. The bytes are those of one channel.
constexpr struct {
    uint32_t Format;
    TMovSoundBlock Block;
    int Bits;
} blockCodecs[] = {
    { FourCC("ulaw"), { 1, 1 }, 8 },
    { FourCC("alaw"), { 1, 1 }, 8 },
    { FourCC("ima4"), { 64, 34 }, 4 },
    { FourCC("MAC3"), { 6, 2 }, 8 },
    { FourCC("MAC6"), { 6, 1 }, 8 },
    { FourCC("agsm"), { 160, 33 }, 16 },
};

} // namespace

// Fills the record and returns the block of all channels, with the PCM layout if there is one. The
// order counts: uncompressed formats and fixed blocks are settled by the type alone, the rest
// needs its own header.
TMovSoundLayout SetupMovAudioTrack(TDemuxAudioTrack& record, const TMovTrack& track)
{
    const uint32_t format = track.Description.Type;
    TSoundDescription sound = ReadSoundDescription(track);
    if (const auto pcm = PcmOf(format, sound)) {
        if (!pcm->IsValid() || sound.Channels == 0 || sound.Channels > 64)
            track.HandOver(QString("%1 channels of %2 bits").arg(sound.Channels).arg(pcm->Bits));
        pcm->Describe(record, sound.Channels, sound.SampleRate, ChannelMaskOf(track, sound));
        // One frame is a block: 2 channels of 16 bits make 4 bytes.
        return { { 1, uint32_t(sound.Channels * pcm->Bits / 8) }, pcm };
    }
    for (const auto& codec : blockCodecs) {
        if (codec.Format != format)
            continue;
        // Overrules the block of the description, which version 0 lacks. Stereo "ima4" has 64
        // frames in 2 * 34 = 68 bytes.
        sound.Block = { codec.Block.Frames, codec.Block.Bytes * uint32_t(sound.Channels) };
        sound.Bits = codec.Bits;
        record.CodecId = format;
        record.SetFormat(sound.Wave(0));
        return { sound.Block, {} };
    }
    switch (format) {
    case FourCC("mp4a"):
        SetUpMpeg4Sound(record, track, sound);
        break;
    case FourCC("samr"):
    case FourCC("sawb"):
    case FourCC("sevc"):
    case FourCC("sqcp"):
        SetUpSpeech(record, format);
        break;
    case FourCC("alac"):
        SetUpAlac(record, track, sound);
        break;
    case FourCC("ac-3"):
        SetUpAc3(record, sound);
        break;
    case FourCC(".mp3"):
        record.SetFormat(sound.Wave(mp3Codec));
        break;
    case FourCC("OGGV"):
        SetUpVorbis(record, track, sound.Extensions.Child(FourCC("wave")).Bytes);
        break;
    case FourCC("QDMC"):
        record.CodecId = format;
        record.SetFormat(sound.Wave(0), sound.Extensions.Child(FourCC("wave")).Bytes);
        break;
    default:
        if (uint16_t(format) != uint16_t(FourCC("ms  ")))
            HandOverFormat(track);
        SetUpWaveSound(record, format, sound);
    }
    // The block as the description states it, perhaps 0. ReadSamples refuses a 0 only if the track
    // counts single moments of sound.
    return { sound.Block, {} };
}

// Settles which MPEG layer it really is. If no frame header is found at the start, the format of
// the description stays, but the samples still don't count as whole frames.
void CompleteMovAudioTrack(TDemuxAudioTrack& record, QByteArrayView firstSample)
{
    if (record.CodecId != mpegAudioCodec && record.CodecId != mp3Codec)
        return;
    const auto frame = ParseMpegAudioHeader(firstSample);
    record.IsFramed = false; // QuickTime's samples may be any pieces
    if (!frame)
        return;
    record.CodecId = frame->Layer == 3 ? mp3Codec : mpegAudioCodec;
    record.SetFormat({ uint16_t(record.CodecId), uint16_t(frame->Channels), uint32_t(frame->SampleRate),
        uint32_t(frame->BitRate / 8), uint16_t(frame->Length), 0, 0 });
}
