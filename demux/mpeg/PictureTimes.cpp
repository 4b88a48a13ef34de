/*
 * Gives times to frames that came without one. TAnchoredTimes holds a frame and its B frames,
 * counts durations through them as they are shown, and passes them on as they came; a last Flush
 * must fetch what it still holds. TCountedTimes stamps a frame at once, by how far its count is
 * from the one before.
 */
#include "demux/mpeg/PictureTimes.h"

namespace {

constexpr int mostBFrames = 16;

} // namespace

void TAnchoredTimes::Add(TDemuxPacket frame, bool isB, TFrames& frames)
{
    if (!isB || group.size() > 4 * mostBFrames)
        Flush(frames);
    hasAnchor |= !isB;
    group.push_back(std::move(frame));
}

void TAnchoredTimes::Flush(TFrames& frames)
{
    if (group.empty())
        return;
    const auto shown = [&](size_t place) -> TDemuxPacket& { return group[(place + hasAnchor) % group.size()]; };
    Time before = 0;
    // With durations of 40 and only the second B frame timed, at 1000, the clock starts at 960 and
    // the anchor gets 1040.
    for (size_t place = 0; place < group.size() && !clock; place++) { // back from the first that has a time
        if (shown(place).Start)
            clock = *shown(place).Start - before;
        before += shown(place).Duration;
    }
    for (size_t place = 0; place < group.size(); place++) {
        TDemuxPacket& frame = shown(place);
        if (!frame.Start)
            frame.Start = clock;
        clock = frame.Start && frame.Duration ? std::optional(*frame.Start + frame.Duration) : std::nullopt;
    }
    if (clock && !hasAnchor) // which lies before the place where reading began
        *clock += group.back().Duration;
    std::ranges::move(group, std::back_inserter(frames));
    group.clear();
    hasAnchor = false;
}

void TCountedTimes::Stamp(
    TDemuxPacket& frame, bool resetsCount, std::optional<int> count, int range, Time frameDuration)
{
    if (!frame.Start && last && frameDuration) {
        if (count && !resetsCount) {
            // The shorter way round: from 14 to 2 of 16 is 4, not -12, thus two frames on. `range`
            // must be a power of two.
            const int step = ((*count - lastCount + range / 2) & (range - 1)) - range / 2;
            frame.Start = *last + step * frameDuration / 2;
        } else if (!count || hasReset || timedFrames > mostBFrames) { // else the last to be shown may be unseen
            frame.Start = end;
        }
    }
    last = frame.Start;
    lastCount = count.value_or(0);
    if (!frame.Start)
        return;
    // An empty optional is less than any time, so a reset starts the end afresh.
    end = std::max(resetsCount ? std::nullopt : end, std::optional(*frame.Start + frame.Duration));
    hasReset |= resetsCount;
    timedFrames += timedFrames <= mostBFrames;
}
