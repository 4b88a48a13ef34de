// platform/window/Monitors.h
// Tells when a monitor comes, goes or changes its size. A window manager may still be moving windows then.
#pragma once

#include <QObject>

#include <functional>

void WatchMonitors(QObject* owner, const std::function<void()>& changed);
