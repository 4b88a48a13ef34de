#include "platform/window/WindowManager.h"

#include <QGuiApplication>
#include <QWidget>

#include <X11/Xlib.h>

// https://specifications.freedesktop.org/wm-spec/latest/

namespace {

void Ask(QWidget& window, const char* request, long first, const char* second = nullptr)
{
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    Display* display = x11 ? x11->display() : nullptr;
    if (!display)
        return;
    XEvent event {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window.winId();
    event.xclient.message_type = XInternAtom(display, request, False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = first;
    event.xclient.data.l[1] = second ? long(XInternAtom(display, second, False)) : 0;
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    XFlush(display);
}

} // namespace

void KeepAbove(QWidget& window, bool on) { Ask(window, "_NET_WM_STATE", on, "_NET_WM_STATE_ABOVE"); }

void BringToFront(QWidget& window)
{
    constexpr long asPager = 2; // a program that asks for itself may be refused
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    Ask(window, "_NET_ACTIVE_WINDOW", asPager);
}
