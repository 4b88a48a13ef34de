// How much larger than the built-in one a picture is that was drawn for a fine screen. Pictures of any other size have
// their parts where the built-in one has them.
#pragma once

#include <QRect>

class TSkinScale {
public:
    TSkinScale() = default;
    TSkinScale(QSize picture, QSize builtIn);

    // Whether a skin of some size has this length in place of the built-in one.
    static bool IsOfAny(int length, int builtIn);

    // Measures of the built-in picture, in pixels of this one. A part never reaches beyond it.
    int operator()(int length) const { return qRound(length * factor); }
    QSize operator()(QSize size) const { return size * factor; }
    QRect operator()(const QRect& part) const
    {
        return { QPoint(int(part.x() * factor), int(part.y() * factor)), part.size() * factor };
    }

private:
    double factor = 1;
};
