/*
 * Settles, from the environment and the X server, what the toolkit must know before it starts. One
 * part folds the scaling of screens into a single density for letters and then switches the
 * scaling off. The other decides which platform to ask for, by trying to connect to a server. Each
 * opens a connection of its own, which its owning pointer closes.
 */
#include "app/start/WindowSystem.h"

#include <algorithm>
#include <cstdlib>
#include <xcb/xcb.h>

using TServer = std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)>;

// What the desktop says of its letters, among the lines that it leaves for programs; 0: nothing.
static double LetterDpi()
{
    // The request counts in units of four bytes, so this allows 256 KiB of text.
    constexpr uint32_t longest = 1 << 16;
    // xcb_connect never returns null: a failed connection is an object too, which has to be asked
    // for its error and still be disconnected.
    const TServer server(xcb_connect(nullptr, nullptr), xcb_disconnect);
    if (xcb_connection_has_error(server.get()))
        return 0;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data->root;
    const auto asked =
        xcb_get_property(server.get(), false, root, XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING, 0, longest);
    const std::unique_ptr<xcb_get_property_reply_t, void (*)(void*)> answer(
        xcb_get_property_reply(server.get(), asked, nullptr), std::free);
    if (!answer)
        return 0;
    const auto* const text = static_cast<const char*>(xcb_get_property_value(answer.get()));
    for (const QByteArray& line : QByteArray(text, xcb_get_property_value_length(answer.get())).split('\n')) {
        if (line.startsWith("Xft.dpi:"))
            return line.sliced(line.indexOf(':') + 1).trimmed().toDouble();
    }
    return 0;
}

void ScaleOnlyLetters()
{
    constexpr double usualDpi = 96;
    double scale = 1;
    // The largest screen wins, so "eDP-1=1.5;HDMI-1=2" gives 2. Without a "=" lastIndexOf is -1
    // and the slice starts at 0. An empty or unreadable entry counts as 0 and loses to the initial
    // 1.
    for (const QByteArray& screen : qgetenv("QT_SCREEN_SCALE_FACTORS").split(';')) // "1.5;2", "eDP-1=1.5;HDMI-1=2"
        scale = std::max(scale, screen.sliced(screen.lastIndexOf('=') + 1).toDouble());
    if (const double all = qgetenv("QT_SCALE_FACTOR").toDouble(); all > 0)
        scale *= all;
    // With a scale of 1.5 and no density set, 96 * 1.5 makes 144, unless the desktop's own figure
    // is larger. At a scale of 1 or less the variable stays as it was.
    if (const double dpi = qgetenv("QT_FONT_DPI").toDouble(); scale > 1)
        qputenv("QT_FONT_DPI", QByteArray::number(qRound(std::max((dpi > 0 ? dpi : usualDpi) * scale, LetterDpi()))));
    // These may go only now, since the scale above was read from them.
    qunsetenv("QT_SCREEN_SCALE_FACTORS");
    qunsetenv("QT_SCALE_FACTOR");
    qputenv("QT_ENABLE_HIGHDPI_SCALING", "0");
}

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
