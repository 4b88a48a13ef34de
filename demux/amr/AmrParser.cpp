/*
 * Works out times by counting, since a frame lasts 20 ms and carries no time. Open recognises the
 * signature and settles how frames are found: by one constant size, or by walking through the file
 * and noting where every 50th begins. Seek goes to such a 50th frame, and ReadPacket reads on from
 * there. The stream's position and nextFrame have to move together, or the times would be wrong.
 */
#include "demux/amr/AmrParser.h"

#include "platform/filters/Packets.h"

namespace {

struct TBand {
    QByteArrayView Magic;
    uint16_t Tag;
    uint32_t SampleRate;
    AVCodecID Codec;
};

const TBand bands[] = {
    { "#!AMR\n", 0xFE, 8000, AV_CODEC_ID_AMR_NB },
    { "#!AMR-WB\n", 0xFD, 16000, AV_CODEC_ID_AMR_WB },
};

constexpr Time frameTime = 20 * millisecond;
constexpr int64_t framesPerPlace = 50;
constexpr int64_t settlingFrames = 10;

class TAmrParser : public TDemuxParser {
public:
    explicit TAmrParser(TDemuxContext& context)
        : context(context)
        , stream(context.Stream)
    {
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;

private:
    int FrameSize(char header) const { return AmrFrameSize(band->Codec, uint8_t(header)); }
    int ConstantFrameSize();
    int64_t CountFrames();

    TDemuxContext& context;
    TByteReader& stream;
    const TBand* band = nullptr;
    int constantSize = 0;        // of the frames; 0: they differ, and there are places
    std::vector<int64_t> places; // of every framesPerPlace-th frame
    int64_t frameCount = 0;
    int64_t nextFrame = 0;
};

bool TAmrParser::Open()
{
    // The line feed is part of the signature, so the narrow one doesn't match a wide band file.
    band = std::ranges::find_if(bands, [&](const TBand& one) { return stream.Peek(10).startsWith(one.Magic); });
    if (band == std::end(bands))
        return false;
    context.AudioTracks[0].SetFormat({ band->Tag, 1, band->SampleRate, 0, 1, 16, 0 });
    constantSize = ConstantFrameSize();
    stream.SeekTo(band->Magic.size());
    // Both ways count from behind the signature. CountFrames moves the stream, hence the second
    // SeekTo below.
    frameCount = constantSize ? stream.Left() / constantSize : CountFrames();
    context.Duration = frameCount * frameTime;
    stream.SeekTo(band->Magic.size());
    return true;
}

// Most recorders keep to one rate. Where both ends of a long file bear that out, the rest needn't be read.
int TAmrParser::ConstantFrameSize()
{
    constexpr int64_t looked = 32 << 10;
    const int64_t first = band->Magic.size();
    if (stream.Size() < 8 * looked || !stream.SeekTo(first) || stream.AtEnd())
        return 0;
    const int size = FrameSize(stream.Peek(1)[0]);
    // The second look must begin at a frame. With frames of 13 bytes and 300000 bytes of them,
    // (300000 - 32768) / 13 * 13 = 267228 bytes are passed over.
    for (const int64_t from : { first, first + (stream.Left() - looked) / size * size }) {
        stream.SeekTo(from);
        const QByteArrayView bytes = stream.Peek(looked);
        for (qsizetype at = 0; at < bytes.size(); at += size) {
            if (FrameSize(bytes[at]) != size)
                return 0;
        }
    }
    return size > 1 ? size : 0;
}

// Frames differ in size, and nothing marks them. An hour has at most 11 MB.
int64_t TAmrParser::CountFrames()
{
    int64_t count = 0;
    for (;;) {
        const QByteArrayView bytes = stream.Peek(TByteReader::bufferSize);
        qsizetype at = 0;
        // A frame that the window cuts off waits for the next Peek, which begins with it. If not
        // even the first fits, the file is at its end.
        for (; at < bytes.size() && at + FrameSize(bytes[at]) <= bytes.size(); at += FrameSize(bytes[at])) {
            if (count++ % framesPerPlace == 0)
                places.push_back(stream.Tell() + at);
        }
        if (at == 0)
            return count;
        stream.Skip(at);
    }
}

bool TAmrParser::ReadPacket(TPacketQueue&)
{
    if (stream.AtEnd() || context.AudioQueue.StreamId < 0)
        return false;
    const int size = FrameSize(stream.Peek(1)[0]);
    // A last frame that is cut off ends the reading.
    if (stream.Peek(size).size() < size)
        return false;
    TDemuxPacket packet;
    packet.Position = stream.Tell();
    packet.Data = stream.ReadBlock(size);
    packet.Start = nextFrame++ * frameTime;
    packet.Duration = frameTime;
    packet.IsKey = true;
    context.AudioQueue.Push(std::move(packet));
    return true;
}

std::optional<Time> TAmrParser::Seek(Time target, bool)
{
    if (frameCount == 0)
        return {};
    // For 10 s this is frame 500 - 10 = 490, so place 9 and frame 450, at 9 s. The ten frames let
    // the decoder settle. Beyond the end the last place is taken, which keeps the index within
    // places.
    const int64_t frame = std::max<int64_t>(target / frameTime - settlingFrames, 0);
    const int64_t place = std::min(frame, frameCount - 1) / framesPerPlace;
    nextFrame = place * framesPerPlace;
    stream.SeekTo(constantSize ? band->Magic.size() + nextFrame * constantSize : places[size_t(place)]);
    return {};
}

} // namespace

std::unique_ptr<TDemuxParser> InstallAmrParser(TDemuxContext& context) { return std::make_unique<TAmrParser>(context); }
