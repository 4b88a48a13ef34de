/*
 * Drives a parser through a whole session on the given bytes, with no check of what comes out.
 * After a successful opening it reads about 20,000 packets for pictures and as many for sound,
 * then seeks about and reads a few after each seek. Opening must come first. Later steps change
 * StreamId in the queues, and so decide which tracks the following reads ask for.
 */
#include "tests/demux/Exercise.h"

namespace {

// Tables can describe many more packets than a file has bytes, so the end needn't be reached.
constexpr int64_t mostPackets = 20'000, mostBytes = 32 << 20;

int64_t Read(TDemuxContext& file, int64_t wanted)
{
    int64_t packets = 0, bytes = 0;
    for (TPacketQueue* hungry : { &file.VideoQueue, &file.AudioQueue }) {
        // Sound gets its own share of packets after the pictures, while the limit on bytes holds
        // for both together.
        const int64_t enough = packets + wanted;
        while (hungry->StreamId >= 0 && packets < enough && bytes < mostBytes && file.NextPacket(*hungry)) {
            packets++;
            for (TPacketQueue* queue : { &file.VideoQueue, &file.AudioQueue, &file.SubtitleQueue }) {
                // Emptying all three queues each time keeps packets of the other tracks from
                // piling up in memory.
                for (; !queue->IsEmpty(); packets++)
                    bytes += queue->Take().Data.size();
            }
        }
    }
    return packets;
}

} // namespace

int64_t ExerciseParser(TParserProbe probe, const QByteArray& bytes)
{
    TDemuxContext file(std::make_unique<TMemorySource>(bytes));
    try {
        if (!file.Open(probe))
            return 0;
    } catch (const EHandOver&) {
        // A parser may decline a file by this exception, so that counts as no packets and not as a
        // failure.
        return 0;
    }
    int64_t packets = Read(file, mostPackets);
    // The targets below are fractions of the length, so without one there is nowhere to seek.
    if (file.Duration <= 0)
        return packets;

    const auto seek = [&](Time target, bool forward) {
        file.Seek(target, forward);
        packets += Read(file, 8);
    };
    file.Parser().KeyFrames();
    file.Parser().QueueSubtitles(0, file.Duration / 2);
    seek(file.Duration / 2, false);
    seek(file.Duration / 3, true);
    seek(file.Duration, false);
    if (!file.AudioTracks.empty())
        file.AudioQueue.StreamId = file.AudioTracks.rbegin()->first;
    if (!file.VideoTracks.empty())
        file.VideoQueue.StreamId = file.VideoTracks.rbegin()->first;
    seek(0, false);
    if (file.Audio()) { // as when nobody takes the pictures
        file.VideoQueue.StreamId = -1;
        seek(file.Duration / 4, false);
    }
    return packets;
}
