/*
 * Turns the headers and index of an AVI or AMV file into tracks and timed samples, from which
 * TIndexedParser serves packets and seeks. Open reads headers and index, adds the tracks and, if
 * the index has gaps, starts a scan for further chunks. TakeFound appends what the scan has found
 * to the same indexes; ReadPacket, Seek and KeyFrames call it before they rely on them. The scan
 * may run in a thread of its own, but the indexes are changed only by the parser's own calls.
 * Files that can't be handled here are refused with EHandOver.
 */
#include "demux/avi/AviParser.h"

#include "demux/SampleIndex.h"
#include "demux/Unpacking.h"
#include "demux/avi/AviIndex.h"
#include "demux/avi/AviScan.h"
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
    // The index may count the padding byte: 102 listed and 101 stated give 101.
    if (listed == stated || listed == stated + 1)
        return stated;
    if (listed > large && stated > large)
        return 0;
    // The head has no size, so the index is believed up to 1 MiB.
    if (stated == 0)
        return listed <= large / 2 ? listed : 0;
    // The smaller one doesn't run into the next chunk: 500 listed and 700 stated give 500.
    return std::min(listed, stated);
}

// Chunks of these codecs may begin anywhere in a frame.
using TFrameParser = std::optional<TAudioFrameHeader> (*)(QByteArrayView bytes);

// A nullptr means that chunks are taken to begin with a frame; AddAudio then marks the track as
// framed.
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
        // Bytes within a frame can look like a header, so another header must follow where the
        // frame ends. Too near the end of the packet to tell, the first one is enough.
        if (frame && (at + frame->Length + longestHeader > bytes.size() || parse(bytes.sliced(at + frame->Length)))) {
            // Time is shared out by bytes: if the first frame begins at byte 100 of 1000, a tenth
            // of the duration moves to the start. Without a frame the packet stays as it is, and
            // an empty one never gets here.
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
    // Settles whether chunks count by their bytes or by themselves, and what makes one unit of the
    // stream's Rate and Scale. Afterwards blockSize isn't 0 where countsBytes holds, which the
    // division in Units needs.
    TSoundClock(const TAviStream& stream, const WaveFormat& wave)
        : blockSize(wave.nBlockAlign)
        , countsBytes(stream.SampleSize != 0)
    {
        // Writers of sound in frames of varying size name the samples of a frame where its bytes belong.
        const bool isFrameLength = wave.wFormatTag == aacCodec
            ? blockSize == 1024 || blockSize == 4096
            : IsMpeg(wave) && (blockSize == 1152 || blockSize == 576);
        // Here blockSize is a number of samples, not of bytes. The stream counts single bytes, so
        // dividing by 1152 would make the sound far too short.
        if (isFrameLength && stream.SampleSize == 1 && stream.Scale == 1)
            blockSize = 1;
        else if (isFrameLength && stream.SampleSize == blockSize && stream.Scale == blockSize)
            countsBytes = false;
        else if (countsBytes && blockSize == 0)
            blockSize = stream.SampleSize;
        else if (!countsBytes && blockSize <= 4 && (wave.wFormatTag == aacCodec || IsMpeg(wave)))
            blockSize = 0;
    }

    // Divides the sum and not each chunk, so remainders aren't lost: with blocks of 4, chunks of
    // 1001 and 1003 bytes make 501 units.
    int64_t Units() const { return countsBytes ? passed / blockSize : passed; }
    // Where bytes aren't counted, each chunk is rounded up to whole blocks: with a blockSize of
    // 1152, 417 bytes are one unit and 1500 are two.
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

enum class TAviState { Whole, Any, Amv }; // of the files that a parser keeps

class TAviParser : public TIndexedParser {
public:
    TAviParser(TDemuxContext& context, TAviState keeps)
        : TIndexedParser(context)
        , keeps(keeps)
    {
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    bool IsWaiting() const override { return !isWhole && scan->IsWaiting(); }
    std::optional<Time> Seek(Time target, bool forward) override;
    std::vector<Time> KeyFrames() override;

private:
    struct TTrack {
        TFrameParser ParseFrame = nullptr;   // of sound that isn't framed
        std::optional<TSoundClock> Clock {}; // of sound
        // Includes empty chunks, as they take up time too.
        int64_t Pictures = 0;
        // The start of the last key sample added; -1 while there is none, so that no target from 0
        // on seems to be reached.
        Time LastKey = -1;
    };

    void ReadSample(const TIndexedSample& sample, TDemuxPacket& packet) override;

    TSampleIndex& MakeIndex(int number, TAviStream& stream);
    void AddVideo(int number, TAviStream& stream);
    void AddAudio(int number, TAviStream& stream);
    void AddTimes(int number, size_t from);
    void CheckRate(int number, const WaveFormat& wave);
    void CountFromBeginning();

    // Where the index has gaps.
    void StartScan(const TAviHeaders& headers);
    void TakeFound();
    void EstimateLength();
    bool IsListed(Time target, bool forward) const;
    bool IsFarBehind(const TPacketQueue& queue) const;

    const TAviState keeps;
    std::map<int, TTrack> tracks;
    // Exists whenever isWhole is false once Open is through; test that before using it.
    std::unique_ptr<TAviScan> scan;
    bool isWhole = true; // the index: nothing more will come from the scan
    bool isGrowing = false;
    bool wantsThread = false;         // for the scan, once somebody plays
    Time stated = 0;                  // the length of a film that is still being copied
    int64_t seenFrom = 0, seenTo = 0; // bytes
    int64_t nextEstimate = INT64_MAX; // of the length, when so much has been seen
};

bool TAviParser::Open()
{
    TAviHeaders headers = AviReadHeaders(context.Stream, keeps == TAviState::Amv);
    if (keeps == TAviState::Any)
        isWhole = AviReadPartOfIndex(context.Stream, headers);
    else
        AviReadIndex(context.Stream, headers);
    // Streams of other types are passed over but still counted, because the number must match the
    // one in the ids of the chunks.
    for (int number = 0; TAviStream & stream : headers.Streams) {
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
    if (context.VideoTracks.empty())
        throw EHandOver("no pictures");
    // Needs the tracks and their indexes, and adds samples to them. So it comes after the loop
    // above and before the lengths are worked out.
    if (!isWhole)
        StartScan(headers);
    // While a scan goes on, a track without samples may still get some.
    for (const auto& [number, index] : indexes) {
        if (index.Samples.empty() && isWhole)
            HandOver(number, "the index has none of its chunks");
    }
    // Must precede EstimateLength, which scales the Duration that is set here.
    CountFromBeginning();
    if (!isWhole)
        EstimateLength();
    return true;
}

TSampleIndex& TAviParser::MakeIndex(int number, TAviStream& stream)
{
    // Both are divided by or multiplied with in each conversion to time, so a 0 is refused before
    // the first one.
    if (stream.Scale == 0 || stream.Rate == 0)
        HandOver(number, "no rate is stated");
    TSampleIndex& index = indexes[number];
    index.Scale = stream.Scale;
    index.Rate = stream.Rate;
    // At 25 pictures a second, a start of 50 gives 2 seconds, while 100000 would give 4000 and
    // counts as 0.
    index.Offset = index.Length(stream.Start) > latestStart ? 0 : index.Length(stream.Start);
    // The stream's Entries are gone from here on; later code has to look at the index.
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
    // MakeIndex has to come before AddTimes, which works on the samples that it moves in.
    track.FrameDuration = MakeIndex(number, stream).Length(1);
    AddTimes(number, 0);
}

void TAviParser::AddAudio(int number, TAviStream& stream)
{
    constexpr qsizetype shortestFormat = 14;
    if (stream.Format.size() < shortestFormat)
        HandOver(number, QString("the format is %1 bytes, 14 expected").arg(stream.Format.size()));
    TDemuxAudioTrack& track = context.AudioTracks[number];
    track.Format = stream.Format;
    const WaveFormat wave = track.Wave();
    // If the format ends before cbSize is satisfied, mid gives the bytes there are, or none.
    track.SetFormat(wave, stream.Format.mid(sizeof wave, wave.cbSize));
    track.Name = stream.Name;
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, {});
    type.format = track.Format;
    tracks[number].ParseFrame = FrameParserOf(WaveTagOf(type));
    track.IsFramed = !tracks[number].ParseFrame;
    // AMV gets an empty format, so its own block size has no say in the clock.
    tracks[number].Clock.emplace(stream, keeps == TAviState::Amv ? WaveFormat {} : wave);
    MakeIndex(number, stream);
    AddTimes(number, 0);
    // Comes last because it compares the clock after it has passed all listed chunks.
    if (!track.IsFramed)
        CheckRate(number, wave);
}

void TAviParser::CheckRate(int number, const WaveFormat& wave)
{
    const TSampleIndex& index = indexes[number];
    int64_t bytes = 0;
    for (const TIndexedSample& sample : index.Samples)
        bytes += sample.Size;
    // Refuses sound whose clock gives less than a tenth of the length its bytes suggest: 1600000
    // bytes at 16000 a second are 100 seconds, so anything below 10 is out.
    if (index.Length(tracks[number].Clock->Units()) < TimeOfUnits(bytes, wave.nAvgBytesPerSec) / 10)
        HandOver(number, "its rate doesn't fit its bytes");
}

// To the samples from there on. Empty ones are left out: they let the picture before them stay.
void TAviParser::AddTimes(int number, size_t from)
{
    TTrack& track = tracks[number];
    TSampleIndex& index = indexes[number];
    std::vector<TIndexedSample>& samples = index.Samples;
    // Samples are moved up over the empty ones in place. This never passes i, so nothing is
    // overwritten before it has been read.
    size_t kept = from;
    for (size_t i = from; i < samples.size(); i++) {
        TIndexedSample sample = samples[i];
        if (track.Clock) {
            sample.Start = track.Clock->Units();
            track.Clock->Pass(sample.Size);
            // Taken as a difference of the clock, so that each sample ends exactly where the next
            // one starts.
            sample.Duration = uint32_t(track.Clock->Units() - sample.Start);
            sample.IsKey = true;
        } else {
            sample.Start = track.Pictures++;
            sample.Duration = 1;
            // The first picture that is kept counts as a key whatever the index says, so that a
            // seek has somewhere to go.
            sample.IsKey |= kept == 0;
            // If picture 1 of 0, 1 and 2 is empty, picture 0 lasts two frames and picture 2 still
            // starts at 2.
            if (sample.Size == 0 && kept > 0)
                samples[kept - 1].Duration++;
        }
        if (sample.Size == 0)
            continue;
        if (sample.IsKey)
            track.LastKey = index.StartOf(sample);
        samples[kept++] = sample;
    }
    samples.resize(kept);
}

void TAviParser::CountFromBeginning()
{
    Time beginning = INT64_MAX;
    context.Duration = 0;
    // The earliest track is moved to 0 and the others keep their distance: offsets of 2 and 3
    // seconds become 0 and 1.
    for (const auto& [number, index] : indexes)
        beginning = std::min(beginning, index.Offset);
    for (auto& [number, index] : indexes) {
        index.Offset -= beginning;
        context.Duration = std::max(context.Duration, index.End());
    }
}

// ---- chunks that no index lists -------------------------------------------------------------------

void TAviParser::StartScan(const TAviHeaders& headers)
{
    constexpr int64_t enough = 512 << 10; // to begin with: somebody waits for the first picture
    // One for each stream, since the walk knows by their number which streams exist. Where a test
    // stays empty, as for sound, each chunk counts as a key.
    std::vector<TAviKeyTest> tests(headers.Streams.size());
    for (const auto& [number, track] : context.VideoTracks) {
        tests[size_t(number)] = AviKeyTestOf(track.CodecId);
        if (!tests[size_t(number)])
            HandOver(number, "no index, and its pictures don't show which are key frames");
    }
    // Begins at the last listed chunk of the track whose index ends first, or at the start of the
    // data if a track has nothing. With pictures listed up to 9000 and sound up to 8000 that is
    // 8000; TakeFound leaves out what the pictures already have.
    int64_t from = INT64_MAX;
    for (const auto& [number, index] : indexes)
        from = std::min(from, index.Samples.empty() ? headers.DataStart : index.Samples.back().Position);

    const TSupply supply = context.Source().Supply();
    isGrowing = supply == TSupply::Growing;
    for (const auto& [number, index] : indexes) {
        if (isGrowing)
            stated = std::max(stated, index.Length(headers.Streams[size_t(number)].Length));
    }
    wantsThread = aviIsScannedAhead && (supply == TSupply::OnDisk || isGrowing);
    seenFrom = headers.DataStart;
    seenTo = from;
    scan = std::make_unique<TAviScan>(context.Source(), std::move(tests), from);
    // Runs in the caller's thread; the other thread isn't started before the first ReadPacket.
    while (scan->Position() < from + enough && !scan->IsWaiting() && scan->GoOn()) { }
    TakeFound();
}

void TAviParser::TakeFound()
{
    isWhole = scan->HasEnded(); // asked first
    // In the other order, the thread could add its last chunks after Take and end before HasEnded
    // is asked. Nobody would fetch them then.
    const std::vector<TAviWalk::TChunk> chunks = scan->Take();
    if (!chunks.empty() && isGrowing)
        context.Stream = TByteReader(context.Source()); // what it holds may have been blank
    for (const TAviWalk::TChunk& chunk : chunks) {
        const int number = int(chunk.Stream);
        const auto found = indexes.find(number);
        if (found == indexes.end())
            continue;
        std::vector<TIndexedSample>& samples = found->second.Samples;
        if (!samples.empty() && chunk.Sample.Position <= samples.back().Position) // the index has it
            continue;
        samples.push_back(chunk.Sample);
        // Only the new sample is timed, as clock and picture count go on from the last call. An
        // empty one is removed again by this.
        AddTimes(number, samples.size() - 1);
        seenTo = chunk.Sample.Position + chunk.Sample.Size;
    }
    Time listed = 0;
    for (const auto& [number, index] : indexes) {
        if (!index.Samples.empty())
            listed =
                std::max(listed, index.StartOf(index.Samples.back()) + index.Length(index.Samples.back().Duration));
    }
    // The length is left alone between these events, so that it doesn't change with each chunk:
    // the scan is through, the film turns out longer than estimated, or enough further bytes have
    // been seen.
    const bool isNews = isWhole || listed > context.Duration || seenTo - seenFrom >= nextEstimate;
    // Set back to what is really listed first, because EstimateLength scales it by the bytes.
    if (isNews)
        context.Duration = listed;
    // Until Open has made the first estimate, nextEstimate is INT64_MAX and the estimate is left
    // to Open.
    if (isNews && !isWhole && nextEstimate != INT64_MAX)
        EstimateLength();
}

// The length follows from the share of the bytes that has been seen. What the header says is often wrong where the
// index is missing.
void TAviParser::EstimateLength()
{
    constexpr int64_t muchMore = 8;
    const int64_t seen = seenTo - seenFrom, all = context.Stream.Size() - seenFrom;
    if (stated > context.Duration)
        context.Duration = stated;
    else if (seen > 0 && all > seen)
        context.Duration = Time(double(context.Duration) * double(all) / double(seen));
    // The next estimate is due at eight times the bytes seen. At least 1 is taken, as a threshold
    // of 0 would call for a new one each time.
    nextEstimate = muchMore * std::max<int64_t>(seen, 1);
}

// Whether a seek will find the best place.
bool TAviParser::IsListed(Time target, bool forward) const
{
    const auto found = indexes.find(context.VideoQueue.StreamId);
    // If no video track is being played, the first track has to do.
    const auto& [number, index] = found == indexes.end() ? *indexes.begin() : *found;
    // Forward needs a key at or after the target. Backward needs a sample behind the target, since
    // only then are all keys up to it known.
    return forward ? tracks.at(number).LastKey >= target
                   : !index.Samples.empty() && index.StartOf(index.Samples.back()) > target;
}

// The scan has come so much further that nobody should wait for another track.
bool TAviParser::IsFarBehind(const TPacketQueue& queue) const
{
    constexpr int64_t widestInterleaving = 4 << 20;
    const auto found = indexes.find(queue.StreamId);
    // A track with nothing left to hand out can't be behind.
    if (found == indexes.end() || found->second.Next >= found->second.Samples.size())
        return false;
    return found->second.Samples[found->second.Next].Position < scan->Position() - widestInterleaving;
}

bool TAviParser::ReadPacket(TPacketQueue& hungry)
{
    // The exchange makes this happen once. From then on the thread and this parser may both drive
    // the scan, which takes its own lock.
    if (std::exchange(wantsThread, false) && !isWhole)
        scan->RunAhead();
    if (!isWhole)
        TakeFound();
    if (TIndexedParser::ReadPacket(hungry))
        return true;
    // More scanning can't help if the scan is through or the file has no such track. Subtitles are
    // an exception, for which the scan goes on.
    if (isWhole || (&hungry != &context.SubtitleQueue && !indexes.contains(hungry.StreamId)))
        return false;
    TPacketQueue& other = &hungry == &context.AudioQueue ? context.VideoQueue : context.AudioQueue;
    // Serves the other track instead, so that it isn't held up while the hungry one has nothing
    // for megabytes.
    if (IsFarBehind(other))
        return TIndexedParser::ReadPacket(other);
    // Answers true without a packet: the next call takes over what this step finds. The step may
    // wait for data that are still coming.
    scan->GoOn();
    return true;
}

std::optional<Time> TAviParser::Seek(Time target, bool forward)
{
    // Stops as well when the scan has to wait for data; the seek then makes do with what is
    // listed.
    while (!isWhole && !IsListed(target, forward) && !scan->IsWaiting()) {
        scan->GoOn();
        TakeFound();
    }
    return TIndexedParser::Seek(target, forward);
}

std::vector<Time> TAviParser::KeyFrames()
{
    // Goes through the rest of the file, which can take long with a big one.
    while (!isWhole && !scan->IsWaiting()) {
        scan->GoOn();
        TakeFound();
    }
    return TIndexedParser::KeyFrames();
}

void TAviParser::ReadSample(const TIndexedSample& sample, TDemuxPacket& packet)
{
    // The index has pictures in the order of decoding, so their time goes to DecodeTime and Start
    // is left empty.
    if (packet.Track == context.VideoQueue.StreamId)
        packet.DecodeTime = std::exchange(packet.Start, {});
    TByteReader& file = context.Stream;
    // The four bytes skipped are the id. Reading the size leaves the file right at the data for
    // ReadBlock.
    if (file.SeekTo(sample.Position + 4)) // the index is believed as to whose chunk it is
        packet.Data = file.ReadBlock(ChoosePacketSize(sample.Size, file.ReadLE32()));
    if (const TFrameParser parse = tracks[packet.Track].ParseFrame)
        MoveToFirstFrame(packet, parse);
}

bool HasForm(TByteReader& file, std::initializer_list<uint32_t> forms)
{
    // Only peeks, so the stream stays where it is for the next probe.
    TByteReader head(file.Peek(12));
    const uint32_t mark = head.ReadLE32();
    head.Skip(4);
    return (mark == FourCC("RIFF") || mark == FourCC("ON2 ")) && std::ranges::count(forms, head.ReadLE32()) > 0;
}

} // namespace

// Looks just at the form; whether the index is whole shows in Open, which throws if not.
std::unique_ptr<TDemuxParser> ProbeAviParser(TDemuxContext& context)
{
    const bool isAvi = HasForm(context.Stream, { FourCC("AVI "), FourCC("ON2f") });
    return isAvi ? std::make_unique<TAviParser>(context, TAviState::Whole) : nullptr;
}

std::unique_ptr<TDemuxParser> ProbeAviInAnyState(TDemuxContext& context)
{
    // Also takes AVIX, the form of the later parts of a long film.
    const bool isAvi = HasForm(context.Stream, { FourCC("AVI "), FourCC("AVIX"), FourCC("AVI\x19"), FourCC("ON2f") });
    return isAvi ? std::make_unique<TAviParser>(context, TAviState::Any) : nullptr;
}

std::unique_ptr<TDemuxParser> ProbeAmvParser(TDemuxContext& context)
{
    const bool isAmv = HasForm(context.Stream, { FourCC("AMV ") });
    return isAmv ? std::make_unique<TAviParser>(context, TAviState::Amv) : nullptr;
}
