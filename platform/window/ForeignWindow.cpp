/*
 * Both functions act on a window by its server number alone, over the shared connection, and flush
 * at once so that the request doesn't wait in the buffer.
 */
#include "platform/window/ForeignWindow.h"

#include "platform/window/X11.h"

void ShowForeignWindow(unsigned long window, QPoint from)
{
    Display* display = ServerConnection();
    Window root = 0, parent = 0, *children = nullptr;
    unsigned count = 0;
    if (!display || !window || !XQueryTree(display, window, &root, &parent, &children, &count))
        return;
    XFree(children);
    if (XWindowAttributes around {}; XGetWindowAttributes(display, parent, &around)) {
        // In a parent 800 wide, 100 from the left leaves 700; the server refuses a size of 0,
        // hence at least 1.
        XMoveResizeWindow(display, window, from.x(), from.y(), unsigned(std::max(around.width - from.x(), 1)),
            unsigned(std::max(around.height - from.y(), 1)));
    }
    XMapRaised(display, window);
    XFlush(display);
}

void DestroyForeignWindow(unsigned long window)
{
    Display* display = ServerConnection();
    if (!display || !window)
        return;
    XDestroyWindow(display, window);
    XFlush(display);
}
