#include "capture/recording/ShownTimes.h"

std::vector<TCodedPicture> TShownTimes::Add(TCodedPicture picture)
{
    const AVPacket& packet = *picture.Packet;
    const bool isTimed = packet.pts != AV_NOPTS_VALUE || packet.dts == AV_NOPTS_VALUE;
    std::vector<TCodedPicture> known;
    if (!isTimed && !held.empty() && packet.dts <= held.back().Packet->dts) {
        held.clear(); // the film has gone back: they come again, and get the same times
        isReordered &= packet.dts > first;
    }
    if (!isTimed) {
        first = std::min(first, packet.dts);
        known = TimedBy(packet.dts);
    }
    isReordered |= isTimed && !held.empty();
    (isTimed && held.empty() ? known : held).push_back(std::move(picture));
    return known;
}

std::vector<TCodedPicture> TShownTimes::Finish()
{
    constexpr Time atLeast = millisecond;
    if (held.empty())
        return {};
    const AVPacket& last = *held.back().Packet;
    return TimedBy(last.dts + std::max<Time>(last.duration, atLeast));
}

std::vector<TCodedPicture> TShownTimes::TimedBy(int64_t nextPlace)
{
    if (!held.empty())
        held.front().Packet->pts = isReordered ? nextPlace : held.front().Packet->dts;
    return std::exchange(held, {});
}
