// Windows and the monitors that are there.
#pragma once

#include <QObject>
#include <QRect>

#include <functional>

// Tells when one comes, goes or changes its size. A window manager may still be moving windows then.
void WatchMonitors(QObject* owner, const std::function<void()>& changed);
// A place where no hand could close the window, such as one of another screen, is moved into one that is there.
QRect IntoWorkArea(const QRect& place);
// The whole of it, as long as there is room.
QRect PushedInto(const QRect& area, QRect place);
