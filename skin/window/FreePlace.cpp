/*
 * Finds a place by trial: it lines the window up with the edges of the main window, its stage, the
 * other windows and the work area, pushes each candidate into that area, and keeps the cheapest.
 * Without a work area the main window's top left corner is returned.
 */
#include "skin/window/FreePlace.h"

static qint64 Covered(const QRect& place, const QRect& other)
{
    const QRect common = place & other;
    return qint64(common.width()) * common.height();
}

QPoint FreePlace(
    QSize size, const QRect& main, const QRect& stage, const QList<QRect>& others, const QList<QRect>& workAreas)
{
    // The order of the fields is their weight, as the defaulted comparison goes through them in
    // turn. OfButtons stands before OfMain, so the picture is covered sooner than the panels.
    struct TCost {
        qint64 OfOthers, OfButtons, OfMain;
        bool IsUneven; // with no edge of the main window in line
        int Distance;  // between the middles, doubled; where it hides something, the farther the better
        auto operator<=>(const TCost&) const = default;
    };
    std::optional<TCost> least;
    QPoint best = main.topLeft();
    const auto tryAt = [&](QPoint corner) {
        const QRect place(corner, size);
        const bool isInLine = place.top() == main.top() || place.bottom() == main.bottom()
            || place.left() == main.left() || place.right() == main.right();
        TCost cost { 0, Covered(place, main) - Covered(place, stage), Covered(place, main), !isInLine, 0 };
        for (const QRect& other : others)
            cost.OfOthers += Covered(place, other);
        const QPoint apart = place.topLeft() + place.bottomRight() - main.topLeft() - main.bottomRight();
        cost.Distance = cost.OfMain > 0 ? -apart.manhattanLength() : apart.manhattanLength();
        if (!least || cost < *least) {
            least = cost;
            best = corner;
        }
    };

    // The place touches an edge of another window or of the monitor, from either side.
    for (const QRect& area : workAreas) {
        QList<int> columns, rows;
        for (const QRect& edge : QList { main, stage, area } + others) {
            columns += { edge.right() + 1, edge.left(), edge.right() + 1 - size.width(), edge.left() - size.width() };
            rows += { edge.top(), edge.bottom() + 1 - size.height(), edge.bottom() + 1, edge.top() - size.height() };
        }
        // The last corner at which the window still ends inside: an area up to 1919 and a width of
        // 300 give 1620. A window larger than the area starts at the area's own corner.
        const QPoint last = area.bottomRight() + QPoint(1 - size.width(), 1 - size.height());
        for (const int x : columns) {
            for (const int y : rows)
                tryAt({ std::max(std::min(x, last.x()), area.x()), std::max(std::min(y, last.y()), area.y()) });
        }
    }
    return best;
}
