#include "app/start/WindowSystem.h"

#include <QByteArrayList>

#include <xcb/xcb.h>

TWindowSystem::TWindowSystem()
    : server(nullptr, xcb_disconnect)
{
    // One platform that is named stays. Desktops give all their programs a choice: "wayland;xcb".
    const QByteArray named = qgetenv("QT_QPA_PLATFORM");
    const bool isChoice = named.startsWith("wayland") && named.split(';').contains("xcb");
    if (!named.isEmpty() && !isChoice)
        return;
    const bool isWayland =
        isChoice || qEnvironmentVariableIsSet("WAYLAND_DISPLAY") || qgetenv("XDG_SESSION_TYPE") == "wayland";
    server.reset(xcb_connect(nullptr, nullptr));
    LacksXServer = xcb_connection_has_error(server.get()) != 0;
    if (LacksXServer)
        Platform = isWayland ? "wayland;offscreen" : "offscreen";
    else if (isWayland)
        Platform = "xcb";
}
