// How rectangles snap to edges and hold on to each other, without any window.
#pragma once

#include <QList>
#include <QRect>

struct SnapTargets {
    QList<QRect> areas;   // a window meets their edges from inside: monitors, work areas
    QList<QRect> windows; // from either side
    int slack = 15;       // how near an edge draws it, in pixels
};

// What brings a group that moves as a whole to the nearest edges. Of two that are as near, the later one wins.
QPoint SnapOffset(const QList<QRect>& group, const SnapTargets& targets);

// Only the dragged edges move.
QRect SnapEdges(const QRect& place, Qt::Edges dragged, const SnapTargets& targets);

// They touch, or overlap with one edge in common.
bool IsGlued(const QRect& window, const QRect& to);

// A glued window goes with the edges of its docker that it hangs on, and so with one of the corners. Where it is as
// wide or high as the docker and hangs on both edges, it stays with that of the corner `before`.
Qt::Corner HeldCorner(const QRect& window, const QRect& docker, Qt::Corner before);
QPoint PointAt(const QRect& place, Qt::Corner corner);
