#include "platform/window/ManagedPlace.h"

#include "platform/window/ManagerRequests.h"

#include <QMoveEvent>
#include <QResizeEvent>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <utility>

#include "platform/window/X11.h"

void ManagedPlace::Check()
{
    constexpr Qt::WindowStates large = Qt::WindowMaximized | Qt::WindowFullScreen;
    if (!window.windowHandle() || !window.isVisible() || window.isMinimized())
        return;
    if (const auto state = window.windowState() & large; std::exchange(largeState, state) != state && state)
        FillMonitor();
    Agree();
}

void ManagedPlace::FillMonitor()
{
    const bool isFull = largeState & Qt::WindowFullScreen;
    if (ServerConnection() && !ManagerKnows(isFull ? "_NET_WM_STATE_FULLSCREEN" : "_NET_WM_STATE_MAXIMIZED_VERT")) {
        const QScreen& monitor = *window.screen();
        window.windowHandle()->setGeometry(isFull ? monitor.geometry() : monitor.availableGeometry());
    }
}

// The widget has what was asked for, the handle what the window manager answered.
void ManagedPlace::Agree()
{
    constexpr int patience = 5; // checks without news of either
    QWindow& handle = *window.windowHandle();
    const QRect given = handle.geometry(), asked = window.geometry();
    if (std::exchange(lastAsked, asked) != asked || given == asked) {
        checksApart = 0;
    } else if (++checksApart < patience) {
        // While a window appears, Qt may take its place within the window manager's frame for that on the screen. The
        // mouse would then be looked for beside the window.
        if (!largeState && given.topLeft() != asked.topLeft())
            handle.setPosition(asked.topLeft());
    } else {
        checksApart = 0;
        QMoveEvent moved(given.topLeft(), asked.topLeft());
        QCoreApplication::sendEvent(&handle, &moved);
        QResizeEvent sized(given.size(), asked.size());
        QCoreApplication::sendEvent(&handle, &sized);
    }
}
