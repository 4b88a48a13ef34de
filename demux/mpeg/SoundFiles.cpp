#include "demux/mpeg/SoundFiles.h"

#include "demux/mpeg/AudioFrames.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "filterbase/formats/ContainerFormat.h"
#include "platform/filters/DistantSound.h"

#include <QDeadlineTimer>

namespace {

constexpr int64_t ticksPerSecond = 28'224'000; // every sample rate divides it

constexpr int64_t longestSearch = 32 << 10;        // for the first frame
constexpr int64_t longestCount = 16 << 20;         // of a file whose frames are all counted while it opens
constexpr int64_t shortFile = 512 << 10;           // of which nothing else is tried
constexpr int framesToGoOn = 3;                    // in a row, behind damage
constexpr int fewPlaces = 4, manyPlaces = 24;      // at which a longer one is sampled
constexpr std::chrono::milliseconds patience(100); // with a slow disk, for the sake of a better length
constexpr int framesPerMark = 64;
constexpr int packetsFirst = 150;             // come without pause, behind a seek too: by then enough wait to be heard
constexpr std::chrono::milliseconds turn(10); // to count ahead while it plays
constexpr int restAfterTurn = 20;             // times as long: a slow disk has the sound to read
constexpr std::chrono::milliseconds longestTurn(500); // a disk that needs more can do nothing else beside
constexpr Time soundSettles = second / 2;             // a frame of layer 3 may have its bits in the frames before it

// ---- tags -----------------------------------------------------------------------------------------

// Moves on by `length`.
bool HoldsOneOf(TByteReader& stream, int64_t length, std::initializer_list<QByteArrayView> texts)
{
    constexpr int overlap = 16;
    for (const int64_t end = stream.Tell() + std::min(length, stream.Left()); stream.Tell() < end;) {
        const QByteArrayView block = stream.Peek(end - stream.Tell());
        if (std::ranges::any_of(texts, [&](QByteArrayView text) { return block.contains(text); }))
            return true;
        stream.Skip(block.size() > 2 * overlap ? block.size() - overlap : end - stream.Tell());
    }
    return false;
}

struct TTags {
    int64_t SoundStart = 0, SoundEnd = 0;
    bool HaveMore = false; // a picture or chapters
};

// https://id3.org/id3v2.4.0-structure
void SkipTagsBefore(TByteReader& stream, TTags& tags)
{
    while (stream.SeekTo(tags.SoundStart) && stream.View(3) == "ID3") {
        const int version = stream.ReadBE16() >> 8;
        const bool hasFooter = stream.ReadByte() & 0x10 && version >= 4;
        int64_t size = 0;
        for (int i = 0; i < 4; i++)
            size = size << 7 | (stream.ReadByte() & 0x7F);
        if (version < 2)
            return;
        tags.SoundStart = stream.Tell() + size + (hasFooter ? 10 : 0);
        tags.HaveMore |=
            version == 2 ? HoldsOneOf(stream, size, { "PIC" }) : HoldsOneOf(stream, size, { "APIC", "CHAP" });
    }
}

// ID3v1, and https://wiki.hydrogenaud.io/index.php?title=APEv2_specification
void SkipTagsBehind(TByteReader& stream, TTags& tags)
{
    constexpr int id3Size = 128, footerSize = 32;
    tags.SoundEnd = stream.Size();
    if (stream.SeekTo(tags.SoundEnd - id3Size) && stream.View(3) == "TAG")
        tags.SoundEnd -= id3Size;
    if (!stream.SeekTo(tags.SoundEnd - footerSize) || stream.View(8) != "APETAGEX")
        return;
    stream.Skip(4); // version
    int64_t size = stream.ReadLE32();
    stream.Skip(4); // items
    size += stream.ReadLE32() >> 31 ? footerSize : 0;
    if (size > tags.SoundEnd - tags.SoundStart)
        return;
    tags.SoundEnd -= size;
    stream.SeekTo(tags.SoundEnd);
    tags.HaveMore |= HoldsOneOf(stream, size, { "Cover Art" });
}

// ---- the first frame of layer 3, which may hold numbers in place of sound --------------------------

struct TInfoFrame {
    int64_t Frames = 0, Bytes = 0; // 0: it doesn't say
    int Delay = 0, Padding = 0;    // samples at the two ends that are no part of the music
    QByteArray Places;             // see ShareOfBytes
};

// http://gabriel.mp3-tech.org/mp3infotag.html
std::optional<TInfoFrame> ReadInfoFrame(QByteArrayView frame)
{
    constexpr int decoderDelay = 529;
    const auto header = ParseMpegAudioHeader(frame);
    if (!header || header->Layer != 3)
        return {};
    TInfoFrame info;
    TByteReader reader(frame);
    if (reader.SeekTo(36) && reader.View(4) == "VBRI") {
        reader.Skip(6); // version, delay, quality
        info.Bytes = reader.ReadBE32();
        info.Frames = reader.ReadBE32();
        return info;
    }
    const bool isMono = header->Channels == 1;
    reader.SeekTo(4 + (header->Version == TMpegAudioHeader::Mpeg1 ? (isMono ? 17 : 32) : (isMono ? 9 : 17)));
    const QByteArray name = reader.View(4).toByteArray();
    if (name != "Xing" && name != "Info")
        return {};
    const uint32_t has = reader.ReadBE32();
    info.Frames = has & 1 ? reader.ReadBE32() : 0;
    info.Bytes = has & 2 ? reader.ReadBE32() : 0;
    const QByteArrayView places = reader.View(has & 4 ? 100 : 0);
    info.Places = name == "Xing" ? places.toByteArray() : QByteArray(); // else the bit rate is constant
    reader.Skip(has & 8 ? 4 : 0);                                       // quality
    if (const QByteArrayView encoder = reader.View(4); encoder == "LAME" || encoder == "Lavf" || encoder == "Lavc") {
        reader.Skip(17);
        const int ends = int(reader.ReadBE24());
        info.Delay = (ends >> 12) + decoderDelay;
        info.Padding = std::max((ends & 0xFFF) - decoderDelay, 0);
    }
    return info;
}

// ---- frames ---------------------------------------------------------------------------------------

class TSoundFileParser : public TDemuxParser {
public:
    TSoundFileParser(TDemuxContext& context, uint32_t codec, const TTags& tags)
        : context(context)
        , codec(codec)
        , tags(tags)
    {
    }

    bool Open() override
    {
        if (isEndless)
            tags.SoundEnd = INT64_MAX / 2;
        else
            SkipTagsBehind(stream, tags);
        if (!FindFirstFrame())
            return false;
        if (tags.HaveMore)
            throw EHandOver("a cover picture or chapters");
        ReadFirstFrame();
        if (!context.Duration && !isEndless)
            FindLength();
        GoTo(marks[0]);
        return true;
    }

    bool ReadPacket(TPacketQueue&) override
    {
        if (stream.Left() < longestSearch && tags.SoundEnd == stream.Size() && stream.LookForMore())
            tags.SoundEnd = stream.Size();
        const auto frame = FindFrame();
        if (!frame)
            return false;
        TDemuxPacket packet;
        packet.Position = stream.Tell();
        const QByteArrayView bytes = Ahead(frame->Length);
        packet.Data = (codec == aacCodec ? adts.Unwrap(bytes) : bytes).toByteArray();
        packet.Start = Now();
        Pass(*frame);
        packet.Duration = Now() - *packet.Start;
        if (ticks <= paddingEnd)
            packet.CutAtEnd = std::clamp<Time>(TimeOfUnits(ticks - paddingStart, ticksPerSecond), 0, packet.Duration);
        packet.IsKey = true;
        context.AudioQueue.Push(std::move(packet));
        if (isSampled && ++packetsRead > packetsFirst && std::chrono::steady_clock::now() >= nextTurn)
            CountOn();
        return true;
    }

    // Frames don't say their times, so all before the target are counted, once. From a server they would all be sent
    // for that.
    std::optional<Time> Seek(Time target, bool) override
    {
        if (isEndless) // it goes on where it is
            return {};
        const int64_t from = UnitsOfTime(std::min(target, context.Duration) - soundSettles, ticksPerSecond);
        const int64_t read = stream.Tell();
        packetsRead = 0;
        GoTo(*std::prev(std::upper_bound(marks.begin() + 1, marks.end(), from,
            [](int64_t wanted, const TMark& mark) { return wanted < mark.Ticks; })));
        const TMark about { PlaceAt(from), from };
        if (!CanCount(stream.Tell(), about.Position, read, context.Source().ReadyAhead()))
            GoTo(about);
        while (const auto frame = FindFrame()) {
            if (ticks + TicksOf(*frame) > from)
                break;
            Pass(*frame);
        }
        return {};
    }

private:
    struct TMark {
        int64_t Position, Ticks;
    };

    static int64_t TicksOf(const TAudioFrame& frame) { return frame.Samples * (ticksPerSecond / frame.SampleRate); }
    Time Now() const { return TimeOfUnits(ticks, ticksPerSecond); }
    QByteArrayView Ahead(int64_t count) { return stream.Peek(std::min(count, tags.SoundEnd - stream.Tell())); }

    void GoTo(TMark mark)
    {
        stream.SeekTo(mark.Position);
        ticks = mark.Ticks;
        framesSinceMark = 0;
    }

    int64_t PlaceAt(int64_t atTicks) const
    {
        const double share = double(TimeOfUnits(atTicks, ticksPerSecond)) / double(std::max<Time>(context.Duration, 1));
        const int64_t first = marks[0].Position;
        return first + int64_t(ShareOfBytes(places, share) * double(tags.SoundEnd - first));
    }

    // Stands before the next frame, which the end of the file may cut off.
    std::optional<TAudioFrame> FindFrame()
    {
        for (bool isInStep = true; Ahead(4).size() == 4; isInStep = false) {
            const auto frame = AudioFrameAt(codec, Ahead(TAudioFrame::headerSize));
            if (frame && ((isInStep && frame->IsLike(last)) || BeginsRun(*frame, framesToGoOn))) {
                last = *frame;
                return frame;
            }
            const QByteArrayView ahead = Ahead(1024);
            const qsizetype next = ahead.indexOf('\xFF', 1);
            stream.Skip(next < 0 ? ahead.size() : next);
        }
        return {};
    }

    bool BeginsRun(const TAudioFrame& frame, int count)
    {
        const QByteArrayView ahead = Ahead(std::max(frame.Length * count * 3, 16 << 10));
        return CountAudioFrames(codec, ahead, count) == count;
    }

    void Pass(const TAudioFrame& frame)
    {
        const bool isFurther = stream.Tell() > marks.back().Position && ticks > marks.back().Ticks;
        if (++framesSinceMark > framesPerMark && !isEndless && isFurther) {
            marks.push_back({ stream.Tell(), ticks });
            framesSinceMark = 1;
        }
        stream.Skip(frame.Length);
        ticks += TicksOf(frame);
    }

    bool FindRun(int64_t from, int64_t within, int count)
    {
        for (stream.SeekTo(from); stream.Tell() < from + within && !Ahead(1).isEmpty(); stream.Skip(1)) {
            const auto frame = AudioFrameAt(codec, Ahead(TAudioFrame::headerSize));
            if (frame && CountAudioFrames(codec, Ahead(TByteReader::bufferSize / 2), count) == count) {
                last = *frame;
                return true;
            }
        }
        return false;
    }

    // Other containers hold such frames too, but not from their first byte on, nor everywhere.
    bool FindFirstFrame()
    {
        stream.SeekTo(tags.SoundStart);
        if (stream.Peek(4) == "fLaC" || !FindRun(tags.SoundStart, longestSearch, codec == aacCodec ? 8 : 12))
            return false;
        const int64_t first = stream.Tell();
        marks = { { first, 0 } };
        stream.SeekTo(tags.SoundStart);
        const QByteArrayView before = stream.Peek(first - tags.SoundStart);
        if (isEndless || std::ranges::count(before, 0) == before.size())
            return true;
        if (before.size() > 4096 || DetectContainerFormat(Ahead(longestSearch)) != TContainerCode::Unknown)
            return false;
        return std::ranges::all_of(std::initializer_list<int> { 1, 2, 3, 4, 5, 6 },
            [&](int eighths) { return FindRun(first + (tags.SoundEnd - first) / 8 * eighths, 2048, framesToGoOn); });
    }

    void ReadFirstFrame()
    {
        GoTo(marks[0]);
        last = *AudioFrameAt(codec, Ahead(TAudioFrame::headerSize));
        const auto info = codec == mpegAudioCodec ? ReadInfoFrame(Ahead(last.Length)) : std::nullopt;
        if (info) {
            const int64_t perSample = ticksPerSecond / last.SampleRate, bytes = tags.SoundEnd - stream.Tell();
            stream.Skip(last.Length);
            marks[0] = { stream.Tell(), -info->Delay * perSample };
            paddingEnd = marks[0].Ticks + info->Frames * TicksOf(last);
            paddingStart = paddingEnd - info->Padding * perSample;
            places = info->Places;
            if (info->Frames > 0 && std::abs(info->Bytes - bytes) <= 1024) // else it was cut, or joined with another
                context.Duration = std::max<Time>(TimeOfUnits(paddingStart, ticksPerSecond), 0);
        }
        if (codec == aacCodec)
            adts.Unwrap(Ahead(last.Length)); // it must know the first, wherever playing begins
        context.AudioTracks[0] = AudioTrackOf(codec, Ahead(TByteReader::bufferSize / 2));
    }

    // When the time is up, the rest is taken to be like what was counted.
    Time CountedLength(QDeadlineTimer deadline)
    {
        const int64_t first = marks[0].Position;
        GoTo(marks[0]);
        while (const auto frame = FindFrame()) {
            Pass(*frame);
            const int64_t counted = stream.Tell() - first;
            if (framesSinceMark == 1 && counted > shortFile && deadline.hasExpired())
                return std::llround(double(Now()) * double(tags.SoundEnd - first) / double(counted));
        }
        return LengthAtEnd();
    }

    Time LengthAtEnd() const
    {
        return std::max<Time>(TimeOfUnits(ticks == paddingEnd ? paddingStart : ticks, ticksPerSecond), 0);
    }

    // Samples may miss the length by minutes, so all frames are counted after all, piece by piece while it plays.
    void CountOn()
    {
        const auto begin = std::chrono::steady_clock::now();
        const TMark here { stream.Tell(), ticks };
        const TAudioFrame lastHere = last;
        const int sinceMark = framesSinceMark;
        try {
            GoTo(marks.back());
            const size_t known = marks.size();
            while (isSampled && (marks.size() == known || std::chrono::steady_clock::now() < begin + turn)) {
                if (const auto frame = FindFrame()) {
                    Pass(*frame);
                } else {
                    context.Duration = LengthAtEnd();
                    isSampled = false;
                }
            }
        } catch (const EReadFailed&) { // called off, or damage that the sound is still far from
        }
        GoTo(here);
        last = lastHere;
        framesSinceMark = sinceMark;
        const auto now = std::chrono::steady_clock::now();
        nextTurn = now + (now - begin) * restAfterTurn;
        isSampled = isSampled && now - begin < longestTurn;
    }

    struct TSample {
        Time Length = 0; // of the whole stream, if it is all like this
        bool HasOneBitRate = false;
    };

    TSample SampleAt(int places, QDeadlineTimer deadline)
    {
        constexpr int64_t bytesAtEach = TByteReader::bufferSize / 2;
        constexpr int stride = 7; // it reaches every place, and the first few lie far apart
        const int64_t first = marks[0].Position, size = tags.SoundEnd - first;
        int64_t bytes = 0, length = 0;
        std::set<int> bitRates;
        for (int i = 0; i < places && (i < fewPlaces || !deadline.hasExpired()); i++) {
            const int place = i * stride % places;
            if (!FindRun(first + size / places * place, longestSearch, framesToGoOn))
                continue;
            for (QByteArrayView rest = Ahead(bytesAtEach); const auto frame = AudioFrameAt(codec, rest);) {
                if (codec == mpegAudioCodec)
                    bitRates.insert(ParseMpegAudioHeader(rest)->BitRate);
                bytes += frame->Length;
                length += TicksOf(*frame);
                rest = rest.sliced(std::min<qsizetype>(frame->Length, rest.size()));
            }
        }
        if (bitRates.size() == 1)
            return { TimeOfUnits(size * 8, *bitRates.begin()), true };
        return { bytes ? std::llround(double(size) / double(bytes) * double(TimeOfUnits(length, ticksPerSecond))) : 0 };
    }

    // Counting is exact, but reads the whole file: nobody waits for a slow server to send that.
    void FindLength()
    {
        const QDeadlineTimer deadline(patience);
        const int64_t size = tags.SoundEnd - marks[0].Position;
        const bool isDistant = context.Source().ReadyAhead() != INT64_MAX;
        const bool canSample = size > shortFile && (codec == mpegAudioCodec || isDistant);
        const TSample sample = canSample ? SampleAt(fewPlaces, deadline) : TSample {};
        const bool mustDo = isDistant && sample.Length > 0 && deadline.hasExpired();
        isSampled = !isDistant && !sample.HasOneBitRate && size > longestCount;
        context.Duration = sample.HasOneBitRate || mustDo ? sample.Length
            : size <= longestCount                        ? CountedLength(deadline)
                                                          : SampleAt(manyPlaces, deadline).Length;
    }

    TDemuxContext& context;
    TByteReader& stream = context.Stream;
    const bool isEndless = stream.Size() < 0; // a station, which has begun long ago
    const uint32_t codec;
    TTags tags;
    std::vector<TMark> marks;                 // as far as frames were counted; never empty
    int64_t paddingStart = 0, paddingEnd = 0; // ticks
    QByteArray places;

    bool isSampled = false; // the length, until all is counted
    int packetsRead = 0;    // since the last seek
    std::chrono::steady_clock::time_point nextTurn;

    int64_t ticks = 0; // of the frame at which the stream stands
    int framesSinceMark = 0;
    TAudioFrame last;
    TAdtsUnwrapper adts;
};

} // namespace

std::unique_ptr<TDemuxParser> InstallMP3Parser(TDemuxContext& context)
{
    TTags tags;
    SkipTagsBefore(context.Stream, tags);
    context.Stream.SeekTo(tags.SoundStart);
    if (const QByteArrayView start = context.Stream.View(12); start.startsWith("RIFF") && start.endsWith("WAVE"))
        return tags.HaveMore ? nullptr : MakeWaveParser(context, context.Stream.Tell());
    return std::make_unique<TSoundFileParser>(context, mpegAudioCodec, tags);
}

std::unique_ptr<TDemuxParser> InstallAACParser(TDemuxContext& context)
{
    TTags tags;
    SkipTagsBefore(context.Stream, tags);
    return std::make_unique<TSoundFileParser>(context, aacCodec, tags);
}
