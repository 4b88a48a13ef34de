#include "platform/filters/TimeCheck.h"

#include <algorithm>

namespace {

constexpr Time farAhead = second; // no stream pauses for so long without a reason
constexpr Time longestDamage = 10 * second;
constexpr int mostReordered = 16;    // pictures may follow one that is shown after them
constexpr size_t mostDoubted = 2500; // their times may stand still

bool IsFarAhead(std::optional<Time> time, std::optional<Time> of) { return time && of && *time > *of + farAhead; }

} // namespace

void TimeCheck::Restart() { streams.clear(); }

std::vector<FilmPacket> TimeCheck::Take(FilmPacket packet, bool isPicture, bool mayWait)
{
    Stream& stream = streams[packet.bytes->stream_index];
    const bool isOpen = IsInDoubt(stream, packet.Start(), isPicture, mayWait);
    stream.doubted.push_back(std::move(packet));
    return isOpen ? std::vector<FilmPacket>() : stream.Believe();
}

// Nothing follows, so only the stated length can tell.
std::vector<FilmPacket> TimeCheck::TakeRest(int index, Time length)
{
    Stream& stream = streams[index];
    if (!stream.doubted.empty() && stream.doubted[0].Start() < stream.front)
        stream.ForgetTimesFrom(0);
    else if (length)
        stream.ForgetTimesFrom(length + farAhead);
    return stream.Believe();
}

bool TimeCheck::IsInDoubt(Stream& stream, std::optional<Time> start, bool isPicture, bool mayWait) const
{
    if (stream.doubted.empty()) {
        const bool isAhead = IsFarAhead(start, stream.front) && stream.inARow > 1;
        const bool isBehind = IsFarAhead(stream.front, start) && stream.inARow > mostReordered;
        return (isAhead || isBehind) && mayWait;
    }
    const Time leap = *stream.doubted[0].Start();
    if (leap < stream.front) {
        const bool goesOn = IsFarAhead(start, stream.doubted.back().Start()) && !IsFarAhead(stream.front, start);
        const bool staysThere = start > leap + longestDamage || stream.doubted.size() > mostDoubted;
        if (goesOn)
            stream.ForgetTimesFrom(leap - farAhead);
        else if (staysThere)
            stream.front = leap;
        return !goesOn && !staysThere;
    }
    if (start < leap - farAhead / 2) {
        if (isPicture && ++stream.wentBack <= mostReordered)
            return true;
        stream.ForgetTimesFrom(leap - farAhead / 2);
        return false;
    }
    // All that a file stores together may have one damaged time. Else another stream fills the pause.
    const bool isFilled =
        std::ranges::any_of(streams, [&](const auto& other) { return other.second.front > leap - farAhead; });
    return !isFilled && !stream.wentBack && start < leap + std::min(longestDamage, (leap - *stream.front) / 2);
}

void TimeCheck::Stream::ForgetTimesFrom(Time from)
{
    for (FilmPacket& packet : doubted) {
        if (packet.Start() < from)
            continue;
        packet.bytes->pts = packet.bytes->dts = AV_NOPTS_VALUE; // it follows the one before it
        isDamaged = true;
    }
}

std::vector<FilmPacket> TimeCheck::Stream::Believe()
{
    for (FilmPacket& packet : doubted) {
        if (isDamaged && packet.bytes->pts != AV_NOPTS_VALUE)
            packet.bytes->dts = AV_NOPTS_VALUE; // libavformat derives it from the wrong time too
        inARow = IsFarAhead(packet.Start(), front) ? 0 : inARow + 1;
        front = std::max(front, packet.Start());
    }
    wentBack = 0;
    return std::exchange(doubted, {});
}
