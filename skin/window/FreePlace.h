// Where a window stands that nobody has placed yet, or that can't be seen in its own place.
#pragma once

#include <QList>
#include <QRect>

// Beside `main`, never on one of `others`. Where there is no room it hides as little as possible, and the picture on
// the `stage` rather than the buttons around it.
QPoint FreePlace(
    QSize size, const QRect& main, const QRect& stage, const QList<QRect>& others, const QList<QRect>& workAreas);
