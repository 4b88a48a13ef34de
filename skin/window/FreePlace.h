// skin/window/FreePlace.h
// Where a window opens that nobody has placed yet.
#pragma once

#include <QList>
#include <QRect>

// Beside `main`, never on one of `others`; where there is no room, it hides as little as possible.
QPoint FreePlace(QSize size, const QRect& main, const QList<QRect>& others, const QList<QRect>& workAreas);
