#include "platform/window/ManagerRequests.h"

#include "platform/window/WindowProperty.h"

#include <QWidget>

#include <algorithm>

#include "platform/window/X11.h"

void AskManager(unsigned long window, const char* request, long first, const char* second)
{
    Display* display = ServerConnection();
    if (!display)
        return;
    XEvent event {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, request, False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = first;
    event.xclient.data.l[1] = second ? long(XInternAtom(display, second, False)) : 0;
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    XFlush(display);
}

void AskManager(const QWidget& window, const char* request, long first, const char* second)
{
    AskManager(window.winId(), request, first, second);
}

bool ManagerKnows(const char* request)
{
    Display* display = ServerConnection();
    return display
        && std::ranges::count(WindowProperty(display, DefaultRootWindow(display), "_NET_SUPPORTED"),
            XInternAtom(display, request, False));
}

std::vector<unsigned long> ActiveWindow()
{
    Display* display = ServerConnection();
    return display ? WindowProperty(display, DefaultRootWindow(display), "_NET_ACTIVE_WINDOW")
                   : std::vector<unsigned long>();
}
