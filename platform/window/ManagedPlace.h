// Keeps a window in step with its window manager. One that tiles gives windows another size than they ask for, and the
// toolkit doesn't tell its widgets. Plain ones know no full screen, and sometimes there is none at all.
#pragma once

#include <QRect>

class QWidget;

class ManagedPlace {
public:
    explicit ManagedPlace(QWidget& window)
        : window(window)
    {
    }

    void Check(); // some ten times a second

private:
    void FillMonitor();
    void Agree();

    QWidget& window;
    Qt::WindowStates largeState;
    QRect lastAsked;
    int checksApart = 0;
};
