#include "platform/window/BlackGround.h"

#include <QWidget>

#include "platform/window/X11.h"

void GiveBlackGround(QWidget& window)
{
    Display* display = ServerConnection();
    if (!display || !window.internalWinId())
        return;
    XSetWindowBackground(display, window.internalWinId(), BlackPixel(display, DefaultScreen(display)));
    XFlush(display);
}
