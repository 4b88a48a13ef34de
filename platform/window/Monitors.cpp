#include "platform/window/Monitors.h"

#include <QGuiApplication>
#include <QRegion>
#include <QScreen>

#include <algorithm>

void WatchMonitors(QObject* owner, const std::function<void()>& changed)
{
    const auto watch = [owner, changed](QScreen* monitor) {
        QObject::connect(monitor, &QScreen::availableGeometryChanged, owner, changed);
    };
    for (QScreen* monitor : QGuiApplication::screens())
        watch(monitor);
    QObject::connect(qGuiApp, &QGuiApplication::screenAdded, owner, [watch, changed](QScreen* monitor) {
        watch(monitor);
        changed();
    });
    QObject::connect(qGuiApp, &QGuiApplication::screenRemoved, owner, changed);
}

// The far end of a title holds the button that closes the window.
constexpr QSize titleEnd(60, 24);

QRect IntoWorkArea(const QRect& place)
{
    QRegion visible;
    QRect work = QGuiApplication::primaryScreen()->availableGeometry();
    int most = 0;
    for (const QScreen* screen : QGuiApplication::screens()) {
        const QRect each = screen->availableGeometry(), shown = each & place;
        visible += each;
        if (const int shows = shown.width() * shown.height(); shows > most) {
            most = shows;
            work = each;
        }
    }
    const QRect end(place.topRight() - QPoint(titleEnd.width() - 1, 0), titleEnd);
    if (visible.intersected(end) == QRegion(end) || work.isEmpty()) // it may be, while a monitor goes and another moves
        return place;
    QRect moved(place.topLeft(), place.size().boundedTo(work.size()));
    moved.moveLeft(std::clamp(moved.left(), work.left(), work.right() + 1 - moved.width()));
    moved.moveTop(std::clamp(moved.top(), work.top(), work.bottom() + 1 - moved.height()));
    return moved;
}

QRect PushedInto(const QRect& area, QRect place)
{
    place.moveRight(std::min(place.right(), area.right()));
    place.moveBottom(std::min(place.bottom(), area.bottom()));
    place.moveLeft(std::max(place.left(), area.left()));
    place.moveTop(std::max(place.top(), area.top()));
    return place;
}
