/*
 * Watches the children of one holder window and acts on them. The constructor asks the server for
 * news of the holder, which then passes through the native event filter and comes out as calls of
 * Changed and Titled. No list of children is kept: each question or request reads them afresh from
 * the server, so it needs no news to have arrived before.
 */
#include "platform/window/HostedWindows.h"

#include <QWidget>

#include <xcb/xproto.h>

#include "platform/window/X11.h"

#include <X11/Xutil.h>

HostedWindows::HostedWindows(QWidget& holder)
    : window(holder.winId())
{
    Display* display = ServerConnection();
    if (!display)
        return;
    XWindowAttributes attributes {};
    XGetWindowAttributes(display, window, &attributes);
    // This replaces the connection's whole mask for the window, so what the toolkit had already
    // selected must stay in it, or the holder would no longer hear of that.
    XSelectInput(display, window, attributes.your_event_mask | SubstructureNotifyMask | PropertyChangeMask);
    XFlush(display);
    qApp->installNativeEventFilter(this);
}

HostedWindows::~HostedWindows()
{
    // The application may be gone before this object is.
    if (qApp)
        qApp->removeNativeEventFilter(this);
}

std::vector<unsigned long> HostedWindows::All() const
{
    Display* display = ServerConnection();
    Window root = 0, parent = 0, *children = nullptr;
    unsigned count = 0;
    if (!display || !XQueryTree(display, window, &root, &parent, &children, &count))
        return {};
    std::vector<unsigned long> all(children, children + count);
    XFree(children);
    return all;
}

bool HostedWindows::IsAnyShown() const
{
    return std::ranges::any_of(All(), [](unsigned long each) {
        XWindowAttributes attributes {};
        // A child that is mapped while the holder is hidden counts as shown too: it is unviewable
        // then, not unmapped.
        return XGetWindowAttributes(ServerConnection(), each, &attributes) && attributes.map_state != IsUnmapped;
    });
}

void HostedWindows::Place(const QRect& place) const
{
    // The server refuses a width or height of 0, and a negative one would become huge as unsigned.
    if (place.isEmpty())
        return;
    for (const unsigned long each : All()) {
        XMoveResizeWindow(
            ServerConnection(), each, place.x(), place.y(), unsigned(place.width()), unsigned(place.height()));
    }
    if (Display* display = ServerConnection())
        XFlush(display);
}

void HostedWindows::AskToClose() const
{
    for (const unsigned long each : All()) {
        Display* display = ServerConnection();
        XEvent event {};
        event.xclient.type = ClientMessage;
        event.xclient.window = each;
        event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
        event.xclient.data.l[1] = CurrentTime;
        // With no event mask, the server hands the message to the program that created the window.
        XSendEvent(display, each, False, NoEventMask, &event);
        XFlush(display);
    }
}

static QString NameOf(unsigned long window)
{
    XTextProperty name {};
    if (!XGetWMName(ServerConnection(), window, &name) || !name.value)
        return {};
    const QString text = QString::fromUtf8(reinterpret_cast<const char*>(name.value), qsizetype(name.nitems));
    XFree(name.value);
    return text;
}

bool HostedWindows::nativeEventFilter(const QByteArray&, void* message, qintptr*)
{
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    constexpr int withoutMark = 0x7F; // of an event that a program has sent
    // A sent MapNotify comes as 0x93; without the top bit it is 0x13, the plain number.
    const int type = event->response_type & withoutMark;
    switch (type) {
    case XCB_PROPERTY_NOTIFY: {
        const auto* news = reinterpret_cast<const xcb_property_notify_event_t*>(event);
        if (news->window == window && news->atom == XCB_ATOM_WM_NAME && Titled)
            Titled(NameOf(window));
        return false;
    }
    // All of these begin alike: whose child it is, and which. The toolkit would take them for the holder's own.
    case XCB_CREATE_NOTIFY:
    case XCB_DESTROY_NOTIFY:
    case XCB_MAP_NOTIFY:
    case XCB_UNMAP_NOTIFY:
    case XCB_REPARENT_NOTIFY:
    case XCB_CONFIGURE_NOTIFY: {
        const auto* news = reinterpret_cast<const xcb_map_notify_event_t*>(event);
        // News of the holder itself names it in both fields and goes on to the toolkit.
        const bool isOfChild = news->event == window && news->window != window;
        // Moves and sizes aren't told, so Place doesn't set off Changed.
        if (isOfChild && type != XCB_CONFIGURE_NOTIFY && Changed)
            Changed();
        return isOfChild;
    }
    default:
        return false;
    }
}
