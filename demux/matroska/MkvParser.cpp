#include "demux/matroska/MkvParser.h"

#include "demux/matroska/MkvBlocks.h"
#include "demux/matroska/MkvCodecs.h"
#include "filterbase/streams/ASyncReaderStream.h"
#include "platform/filters/FfmpegVersions.h"
#include "platform/filters/MatroskaLength.h"
#include "platform/filters/Splitter.h"

#include <ranges>

namespace {

constexpr Time longestCueGap = 12 * second; // further from a cue, there may be key frames that aren't listed
constexpr Time soundSettles = second / 4;   // a decoder needs the frames before the one that is heard
constexpr Time longestLace = 2 * second;
constexpr Time disorder = second / 2; // tracks aren't strictly interleaved
constexpr Time always = INT64_MIN;

class TMkvParser : public TDemuxParser {
public:
    explicit TMkvParser(TDemuxContext& context)
        : context(context)
        , blocks(context.Stream, 0)
    {
    }

    bool Open() override;
    bool ReadPacket(TPacketQueue& hungry) override;
    std::optional<Time> Seek(Time target, bool forward) override;
    std::vector<Time> KeyFrames() override;
    bool QueueSubtitles(Time from, Time to) override;

private:
    struct TTrack {
        const TMkvTrack* Stated;
        TMkvFraming Framing;
        int64_t Delay; // in the file's timestamps
        std::optional<int64_t> LastTimestamp = {};
        bool IsReordered = false; // its times have been seen to go back
    };
    struct TKeyFrame {
        Time Start;
        int64_t Cluster;
    };

    void SetUpTracks();
    bool IsMedia(int track) const { return context.VideoTracks.contains(track) || context.AudioTracks.contains(track); }
    Time FindBeginning();
    Time FindEnd();
    void LookAtFirstPictures(int track);

    Time TimeOf(const TMkvCluster& cluster) const { return segment.TimeOf(cluster.Timestamp) - zero; }
    Time TimeOf(const TMkvBlock& block) const { return TimeOf(block.Track, block.Timestamp); }
    Time TimeOf(const TMkvCueEntry& cue) const { return TimeOf(cue.Track, cue.Timestamp); }
    Time TimeOf(int track, int64_t timestamp) const;
    TMkvBlockReader BlocksFrom(int64_t cluster) { return { context.Stream, cluster }; }
    TPacketQueue* QueueFor(const TMkvBlock& block);
    void QueueFrames(const TMkvBlock& block, TPacketQueue& queue);

    const std::vector<TMkvCueEntry>& Cues();
    std::vector<TKeyFrame> CuesOf(int track);
    bool IsEntry(const TMkvBlock& block, int track) const;
    void LearnClusters(Time until);
    std::optional<TKeyFrame> FindLastKeyFrame(int track, Time target);
    std::optional<TKeyFrame> KeyFrameBefore(int track, Time target);
    std::optional<TKeyFrame> KeyFrameAfter(int track, Time target);
    int64_t ClusterWithSound(const TKeyFrame& key, Time target);

    TDemuxContext& context;
    TMkvSegment segment;
    std::map<int, TTrack> tracks;
    Time zero = 0; // on the file's time line

    TMkvBlockReader blocks;
    std::optional<Time> awaitedKeyFrame; // after a seek; the pictures before it are left out
    Time soundFrom = always;

    std::optional<std::vector<TMkvCueEntry>> cues;
    std::map<Time, int64_t> clusters; // those that are known, by their times
};

// ---- opening --------------------------------------------------------------------------------------

bool TMkvParser::Open()
{
    auto read = ReadMkvSegment(context.Stream);
    if (!read)
        return false;
    segment = std::move(*read);
    context.Duration = Time(std::min(segment.Duration * double(segment.TimestampScale) / 100, 1e16));
    SetUpTracks();
    if (!segment.Tracks.empty()) // the stated length includes it
        context.Duration -= segment.TimeOf(std::ranges::max(std::views::values(tracks), {}, &TTrack::Delay).Delay);
    if (context.Duration <= 0 || context.Duration >= unendedSubtitle)
        throw EHandOver("no length is stated");

    zero = FindBeginning();
    if (zero > second / 10) // some writers count the length from 0, others from the first block
        context.Duration = FindEnd();
    context.Duration -= std::min<Time>(zero, 0);
    if (context.VideoQueue.StreamId >= 0)
        LookAtFirstPictures(context.VideoQueue.StreamId);
    context.Fonts = std::move(segment.Fonts);
    context.Chapters = std::move(segment.Chapters);
    for (TDemuxChapter& chapter : context.Chapters)
        chapter.Start = std::max<Time>(chapter.Start - zero, 0);
    blocks = BlocksFrom(segment.FirstCluster);
    return true;
}

void TMkvParser::SetUpTracks()
{
    for (const TMkvTrack& track : segment.Tracks) {
        if (tracks.contains(track.Number))
            throw EHandOver(QString("two tracks have the number %1").arg(track.Number));
        const int64_t delay = std::llround(double(track.CodecDelay) / double(segment.TimestampScale));
        tracks[track.Number] = { &track, SetUpMkvTrack(context, track), delay };
    }
    context.ChooseTracks();
}

Time TMkvParser::TimeOf(int track, int64_t timestamp) const
{
    const auto known = tracks.find(track);
    return segment.TimeOf(timestamp - (known == tracks.end() ? 0 : known->second.Delay)) - zero;
}

// The earliest of the tracks' first blocks.
Time TMkvParser::FindBeginning()
{
    constexpr int mostBlocks = 200;
    const size_t all = context.VideoTracks.size() + context.AudioTracks.size();
    std::set<int> seen;
    std::optional<Time> earliest;
    TMkvBlockReader reader = BlocksFrom(segment.FirstCluster);
    for (int i = 0; i < mostBlocks && seen.size() < all; i++) {
        const auto block = reader.NextBlock();
        if (!block || (earliest && TimeOf(*block) > *earliest + disorder))
            break;
        if (IsMedia(block->Track) && seen.insert(block->Track).second) {
            const bool isDelayBefore = matroskaBeginsBehindDelay || context.FollowsAnother;
            const Time start = isDelayBefore ? segment.TimeOf(block->Timestamp) : TimeOf(*block);
            earliest = std::min(earliest.value_or(INT64_MAX), start);
        }
    }
    if (!earliest)
        throw EHandOver("no picture or sound in the first clusters");
    return *earliest;
}

// The first pictures tell whether the writer marks key frames at all, and the rate where it states none.
void TMkvParser::LookAtFirstPictures(int track)
{
    constexpr int mostBlocks = 400;
    constexpr size_t measured = 24, reordered = 8; // between the last ones some are yet to come
    const bool hasRate = tracks.at(track).Stated->DefaultDuration >= 100;
    std::vector<Time> times;
    TMkvBlockReader reader = BlocksFrom(segment.FirstCluster);
    for (int i = 0; i < mostBlocks && times.size() < (hasRate ? 1 : measured + 1 + reordered); i++) {
        const auto block = reader.NextBlock();
        if (!block)
            break;
        if (block->Track != track)
            continue;
        if (times.empty() && !block->IsKey)
            throw EHandOver("the first picture is not marked as a key frame");
        times.push_back(TimeOf(*block));
    }
    std::ranges::sort(times);
    if (const size_t steps = std::min(times.size() - 1, measured); times.size() > 1 && times[steps] > times[0])
        context.VideoTracks[track].FrameDuration = (times[steps] - times[0]) / Time(steps);
}

// The stated length can be read in two ways: the last blocks show which one is right.
Time TMkvParser::FindEnd()
{
    const Time fromZero = context.Duration - zero;
    if (fromZero <= 0 || Cues().empty())
        return context.Duration;
    Time last = 0;
    for (TMkvBlockReader reader = BlocksFrom(Cues().back().Cluster); const auto block = reader.NextBlock();) {
        last = std::max(last, TimeOf(*block));
        if (last > fromZero)
            return context.Duration;
    }
    return fromZero;
}

// ---- reading --------------------------------------------------------------------------------------

bool TMkvParser::ReadPacket(TPacketQueue&)
{
    const auto block = blocks.NextBlock();
    if (!block)
        return false;
    if (TPacketQueue* queue = QueueFor(*block))
        QueueFrames(*block, *queue);
    return true;
}

TPacketQueue* TMkvParser::QueueFor(const TMkvBlock& block)
{
    const Time start = TimeOf(block);
    if (block.Track == context.VideoQueue.StreamId) {
        if (awaitedKeyFrame && block.IsKey && start >= *awaitedKeyFrame)
            awaitedKeyFrame.reset();
        return awaitedKeyFrame ? nullptr : &context.VideoQueue;
    }
    if (block.Track == context.AudioQueue.StreamId)
        return start < soundFrom ? nullptr : &context.AudioQueue;
    return context.SubtitleTracks.contains(block.Track) ? &context.SubtitleQueue : nullptr;
}

void TMkvParser::QueueFrames(const TMkvBlock& block, TPacketQueue& queue)
{
    constexpr int64_t longestFrame = int64_t(1) << 50; // ns
    TTrack& track = tracks.at(block.Track);
    const bool isSound = &queue == &context.AudioQueue, isFirst = !track.LastTimestamp && soundFrom == always;
    track.IsReordered |= std::exchange(track.LastTimestamp, block.Timestamp) > block.Timestamp;
    std::vector<QByteArray> frames = blocks.ReadFrames(block);
    const auto count = int64_t(frames.size());
    const Time usual = std::min(track.Stated->DefaultDuration, longestFrame) / 100;
    int64_t unpacked = 0; // a few bytes may stand for a thousand times as many, in each frame of a lace
    for (int64_t i = 0; i < count && unpacked <= TByteReader::largestBlock; i++) {
        TDemuxPacket packet;
        packet.Data = std::move(frames[size_t(i)]);
        if (!track.Stated->Decode(packet.Data, TMkvContentEncoding::Frames) || packet.Data.isEmpty())
            continue;
        unpacked += packet.Data.size();
        track.Framing.Restore(packet.Data);
        packet.Duration = block.Duration ? segment.TimeOf(block.Duration) / count : usual;
        // Laced frames of sound may differ in length. Then they just follow each other.
        if (const Time step = isSound ? usual : packet.Duration; i == 0 || step > 0)
            (track.Framing.HasDecodingTimes ? packet.DecodeTime : packet.Start) = TimeOf(block) + i * step;
        // Writers that take over a bare stream stamp its pictures in the order of decoding. Only the decoder can tell.
        if (&queue == &context.VideoQueue && packet.Start && !track.IsReordered)
            packet.DecodeTime = packet.Start;
        // The delay of Vorbis is its first packet, of which a decoder makes nothing. A film that was cut in two states
        // the delay of its first part in the second, too.
        if (matroskaBeginsBehindDelay && !context.FollowsAnother && isSound && isFirst && i == 0
            && track.Stated->CodecId != "A_VORBIS")
            packet.CutAtStart = track.Stated->CodecDelay / 100;
        if (isSound && i + 1 == count)
            packet.CutAtEnd = std::max<int64_t>(block.DiscardPadding, 0) / 100;
        packet.IsKey = &queue != &context.VideoQueue || (block.IsKey && i == 0);
        packet.Track = block.Track;
        packet.Position = block.DataStart;
        queue.Push(std::move(packet));
    }
}

// ---- seeking --------------------------------------------------------------------------------------

const std::vector<TMkvCueEntry>& TMkvParser::Cues()
{
    if (!cues) {
        cues = ReadMkvCues(context.Stream, segment);
        clusters.emplace(always, segment.FirstCluster);
        for (const TMkvCueEntry& cue : *cues) {
            if (IsMedia(cue.Track))
                clusters.emplace_hint(clusters.end(), TimeOf(cue), cue.Cluster);
        }
    }
    return *cues;
}

std::vector<TMkvParser::TKeyFrame> TMkvParser::CuesOf(int track)
{
    std::vector<TKeyFrame> keys;
    for (const TMkvCueEntry& cue : Cues()) {
        if (cue.Track == track)
            keys.push_back({ TimeOf(cue), cue.Cluster });
    }
    return keys;
}

bool TMkvParser::IsEntry(const TMkvBlock& block, int track) const
{
    return block.Track == track && (block.IsKey || track == context.AudioQueue.StreamId);
}

// Hops from head to head, from the last one that is known.
void TMkvParser::LearnClusters(Time until)
{
    TMkvBlockReader reader = BlocksFrom(std::prev(clusters.upper_bound(until))->second);
    while (const auto cluster = reader.NextCluster()) {
        clusters.emplace(TimeOf(*cluster), cluster->Position);
        if (TimeOf(*cluster) > until)
            break;
    }
}

// Without the help of a cue: looks through the clusters, from the target backwards.
std::optional<TMkvParser::TKeyFrame> TMkvParser::FindLastKeyFrame(int track, Time target)
{
    LearnClusters(target);
    std::optional<TKeyFrame> found;
    int64_t searched = INT64_MAX; // from there on
    for (auto known = clusters.upper_bound(target); !found && known != clusters.begin();) {
        const int64_t cluster = (--known)->second;
        if (cluster >= searched)
            continue;
        for (TMkvBlockReader reader = BlocksFrom(cluster); const auto block = reader.NextBlock();) {
            const Time start = TimeOf(*block);
            if (block->Cluster >= searched || start > target + disorder)
                break;
            if (IsEntry(*block, track) && start <= target)
                found = { start, block->Cluster };
        }
        searched = cluster;
    }
    return found;
}

std::optional<TMkvParser::TKeyFrame> TMkvParser::KeyFrameBefore(int track, Time target)
{
    const std::vector<TKeyFrame> listed = CuesOf(track);
    const auto behind = std::ranges::upper_bound(listed, target, {}, &TKeyFrame::Start);
    if (behind == listed.begin() || target - behind[-1].Start > longestCueGap)
        return FindLastKeyFrame(track, target);

    // An index may be out of date, and only the block is to be believed.
    for (TMkvBlockReader reader = BlocksFrom(behind[-1].Cluster); const auto block = reader.NextBlock();) {
        const Time start = TimeOf(*block);
        if (start > target + disorder)
            break;
        if (IsEntry(*block, track) && start >= behind[-1].Start && start <= target)
            return TKeyFrame { start, block->Cluster };
    }
    return FindLastKeyFrame(track, target);
}

std::optional<TMkvParser::TKeyFrame> TMkvParser::KeyFrameAfter(int track, Time target)
{
    const std::vector<TKeyFrame> listed = CuesOf(track);
    const auto next = std::ranges::lower_bound(listed, target, {}, &TKeyFrame::Start);
    if (next != listed.end() && next->Start - target <= longestCueGap) {
        if (const auto key = KeyFrameBefore(track, next->Start); key && key->Start >= target) // else it is damaged
            return key;
    }

    LearnClusters(target);
    TMkvBlockReader reader = BlocksFrom(std::prev(clusters.upper_bound(target - disorder))->second);
    while (const auto block = reader.NextBlock()) {
        if (IsEntry(*block, track) && TimeOf(*block) >= target)
            return TKeyFrame { TimeOf(*block), block->Cluster };
    }
    return KeyFrameBefore(track, target);
}

// The sound that is heard with a key frame may be part of a lace in the cluster before.
int64_t TMkvParser::ClusterWithSound(const TKeyFrame& key, Time target)
{
    if (context.AudioQueue.StreamId < 0 || target - key.Start > longestLace)
        return key.Cluster;
    for (TMkvBlockReader reader = BlocksFrom(key.Cluster); const auto block = reader.NextBlock();) {
        const Time start = TimeOf(*block);
        const bool isSound = block->Track == context.AudioQueue.StreamId;
        if (isSound && start <= target)
            return key.Cluster;
        if (isSound || start > target + disorder)
            break;
    }
    LearnClusters(key.Start - disorder);
    return std::min(key.Cluster, std::prev(clusters.upper_bound(key.Start - disorder))->second);
}

std::optional<Time> TMkvParser::Seek(Time target, bool forward)
{
    const int video = context.VideoQueue.StreamId, audio = context.AudioQueue.StreamId;
    blocks = BlocksFrom(segment.FirstCluster);
    awaitedKeyFrame.reset();
    soundFrom = always;
    for (auto& [number, track] : tracks)
        track.LastTimestamp.reset();
    if (target == 0 || (video < 0 && audio < 0))
        return 0;

    if (video < 0) {
        if (const auto key = target > soundSettles ? KeyFrameBefore(audio, target - soundSettles) : std::nullopt) {
            blocks = BlocksFrom(key->Cluster);
            soundFrom = key->Start;
        }
        return target;
    }
    const auto key = forward ? KeyFrameAfter(video, target) : KeyFrameBefore(video, target);
    if (!key)
        return KeyFrameAfter(video, 0).value_or(TKeyFrame {}).Start;
    blocks = BlocksFrom(ClusterWithSound(*key, forward ? key->Start : target));
    awaitedKeyFrame = key->Start;
    soundFrom = key->Start - longestLace;
    return key->Start;
}

std::vector<Time> TMkvParser::KeyFrames()
{
    std::vector<Time> times;
    for (const TKeyFrame& key : CuesOf(context.VideoQueue.StreamId)) {
        if (times.empty() || key.Start > times.back())
            times.push_back(std::max<Time>(key.Start, 0));
    }
    return times;
}

bool TMkvParser::QueueSubtitles(Time from, Time to)
{
    bool areListed = context.SubtitleTracks.empty();
    std::set<int64_t> queued;
    for (const TMkvCueEntry& cue : Cues()) {
        if (!context.SubtitleTracks.contains(cue.Track))
            continue;
        areListed = true;
        const Time start = TimeOf(cue), end = start + segment.TimeOf(cue.Duration);
        if (start > to || (start < from && end < to))
            continue;
        TMkvBlockReader reader = BlocksFrom(cue.Cluster);
        reader.NextCluster();
        reader.SkipInCluster(cue.RelativePosition);
        // Lines that begin together may have one cue for all.
        bool isFound = false;
        for (std::optional<TMkvBlock> block; (block = reader.NextBlock()) && block->Cluster == cue.Cluster;) {
            if (isFound && block->Timestamp != cue.Timestamp)
                break;
            if (block->Track != cue.Track || block->Timestamp != cue.Timestamp)
                continue;
            isFound = true;
            if (queued.insert(block->DataStart).second)
                QueueFrames(*block, context.SubtitleQueue);
        }
    }
    return areListed;
}

std::vector<LongSubtitle> LongSubtitlesOf(
    std::shared_ptr<IAsyncReader> reader, const TMkvSegment& segment, Time longerThan)
{
    std::vector<LongSubtitle> lines;
    try {
        TASyncReaderStream bytes(std::move(reader));
        TByteReader stream(bytes);
        for (const TMkvCueEntry& cue : ReadMkvCues(stream, segment)) {
            const Time start = segment.TimeOf(cue.Timestamp), length = segment.TimeOf(cue.Duration);
            if (length > longerThan)
                lines.push_back({ start, start + length });
        }
    } catch (const std::exception&) {
        // Only lines that began shortly before a place are found then.
    }
    return lines;
}

} // namespace

MatroskaNames NamesOfMkv(std::shared_ptr<IAsyncReader> reader)
{
    TASyncReaderStream bytes(reader);
    TByteReader stream(bytes);
    const TMkvSegment segment = ReadMkvNames(stream);
    MatroskaNames names;
    for (const TMkvTrack& track : segment.Tracks) {
        names.languages += QString::fromLatin1(track.Language == "und" ? QByteArray() : track.Language);
        names.codecs += track.CodecId;
    }
    for (const TDemuxChapter& chapter : segment.Chapters)
        names.chapters.push_back({ chapter.Start, chapter.Name });
    std::ranges::stable_sort(names.chapters, {}, &Chapter::start);
    names.longSubtitles = [reader = std::move(reader), segment](
                              Time longerThan) { return LongSubtitlesOf(reader, segment, longerThan); };
    return names;
}

std::unique_ptr<TDemuxParser> ProbeMkvParser(TDemuxContext& context)
{
    return PeekBE32(context.Stream.Peek(4)) == ebmlHeaderId ? std::make_unique<TMkvParser>(context) : nullptr;
}
