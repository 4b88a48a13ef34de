#include "app/start/WindowSystem.h"

#include <QScopeGuard>

#include "tests/XServer.h"

#include <X11/Xatom.h>

TEST(WindowSystem, TheToolkitIsAskedForAnXServerThatIsThere)
{
    const XServer server;
    const char* const variables[] = { "QT_QPA_PLATFORM", "WAYLAND_DISPLAY", "XDG_SESSION_TYPE", "DISPLAY" };
    const auto set = [&](const QByteArrayList& values) {
        for (int i = 0; i < values.size(); i++)
            values[i].isEmpty() ? qunsetenv(variables[i]) : qputenv(variables[i], values[i]);
    };
    QByteArrayList before;
    for (const char* variable : variables)
        before += qgetenv(variable);
    const auto restore = qScopeGuard([&] { set(before); });

    const QByteArray display = before.last();
    const struct {
        QByteArrayList Values;
        std::string Platform;
        bool Lacks = false;
    } cases[] = {
        { { "", "", "x11", display }, "" },
        { { "", "wayland-0", "", display }, "xcb" },
        { { "", "", "wayland", display }, "xcb" },
        { { "wayland;xcb", "wayland-0", "wayland", display }, "xcb" },
        { { "wayland", "wayland-0", "wayland", display }, "xcb" },
        { { "wayland-egl", "wayland-0", "wayland", "" }, "wayland;offscreen", true },
        { { "offscreen", "wayland-0", "wayland", "" }, "" },
        { { "", "wayland-0", "wayland", "" }, "wayland;offscreen", true },
        { { "", "wayland-0", "wayland", ":31999" }, "wayland;offscreen", true },
        { { "", "", "tty", "" }, "offscreen", true },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Values.join(',').toStdString());
        set(each.Values);
        const TWindowSystem system;
        EXPECT_EQ(system.Platform.toStdString(), each.Platform);
        EXPECT_EQ(system.LacksXServer, each.Lacks);
    }
}

TEST(WindowSystem, WhatTheToolkitWouldScaleIsScaledByLetters)
{
    const XServer server;
    const std::unique_ptr<Display, int (*)(Display*)> desktop(XOpenDisplay(nullptr), XCloseDisplay);
    const auto say = [&](const QByteArray& lines) {
        XChangeProperty(desktop.get(), XDefaultRootWindow(desktop.get()), XA_RESOURCE_MANAGER, XA_STRING, 8,
            PropModeReplace, reinterpret_cast<const unsigned char*>(lines.data()), int(lines.size()));
        XSync(desktop.get(), False);
    };
    const struct {
        const char *Screens, *All, *Desktop, *Dpi;
    } cases[] = {
        { "", "", "Xft.dpi:\t192\n", "" },
        { "eDP-1=1;HDMI-1=1;", "", "Xft.dpi:\t192\n", "" },
        { "eDP-1=1.5;HDMI-1=2;", "", "Xft.antialias:\t1\nXft.dpi:\t120\n", "192" },
        { "1.25", "", "Xft.dpi:\t144\n", "144" },
        { "", "1.5", "", "144" },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Screens + std::string(each.All));
        say(each.Desktop);
        qputenv("QT_SCREEN_SCALE_FACTORS", each.Screens);
        qputenv("QT_SCALE_FACTOR", each.All);
        qunsetenv("QT_FONT_DPI");
        ScaleOnlyLetters();
        EXPECT_EQ(qgetenv("QT_FONT_DPI").toStdString(), each.Dpi);
        EXPECT_FALSE(
            qEnvironmentVariableIsSet("QT_SCREEN_SCALE_FACTORS") || qEnvironmentVariableIsSet("QT_SCALE_FACTOR"));
    }
}
