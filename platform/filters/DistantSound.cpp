#include "platform/filters/DistantSound.h"

#include "platform/filters/OpenedFilm.h"
#include "platform/filters/SplitterBase.h"

#include <QtEndian>

#include <algorithm>

bool CanCount(int64_t from, int64_t to, int64_t read, int64_t ahead)
{
    constexpr int64_t soonHere = 64 * 1024; // some seconds of sound
    return ahead == INT64_MAX || to - from < soonHere || (from > read - soonHere && to - read < ahead);
}

double ShareOfBytes(const QByteArray& table, double share)
{
    const int row = std::clamp(int(share * 100), 0, 99);
    if (row >= table.size())
        return share;
    const double from = uint8_t(table[row]), to = row + 1 < table.size() ? uint8_t(table[row + 1]) : 256;
    return (from + (to - from) * (share * 100 - row)) / 256;
}

// In the frame before the first that sounds. http://gabriel.mp3-tech.org/mp3infotag.html
static QByteArray TableBefore(int64_t soundStart, AVIOContext& file)
{
    constexpr int64_t longestFrame = 1441;
    QByteArray frame(qsizetype(std::min(soundStart, longestFrame)), '\0');
    avio_seek(&file, soundStart - frame.size(), SEEK_SET);
    frame.truncate(std::max(avio_read(&file, reinterpret_cast<uint8_t*>(frame.data()), int(frame.size())), 0));
    const qsizetype mark = frame.lastIndexOf("Xing");
    if (mark < 0 || frame.size() < mark + 8)
        return {};
    const uint32_t has = qFromBigEndian<uint32_t>(frame.constData() + mark + 4);
    return has & 4 ? frame.mid(mark + 8 + (has & 1 ? 4 : 0) + (has & 2 ? 4 : 0), 100) : QByteArray();
}

bool DistantSound::Jump(Time position, KeyFrame which)
{
    AVStream* const stream = context->streams[mainStream];
    AVIOContext& file = *context->pb;
    const int64_t time =
        av_rescale_q_rnd(position + StartTime(), graphTime, stream->time_base, AV_ROUND_DOWN); // not behind the place
    // What is read is listed. A cover comes before the sound.
    for (unsigned i = 0; i < context->nb_streams && !avformat_index_get_entries_count(stream); i++)
        (void)ReadNext();
    const AVIndexEntry* const first = avformat_index_get_entry(stream, 0);
    const AVIndexEntry* const counted = avformat_index_get_entry_from_timestamp(stream, time, AVSEEK_FLAG_BACKWARD);
    if (first && counted && Duration() > 0) {
        const int64_t start = first->pos, length = avio_size(&file) - start;
        const double share = std::clamp(double(position) / double(Duration()), 0.0, 1.0);
        const int64_t about = start + int64_t(share * double(length));
        if (!CanCount(counted->pos, about, avio_tell(&file), ReadyAhead(*source->Reader))) {
            if (!table)
                table = source->Is("mp3") ? TableBefore(start, file) : QByteArray();
            const int64_t byte = start + int64_t(ShareOfBytes(*table, share) * double(length));
            av_add_index_entry(stream, byte, time, 0, 0, AVINDEX_KEYFRAME); // libavformat begins to count there
        }
    }
    return Container::Jump(position, which);
}
