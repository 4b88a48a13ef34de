/*
 * Measures from the times of the incoming pictures how long a frame lasts and how evenly pictures
 * are due, and joins that with the screen's own counts when Quality is asked. PictureComes gathers
 * the figures under figuresLock and then passes the picture on.
 */
#include "video/presenters/MeasuringPresenter.h"

#include <cstdlib>

void TMeasuringPresenter::Attached(Screen& shown)
{
    TShaderPresenter::Attached(shown);
    std::lock_guard hold(figuresLock);
    // The screen's counts go on from earlier items, so Quality subtracts this snapshot.
    before = shown.GetStats();
}

void TMeasuringPresenter::PictureComes(Time position, Time due)
{
    {
        std::lock_guard hold(figuresLock);
        DetectFrameDuration(position - std::exchange(lastPosition, position));
        const Time last = std::exchange(lastDue, due);
        const bool follows = last != Screen::atOnce && due > last && due - last < second; // no pause or seek between
        if (follows) {
            spacingSum += due - last;
            spacingCount++;
        }
    }
    // Called after figuresLock is released, because the base takes lock, and SetScreen takes the
    // two in the other order.
    TShaderPresenter::PictureComes(position, due);
}

// Five spacings that agree make the duration; one near a usual rate is taken for that.
void TMeasuringPresenter::DetectFrameDuration(Time spacing)
{
    if (std::abs(spacing - meanDuration) > 2 * millisecond) {
        // One stray spacing only lowers the count, say from 3 to 2. The value compared with
        // changes once the count is down to 0.
        stableCount = std::max(stableCount - 1, 0);
        if (stableCount == 0)
            meanDuration = spacing;
        return;
    }
    if (++stableCount < 5)
        return;
    stableCount = 0;
    frameDuration = spacing;
    for (const Time usual : { 417'080, 400'000, 333'600 }) {
        // A spacing of 399'000 becomes 400'000; one further than 3000 from all three stays as
        // measured.
        if (std::abs(spacing - usual) <= 3000)
            frameDuration = usual;
    }
}

Time TMeasuringPresenter::FrameDuration() const
{
    std::lock_guard hold(figuresLock);
    return frameDuration;
}

TQualityFigures TMeasuringPresenter::Quality() const
{
    // The screen is fetched before figuresLock is taken. SetScreen holds lock when Attached takes
    // figuresLock, so the reverse order here could deadlock.
    const auto shown = CurrentScreen();
    const Screen::Stats now = shown ? shown->GetStats() : Screen::Stats {};
    std::lock_guard hold(figuresLock);
    const Screen::Stats earlier = now.shown >= before.shown ? before : Screen::Stats {}; // else it was cleared since
    TQualityFigures figures;
    figures.FramesDropped = now.dropped - earlier.dropped;
    figures.FramesDrawn = now.shown - earlier.shown;
    if (spacingSum > 0 && figures.FramesDrawn > 0) {
        const double share = double(figures.FramesDrawn) / (figures.FramesDrawn + figures.FramesDropped);
        // With 25 spacings that add up to one second, 90 pictures drawn and 10 dropped, this is
        // 0.9 * 25 * 100 = 2250.
        figures.AvgFrameRate = qRound(share * double(spacingCount) * 100 * second / double(spacingSum));
        figures.Jitter = figures.DevSyncOffset = int(now.deviation / millisecond);
        figures.AvgSyncOffset = int(now.lateness / millisecond);
    }
    return figures;
}
