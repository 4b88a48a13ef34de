#include "platform/filters/ArrivingFilm.h"

#include "platform/filters/OpenedFilm.h"

PacketPtr ArrivingFilm::Read()
{
    if (ready.empty() && context->pb->seekable)
        source->LookAround(false);
    return Container::Read();
}

int ArrivingFilm::ReadPacket(AVPacket& packet)
{
    const int error = Container::ReadPacket(packet);
    return error >= 0 && source->IsCutOff() ? AVERROR_EOF : error;
}

void ArrivingFilm::ForgetRead()
{
    Container::ForgetRead();
    source->LookAround(true);
}

// Where only what was read is listed, the last key frame may lie far ahead. What is passed over here needs no decoder.
Time ArrivingFilm::SkimTo(Time position, Time from)
{
    constexpr int64_t nearItsEnd = 64 * 1024;
    const int64_t end = source->Visible - nearItsEnd;
    source->LookAround(false);
    std::deque<PacketPtr> packets = std::exchange(ready, {});
    Time front = from;
    while (front <= position && avio_tell(context->pb) < end) {
        PacketPtr packet = ReadNext();
        if (!packet)
            break;
        const bool isMain = packet->stream_index == mainStream;
        const Time time = TimeOf(*packet);
        if (isMain && time <= position && packet->flags & AV_PKT_FLAG_KEY) {
            packets.clear();
            from = time;
        }
        if (isMain)
            front = std::max(front, time);
        packets.push_back(std::move(packet));
    }
    hasCome = front + second > position;
    ready = std::move(packets);
    return from;
}
