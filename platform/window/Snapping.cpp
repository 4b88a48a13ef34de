#include "platform/window/Snapping.h"

namespace {

// A rectangle along one axis; `end` lies outside.
struct Span {
    int start, end;
};

Span Along(const QRect& place, Qt::Orientation axis)
{
    return axis == Qt::Horizontal ? Span { place.x(), place.x() + place.width() }
                                  : Span { place.y(), place.y() + place.height() };
}

// The offset along one axis that brings the start or the end of any of `places` onto an edge; 0: none is near.
int NearestEdge(const QList<QRect>& places, Qt::Orientation axis, bool byStart, bool byEnd, const SnapTargets& targets)
{
    const Qt::Orientation across = axis == Qt::Horizontal ? Qt::Vertical : Qt::Horizontal;
    int best = targets.slack + 1;
    const auto offer = [&](bool counts, int offset) {
        if (counts && std::abs(offset) <= std::min(std::abs(best), targets.slack))
            best = offset;
    };
    const auto test = [&](const QRect& place, const QRect& target, bool alsoFromOutside) {
        const Span side = Along(place, across), targetSide = Along(target, across);
        if (side.end < targetSide.start - targets.slack || side.start > targetSide.end + targets.slack)
            return;
        const Span own = Along(place, axis), other = Along(target, axis);
        offer(byStart, other.start - own.start);
        offer(byEnd, other.end - own.end);
        offer(byStart && alsoFromOutside, other.end - own.start);
        offer(byEnd && alsoFromOutside, other.start - own.end);
    };
    for (const QRect& place : places) {
        for (const QRect& area : targets.areas)
            test(place, area, false);
        for (const QRect& window : targets.windows)
            test(place, window, true);
    }
    return best > targets.slack ? 0 : best;
}

bool HangsOnEnd(const QRect& window, const QRect& docker, Qt::Orientation axis, bool before)
{
    const Span own = Along(window, axis), other = Along(docker, axis);
    return own.start >= other.end - 1 || (own.end == other.end && (own.start != other.start || before));
}

} // namespace

QPoint SnapOffset(const QList<QRect>& group, const SnapTargets& targets)
{
    return { NearestEdge(group, Qt::Horizontal, true, true, targets),
        NearestEdge(group, Qt::Vertical, true, true, targets) };
}

QRect SnapEdges(const QRect& place, Qt::Edges dragged, const SnapTargets& targets)
{
    const auto offset = [&](Qt::Edge edge, Qt::Orientation axis, bool isStart) {
        return dragged & edge ? NearestEdge({ place }, axis, isStart, !isStart, targets) : 0;
    };
    return place.adjusted(offset(Qt::LeftEdge, Qt::Horizontal, true), offset(Qt::TopEdge, Qt::Vertical, true),
        offset(Qt::RightEdge, Qt::Horizontal, false), offset(Qt::BottomEdge, Qt::Vertical, false));
}

bool IsGlued(const QRect& window, const QRect& to)
{
    if (!window.intersects(to))
        return window.adjusted(-2, -2, 2, 2).intersects(to);
    return window.left() == to.left() || window.top() == to.top() || window.right() == to.right()
        || window.bottom() == to.bottom();
}

Qt::Corner HeldCorner(const QRect& window, const QRect& docker, Qt::Corner before)
{
    const bool wasRight = before == Qt::TopRightCorner || before == Qt::BottomRightCorner,
               wasBottom = before == Qt::BottomLeftCorner || before == Qt::BottomRightCorner;
    const bool atRight = HangsOnEnd(window, docker, Qt::Horizontal, wasRight),
               atBottom = HangsOnEnd(window, docker, Qt::Vertical, wasBottom);
    return atBottom ? atRight ? Qt::BottomRightCorner : Qt::BottomLeftCorner
        : atRight   ? Qt::TopRightCorner
                    : Qt::TopLeftCorner;
}

QPoint PointAt(const QRect& place, Qt::Corner corner)
{
    return { corner == Qt::TopRightCorner || corner == Qt::BottomRightCorner ? place.right() : place.left(),
        corner == Qt::BottomLeftCorner || corner == Qt::BottomRightCorner ? place.bottom() : place.top() };
}
