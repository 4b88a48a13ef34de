#include "demux/SampleIndex.h"

namespace {

constexpr Time soundSettles = second / 4; // a decoder needs the frames before the one that is heard
constexpr Time mostAhead = second;

} // namespace

Time TSampleIndex::Length(int64_t units) const
{
    const int64_t most = INT64_MAX / Scale;
    return TimeOfUnits(std::clamp(units, -most, most) * Scale, Rate);
}

Time TSampleIndex::End() const
{
    int64_t end = INT64_MIN;
    for (const TIndexedSample& sample : Samples)
        end = std::max(end, sample.Start + sample.Duration);
    return Samples.empty() ? 0 : Offset + Length(std::min(end, SoundEnd));
}

void TSampleIndex::SeekTo(Time target)
{
    const auto behind =
        std::ranges::partition_point(Samples, [&](const TIndexedSample& sample) { return StartOf(sample) <= target; });
    Next = size_t(std::max<ptrdiff_t>(behind - Samples.begin() - 1, 0));
}

bool TIndexedParser::IsInFile(const TIndexedSample& sample) const
{
    return context.Stream.Size() < 0 || sample.Position < context.Stream.Size();
}

TDemuxPacket TIndexedParser::PacketOf(int track, const TIndexedSample& sample) const
{
    const TSampleIndex& index = indexes.at(track);
    const int64_t end = sample.Start + sample.Duration;
    TDemuxPacket packet;
    packet.Start = index.StartOf(sample);
    packet.Duration = index.Length(sample.Duration);
    packet.CutAtEnd = index.Length(end - std::min(end, index.SoundEnd));
    packet.IsKey = sample.IsKey;
    packet.Track = track;
    packet.Position = sample.Position;
    return packet;
}

TSampleIndex* TIndexedParser::UnreadOf(const TPacketQueue& queue)
{
    const auto found = indexes.find(queue.StreamId);
    if (found == indexes.end())
        return nullptr;
    TSampleIndex& index = found->second;
    return index.Next < index.Samples.size() && IsInFile(index.Samples[index.Next]) ? &index : nullptr;
}

// In the order of the file, which spares the disk, as long as that is about the order of time.
bool TIndexedParser::ReadPacket(TPacketQueue& hungry)
{
    const bool wantsSound =
        &hungry == &context.AudioQueue || (&hungry == &context.SubtitleQueue && !UnreadOf(context.VideoQueue));
    TPacketQueue* queue = wantsSound ? &context.AudioQueue : &context.VideoQueue;
    TPacketQueue* const otherQueue = wantsSound ? &context.VideoQueue : &context.AudioQueue;
    TSampleIndex* index = UnreadOf(*queue);
    if (!index)
        return false;
    if (TSampleIndex* other = UnreadOf(*otherQueue)) {
        const TIndexedSample &wanted = index->Samples[index->Next], &near = other->Samples[other->Next];
        if (near.Position < wanted.Position && std::abs(other->StartOf(near) - index->StartOf(wanted)) < mostAhead) {
            index = other;
            queue = otherQueue;
        }
    }
    const TIndexedSample& sample = index->Samples[index->Next++];
    TDemuxPacket packet = PacketOf(queue->StreamId, sample);
    ReadSample(sample, packet);
    if (!packet.Data.isEmpty() && !context.Stream.HasRunOut()) // else the file ends within it, and may grow
        queue->Push(std::move(packet));
    return true;
}

Time TIndexedParser::LastArrived() const
{
    const int64_t arrived = context.Source().Arrived();
    Time last = INT64_MAX;
    for (const TPacketQueue* queue : { &context.VideoQueue, &context.AudioQueue }) {
        const auto found = indexes.find(queue->StreamId);
        if (found == indexes.end())
            continue;
        const auto& [track, index] = *found;
        const auto missing = std::ranges::partition_point(
            index.Samples, [&](const TIndexedSample& sample) { return sample.Position + sample.Size <= arrived; });
        if (missing != index.Samples.end())
            last = missing == index.Samples.begin() ? 0 : std::min(last, index.StartOf(*std::prev(missing)));
    }
    return std::max<Time>(last, 0);
}

std::optional<Time> TIndexedParser::SeekPictures(TSampleIndex& index, Time target, bool forward) const
{
    const int64_t arrived = context.Source().Arrived();
    const auto isKey = [&](const TIndexedSample& sample) {
        return sample.IsKey && IsInFile(sample) && sample.Position < arrived;
    };
    std::optional<Time> reached;
    for (const TIndexedSample& sample : index.Samples) {
        if (!isKey(sample))
            continue;
        const Time start = index.StartOf(sample);
        if (start > target && reached && !forward)
            break;
        reached = start;
        index.Next = size_t(&sample - index.Samples.data());
        if (start >= target)
            break;
    }
    return reached;
}

std::optional<Time> TIndexedParser::Seek(Time target, bool forward)
{
    const Time last = LastArrived();
    context.HasCome = target <= last;
    target = std::min(target, last);
    for (auto& [track, index] : indexes)
        index.Next = 0;
    std::optional<Time> reached = target;
    if (const auto pictures = indexes.find(context.VideoQueue.StreamId); pictures != indexes.end()) {
        reached = SeekPictures(pictures->second, target, forward && target > 0);
        if (target == 0)
            pictures->second.Next = 0;
    }
    // The film may go on from the key frame instead of the target, so sound begins with the earlier of the two.
    const Time soundFrom = (forward ? reached : std::min(reached, std::optional(target))).value_or(target);
    if (const auto sound = indexes.find(context.AudioQueue.StreamId); sound != indexes.end() && target > 0)
        sound->second.SeekTo(soundFrom - soundSettles);
    return reached;
}

std::vector<Time> TIndexedParser::KeyFrames()
{
    std::vector<Time> times;
    const auto pictures = indexes.find(context.VideoQueue.StreamId);
    if (pictures == indexes.end())
        return times;
    for (const TIndexedSample& sample : pictures->second.Samples) {
        if (!sample.IsKey)
            continue;
        if (const Time start = std::max<Time>(pictures->second.StartOf(sample), 0);
            times.empty() || start > times.back())
            times.push_back(start);
    }
    return times;
}
