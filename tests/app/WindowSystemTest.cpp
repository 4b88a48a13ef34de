#include "app/start/WindowSystem.h"

#include <QScopeGuard>

#include "tests/XServer.h"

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
