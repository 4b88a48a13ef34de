/*
 * Finds NSV in a stream, describes its tracks and cuts its frames into packets of picture and
 * sound. The work rests on TPlace, a position with the clocks that belong to it: Pass moves such a
 * place over one frame, both in reading and in indexing. ProbeNsvParser looks for markers, and
 * Open describes the tracks by the first sync frame before it measures the length, which indexes a
 * small file whole. Seek extends the index as far as it needs and copies one of its places into
 * the reading place.
 */
#include "demux/nsv/NsvParser.h"

#include "demux/PacketChain.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "tags/TagText.h"

#include <cmath>

namespace {

constexpr uint32_t fileMarker = FourCC("NSVf"), syncMarker = FourCC("NSVs"), noCodec = FourCC("NONE");
constexpr uint16_t plainMarker = 0xBEEF;
constexpr int fileHeaderSize = 28;
constexpr int mostSoundBytes = 32768;

constexpr int64_t markerWindow = 256 << 10;
constexpr int mostOpeningFrames = 51;
constexpr int64_t countedWhole = 16 << 20; // a larger file is believed when it states its length

constexpr Time settling = 100 * millisecond;
constexpr Time mostDrift = 50 * millisecond; // of counted sound, from where a sync frame says that it is

// ---- a station's header ---------------------------------------------------------------------------

QString TextBetween(QByteArrayView text, QByteArrayView opening, char closing)
{
    const qsizetype at = text.indexOf(opening);
    const qsizetype end = at < 0 ? -1 : text.indexOf(closing, at + opening.size());
    return end < 0 ? QString() : TagText(text.first(end).sliced(at + opening.size())).trimmed();
}

QString TitleIn(QByteArrayView header)
{
    const QString station = TextBetween(header, header.contains("icy-name:") ? "icy-name:" : "Name:", '\r');
    const QString title = TextBetween(header, "StreamTitle='", '\'');
    // A title Song of a station Radio gives Song(Radio); if one is missing, the other stands
    // alone.
    return title.isEmpty() || station.isEmpty() ? title + station : title + "(" + station + ")";
}

// ---- frames ---------------------------------------------------------------------------------------

double FrameRateOf(uint8_t code)
{
    // Below 0x80 the code is the rate itself, and 0 gives a rate that ReadFrameHeader refuses.
    // From 0x80 on the low two bits choose a base and the next five its scale: 0x85 is 29.97 / 2,
    // 0xC1 is 29.97 and 0xC5 is 59.94.
    if (code < 0x80)
        return code;
    constexpr double bases[] = { 30, 30 / 1.001, 25, 24 / 1.001 };
    const int scale = code >> 2 & 0x1F;
    return bases[code & 3] * (scale >= 16 ? scale - 15 : 1.0 / (scale + 1));
}

struct TSyncHeader {
    uint32_t PictureCodec = 0, SoundCodec = 0;
    int Width = 0, Height = 0;
    double FrameRate = 0;
    Time SoundAhead = 0;
};

TSyncHeader ReadSyncHeader(TByteReader& stream) // behind its marker
{
    // Braces evaluate from left to right, so the fields are read in the order of the stream. The
    // last is signed, as sound may also be stated as earlier than its picture.
    return { stream.ReadLE32(), stream.ReadLE32(), stream.ReadLE16(), stream.ReadLE16(), FrameRateOf(stream.ReadByte()),
        int16_t(stream.ReadLE16()) * millisecond };
}

struct TFrame {
    std::optional<TSyncHeader> Sync;
    int64_t Position = 0, Picture = 0; // in the file; the sound follows the picture
    int PictureSize = 0, SoundSize = 0;

    int64_t Sound() const { return Picture + PictureSize; }
    int64_t End() const { return Sound() + SoundSize; }
};

std::optional<TFrame> ReadFrameHeader(TByteReader& stream)
{
    TFrame frame;
    frame.Position = stream.Tell();
    if (stream.Peek(4).startsWith("NSVs") && stream.Skip(4))
        frame.Sync = ReadSyncHeader(stream);
    else if (stream.ReadLE16() != plainMarker)
        return {};
    // The low 4 bits count the auxiliary chunks and the other 20 are the picture's length, so
    // 0x012343 means 3 chunks and 0x1234 bytes.
    const auto lengths = uint32_t(stream.ReadLE(3));
    frame.PictureSize = int(lengths >> 4);
    frame.SoundSize = stream.ReadLE16();
    for (uint32_t chunks = lengths & 15; chunks > 0; chunks--) { // auxiliary ones count as picture
        // A chunk is a length of 2 bytes, 4 bytes more and then its content: with 10 bytes of
        // content 14 are skipped and 16 taken off the picture.
        const int size = 4 + stream.ReadLE16();
        stream.Skip(size);
        frame.PictureSize -= 2 + size;
    }
    frame.Picture = stream.Tell();
    // A marker can turn up by chance in other data, so the sizes are checked before the frame is
    // believed. The picture's size falls below 0 if the chunks claim more than it held, and Pass
    // would divide by a rate of 0.
    const bool isWhole = !stream.HasRunOut() && frame.PictureSize + frame.SoundSize <= stream.Left();
    const bool hasRate = !frame.Sync || frame.Sync->FrameRate > 0;
    return isWhole && hasRate && frame.PictureSize >= 0 && frame.SoundSize <= mostSoundBytes ? std::optional(frame)
                                                                                             : std::nullopt;
}

// Frames carry no times. This is all that is needed to count on from one of them.
struct TPlace {
    int64_t Position = 0;
    // Kept as fractions and rounded only when asked for, so that rounding doesn't add up over many
    // frames.
    double FrameSeconds = 0, Seconds = 0;
    std::optional<double> SoundSeconds;
    QByteArray SoundBegun; // a frame of sound that goes on in the next frame

    Time PictureTime() const { return std::llround(Seconds * second); }
    Time SoundTime() const { return std::llround(SoundSeconds.value_or(0) * second); }
};

// ---- the file -------------------------------------------------------------------------------------

class TNsvParser : public TDemuxParser {
public:
    TNsvParser(TDemuxContext& context, int64_t begin, QString title)
        : context(context)
        , stream(context.Stream)
        , title(std::move(title))
    {
        first.Position = begin;
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;

private:
    void DescribePictures(const TSyncHeader& header);
    void DescribeSound(const TSyncHeader& header);
    void DescribeSoundBy(QByteArrayView data);
    void MeasureLength();

    bool SkipFileHeader(int64_t& position);
    std::optional<TFrame> NextFrame(int64_t position);
    void Pass(const TFrame& frame, TPlace& place, TPacketQueue* sound);
    void PassSound(const QByteArray& data, TPlace& place, TPacketQueue* sound);
    bool IndexFrame();

    TDemuxContext& context;
    TByteReader& stream;
    QString title; // until it is posted
    QByteArray metaData;
    std::optional<Time> statedLength;
    bool hasContents = false;
    uint32_t soundTag = 0;

    TPlace first, reading, indexed;
    // In the order of the file, each taken before its sync frame is passed, so that reading can
    // start with it.
    std::vector<TPlace> keys; // before `indexed`
    TSeekPlace gate;
};

bool TNsvParser::Open()
{
    const auto frame = NextFrame(first.Position);
    if (!frame || !frame->Sync)
        return false;
    if (title.isEmpty())
        title = TagText(metaData);
    // What stood before the first frame is left out from here on. DescribeSound starts from this
    // position, and MeasureLength comes last because Pass depends on the tracks and on soundTag.
    first.Position = frame->Position;
    reading = indexed = first;
    DescribePictures(*frame->Sync);
    DescribeSound(*frame->Sync);
    MeasureLength();
    return true;
}

void TNsvParser::DescribePictures(const TSyncHeader& header)
{
    if (header.PictureCodec == noCodec)
        return;
    TDemuxVideoTrack& track = context.VideoTracks[0];
    track.CodecId = header.PictureCodec;
    track.SetFormat(track.CodecId == FourCC("RGB3") ? BI_RGB : track.CodecId, header.Width, header.Height);
    track.FrameDuration = std::llround(second / header.FrameRate);
}

void TNsvParser::DescribeSound(const TSyncHeader& header)
{
    // Three letters suffice, so AACP passes for AAC.
    const QByteArray name = QByteArray(reinterpret_cast<const char*>(&header.SoundCodec), 3);
    if (name == "NON")
        return;
    soundTag = name == "MP3" ? mp3Codec : name == "AAC" ? aacCodec : name == "PCM" ? WAVE_FORMAT_PCM : 0;
    if (!soundTag)
        throw EHandOver("sound codec " + QString::fromLatin1(name) + " is not known");
    auto frame = NextFrame(first.Position);
    // The first frames may hold no sound or none that begins with a header, so several are tried
    // until one yields a track.
    for (int i = 0; frame && i < mostOpeningFrames && context.AudioTracks.empty();
         i++, frame = NextFrame(frame->End())) {
        stream.SeekTo(frame->Sound());
        DescribeSoundBy(stream.Peek(frame->SoundSize));
    }
    if (context.AudioTracks.empty())
        throw EHandOver("the sound has no format");
}

void TNsvParser::DescribeSoundBy(QByteArrayView data)
{
    const auto waveOf = [&](const TAudioFrameHeader& frame, int bytesPerSecond) {
        return WaveFormat { uint16_t(soundTag), uint16_t(frame.Channels), uint32_t(frame.SampleRate),
            uint32_t(bytesPerSecond), uint16_t(frame.Length), 0, 0 };
    };
    if (soundTag == WAVE_FORMAT_PCM) {
        TByteReader head(data);
        // The 4 bytes before PCM: 16 bits, 2 channels and 44100 give blocks of 4 bytes and 176400
        // bytes a second. A zero in them leaves the track undescribed, and the next frame is
        // tried.
        const uint16_t bits = head.ReadByte(), channels = head.ReadByte(), rate = head.ReadLE16();
        const auto block = uint16_t(bits / 8 * channels);
        if ((bits == 8 || bits == 16) && channels && rate)
            context.AudioTracks[0].SetFormat(
                { WAVE_FORMAT_PCM, channels, rate, uint32_t(rate * block), block, bits, 0 });
    } else if (soundTag == mp3Codec) {
        if (const auto frame = ParseMpegAudioHeader(data))
            context.AudioTracks[0].SetFormat(waveOf(*frame, frame->BitRate / 8));
    } else if (const auto frame = ParseADTSHeader(data); frame && frame->ChannelConfiguration) {
        // A frame holds 1024 samples, so 372 bytes at 44100 Hz make 16020 bytes a second. Channel
        // configuration 0 names no layout and is passed over.
        context.AudioTracks[0].SetFormat(waveOf(*frame, frame->SampleRate * frame->Length / 1024),
            BuildAACAudioSpecificConfig(frame->Profile, frame->SampleRate, frame->ChannelConfiguration));
    }
}

void TNsvParser::MeasureLength()
{
    if (stream.Size() < 0)
        return;
    if (stream.Size() > countedWhole) {
        if (!statedLength)
            throw EHandOver("no length is stated, and the file is too large to count its frames");
        if (hasContents) // a seek here counts all frames up to its target
            throw EHandOver("it is large, and its table of contents leads through it faster");
        context.Duration = *statedLength;
        return;
    }
    while (IndexFrame()) { }
    context.Duration = std::max(context.VideoTracks.empty() ? 0 : indexed.PictureTime(), indexed.SoundTime());
}

// ---- reading --------------------------------------------------------------------------------------

// If one stands there. Its table of contents isn't exact to the frame.
bool TNsvParser::SkipFileHeader(int64_t& position)
{
    stream.SeekTo(position);
    TByteReader header = stream.Part(fileHeaderSize);
    if (header.ReadLE32() != fileMarker)
        return false;
    const uint32_t size = header.ReadLE32();
    header.Skip(4); // of the file
    const uint32_t length = header.ReadLE32(), textSize = header.ReadLE32();
    // The size must be tested first: with 20 the unsigned difference would wrap to 4294967288. On
    // refusal `position` stays as it was, and NextFrame searches on from it.
    if (size < fileHeaderSize || textSize > size - fileHeaderSize || size - fileHeaderSize > stream.Left())
        return false;
    if (length && length != UINT32_MAX && !statedLength)
        statedLength = length * millisecond;
    header.Skip(4); // the room for its table of contents
    hasContents |= header.ReadLE32() > 0;
    metaData = stream.Peek(textSize).toByteArray();
    position += size;
    return true;
}

// Behind damage it goes on with the next sync frame.
std::optional<TFrame> TNsvParser::NextFrame(int64_t position)
{
    while (stream.SeekTo(position) && !stream.AtEnd()) {
        if (const auto frame = ReadFrameHeader(stream))
            return frame;
        if (SkipFileHeader(position))
            continue;
        // One byte further on, so that each round moves forward even if the same marker misled it.
        // Plain frames behind the damage are lost until the next NSV marker.
        stream.SeekTo(position + 1);
        while (!stream.AtEnd() && !stream.Peek(3).startsWith("NSV"))
            stream.Skip(1);
        position = stream.Tell();
    }
    return {};
}

void TNsvParser::Pass(const TFrame& frame, TPlace& place, TPacketQueue* sound)
{
    stream.SeekTo(frame.Sound());
    const QByteArray data = stream.ReadBlock(soundTag ? frame.SoundSize : 0);
    if (frame.Sync) {
        place.FrameSeconds = 1 / frame.Sync->FrameRate;
        // SoundAhead counts from the picture's time. If the count stands at 10.000 s and 10.080 is
        // stated, the count is replaced; at 10.030 it runs on. Without pictures only the count is
        // used.
        const Time stated = place.PictureTime() + frame.Sync->SoundAhead;
        const bool hasDrifted = !place.SoundSeconds || std::abs(stated - place.SoundTime()) > mostDrift;
        if (!context.VideoTracks.empty() && soundTag && hasDrifted)
            place.SoundSeconds = double(stated) / second;
    }
    PassSound(data, place, sound);
    place.Seconds += place.FrameSeconds;
    place.Position = frame.End();
}

void TNsvParser::PassSound(const QByteArray& data, TPlace& place, TPacketQueue* sound)
{
    // Without a queue only the clock moves, which is how frames are indexed and how sound that
    // isn't played is counted.
    const auto pass = [&](QByteArrayView bytes, double seconds) {
        if (sound) {
            sound->Push({ bytes.toByteArray(), place.SoundTime(), {}, std::llround(seconds * second), 0, true, 0,
                place.Position });
        }
        place.SoundSeconds = place.SoundSeconds.value_or(0) + seconds;
    };
    if (soundTag == WAVE_FORMAT_PCM) {
        constexpr int headSize = 4;
        if (data.size() > headSize)
            pass(data.sliced(headSize), double(data.size() - headSize) / context.AudioTracks[0].Wave().nAvgBytesPerSec);
        return;
    }
    constexpr int longestHeader = 9;
    // A frame of sound may be cut anywhere, so what was left over goes before the new bytes. Fewer
    // than nine bytes, the length of an ADTS header with its checksum, wait for more.
    const QByteArray all = place.SoundBegun + data;
    QByteArrayView rest = all;
    while (rest.size() >= longestHeader) {
        int length = 0, headerLength = 0;
        double seconds = 0;
        if (const auto frame = soundTag == mp3Codec ? ParseMpegAudioHeader(rest) : std::nullopt) {
            length = frame->Length;
            seconds = double(frame->Samples) / frame->SampleRate;
        } else if (const auto frame = soundTag == aacCodec ? ParseADTSHeader(rest) : std::nullopt) {
            length = frame->Length;
            headerLength = frame->HeaderLength;
            seconds = 1024.0 * frame->Blocks / frame->SampleRate;
        }
        if (length > rest.size())
            break;
        // ADTS headers are cut off, since the track's configuration stands in for them; MPEG
        // headers stay.
        if (length > headerLength)
            pass(rest.first(length).sliced(headerLength), seconds);
        // With no header here the length is 0, and the search moves on by one byte.
        rest = rest.sliced(std::max(length, 1));
    }
    place.SoundBegun = rest.toByteArray();
}

bool TNsvParser::ReadPacket(TPacketQueue&)
{
    const QByteArray known = metaData;
    const auto frame = NextFrame(reading.Position);
    if (metaData != known)
        title = TagText(metaData);
    if (!title.isEmpty() && context.OnTitle)
        context.OnTitle(std::exchange(title, {}));
    if (!frame)
        return false;

    TDemuxPacket picture;
    picture.Start = reading.PictureTime();
    picture.IsKey = frame->Sync.has_value();
    picture.Position = frame->Position;
    if (context.VideoQueue.StreamId >= 0 && frame->PictureSize > 0 && gate.Admits(picture)) {
        stream.SeekTo(frame->Picture);
        picture.Data = stream.ReadBlock(frame->PictureSize);
        context.VideoQueue.Push(std::move(picture));
    }
    // Called whether or not sound is played, since it also moves the clocks and the position. It
    // seeks by itself, so a picture that was not read doesn't matter.
    Pass(*frame, reading, context.AudioQueue.StreamId >= 0 ? &context.AudioQueue : nullptr);
    return true;
}

// ---- seeking --------------------------------------------------------------------------------------

bool TNsvParser::IndexFrame()
{
    const auto frame = NextFrame(indexed.Position);
    if (!frame)
        return false;
    TPlace before = indexed;
    Pass(*frame, indexed, nullptr);
    if (frame->Sync && (frame->PictureSize > 0 || context.VideoTracks.empty()))
        keys.push_back(std::move(before));
    return true;
}

std::optional<Time> TNsvParser::Seek(Time target, bool forward)
{
    const bool hasPictures = context.VideoQueue.StreamId >= 0;
    const auto timeOf = hasPictures ? &TPlace::PictureTime : &TPlace::SoundTime;
    // Indexes until a key lies beyond the target or the file ends; otherwise the search below
    // couldn't know the last key before the target.
    while ((keys.empty() || (keys.back().*timeOf)() <= target) && IndexFrame()) { }
    reading = first;
    gate = {};
    if (keys.empty() || target <= 0)
        return {};

    auto key = std::ranges::find_if(keys, [&](const TPlace& one) { return (one.*timeOf)() > target; });
    const bool goesOn = forward && hasPictures && key != keys.end();
    // With keys at 0, 10 and 20 s and a target of 13, going forward takes 20 and otherwise 10; a
    // target of exactly 10 takes 10 in both cases.
    if (key != keys.begin() && !(goesOn && key[-1].PictureTime() < target))
        key--;
    if (hasPictures)
        gate = { key->Position, key->PictureTime() };
    // Where the sound at the key is already later than its picture, reading has to start at an
    // earlier key to bring the sound in time. Without pictures the measure is 100 ms before the
    // target. The gate still names the key chosen above.
    while (key != keys.begin() && context.AudioQueue.StreamId >= 0
        && key->SoundTime() > gate.Key.value_or(target - settling))
        key--;
    reading = *key;
    return gate.Key;
}

} // namespace

std::unique_ptr<TDemuxParser> ProbeNsvParser(TDemuxContext& context)
{
    const QByteArray header = context.Stream.Peek(1024).toByteArray();
    if (header.startsWith("RIFF"))
        return nullptr;
    const QByteArray window = context.Stream.ReadBlock(header.contains("video/nsv") ? 2 * markerWindow : markerWindow);
    std::vector<qsizetype> markers;
    // Two markers are needed, and either kind counts. Their offsets serve as positions in the
    // file, so the stream must stand at its start.
    for (qsizetype at = 0; markers.size() < 2 && (at = window.indexOf("NSV", at)) >= 0; at++) {
        const uint32_t marker = TByteReader(QByteArrayView(window).sliced(at)).ReadLE32();
        if (marker == fileMarker || marker == syncMarker)
            markers.push_back(at);
    }
    if (markers.size() < 2)
        return nullptr;
    // Only text before the first marker is searched for a title; a file that begins with its
    // marker has none, and Open then takes the file header's text.
    return std::make_unique<TNsvParser>(context, markers[0], TitleIn(header.left(markers[0])));
}
