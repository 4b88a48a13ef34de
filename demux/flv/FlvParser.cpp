// "Video File Format Specification", version 10.1, annex E.
#include "demux/flv/FlvParser.h"

#include "core/streams/BitStream.h"
#include "demux/PacketChain.h"
#include "demux/flv/FlvScript.h"
#include "filterbase/formats/AudioFrameHeader.h"

#include <cmath>

namespace {

constexpr int hasSoundFlag = 4, hasPicturesFlag = 1;

enum TTagType { SoundTag = 8, PictureTag = 9, ScriptTag = 18 };
constexpr int encryptedFlag = 0x20;
constexpr int tagHeaderSize = 11, trailerSize = 4; // the trailer repeats the size of the tag

enum TSoundFormat { NativePcm, Adpcm, Mp3, LittlePcm, Nellymoser8k = 5, Nellymoser };
enum TPictureCodec { Sorenson = 2, Vp6 = 4, Vp6WithAlpha };
enum TFrameType { KeyFrame = 1, CommandFrame = 5 };

constexpr int mostOpeningTags = 100;
constexpr int enoughPictures = 16; // to tell their rate

struct TTag {
    int Type = 0;
    int64_t Position = 0;
    int Size = 0; // of its data
    uint32_t Stamp = 0;
    uint8_t Flags = 0; // the first byte of the data

    int64_t Data() const { return Position + tagHeaderSize; }
    int64_t End() const { return Data() + Size + trailerSize; }
    int Codec() const { return Type == SoundTag ? Flags >> 4 : Flags & 15; }
    bool IsKey() const { return Type == SoundTag || Flags >> 4 == KeyFrame; }

    // Before the codec's own bytes: the flags, of VP6 the size adjustment, and then where the alpha plane begins.
    int Prefix() const { return Type == SoundTag ? 1 : Codec() == Vp6 ? 2 : Codec() == Vp6WithAlpha ? 5 : 1; }
    bool IsMedia() const
    {
        return (Type == SoundTag || (Type == PictureTag && Flags >> 4 != CommandFrame)) && Size > Prefix();
    }
};

// ---- tracks ---------------------------------------------------------------------------------------

TDemuxAudioTrack SoundTrackOf(const TTag& tag, QByteArrayView payload)
{
    TDemuxAudioTrack track;
    WaveFormat wave {};
    wave.nSamplesPerSec = 44100u << (tag.Flags >> 2 & 3) >> 3;
    wave.nChannels = uint16_t((tag.Flags & 1) + 1);
    switch (tag.Codec()) {
    case NativePcm:
    case LittlePcm:
        wave.wFormatTag = WAVE_FORMAT_PCM;
        wave.wBitsPerSample = tag.Flags & 2 ? 16 : 8;
        wave.nBlockAlign = uint16_t(wave.wBitsPerSample / 8 * wave.nChannels);
        wave.nAvgBytesPerSec = wave.nBlockAlign * wave.nSamplesPerSec;
        break;
    case Adpcm:
        wave.wFormatTag = 0xF17B;
        break;
    case Mp3:
        wave.wFormatTag = mp3Codec;
        if (const auto frame = ParseMpegAudioHeader(payload)) { // the flags can't say every rate
            wave.nSamplesPerSec = uint32_t(frame->SampleRate);
            wave.nChannels = uint16_t(frame->Channels);
            wave.nAvgBytesPerSec = uint32_t(frame->BitRate / 8);
            track.IsFramed = frame->Length == payload.size();
        } else {
            track.IsFramed = false;
        }
        break;
    case Nellymoser8k:
        wave.nSamplesPerSec = 8000;
        [[fallthrough]];
    case Nellymoser:
        wave.wFormatTag = 0xABFD;
        break;
    default:
        throw EHandOver(QString("sound format %1 is not known").arg(tag.Codec()));
    }
    track.SetFormat(wave);
    return track;
}

std::optional<TDemuxVideoTrack> SorensonTrackOf(QByteArrayView picture)
{
    constexpr QSize sizes[] = { {}, {}, { 352, 288 }, { 176, 144 }, { 128, 96 }, { 320, 240 }, { 160, 120 }, {} };
    TBitStream bits(picture);
    if (bits.Number(17) != 1) // the start code
        return {};
    bits.Skip(5 + 8); // version, temporal reference
    const int code = bits.Number(3);
    QSize size = sizes[code];
    if (code < 2) {
        size.setWidth(bits.Number(8 << code));
        size.setHeight(bits.Number(8 << code));
    }
    if (size.isEmpty() || bits.IsShort())
        return {};
    TDemuxVideoTrack track;
    track.SetFormat(FourCC("FLV1"), size.width(), size.height());
    return track;
}

std::optional<TDemuxVideoTrack> Vp6TrackOf(QByteArrayView picture, uint8_t adjustment)
{
    TBitStream bits(picture);
    if (bits.Flag()) // only key frames have a size
        return {};
    bits.Skip(6); // quantiser
    const bool hasTwoPartitions = bits.Flag();
    bits.Skip(5); // version
    const int profile = bits.Number(2);
    bits.Skip(hasTwoPartitions || profile == 0 ? 1 + 16 : 1); // interlace, offset of the second partition
    const int height = bits.Number(8) * 16, width = bits.Number(8) * 16;
    const int shownHeight = bits.Number(8) * 16, shownWidth = bits.Number(8) * 16;
    if (!width || !height || bits.IsShort())
        return {};
    TDemuxVideoTrack track;
    track.SetFormat(FourCC("FLV4"), width - (adjustment >> 4), height - (adjustment & 15));
    if (shownWidth != width || shownHeight != height) {
        track.AspectX = shownWidth;
        track.AspectY = shownHeight;
    }
    return track;
}

std::optional<TDemuxVideoTrack> PictureTrackOf(const TTag& tag, QByteArrayView data)
{
    switch (tag.Codec()) {
    case Sorenson:
        return SorensonTrackOf(data.sliced(tag.Prefix()));
    case Vp6:
    case Vp6WithAlpha:
        return Vp6TrackOf(data.sliced(tag.Prefix()), uint8_t(data[1]));
    default:
        throw EHandOver(QString("picture codec %1 is not known").arg(tag.Codec()));
    }
}

// ---- the file -------------------------------------------------------------------------------------

class TFlvParser : public TDemuxParser {
public:
    explicit TFlvParser(TDemuxContext& context)
        : context(context)
        , stream(context.Stream)
    {
        chain.Walk = [this](int64_t from, const TPacketChain::TVisitor& visit) { Walk(from, visit); };
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;

private:
    void ReadOpeningTags(int announced);
    void ReadScript(const TTag& tag);
    void Describe(const TTag& tag);
    void CheckForLosses(const TTag& tag);
    void MeasureLength();

    std::optional<TTag> TagAt(int64_t position);
    std::optional<TTag> FindTag(int64_t from);
    std::optional<TTag> NextTag(int64_t position);
    void Walk(int64_t from, const TPacketChain::TVisitor& visit);
    Time TimeOf(const TTag& tag) const { return Time(int32_t(tag.Stamp - firstStamp)) * millisecond; }

    TDemuxContext& context;
    TByteReader& stream;
    TPacketChain chain;
    uint32_t firstStamp = 0;
    QHash<QByteArray, double> metaData;
    std::map<int, int> codecs; // by the type of tag
    bool isOpen = false;
    TSeekPlace place; // Position: of the next tag
};

bool TFlvParser::Open()
{
    if (stream.View(4) != QByteArrayView("FLV\x01"))
        return false;
    const int announced = stream.ReadByte();
    chain.Begin = place.Position = int64_t(stream.ReadBE32()) + trailerSize;
    chain.End = stream.Size();
    ReadOpeningTags(announced);
    MeasureLength();
    isOpen = true;
    return true;
}

void TFlvParser::ReadOpeningTags(int announced)
{
    std::vector<uint32_t> stamps[2]; // of sound, of pictures
    auto tag = NextTag(chain.Begin);
    for (int count = 0; tag && count < mostOpeningTags; count++, tag = NextTag(tag->End())) {
        if (tag->Type == ScriptTag)
            ReadScript(*tag);
        if (tag->IsMedia()) {
            Describe(*tag);
            stamps[tag->Type == PictureTag].push_back(tag->Stamp);
        }
        CheckForLosses(*tag);
        if (!context.AudioTracks.empty() && !context.VideoTracks.empty() && stamps[1].size() >= enoughPictures)
            break;
    }
    if (context.AudioTracks.empty() && tag && announced & hasSoundFlag)
        throw EHandOver("the sound doesn't begin with the file");
    if (context.VideoTracks.empty() && (!stamps[1].empty() || (tag && announced & hasPicturesFlag)))
        throw EHandOver("the pictures don't begin with the file");

    firstStamp = std::min(stamps[0].empty() ? UINT32_MAX : stamps[0][0], stamps[1].empty() ? UINT32_MAX : stamps[1][0]);
    for (auto& [number, track] : context.VideoTracks) {
        const std::vector<uint32_t>& pictures = stamps[1];
        if (const double rate = metaData.value("framerate"); rate >= 0.1 && rate < 1000)
            track.FrameDuration = std::llround(second / rate);
        else if (pictures.back() > pictures.front())
            track.FrameDuration = (pictures.back() - pictures.front()) * millisecond / (std::ssize(pictures) - 1);
    }
}

void TFlvParser::ReadScript(const TTag& tag)
{
    stream.SeekTo(tag.Data());
    const TFlvScript script = ReadFlvScript(stream.ReadBlock(tag.Size));
    if (script.Name == "onTextData" || script.Name.startsWith("onCaption"))
        throw EHandOver("subtitles");
    if (script.Name == "onMetaData" && metaData.isEmpty())
        metaData = script.Numbers;
}

void TFlvParser::Describe(const TTag& tag)
{
    stream.SeekTo(tag.Data());
    const QByteArrayView data = stream.Peek(tag.Size);
    if (data.size() <= tag.Prefix())
        return;
    codecs.try_emplace(tag.Type, tag.Codec());
    if (tag.Type == SoundTag && context.AudioTracks.empty()) {
        context.AudioTracks[0] = SoundTrackOf(tag, data.sliced(tag.Prefix()));
    } else if (tag.Type == PictureTag && context.VideoTracks.empty()) {
        if (auto track = PictureTrackOf(tag, data))
            context.VideoTracks[0] = std::move(*track);
    }
}

// Nothing lists the tracks, so every tag that is met while opening is looked at.
void TFlvParser::CheckForLosses(const TTag& tag)
{
    if (tag.Type & encryptedFlag)
        throw EHandOver("encryption");
    if (!tag.IsMedia())
        return;
    const auto known = codecs.find(tag.Type);
    if (known == codecs.end() || known->second != tag.Codec())
        throw EHandOver("a track begins, or changes its codec, within the file");
}

void TFlvParser::MeasureLength()
{
    if (chain.End < 0)
        return;
    if (chain.ClockJumps())
        throw EHandOver("the clock jumps");
    context.Duration = chain.Length = chain.EndTime();
    // Where the stamps begin late, some writers state the length and others the end.
    constexpr double longest = UINT32_MAX / 1000.0;
    if (const double stated = metaData.value("duration"); firstStamp < 1000 && stated > 0 && stated < longest)
        context.Duration = std::max<Time>(context.Duration, std::llround(stated * second) - firstStamp * millisecond);
    if (context.Duration <= 0 && !codecs.empty())
        throw EHandOver("no length");
}

// ---- tags -----------------------------------------------------------------------------------------

// Nothing: that is no tag's header, or its data aren't all there.
std::optional<TTag> TFlvParser::TagAt(int64_t position)
{
    stream.SeekTo(position);
    TByteReader header(stream.Peek(tagHeaderSize + 1));
    TTag tag;
    tag.Position = position;
    tag.Type = header.ReadByte();
    tag.Size = int(header.ReadBE24());
    tag.Stamp = header.ReadBE24();
    tag.Stamp |= uint32_t(header.ReadByte()) << 24;
    const uint32_t streamId = header.ReadBE24();
    const int type = tag.Type & ~encryptedFlag;
    if (header.HasRunOut() || tagHeaderSize + tag.Size > stream.Left())
        return {};
    tag.Flags = header.ReadByte();
    const bool isKnown = type == SoundTag || type == PictureTag || type == ScriptTag;
    return isKnown && streamId <= 1 ? std::optional(tag) : std::nullopt;
}

// From any byte: a tag is believed when its trailer agrees with its header.
std::optional<TTag> TFlvParser::FindTag(int64_t from)
{
    for (int64_t at = from; stream.SeekTo(at) && !stream.AtEnd(); at++) {
        if (!isOpen && at - from > TPacketChain::largestHole)
            throw EHandOver("a hole");
        const uint8_t type = stream.ReadByte();
        const auto tag = type == SoundTag || type == PictureTag ? TagAt(at) : std::nullopt;
        if (!tag)
            continue;
        stream.SeekTo(tag->End() - trailerSize);
        if (stream.AtEnd())
            return tag;
        const int64_t rest = int64_t(stream.ReadBE32()) - tag->Size;
        if (rest == tagHeaderSize || rest == tagHeaderSize + trailerSize)
            return tag;
    }
    return {};
}

// The tag at that place, or the first behind it where the file is damaged.
std::optional<TTag> TFlvParser::NextTag(int64_t position)
{
    const auto tag = TagAt(position);
    return tag ? tag : FindTag(position);
}

void TFlvParser::Walk(int64_t from, const TPacketChain::TVisitor& visit)
{
    for (auto tag = from == chain.Begin ? NextTag(from) : FindTag(from); tag; tag = NextTag(tag->End())) {
        if (!isOpen)
            CheckForLosses(*tag);
        if (tag->IsMedia() && !visit({ tag->Position, TimeOf(*tag), 0, 0, tag->Type == PictureTag, tag->IsKey() }))
            return;
    }
}

bool TFlvParser::ReadPacket(TPacketQueue&)
{
    const auto tag = NextTag(place.Position);
    if (!tag)
        return false;
    place.Position = tag->End();
    TPacketQueue& queue = tag->Type == SoundTag ? context.AudioQueue : context.VideoQueue;
    TDemuxPacket packet;
    packet.Start = TimeOf(*tag);
    packet.IsKey = tag->IsKey();
    packet.Position = tag->Position;
    if (!tag->IsMedia() || queue.StreamId < 0 || (tag->Type == PictureTag && !place.Admits(packet)))
        return true;
    stream.SeekTo(tag->Data() + tag->Prefix());
    packet.Data = stream.ReadBlock(tag->Size - tag->Prefix());
    queue.Push(std::move(packet));
    return true;
}

std::optional<Time> TFlvParser::Seek(Time target, bool forward)
{
    chain.End = stream.Size();
    place = chain.Find(target, forward, context.VideoQueue.StreamId, context.AudioQueue.StreamId);
    return place.Key;
}

} // namespace

std::unique_ptr<TDemuxParser> ProbeFlvParser(TDemuxContext& context) { return std::make_unique<TFlvParser>(context); }
