#include "app/start/WindowSystem.h"

#include <QByteArrayList>

#include <xcb/xcb.h>

static bool WouldBeWayland()
{
    // One platform that is named stays. Desktops give all their programs a choice: "wayland;xcb".
    if (const QByteArray named = qgetenv("QT_QPA_PLATFORM"); !named.isEmpty())
        return named.startsWith("wayland") && named.split(';').contains("xcb");
    return qEnvironmentVariableIsSet("WAYLAND_DISPLAY") || qgetenv("XDG_SESSION_TYPE") == "wayland";
}

TWindowSystem::TWindowSystem()
    : server(nullptr, xcb_disconnect)
{
    if (!WouldBeWayland())
        return;
    server.reset(xcb_connect(nullptr, nullptr));
    LacksXWayland = xcb_connection_has_error(server.get()) != 0;
    Platform = LacksXWayland ? "wayland;offscreen" : "xcb";
}
