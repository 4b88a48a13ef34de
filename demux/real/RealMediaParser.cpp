// https://datatracker.ietf.org/doc/html/draft-heftagaub-rmff-00
#include "demux/PacketChain.h"
#include "demux/real/RealAudioHeader.h"
#include "demux/real/RealMediaHeaders.h"
#include "demux/real/RealParsers.h"
#include "demux/real/RealVideoFrames.h"

namespace {

constexpr int packetHeaderSize = 12; // version 1 has a byte more
constexpr int keyFlag = 2;
constexpr int headersToBelieve = 4;
constexpr int mostOpeningPackets = 200;

// Position is where the packet's header begins, Payload what follows that header, and End where
// the next packet should begin. Stamp is the file's own time, before `zero` is taken off.
struct TRmPacket {
    int64_t Position = 0, Payload = 0, End = 0;
    int Stream = 0;
    Time Stamp = 0;
    bool IsKey = false;
};

// The packets of one data chunk. Most files have only one.
struct TRun {
    TPacketChain Chain;
    std::unique_ptr<TByteReader> Reader;
    // Where ReadPacket goes on. Seek sets it.
    int64_t Next = 0;
};

// Open reads the headers, finds the first time and seeks to the beginning. Each ReadPacket then
// takes one packet from the run of the hungry queue's stream. Sound and pictures share a run if
// their packets lie in the same data chunk; otherwise each run has its own reader and place, so
// that neither disturbs the other.
class TRealMediaParser : public TDemuxParser {
public:
    explicit TRealMediaParser(TDemuxContext& context)
        : context(context)
    {
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;
    std::vector<Time> KeyFrames() override;

private:
    TRun* RunOf(int stream);
    void FindZero();
    const std::vector<TRmIndexEntry>& IndexOf(int stream);
    std::optional<int64_t> IndexedBefore(int stream, Time target);

    std::optional<TRmPacket> PacketAt(TRun& run, int64_t position) const;
    std::optional<TRmPacket> FindPacket(TRun& run, int64_t from) const;
    std::optional<TRmPacket> NextPacket(TRun& run, int64_t position) const;
    void Walk(TRun& run, int64_t from, const TPacketChain::TVisitor& visit) const;

    void TakeSound(TDemuxPacket packet);
    void TakeAacFrames(const TDemuxPacket& packet, const TDemuxAudioTrack& track);
    void TakeFrames(std::vector<TDemuxPacket> frames);

    TDemuxContext& context;
    TRmHeaders headers;
    // Elements of a std::map stay where they are when others are added. The pointers from RunOf
    // and the reference in each chain's Walk depend on that.
    std::map<int64_t, TRun> runs; // by the places of their chunks
    std::map<int, std::vector<TRmIndexEntry>> indexes;
    // The earliest stamp of the chosen streams. It is subtracted from the file's stamps, so that
    // playback begins at 0.
    Time zero = 0;
    // While it is false, FindPacket gives up at a large hole instead of searching on.
    bool isOpen = false;

    TSeekPlace place;
    TRealVideoFrames pictures;
    // Empty after a seek until sound has been entered at a key packet.
    std::optional<Time> lastSound;
};

// ---- opening --------------------------------------------------------------------------------------

bool TRealMediaParser::Open()
{
    headers = ReadRmHeaders(context);
    if (!headers.DataPosition || (!context.Video() && !context.Audio()))
        return false;
    // Has to come first: it creates the runs that the loop goes through, and a walk through a
    // chain subtracts `zero` from its stamps.
    FindZero();
    for (auto& [position, run] : runs) {
        // A negative end means that the size of the source isn't known. If no run yields a length,
        // the duration in the headers is used.
        run.Chain.Length = run.Chain.End < 0 ? 0 : run.Chain.EndTime();
        context.Duration = std::max(context.Duration, run.Chain.Length);
    }
    if (context.Duration <= 0)
        context.Duration = headers.Duration;
    isOpen = true;
    Seek(0, false);
    return true;
}

// Null: no stream is chosen.
TRun* TRealMediaParser::RunOf(int stream)
{
    if (stream < 0)
        return nullptr;
    const auto own = headers.DataOfStream.find(stream);
    const int64_t position = own == headers.DataOfStream.end() ? headers.DataPosition : own->second;
    const auto [at, isNew] = runs.try_emplace(position);
    TRun& run = at->second;
    if (isNew) {
        run.Chain.Walk = [this, &run](int64_t from, const TPacketChain::TVisitor& visit) { Walk(run, from, visit); };
        run.Reader = std::make_unique<TByteReader>(context.Source());
        run.Chain.Begin = position + dataHeaderSize;
        run.Chain.End = run.Reader->Size();
        // Moves the end to the nearest chunk behind this one. For a chunk at 1,000 with others at
        // 50,000 and 90,000, it is 50,000. An unknown end, being negative, stays as it is.
        const auto endAt = [&](int64_t other) {
            run.Chain.End = other > position ? std::min(run.Chain.End, other) : run.Chain.End;
        };
        if (context.Stream.SeekTo(headers.IndexPosition) && context.Stream.ReadLE32() == FourCC("INDX"))
            endAt(headers.IndexPosition);
        for (const auto& [number, other] : headers.DataOfStream)
            endAt(other);
    }
    return &run;
}

// Looks for the first packet of each chosen stream among the opening ones, and takes the earlier
// stamp.
void TRealMediaParser::FindZero()
{
    std::optional<Time> first;
    for (const int stream : { context.VideoQueue.StreamId, context.AudioQueue.StreamId }) {
        TRun* run = RunOf(stream);
        auto packet = run ? NextPacket(*run, run->Chain.Begin) : std::nullopt;
        for (int i = 0; packet && packet->Stream != stream && i < mostOpeningPackets; i++)
            packet = NextPacket(*run, packet->End);
        // One stream without packets is tolerated if the other has some. With several tracks of a
        // kind, however, another rate may be the one that is present, so the file is handed over.
        if (packet && packet->Stream == stream)
            first = std::min(first.value_or(INT64_MAX), packet->Stamp);
        else if (run && (context.VideoTracks.size() > 1 || context.AudioTracks.size() > 1))
            throw EHandOver("it lists a bit rate that it doesn't hold");
    }
    if (!first)
        throw EHandOver("no packets where the headers say");
    zero = *first;
}

// ---- packets --------------------------------------------------------------------------------------

std::optional<TRmPacket> TRealMediaParser::PacketAt(TRun& run, int64_t position) const
{
    // Peek leaves the reader at `position`, and NextPacket relies on this when it reads the id
    // there.
    run.Reader->SeekTo(position);
    TByteReader header(run.Reader->Peek(packetHeaderSize));
    const int version = header.ReadBE16();
    // The fields are read in the order of the braces. A packet at 1,000 with length 500 ends at
    // 1,500, as the length includes the header; its payload begins at 1,012 in version 0 and at
    // 1,013 in version 1.
    TRmPacket packet { position, position + packetHeaderSize + version, position + header.ReadBE16(), header.ReadBE16(),
        header.ReadBE32() * millisecond };
    header.Skip(1); // group
    packet.IsKey = header.ReadByte() & keyFlag;
    // The packet must hold its own header and end within the chunk. An unknown end of the chunk
    // isn't checked.
    const bool isWhole =
        !header.HasRunOut() && packet.End >= packet.Payload && (run.Chain.End < 0 || packet.End <= run.Chain.End);
    return version <= 1 && isWhole && headers.Streams.contains(packet.Stream) ? std::optional(packet) : std::nullopt;
}

// From any byte. Nothing marks a packet, so one is believed when some more follow it at about its time.
std::optional<TRmPacket> TRealMediaParser::FindPacket(TRun& run, int64_t from) const
{
    constexpr Time mostApart = 60 * second;
    constexpr int longestTrailer = 32;
    for (int64_t at = from; at < run.Chain.End && run.Reader->SeekTo(at); at++) {
        // Only while opening: later, a search may go on up to the end of the chunk.
        if (!isOpen && at - from > TPacketChain::largestHole)
            throw EHandOver("a hole");
        const uint32_t versionAndSize = PeekBE32(run.Reader->Peek(4));
        // A quick test that spares PacketAt at most wrong places, among them runs of zeros.
        const auto first = versionAndSize > 0 && versionAndSize >> 16 <= 1 ? PacketAt(run, at) : std::nullopt;
        auto packet = first;
        for (int count = 1; packet && std::abs(packet->Stamp - first->Stamp) <= mostApart; count++) {
            // The first packet is returned once the fourth in a row is found, all within a minute
            // of the first. Near the end of the chunk two are enough, if at most 32 bytes follow
            // the last.
            if (count == headersToBelieve || (count > 1 && run.Chain.End - packet->End <= longestTrailer))
                return first;
            packet = PacketAt(run, packet->End);
        }
    }
    return {};
}

// The packet at that place, or the first behind it where the file is damaged.
std::optional<TRmPacket> TRealMediaParser::NextPacket(TRun& run, int64_t position) const
{
    if (const auto packet = PacketAt(run, position))
        return packet;
    const uint32_t id = run.Reader->ReadLE32();
    // The index lies behind the packets, so this is the regular end and no damage to search
    // through.
    if (id == FourCC("INDX"))
        return {};
    // Another data chunk may follow directly, whose first packet comes after its header.
    const auto behindHeader = id == FourCC("DATA") ? PacketAt(run, position + dataHeaderSize) : std::nullopt;
    return behindHeader ? behindHeader : FindPacket(run, position);
}

void TRealMediaParser::Walk(TRun& run, int64_t from, const TPacketChain::TVisitor& visit) const
{
    constexpr int subPacketHeaderSize = 11;
    // The beginning of the chunk is known to be a packet's border. Any other place may lie within
    // a packet, so one has to be searched for.
    auto packet = from == run.Chain.Begin ? NextPacket(run, from) : FindPacket(run, from);
    for (; packet; packet = NextPacket(run, packet->End)) {
        TPacketMark mark { packet->Position, packet->Stamp - zero, 0, packet->Stream };
        mark.IsPicture = context.VideoTracks.contains(packet->Stream);
        if (mark.IsPicture) {
            run.Reader->SeekTo(packet->Payload);
            // A large key frame is spread over several packets that may all carry the flag. Only
            // the one with its beginning is a place to start from.
            mark.IsKey = packet->IsKey && TRealVideoFrames::BeginsFrame(run.Reader->Peek(subPacketHeaderSize));
        } else if (context.AudioTracks.contains(packet->Stream)) {
            // Sound that isn't interleaved can be entered at any packet.
            mark.IsKey = packet->IsKey || !headers.Interleaved.contains(packet->Stream);
        } else {
            continue;
        }
        if (!visit(mark))
            return;
    }
}

// True means that reading can go on, not that a packet was queued: one of another stream is just
// stepped over.
bool TRealMediaParser::ReadPacket(TPacketQueue& hungry)
{
    TRun* run = RunOf(hungry.StreamId);
    if (!run || &hungry == &context.SubtitleQueue)
        return false;
    const bool hasPictures = run == RunOf(context.VideoQueue.StreamId);
    auto found = NextPacket(*run, run->Next);
    // If the chunk reached to the end of the file, the file may have grown since. The end is then
    // moved and the next call tries again from the same place.
    if (!found && run->Chain.End == run->Reader->Size() && run->Reader->LookForMore()) {
        run->Chain.End = run->Reader->Size();
        return true;
    }
    if (!found) {
        // The last frame has no successor to complete it, so what has been gathered is released
        // here.
        if (hasPictures)
            TakeFrames(pictures.Flush());
        return false;
    }
    run->Next = found->End;
    const bool isPicture = hasPictures && found->Stream == context.VideoQueue.StreamId;
    // Comparing the runs keeps out packets of the sound stream that turn up in the pictures' chunk
    // when the sound has a chunk of its own.
    const bool isSound = found->Stream == context.AudioQueue.StreamId && run == RunOf(found->Stream);
    if (!isPicture && !isSound)
        return true;
    run->Reader->SeekTo(found->Payload);
    TDemuxPacket packet { run->Reader->ReadBlock(found->End - found->Payload), found->Stamp, {}, 0, 0, found->IsKey,
        found->Stream, found->Position };
    if (isPicture)
        TakeFrames(pictures.Take(packet, zero));
    else
        TakeSound(std::move(packet));
    return true;
}

void TRealMediaParser::TakeFrames(std::vector<TDemuxPacket> frames)
{
    for (TDemuxPacket& frame : frames) {
        if (place.Admits(frame))
            context.VideoQueue.Push(std::move(frame));
    }
}

void TRealMediaParser::TakeSound(TDemuxPacket packet)
{
    const TDemuxAudioTrack& track = context.AudioTracks.at(packet.Track);
    packet.IsKey |= !headers.Interleaved.contains(packet.Track);
    // After a seek, interleaved sound is dropped up to the next key packet, as its blocks can't be
    // put in order from the middle.
    if (!lastSound && !packet.IsKey)
        return;
    *packet.Start -= zero;
    if (track.CodecId == FourCC("MP4A"))
        return TakeAacFrames(packet, track);
    // Packets of one block may share a stamp, and only the first keeps it. Of stamps 0, 0, 0 and
    // 500, the second and third packets go out without a time.
    if (std::exchange(lastSound, packet.Start) == packet.Start)
        packet.Start.reset();
    if (context.ConnectedFormatTag == swappedAc3Tag)
        SwapBytePairs(packet.Data);
    context.AudioQueue.Push(std::move(packet));
}

// The bits of the sizes, the sizes, the frames.
void TRealMediaParser::TakeAacFrames(const TDemuxPacket& packet, const TDemuxAudioTrack& track)
{
    // With spectral band replication the track has the doubled rate, and a frame twice the samples.
    const bool isDoubled = track.AltFormat.size() > qsizetype(sizeof(WaveFormat)) + 2;
    // The configuration follows the WaveFormat, and more than two bytes of it are taken as a sign
    // of the doubled rate. 2048 samples at 44,100 Hz last about 46 ms, as do 1024 at 22,050.
    const Time frameTime = TimeOfUnits(isDoubled ? 2048 : 1024, track.Wave().nSamplesPerSec);
    TByteReader payload(packet.Data);
    // Bits 4 to 7 hold the number of frames, and each size takes two bytes. 0x0030 means three
    // frames, so six bytes of sizes are set apart and `payload` moves on to the first frame.
    TByteReader sizes = payload.Part(2 * (payload.ReadBE16() >> 4 & 15));
    // The time advances for an empty frame too, so those behind it keep their places.
    for (Time start = *packet.Start; !sizes.AtEnd(); start += frameTime) {
        QByteArray frame = payload.ReadBlock(sizes.ReadBE16());
        if (!payload.HasRunOut() && !frame.isEmpty())
            context.AudioQueue.Push({ std::move(frame), start, {}, frameTime, 0, true, packet.Track, packet.Position });
    }
}

// ---- seeking --------------------------------------------------------------------------------------

const std::vector<TRmIndexEntry>& TRealMediaParser::IndexOf(int stream)
{
    // An empty result is kept as well, so the file is searched once for each stream.
    if (!indexes.contains(stream))
        indexes.emplace(stream, RmLoadIndex(context.Stream, headers.IndexPosition, stream));
    return indexes[stream];
}

// An index needn't list every key frame, so it only says where to look.
std::optional<int64_t> TRealMediaParser::IndexedBefore(int stream, Time target)
{
    const auto& index = IndexOf(stream);
    // Finds the first entry after the target and uses the one before it. With entries at 0, 5 and
    // 10 s, a target of 7 s gives 5 s. Behind the last entry the index can't tell what follows, so
    // it gives no hint.
    const auto behind = std::ranges::upper_bound(index, (target + zero) / millisecond, {}, &TRmIndexEntry::Stamp);
    if (behind == index.begin() || behind == index.end())
        return {};
    const auto packet = PacketAt(*RunOf(stream), behind[-1].Position);
    // The entry counts only if a packet really begins there and isn't later than the target.
    return packet && packet->Stamp - zero <= target ? std::optional(packet->Position) : std::nullopt;
}

std::optional<Time> TRealMediaParser::Seek(Time target, bool forward)
{
    const int pictureTrack = context.VideoQueue.StreamId, soundTrack = context.AudioQueue.StreamId;
    TRun* const pictureRun = RunOf(pictureTrack);
    TRun* const soundRun = RunOf(soundTrack);
    // At time 0 no hint is needed, so the index isn't loaded for the seek that ends Open.
    const auto near = [&](int stream, Time time) { return time > 0 ? IndexedBefore(stream, time) : std::nullopt; };
    place = {};
    if (pictureRun) {
        // In a shared run one place must serve both streams, so the sound is searched for along
        // with the pictures.
        const int soundWithIt = soundRun == pictureRun ? soundTrack : -1;
        place = pictureRun->Chain.Find(target, forward, pictureTrack, soundWithIt, near(pictureTrack, target));
        pictureRun->Next = place.Position;
        // A new collector, so that parts of a frame from before the jump aren't joined with those
        // after it.
        pictures = TRealVideoFrames(context.Video()->CodecId);
    }
    if (soundRun && soundRun != pictureRun) {
        // The sound follows the key picture that was found, so the pictures must be sought first.
        // For a target of 10 s, a key picture at 8 s starts the sound at 8 s. One at 12 s does so
        // at 12 s when seeking forward, but otherwise the sound starts at 10 s.
        const Time time = forward ? place.Key.value_or(target) : std::min(place.Key.value_or(target), target);
        soundRun->Next = soundRun->Chain.Find(time, false, -1, soundTrack, near(soundTrack, time)).Position;
    }
    // Makes TakeSound wait for a key packet again, and give the first packet its time even if it
    // repeats the last stamp.
    lastSound.reset();
    return place.Key;
}

// Taken from the index alone, so the list is empty for a file without one. Without pictures the
// stream is -1, which no index chunk has as its number.
std::vector<Time> TRealMediaParser::KeyFrames()
{
    std::vector<Time> times;
    for (const TRmIndexEntry& entry : IndexOf(context.VideoQueue.StreamId))
        times.push_back(entry.Stamp * millisecond - zero);
    return times;
}

} // namespace

std::unique_ptr<TDemuxParser> ProbeRealMediaParser(TDemuxContext& context)
{
    return context.Stream.ReadLE32() == FourCC(".RMF") ? std::make_unique<TRealMediaParser>(context) : nullptr;
}
