// The toolkit's own connection to the server, for the files of this folder. To be included last: its names are greedy.
#pragma once

#include <QGuiApplication>

#include <X11/Xlib.h>
#undef Expose // is an event of the toolkit's too

// Null on a platform without a server.
inline Display* ServerConnection()
{
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->display() : nullptr;
}
