#include "platform/filters/TimeLine.h"

#include <algorithm>

namespace {

constexpr Time mostOverlap = second / 2;
constexpr Time mostApart = second;           // of streams in a file
constexpr Time longestSilence = 10 * second; // of all streams together
constexpr Time longestStill = 60 * second;   // of a stream that is alone; also how far a seek may miss

} // namespace

void TimeLine::Restart(std::optional<Time> about, Time shift)
{
    streams.clear();
    mayLeap = false;
    start = about;
    firstShift = latestShift = shift;
}

// How far the furthest stream has come.
Time TimeLine::Front() const
{
    std::optional<Time> front;
    for (const auto& [index, stream] : streams)
        front = std::max(front, stream.end);
    return front ? *front : *start;
}

bool TimeLine::Follows(const Stream& stream, Time shifted, Time length) const
{
    if (!stream.end)
        return std::abs(shifted - Front()) <= longestStill;
    return shifted >= *stream.end - std::max(mostOverlap, 4 * length) // pictures may come out of their order
        && shifted <= Front()
            + (mayLeap                   ? longestStill
                    : !mayRest           ? mostApart
                    : streams.size() > 1 ? longestSilence
                                         : longestStill);
}

// Some of its times were a few seconds too early. Their end would pass for a pause, and part it from the others.
bool TimeLine::IsRightAgain(const Stream& stream, Time time) const
{
    const auto goesOn = [&](Time shift) { return stream.end && std::abs(time + shift - *stream.end) <= mostOverlap; };
    return !goesOn(stream.shift) && goesOn(stream.shiftBefore)
        && std::ranges::count_if(streams, [&](const auto& each) { return each.second.shift == stream.shift; }) == 1;
}

// A piece may hold all its pictures before its sound, which then seems to follow them.
bool TimeLine::JumpsWithAnother(const Stream& stream, Time time) const
{
    return stream.end && time + stream.shift > *stream.end + mostApart
        && std::ranges::any_of(streams, [&](const auto& each) {
               const Time shift = each.second.shift;
               return shift != stream.shift && std::abs(time + shift - *stream.end) <= mostOverlap;
           });
}

Time TimeLine::ShiftAfterJump(const Stream& stream, Time time, Time length) const
{
    for (const auto& [index, other] : streams) { // which jumped first, or never left
        if (&other != &stream && other.end
            && (Follows(stream, time + other.shift, length) || std::abs(time + other.shift - *other.end) <= mostApart))
            return other.shift;
    }
    if (Follows(stream, time + stream.shiftBefore, length)) // one time was damaged
        return stream.shiftBefore;
    const Time front = Front();
    return (stream.end && front - *stream.end <= mostApart ? *stream.end : front) - time;
}

Time TimeLine::ShiftOf(int index, Time time, Time length)
{
    start = start.value_or(time + firstShift);
    Stream& stream = streams.try_emplace(index, Stream { latestShift, firstShift, {} }).first->second;
    if (IsRightAgain(stream, time)) {
        latestShift = stream.shift = stream.shiftBefore;
    } else if (!Follows(stream, time + stream.shift, length) || JumpsWithAnother(stream, time)) {
        latestShift = ShiftAfterJump(stream, time, length);
        stream.shiftBefore = std::exchange(stream.shift, latestShift);
        hasJumped = true;
    }
    mayLeap &= !stream.end || time + stream.shift <= *stream.end + mostApart;
    stream.end = time + stream.shift + length;
    return stream.shift;
}
