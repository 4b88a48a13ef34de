#include "platform/filters/FlvFilm.h"

#include "platform/filters/OpenedFilm.h"

#include <QtEndian>

#include <array>

namespace {

constexpr int64_t headSize = 11, sizeAfter = 4;
constexpr uint8_t soundTag = 8, pictureTag = 9, scriptTag = 18;

struct FlvTag {
    int64_t At = 0, End = 0; // in bytes
    int64_t Time = 0;        // in milliseconds
    uint8_t Kind = 0;
    bool IsKey = false;
};

// Neither what only prepares a decoder, nor the mark of the end.
bool IsKeyFrame(const uint8_t* content)
{
    constexpr uint8_t hasNewHeader = 0x80, h264 = 7, hevc = 12, frame = 1, frameWithoutDelay = 3;
    const uint8_t codec = content[0] & 0xF;
    const uint8_t kind = content[0] & hasNewHeader ? codec : codec == h264 || codec == hevc ? content[1] : frame;
    return (content[0] >> 4 & 7) == 1 && (kind == frame || kind == frameWithoutDelay);
}

// "Video File Format Specification", version 10: kind, size, time, its highest byte, three zeros; then the content, and
// the size of all that.
class FlvTagReader {
public:
    explicit FlvTagReader(IAsyncReader& reader)
        : reader(reader)
    {
        int64_t available = 0;
        (void)reader.Length(length, available);
    }

    int64_t Length() const { return length; }

    // The first whole one from there on.
    std::optional<FlvTag> Next(int64_t from)
    {
        constexpr int64_t furthest = 64 << 20;
        for (int64_t at = from; at < std::min(length, from + furthest) && mistakes < 1000; at++) {
            const uint8_t* head = Bytes(at, headSize + 2);
            if (!head)
                return {};
            if ((head[0] != soundTag && head[0] != pictureTag && head[0] != scriptTag) || head[8] || head[9]
                || head[10])
                continue;
            const int64_t size = headSize + (head[1] << 16 | head[2] << 8 | head[3]);
            const int64_t time = int64_t(head[7]) << 24 | head[4] << 16 | head[5] << 8 | head[6];
            const FlvTag tag { at, at + size + sizeAfter, time, head[0],
                head[0] == soundTag || IsKeyFrame(head + headSize) };
            const uint8_t* after = Bytes(at + size, sizeAfter);
            if (after && qFromBigEndian<uint32_t>(after) == size)
                return tag;
            mistakes++;
        }
        return {};
    }

private:
    const uint8_t* Bytes(int64_t at, int64_t count)
    {
        if (at < start || at + count > start + int64_t(filled)) {
            start = at;
            if (Failed(reader.SyncRead(at, std::as_writable_bytes(std::span(block)), filled)))
                filled = 0;
        }
        return count <= start + int64_t(filled) - at ? &block[size_t(at - start)] : nullptr;
    }

    IAsyncReader& reader;
    int64_t length = 0;
    int mistakes = 0; // a damaged file may consist of what looks like a tag
    std::array<uint8_t, 16 * 1024> block {};
    int64_t start = 0;
    size_t filled = 0;
};

std::optional<int64_t> LastFlvTime(IAsyncReader& reader)
{
    constexpr int64_t first = 1 << 20, most = 64 << 20;
    FlvTagReader tags(reader);
    for (int64_t size = first; size <= most; size *= 4) {
        std::optional<int64_t> last;
        for (auto tag = tags.Next(std::max<int64_t>(tags.Length() - size, 0)); tag; tag = tags.Next(tag->End))
            last = std::max(last.value_or(0), tag->Time);
        if (last || size >= tags.Length())
            return last;
    }
    return {};
}

} // namespace

FlvFilm::FlvFilm(std::unique_ptr<OpenedFilm> film)
    : Container(std::move(film))
{
    const int64_t start = std::max<int64_t>(context->start_time, 0);
    const bool isStated = context->duration != AV_NOPTS_VALUE && context->duration > 0;
    if (isStated && start < AV_TIME_BASE)
        return;
    const auto last = LastFlvTime(*source->Reader);
    const int64_t end = av_rescale_q(last.value_or(0), { 1, 1000 }, { 1, AV_TIME_BASE });
    if (isStated) { // who tunes in to a broadcast gets its clock, and libavformat takes the last time for the length
        if (std::abs(context->duration - end) < AV_TIME_BASE)
            context->duration = end - start;
        return;
    }
    breaksOff = last && *last > 0; // else nobody can go further than it was read, and that much is listed
    if (breaksOff)
        context->duration = end - start;
}

bool FlvFilm::Jump(Time position, KeyFrame which)
{
    if (!breaksOff)
        return Container::Jump(position, which);
    AVStream* const stream = context->streams[mainStream];
    const int64_t time = av_rescale_q(position + StartTime(), graphTime, stream->time_base);
    const AVIndexEntry* last = avformat_index_get_entry(stream, avformat_index_get_entries_count(stream) - 1);
    hasGaps |= !last || last->timestamp < time;
    if (hasGaps)
        ListKeyFramesAround(time);
    return Container::Jump(position, which);
}

// The last one up to that time, and the next: libavformat goes to what is listed.
void FlvFilm::ListKeyFramesAround(int64_t time)
{
    constexpr int64_t nearEnough = 256 * 1024;
    AVStream* const stream = context->streams[mainStream];
    const uint8_t kind = stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO ? pictureTag : soundTag;
    FlvTagReader tags(*source->Reader);
    int64_t before = 0, behind = tags.Length();
    while (behind - before > nearEnough) {
        const int64_t middle = before + (behind - before) / 2;
        const auto tag = tags.Next(middle);
        (tag && tag->Time <= time ? before : behind) = middle;
    }

    const auto list = [&](const FlvTag& tag) {
        av_add_index_entry(stream, tag.At, tag.Time, int(tag.End - tag.At), 0, AVINDEX_KEYFRAME);
    };
    // From ever further back, as far as the key frame before it is.
    for (int64_t back = nearEnough;; back *= 4) {
        const int64_t from = std::max<int64_t>(before - back, 0);
        std::optional<FlvTag> found;
        for (auto tag = tags.Next(from); tag; tag = tags.Next(tag->End)) {
            if (tag->Kind != kind || !tag->IsKey)
                continue;
            if (tag->Time > time) {
                if (found || from == 0)
                    list(*tag);
                break;
            }
            found = tag;
        }
        if (found)
            list(*found);
        if (found || from == 0)
            return;
    }
}
