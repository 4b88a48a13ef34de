#include "app/start/WindowSystem.h"

#include <xcb/xcb.h>

TWindowSystem::TWindowSystem()
    : server(nullptr, xcb_disconnect)
{
    // A platform that is named stays. But "wayland" and "wayland;xcb" are meant for all programs of a desktop.
    const QByteArray named = qgetenv("QT_QPA_PLATFORM");
    const bool namesWayland = named.contains("wayland");
    if (!named.isEmpty() && !namesWayland)
        return;
    const bool isWayland =
        namesWayland || qEnvironmentVariableIsSet("WAYLAND_DISPLAY") || qgetenv("XDG_SESSION_TYPE") == "wayland";
    server.reset(xcb_connect(nullptr, nullptr));
    LacksXServer = xcb_connection_has_error(server.get()) != 0;
    if (LacksXServer)
        Platform = isWayland ? "wayland;offscreen" : "offscreen";
    else if (isWayland)
        Platform = "xcb";
}
