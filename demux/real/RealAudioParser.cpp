// One header, then blocks of one size at a steady rate.
#include "demux/real/RealInterleaving.h"
#include "demux/real/RealParsers.h"
#include "filterbase/formats/AudioFrameHeader.h"

namespace {

constexpr int formatBytes = 100; // of the file, for the decoder
constexpr int64_t largestBlock = 4 << 20;
// Seek aims this much before the target.
constexpr Time settling = 100 * millisecond;

class TRealAudioParser : public TDemuxParser {
public:
    explicit TRealAudioParser(TDemuxContext& context)
        : context(context)
        , stream(context.Stream)
    {
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;

private:
    void MeasureBlocks();
    bool IsPutInOrder() const { return header.IsInterleaved() && header.Interleaver == FourCC("Int4"); }
    // The rate is kept by the minute, so that one which isn't whole by the second loses nothing.
    // At 60,000 a minute, 500 bytes last half a second.
    Time TimeOfBytes(int64_t bytes) const { return TimeOfUnits(bytes * 60, bytesPerMinute); }

    TDemuxContext& context;
    TByteReader& stream;
    TRealAudioHeader header;
    int64_t dataBegin = 0, bytesPerMinute = 0;
    int64_t packetSize = 0, blockSize = 0; // a block is one packet, or all that are interleaved
};

// The stream must stand at the file's beginning, since the header's size is used below as a place
// in the file. Peek doesn't move it.
bool TRealAudioParser::Open()
{
    const QByteArray start = stream.Peek(TByteReader::bufferSize).toByteArray();
    const auto read = ReadRealAudioHeader(start);
    if (!read)
        return false;
    header = *read;
    stream.SeekTo(header.Size);
    // Each text has a length byte before it. In version 3 the header's size already covers
    // everything up to the sound.
    if (header.Version > 3) {
        stream.Skip(3);
        for (int text = 0; text < 4; text++) // title, author, rights, comment
            stream.Skip(stream.ReadByte());
    }
    dataBegin = stream.Tell();
    MeasureBlocks();
    QByteArray described = start.left(formatBytes);
    // Only the copy for the decoder is changed. `header` keeps the true name, by which ReadPacket
    // knows that it has to reorder the blocks.
    if (IsPutInOrder())
        described.replace("Int4", "Int0"); // the decoder need do nothing more
    context.AudioTracks[0] = RealAudioTrackOf(header, described, uint32_t(bytesPerMinute / 60), int(packetSize));
    // A last block that is cut off doesn't count, as ReadPacket won't deliver it either.
    if (stream.Size() >= 0)
        context.Duration = TimeOfBytes(stream.Left() / blockSize * blockSize);
    return true;
}

// Needs the stream at the first block, because the size of AC-3 frames is taken from the first of
// them.
void TRealAudioParser::MeasureBlocks()
{
    constexpr int siprRates[] = { 813, 1062, 625, 2000 }; // bytes a second, by flavour
    packetSize = header.FrameSize;
    bytesPerMinute = header.BytesPerMinute;
    if (header.Codec == FourCC("14_4")) {
        packetSize = 20;
        bytesPerMinute = 60'000;
    } else if (header.Codec == FourCC("sipr") && header.Flavour < std::ssize(siprRates)) {
        bytesPerMinute = 60 * siprRates[header.Flavour];
    } else if (header.Codec == FourCC("dnet")) {
        QByteArray bytes = stream.Peek(16).toByteArray();
        SwapBytePairs(bytes);
        const auto frame = ParseAC3Header(bytes);
        // At 44.1 kHz and its fractions AC-3 frames differ in length to keep the bit rate, so
        // places couldn't be computed from times.
        if (!frame || frame->SampleRate % 11025 == 0)
            throw EHandOver("the frames of its AC-3 have no one size");
        packetSize = frame->Length;
        // An AC-3 frame holds 1536 samples. With 384 bytes at 48,000 Hz that makes 720,000 bytes a
        // minute, or 12,000 a second.
        bytesPerMinute = packetSize * header.SampleRate * 60 / 1536;
    }
    blockSize = header.IsInterleaved() ? int64_t(header.Rows) * header.FrameSize : packetSize;
    // InOrder steps through the block by sizes from the header, so those must agree before the
    // first block is read. Other interleavings than Int4 are left to the decoder.
    const bool rowsFit =
        header.Interleaver != FourCC("Int4") || !header.IsInterleaved() || InterleavedBlockSize(header) > 0;
    if (blockSize <= 0 || blockSize > largestBlock || bytesPerMinute <= 0 || !rowsFit || header.IsAac())
        throw EHandOver("its blocks have no usable size or rate");
}

bool TRealAudioParser::ReadPacket(TPacketQueue&)
{
    const int64_t position = stream.Tell();
    if (context.AudioQueue.StreamId < 0 || stream.Left() < blockSize)
        return false;
    QByteArray block = stream.ReadBlock(blockSize);
    if (block.size() < blockSize)
        return false;
    if (IsPutInOrder())
        block = InOrder(header, block);
    if (context.ConnectedFormatTag == swappedAc3Tag)
        SwapBytePairs(block);
    // The block is cut into packets again, each with a time computed from its place. Only the
    // first is a key packet, since decoding has to begin with a whole block.
    for (int64_t at = 0; at < blockSize; at += packetSize) {
        context.AudioQueue.Push({ block.mid(at, packetSize), TimeOfBytes(position + at - dataBegin), {},
            TimeOfBytes(packetSize), 0, at == 0, 0, position });
    }
    return true;
}

std::optional<Time> TRealAudioParser::Seek(Time target, bool)
{
    // Rounded down to the start of a block. With blocks of 20 bytes and 60,000 bytes a minute, a
    // target of 1.01 s becomes 0.91 s, then 910 bytes, then 900.
    const int64_t bytes = UnitsOfTime(std::max<Time>(target - settling, 0), bytesPerMinute) / 60;
    stream.SeekTo(dataBegin + bytes / blockSize * blockSize);
    return {};
}

} // namespace

std::unique_ptr<TDemuxParser> ProbeRealAudioParser(TDemuxContext& context)
{
    return context.Stream.ReadLE32() == FourCC(".ra\xFD") ? std::make_unique<TRealAudioParser>(context) : nullptr;
}
