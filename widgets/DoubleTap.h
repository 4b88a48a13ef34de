// Where the toolkit sees a finger's second tap as one of its own. To X11 the pointer jumps to each tap, which the
// toolkit takes for a mouse that moves away between two clicks; only two taps on the very same pixel would be a double
// click.
#pragma once

#include <QObject>
#include <QPointF>

// One of these, for as long as there are windows.
class TDoubleTap : public QObject {
public:
    TDoubleTap();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    quint64 first = 0; // ms; 0: the next tap is a first one
    QPointF place;
};
