#include "demux/avi/AviParser.h"

#include "demux/SampleIndex.h"
#include "demux/Unpacking.h"
#include "demux/avi/AviHeaders.h"
#include "filterbase/formats/AudioFrameHeader.h"

#include <QtEndian>

namespace {

constexpr Time latestStart = 3600 * second; // beyond it the field holds something else

[[noreturn]] void HandOver(int stream, const QString& why)
{
    throw EHandOver(QString("stream %1: %2").arg(stream).arg(why));
}

// Where the index and the chunk's own head disagree. Nothing: neither can be believed.
uint32_t ChoosePacketSize(uint32_t listed, uint32_t stated)
{
    constexpr uint32_t large = 2 << 20;
    if (listed == stated || listed == stated + 1)
        return stated;
    if (listed > large && stated > large)
        return 0;
    if (stated == 0)
        return listed <= large / 2 ? listed : 0;
    return std::min(listed, stated);
}

// Chunks of these codecs may begin anywhere in a frame.
using TFrameParser = std::optional<TAudioFrameHeader> (*)(QByteArrayView bytes);

TFrameParser FrameParserOf(uint16_t tag)
{
    if (tag == mpegAudioCodec || tag == mp3Codec)
        return [](QByteArrayView bytes) -> std::optional<TAudioFrameHeader> { return ParseMpegAudioHeader(bytes); };
    return tag == ac3Codec ? ParseAC3Header : tag == dtsCodec ? ParseDTSHeader : nullptr;
}

// A packet carries the time of the first frame that begins in it.
void MoveToFirstFrame(TDemuxPacket& packet, TFrameParser parse)
{
    constexpr qsizetype longestFrame = 4096, longestHeader = 16;
    const QByteArrayView bytes = packet.Data;
    for (qsizetype at = 0; at < std::min(bytes.size(), longestFrame); at++) {
        const auto frame = parse(bytes.sliced(at));
        if (frame && (at + frame->Length + longestHeader > bytes.size() || parse(bytes.sliced(at + frame->Length)))) {
            const auto before = Time(double(packet.Duration) * double(at) / double(bytes.size()));
            *packet.Start += before;
            packet.Duration -= before;
            return;
        }
    }
}

// How a stream of sound counts its time.
class TSoundClock {
public:
    TSoundClock(const TAviStream& stream, const WaveFormat& wave)
        : blockSize(wave.nBlockAlign)
        , countsBytes(stream.SampleSize != 0)
    {
        // Writers of sound in frames of varying size name the samples of a frame where its bytes belong.
        const bool isFrameLength = wave.wFormatTag == aacCodec
            ? blockSize == 1024 || blockSize == 4096
            : IsMpeg(wave) && (blockSize == 1152 || blockSize == 576);
        if (isFrameLength && stream.SampleSize == 1 && stream.Scale == 1)
            blockSize = 1;
        else if (isFrameLength && stream.SampleSize == blockSize && stream.Scale == blockSize)
            countsBytes = false;
        else if (countsBytes && blockSize == 0)
            blockSize = stream.SampleSize;
        else if (!countsBytes && blockSize <= 4 && (wave.wFormatTag == aacCodec || IsMpeg(wave)))
            blockSize = 0;
    }

    int64_t Units() const { return countsBytes ? passed / blockSize : passed; }
    void Pass(int64_t size) { passed += countsBytes ? size : blockSize ? (size + blockSize - 1) / blockSize : 1; }

private:
    static bool IsMpeg(const WaveFormat& wave)
    {
        return wave.wFormatTag == mp3Codec || wave.wFormatTag == mpegAudioCodec;
    }

    uint32_t blockSize; // 0: each chunk is one unit
    bool countsBytes;
    int64_t passed = 0;
};

class TAviParser : public TIndexedParser {
public:
    TAviParser(TDemuxContext& context, bool isAmv)
        : TIndexedParser(context)
        , isAmv(isAmv)
    {
    }

    bool Open() override;

private:
    void ReadSample(const TIndexedSample& sample, TDemuxPacket& packet) override;

    TSampleIndex& MakeIndex(int number, TAviStream& stream);
    void AddVideo(int number, TAviStream& stream);
    void AddAudio(int number, TAviStream& stream);
    void CountFromBeginning();

    const bool isAmv;
    std::map<int, TFrameParser> frameParsers; // of the tracks that aren't framed
};

bool TAviParser::Open()
{
    std::vector<TAviStream> streams = AviParseHeaders(context.Stream, isAmv);
    for (int number = 0; TAviStream & stream : streams) {
        switch (stream.Type) {
        case FourCC("vids"):
            AddVideo(number, stream);
            break;
        case FourCC("auds"):
            AddAudio(number, stream);
            break;
        case FourCC("txts"):
            HandOver(number, "subtitles");
        case FourCC("iavs"):
        case FourCC("ivas"):
            HandOver(number, "sound within the pictures");
        }
        number++;
    }
    for (auto& [number, index] : indexes) {
        std::erase_if(index.Samples, [](const TIndexedSample& sample) { return sample.Size == 0; });
        if (index.Samples.empty())
            HandOver(number, "the index has none of its chunks");
    }
    if (context.VideoTracks.empty())
        throw EHandOver("no pictures");
    CountFromBeginning();
    return true;
}

TSampleIndex& TAviParser::MakeIndex(int number, TAviStream& stream)
{
    if (stream.Scale == 0 || stream.Rate == 0)
        HandOver(number, "no rate is stated");
    TSampleIndex& index = indexes[number];
    index.Scale = stream.Scale;
    index.Rate = stream.Rate;
    index.Offset = index.Length(stream.Start) > latestStart ? 0 : index.Length(stream.Start);
    index.Samples = std::move(stream.Entries);
    return index;
}

void TAviParser::AddVideo(int number, TAviStream& stream)
{
    if (size_t(stream.Format.size()) < sizeof(BitmapInfoHeader))
        HandOver(number, QString("the format is %1 bytes, 40 expected").arg(stream.Format.size()));
    TDemuxVideoTrack& track = context.VideoTracks[number];
    track.Format = stream.Format;
    qToLittleEndian(uint32_t(track.Format.size()), track.Format.data()); // biSize, which seldom counts a palette
    track.CodecId = track.Bitmap().biCompression;
    if (track.CodecId == FourCC("DXSB") || track.CodecId == FourCC("DXSA"))
        HandOver(number, "subtitles");
    if (HasPlainPictures(track))
        HandOver(number, "uncompressed pictures");
    track.Name = stream.Name;
    if (stream.AspectX > 0 && stream.AspectY > 0) {
        track.AspectX = stream.AspectX;
        track.AspectY = stream.AspectY;
    }

    TSampleIndex& index = MakeIndex(number, stream);
    track.FrameDuration = index.Length(1);
    TIndexedSample* shown = nullptr; // an empty chunk lets it stay
    for (int64_t frame = 0; TIndexedSample & sample : index.Samples) {
        sample.Start = frame++;
        if (sample.Size > 0) {
            sample.IsKey |= !shown;
            shown = &sample;
        }
        if (shown)
            shown->Duration++;
    }
}

void TAviParser::AddAudio(int number, TAviStream& stream)
{
    constexpr qsizetype shortestFormat = 14;
    if (stream.Format.size() < shortestFormat)
        HandOver(number, QString("the format is %1 bytes, 14 expected").arg(stream.Format.size()));
    TDemuxAudioTrack& track = context.AudioTracks[number];
    track.Format = stream.Format;
    const WaveFormat wave = track.Wave();
    track.SetFormat(wave, stream.Format.mid(sizeof wave, wave.cbSize));
    track.Name = stream.Name;
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, {});
    type.format = track.Format;
    if (const TFrameParser parse = FrameParserOf(WaveTagOf(type))) {
        frameParsers[number] = parse;
        track.IsFramed = false;
    }

    TSampleIndex& index = MakeIndex(number, stream);
    TSoundClock clock(stream, isAmv ? WaveFormat {} : wave);
    int64_t bytes = 0;
    for (TIndexedSample& sample : index.Samples) {
        sample.Start = clock.Units();
        clock.Pass(sample.Size);
        sample.Duration = uint32_t(clock.Units() - sample.Start);
        sample.IsKey = true;
        bytes += sample.Size;
    }
    if (!track.IsFramed && index.Length(clock.Units()) < TimeOfUnits(bytes, wave.nAvgBytesPerSec) / 10)
        HandOver(number, "its rate doesn't fit its bytes");
}

void TAviParser::CountFromBeginning()
{
    Time beginning = INT64_MAX;
    for (const auto& [number, index] : indexes)
        beginning = std::min(beginning, index.Offset);
    for (auto& [number, index] : indexes) {
        index.Offset -= beginning;
        context.Duration = std::max(context.Duration, index.End());
    }
}

void TAviParser::ReadSample(const TIndexedSample& sample, TDemuxPacket& packet)
{
    if (packet.Track == context.VideoQueue.StreamId)
        packet.DecodeTime = std::exchange(packet.Start, {});
    TByteReader& file = context.Stream;
    if (file.SeekTo(sample.Position + 4)) // the index is believed as to whose chunk it is
        packet.Data = file.ReadBlock(ChoosePacketSize(sample.Size, file.ReadLE32()));
    if (const auto parser = frameParsers.find(packet.Track); parser != frameParsers.end())
        MoveToFirstFrame(packet, parser->second);
}

bool HasForm(TByteReader& file, std::initializer_list<uint32_t> forms)
{
    TByteReader head(file.Peek(12));
    const uint32_t mark = head.ReadLE32();
    head.Skip(4);
    return (mark == FourCC("RIFF") || mark == FourCC("ON2 ")) && std::ranges::count(forms, head.ReadLE32()) > 0;
}

} // namespace

std::unique_ptr<TDemuxParser> ProbeAviParser(TDemuxContext& context)
{
    const bool isAvi = HasForm(context.Stream, { FourCC("AVI "), FourCC("ON2f") });
    return isAvi ? std::make_unique<TAviParser>(context, false) : nullptr;
}

std::unique_ptr<TDemuxParser> ProbeAmvParser(TDemuxContext& context)
{
    return HasForm(context.Stream, { FourCC("AMV ") }) ? std::make_unique<TAviParser>(context, true) : nullptr;
}
