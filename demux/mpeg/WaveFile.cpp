// A wave file is a format block and bytes that pass at an even rate.

#include "demux/mpeg/AudioFrames.h"
#include "demux/mpeg/SoundFiles.h"

namespace {

// On a CD it passes for PCM: in words of 14 or 16 bits, in either order of bytes.
bool HasDtsSync(QByteArrayView data)
{
    // Samples are words of two bytes, so a sync can only begin at an even offset. Six bytes are
    // needed, since the 14-bit forms are confirmed by the word behind the sync.
    for (qsizetype at = 0; at + 6 <= data.size(); at += 2) {
        const uint32_t word = PeekBE32(data, at);
        const uint16_t next = PeekBE16(data, at + 4);
        if (word == 0x7FFE8001 || word == 0xFE7F0180 || (word == 0xFF1F00E8 && (next & 0xFEFF) == 0xF007)
            || (word == 0x1FFFE800 && (next & 0xFFFE) == 0x07F0))
            return true;
    }
    return false;
}

class TWaveParser : public TDemuxParser {
public:
    TWaveParser(TDemuxContext& context, int64_t firstChunk)
        : context(context)
        , dataStart(firstChunk)
    {
    }

    bool Open() override
    {
        // PacketSize and TimeOf divide by these two, so a file without a usable format block
        // before its sound is refused here.
        if (!ReadChunks() || !wave.nAvgBytesPerSec || !wave.nBlockAlign)
            return false;
        TDemuxAudioTrack& track = context.AudioTracks[0];
        if (wave.wFormatTag == WAVE_FORMAT_IEEE_FLOAT && wave.wBitsPerSample != 32)
            throw EHandOver("floating-point samples of more than 32 bits");
        // ReadChunks has left the stream at the first byte of sound, and a peek doesn't move it,
        // so reading still begins there.
        if (wave.wFormatTag == WAVE_FORMAT_PCM && wave.nChannels == 2 && wave.nSamplesPerSec == 44100
            && HasDtsSync(stream.Peek(16384)))
            wave.wFormatTag = dtsCodec;
        track.SetFormat(wave, extra);
        track.IsFramed = !HasFramesOfItsOwn(wave.wFormatTag);
        context.Duration = TimeOf(dataEnd);
        return true;
    }

    bool ReadPacket(TPacketQueue&) override
    {
        TDemuxPacket packet;
        packet.Position = stream.Tell();
        // At the end or behind it the size becomes 0, which gives an empty block and ends the
        // file.
        packet.Data = stream.ReadBlock(std::clamp<int64_t>(dataEnd - packet.Position, 0, PacketSize()));
        if (packet.Data.isEmpty())
            return false;
        packet.Start = TimeOf(packet.Position);
        packet.Duration = TimeOf(stream.Tell()) - *packet.Start;
        packet.IsKey = true;
        context.AudioQueue.Push(std::move(packet));
        return true;
    }

    std::optional<Time> Seek(Time target, bool) override
    {
        const Time from = std::min(target, context.Duration) - second / 10;
        const int64_t bytes = std::max<int64_t>(UnitsOfTime(from, wave.nAvgBytesPerSec), 0);
        // Counted from dataStart in whole packets, so that blocks stay whole. At 176400 bytes a
        // second and blocks of 4, a target of 2.05 s gives 1.95 s or 343980 bytes, and reading
        // starts at 176400, which is 1 s.
        stream.SeekTo(dataStart + bytes - bytes % PacketSize());
        return {};
    }

private:
    // A second, in whole blocks.
    int64_t PacketSize() const
    {
        // At 8000 bytes a second and blocks of 1024 the result is 7168. A block larger than a
        // second's bytes still passes whole, so the size is never 0.
        const int64_t bytes = std::clamp<int64_t>(wave.nAvgBytesPerSec, wave.nBlockAlign, 1 << 20);
        return bytes - bytes % wave.nBlockAlign;
    }

    Time TimeOf(int64_t position) const { return TimeOfUnits(position - dataStart, wave.nAvgBytesPerSec); }

    // Up to the sound.
    bool ReadChunks()
    {
        for (stream.SeekTo(dataStart); !stream.HasRunOut();) {
            const uint32_t id = stream.ReadLE32(), size = stream.ReadLE32();
            const int64_t start = stream.Tell();
            if (id == FourCC("data")) {
                const bool isOpenEnded = size == 0 || size == UINT32_MAX; // it was written to a pipe
                dataStart = start;
                dataEnd = start + (isOpenEnded ? stream.Left() : std::min<int64_t>(size, stream.Left()));
                return stream.Size() >= 0;
            }
            if (id == FourCC("fmt ") && size >= 14)
                ReadFormat(TByteReader(stream.Peek(size)));
            // Chunks are padded to an even length; 64 bits keep the sum from wrapping at the
            // largest size.
            stream.Skip(int64_t(size) + size % 2);
        }
        return false;
    }

    void ReadFormat(TByteReader block)
    {
        wave = ReadWaveFormat(block);
        extra = block.ReadBlock(wave.cbSize);
        if (wave.wBitsPerSample == 0 && wave.wFormatTag == WAVE_FORMAT_PCM)
            wave.wBitsPerSample = 16;
    }

    TDemuxContext& context;
    TByteReader& stream = context.Stream;
    // The first chunk until ReadChunks finds the sound, and from then on the sound's first byte,
    // from which times and packets are counted.
    int64_t dataStart, dataEnd = 0;
    WaveFormat wave {};
    QByteArray extra;
};

} // namespace

std::unique_ptr<TDemuxParser> MakeWaveParser(TDemuxContext& context, int64_t firstChunk)
{
    return std::make_unique<TWaveParser>(context, firstChunk);
}
