/*
 * Cuts a stream of sound into timed packets and learns its wave format on the way.
 * MakeAudioAssembler picks one of three assemblers: one finds frames by their headers, one takes
 * AAC without headers, one unpacks PCM. The base class calls Cut after new bytes and once more at
 * the end, and Cut drops what it has used. Times come from packet heads, and between these from a
 * clock that adds up durations. Forget clears that clock, while the format stays.
 */
#include "demux/mpeg/AudioFrames.h"

#include "core/streams/BitStream.h"
#include "demux/mpeg/FrameAssembler.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "filterbase/formats/Lpcm.h"

namespace {

WaveFormat WaveOf(uint32_t tag, const TAudioFrameHeader& header)
{
    return { uint16_t(tag), uint16_t(header.Channels), uint32_t(header.SampleRate), uint32_t(header.BitRate / 8),
        uint16_t(header.Length), 0, 0 };
}

// What follows the wave format of layers 1 and 2.
QByteArray MpegWaveExtra(const TMpegAudioHeader& header)
{
    const int flags = header.Private | header.Copyright << 1 | header.Original << 2 | (header.BitRateIndex & 8)
        | (header.Version != 0) << 4;
    // The bit rate takes two words, the low one first. Layer and modes are single bits: layer 2
    // gives 1 << 1 = 2. The four words not named stay 0.
    const uint16_t words[11] = { uint16_t(1 << (header.Layer - 1)), uint16_t(header.BitRate),
        uint16_t(header.BitRate >> 16), uint16_t(1 << header.Mode), uint16_t(1 << header.ModeExtension),
        uint16_t(header.Emphasis + 1), uint16_t(flags) };
    return { reinterpret_cast<const char*>(words), sizeof words };
}

// Frames that say how long they are. Out of step, a header counts only if another follows where it says.
class TAudioAssembler : public TFrameAssembler {
public:
    explicit TAudioAssembler(uint32_t codec)
        : codec(codec)
    {
    }

private:
    void Cut(bool isLast, TFrames& frames) override
    {
        while (Held().size() >= (isLast ? 1 : TAudioFrame::headerSize)) {
            const auto frame = AudioFrameAt(codec, Held());
            // A header is believed at once if it is like the last frame and lies where one is due:
            // right behind that frame, or where a packet begins.
            const bool isExpected = frame && last && frame->IsLike(*last) && (isInStep || BeginsPacket(0));
            // In step, a frame has only to be whole; otherwise the header behind it is needed too.
            // A frame of 384 bytes thus waits for 384 or for 396 bytes.
            if (frame && !isLast && Held().size() < frame->Length + (isExpected ? 0 : TAudioFrame::headerSize))
                return;
            // Either way the frame is whole when this is true, as TakeFrame needs: its size was
            // compared, or a second header was found behind it.
            isInStep = isExpected ? Held().size() >= frame->Length : frame && CountAudioFrames(codec, Held(), 2) == 2;
            if (isInStep)
                frames.push_back(TakeFrame(*frame));
            Drop(isInStep ? frame->Length : 1);
        }
    }

    TDemuxPacket TakeFrame(const TAudioFrame& frame)
    {
        const QByteArrayView bytes = Held().first(frame.Length);
        if (!Audio)
            Audio = AudioTrackOf(codec, bytes);
        const TPacketStart start = TakeStart(0);
        TDemuxPacket packet;
        packet.Data = (codec == aacCodec ? adts.Unwrap(bytes) : bytes).toByteArray();
        packet.Position = start.Position;
        // TakeStart gives a packet's time once, so later frames in it go by the clock. An AC-3
        // frame at 48000 Hz lasts 1536 / 48000 = 32 ms: a stamp of 100 ms puts the second frame at
        // 132 ms.
        packet.Start = start.Start ? start.Start : clock;
        packet.Duration = TimeOfUnits(frame.Samples, frame.SampleRate);
        packet.IsKey = true;
        if (packet.Start)
            clock = *packet.Start + packet.Duration;
        last = frame;
        return packet;
    }

    void Forget() override
    {
        // What the last frame was like stays known, so that after a seek a like header at the
        // start of a packet needs no second one.
        isInStep = false;
        clock.reset();
    }

    const uint32_t codec;
    std::optional<TAudioFrame> last;
    bool isInStep = false;
    std::optional<Time> clock;
    TAdtsUnwrapper adts;
};

// AAC whose frames end where the next packet begins.
class TBareAacAssembler : public TFrameAssembler {
public:
    // ISO/IEC 14496-3 section 1.6.2.1
    explicit TBareAacAssembler(const QByteArray& config)
    {
        constexpr int sampleRates[16] = { 96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025,
            8000, 7350 };
        constexpr int lastPlainType = 5, parametricStereo = 29;
        TBitStream bits(config);
        const int type = bits.Number(5), sampleRate = sampleRates[bits.Number(4)], channels = bits.Number(4);
        frameDuration = TimeOfUnits(1024, sampleRate);
        if ((type <= lastPlainType || type == parametricStereo) && sampleRate && channels >= 1 && channels <= 7)
            Audio.emplace().SetFormat(WaveOf(aacCodec, { 1, sampleRate, 0, channels == 7 ? 8 : channels }), config);
    }

private:
    void Cut(bool isLast, TFrames& frames) override
    {
        // Nothing in the data tells the length, so a frame is held until the next packet begins or
        // the stream ends. It must leave before the new one takes its place.
        if (frame && (isLast || BeginsPacket(0)))
            frames.push_back(*std::exchange(frame, std::nullopt));
        // A head that comes without bytes ends the old frame, but the new one begins only when
        // bytes follow.
        if (BeginsPacket(0) && !Held().isEmpty()) {
            const TPacketStart start = TakeStart(0);
            frame.emplace().Position = start.Position;
            frame->Start = start.Start ? start.Start : clock;
            frame->Duration = frameDuration;
            frame->IsKey = true;
            if (frame->Start)
                clock = *frame->Start + frameDuration;
        }
        if (frame)
            frame->Data += Held();
        Drop(Held().size());
    }

    void Forget() override
    {
        frame.reset();
        clock.reset();
    }

    Time frameDuration = 0;
    std::optional<TDemuxPacket> frame;
    std::optional<Time> clock;
};

// The plain sound of a DVD, which leaves as PCM of 16 or 24 bits. Each packet begins with three bytes of format.
class TLpcmAssembler : public TFrameAssembler {
    static constexpr int headerSize = 3;

    // The first header it understands sets the format for good; a later packet counts only with
    // the same code. Code 0x41 means 16 + 4 * 1 = 20 bits, two channels and 48000 Hz. That leaves
    // as 24 bits, 6 bytes for each sample of both channels.
    bool ReadFormat(QByteArrayView header)
    {
        constexpr int sampleRates[] = { 48000, 96000, 44100, 32000 };
        constexpr uint8_t plainRange = 0x80; // DVD-Audio has something else there
        const auto code = uint8_t(header[1]);
        if (Audio)
            return code == format;
        if (uint8_t(header[2]) != plainRange || code >> 6 == 3)
            return false;
        format = code;
        bits = 16 + 4 * (code >> 6);
        channels = (code & 7) + 1;
        sampleRate = sampleRates[code >> 4 & 3];
        const int size = bits == 16 ? 2 : 3;
        Audio.emplace().SetFormat({ WAVE_FORMAT_PCM, uint16_t(channels), uint32_t(sampleRate),
            uint32_t(sampleRate * channels * size), uint16_t(channels * size), uint16_t(8 * size), 0 });
        return true;
    }

    void Cut(bool, TFrames& frames) override
    {
        const qsizetype header = BeginsPacket(0) ? headerSize : 0;
        // Until there is more than the header nothing is dropped, so the next call still finds the
        // packet's beginning here.
        if (Held().size() <= header)
            return;
        const TPacketStart start = TakeStart(0);
        if (header)
            isUnderstood = ReadFormat(Held());
        if (isUnderstood)
            rest += Held().sliced(header);
        Drop(Held().size());
        if (!isUnderstood)
            return;
        // Above 16 bits, samples are packed in groups that fill whole bytes: 20 bits in stereo
        // make blocks of 2 * 2 * 20 / 8 = 10 bytes. Of 2005 bytes, 2000 then leave as 400 samples,
        // and 5 wait for the next piece.
        const int samplesInBlock = bits == 16 ? 1 : channels % 4 == 0 ? 1 : channels == 2 ? 2 : 4;
        const int block = samplesInBlock * channels * bits / 8;
        const qsizetype blocks = rest.size() / block;
        TDemuxPacket packet;
        packet.Data = UnpackLpcm(QByteArrayView(rest).first(blocks * block), bits, channels);
        rest.remove(0, blocks * block);
        packet.Position = start.Position;
        packet.Duration = TimeOfUnits(blocks * samplesInBlock, sampleRate);
        packet.IsKey = true;
        // A time belongs to a sample somewhere in the packet. Counting is more exact, while the two agree.
        const bool counts = clock && (!start.Start || std::abs(*start.Start - *clock) < 30 * millisecond);
        packet.Start = counts ? clock : start.Start;
        // The clock takes the time even if no block is full, since TakeStart won't give it again.
        if (packet.Start)
            clock = *packet.Start + packet.Duration;
        if (blocks)
            frames.push_back(std::move(packet));
    }

    void Forget() override
    {
        // Part of a block from the old place would put the following samples out of line.
        rest.clear();
        clock.reset();
    }

    uint8_t format = 0;
    int bits = 0, channels = 0, sampleRate = 0;
    bool isUnderstood = false;
    QByteArray rest;
    std::optional<Time> clock;
};

} // namespace

std::optional<TAudioFrame> AudioFrameAt(uint32_t codec, QByteArrayView bytes)
{
    const uint16_t sync = PeekBE16(bytes);
    if (codec == mpegAudioCodec && sync >= 0xFFE0) {
        if (const auto header = ParseMpegAudioHeader(bytes))
            return TAudioFrame { header->Length, header->Samples, header->SampleRate, header->Layer };
    } else if (codec == aacCodec && sync >= 0xFFF0) {
        if (const auto header = ParseADTSHeader(bytes); header && header->Length > header->HeaderLength)
            return TAudioFrame { header->Length, header->Blocks * 1024, header->SampleRate };
    } else if (codec == ac3Codec && sync == 0x0B77) {
        constexpr int lastVersion = 10; // above it is E-AC-3
        if (const auto header = ParseAC3Header(bytes); header && uint8_t(bytes[5]) >> 3 <= lastVersion)
            return TAudioFrame { header->Length, 1536, header->SampleRate };
    } else if (codec == dtsCodec && sync == 0x7FFE) {
        constexpr int shortestFrame = 96;
        // Seven bits hold the number of blocks less one: 15 means 16 blocks of 32 samples, 512 in
        // all.
        const int blocks = (PeekBE16(bytes, 4) >> 2 & 0x7F) + 1;
        if (const auto header = ParseDTSHeader(bytes); header && header->SampleRate && header->Length >= shortestFrame)
            return TAudioFrame { header->Length, blocks * 32, header->SampleRate };
    }
    return {};
}

int CountAudioFrames(uint32_t codec, QByteArrayView bytes, int most)
{
    const auto first = AudioFrameAt(codec, bytes);
    int count = 0;
    for (auto frame = first; count < most && frame && frame->IsLike(*first); count++) {
        bytes = bytes.sliced(std::min<qsizetype>(frame->Length, bytes.size()));
        frame = AudioFrameAt(codec, bytes);
    }
    return count;
}

TDemuxAudioTrack AudioTrackOf(uint32_t codec, QByteArrayView frame)
{
    TDemuxAudioTrack track;
    if (const auto mpeg = ParseMpegAudioHeader(frame); mpeg && codec == mpegAudioCodec) {
        const bool isMp3 = mpeg->Layer == 3;
        track.SetFormat(WaveOf(isMp3 ? mp3Codec : codec, *mpeg), isMp3 ? QByteArray() : MpegWaveExtra(*mpeg));
    } else if (auto adts = ParseADTSHeader(frame); adts && adts->Channels && codec == aacCodec) {
        // The bit rate is worked out from this one frame: 512 bytes in 1024 samples at 48000 Hz
        // make 192000 bits per second. A frame may have 8191 bytes, and then the product doesn't
        // fit in an int.
        adts->BitRate = int(int64_t(adts->Length) * 8 * adts->SampleRate / (1024 * adts->Blocks));
        track.SetFormat(WaveOf(codec, *adts),
            BuildAACAudioSpecificConfig(adts->Profile, adts->SampleRate, adts->ChannelConfiguration));
    } else if (const auto ac3 = ParseAC3Header(frame); ac3 && codec == ac3Codec) {
        track.SetFormat(WaveOf(codec, *ac3));
    } else if (auto dts = ParseDTSHeader(frame); dts && dts->Channels && codec == dtsCodec) {
        dts->Channels += (PeekBE16(frame, 9) & 6) != 0; // the bass
        track.SetFormat(WaveOf(codec, *dts));
    }
    return track;
}

WaveFormat ReadWaveFormat(TByteReader& block)
{
    // Braces make the reads run from left to right, in the order of the fields.
    return { block.ReadLE16(), block.ReadLE16(), block.ReadLE32(), block.ReadLE32(), block.ReadLE16(), block.ReadLE16(),
        block.ReadLE16() };
}

QByteArrayView TAdtsUnwrapper::Unwrap(QByteArrayView frame)
{
    // These bits lie in the third and fourth bytes. The private bit among them is left out, since
    // it may change while the format doesn't.
    constexpr uint32_t profileRateAndChannels = 0xFDC0;
    const auto header = ParseADTSHeader(frame);
    const uint32_t format = PeekBE32(frame) & profileRateAndChannels;
    firstFormat = firstFormat.value_or(format);
    hasChanged |= format != firstFormat;
    return header && header->Blocks == 1 && frame.size() > header->HeaderLength && !hasChanged
        ? frame.sliced(header->HeaderLength)
        : frame;
}

std::unique_ptr<TFrameAssembler> MakeAudioAssembler(uint32_t codec, const QByteArray& aacConfig)
{
    // Codecs without a branch here go to TAudioAssembler as well; one that AudioFrameAt doesn't
    // know finds no frame and is never described.
    if (codec == aacCodec && !aacConfig.isEmpty())
        return std::make_unique<TBareAacAssembler>(aacConfig);
    if (codec == lpcmCodec)
        return std::make_unique<TLpcmAssembler>();
    return std::make_unique<TAudioAssembler>(codec);
}
