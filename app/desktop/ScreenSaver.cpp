#include "app/desktop/ScreenSaver.h"

#include "core/texts/MessageTable.h"
#include "widgets/ProgramIcon.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

#include <X11/Xlib.h>

namespace {

constexpr int resetEvery = 20000; // ms; shorter than any delay that a person can choose
constexpr TMessage reason { "ScreenSaverReason", "동영상 재생 중" };

// https://specifications.freedesktop.org/idle-inhibit-spec/latest/
QDBusMessage DesktopCall(const char* method)
{
    return QDBusMessage::createMethodCall(
        "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver", method);
}

void Release(uint cookie)
{
    QDBusMessage call = DesktopCall("UnInhibit");
    call << cookie;
    QDBusConnection::sessionBus().asyncCall(call);
}

} // namespace

void TScreenSaver::Prevent(bool on)
{
    if (on != isPrevented)
        AskDesktop(on);
    isPrevented = on;
    if (on && (!sinceReset.isValid() || sinceReset.hasExpired(resetEvery)))
        ResetServer();
}

void TScreenSaver::AskDesktop(bool on)
{
    const auto old = std::exchange(cookie, nullptr);
    if (!on) {
        if (old && *old)
            Release(**old);
        return;
    }
    if (qEnvironmentVariableIsEmpty("DBUS_SESSION_BUS_ADDRESS")) // else the library would start a bus
        return;
    QDBusMessage call = DesktopCall("Inhibit");
    call << ProgramName << reason.Text();
    auto* watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), qApp);
    cookie = std::make_shared<std::optional<uint>>();
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, [watcher, wanted = std::weak_ptr(cookie)] {
        const QDBusPendingReply<uint> reply = *watcher;
        watcher->deleteLater();
        if (reply.isError())
            return;
        if (const auto kept = wanted.lock())
            *kept = reply.value();
        else
            Release(reply.value());
    });
}

// For screens without a desktop that could be asked.
void TScreenSaver::ResetServer()
{
    sinceReset.start();
    if (const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>(); x11 && x11->display()) {
        XResetScreenSaver(x11->display());
        XFlush(x11->display());
    }
}
