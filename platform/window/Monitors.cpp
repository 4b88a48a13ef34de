#include "platform/window/Monitors.h"

#include <QGuiApplication>
#include <QScreen>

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
