#include "platform/window/BlackGround.h"

#include <QGuiApplication>
#include <QWidget>

#include <X11/Xlib.h>

void GiveBlackGround(QWidget& window)
{
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    Display* display = x11 ? x11->display() : nullptr;
    if (!display || !window.internalWinId())
        return;
    XSetWindowBackground(display, window.internalWinId(), BlackPixel(display, DefaultScreen(display)));
    XFlush(display);
}
