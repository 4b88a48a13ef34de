#include "app/desktop/ScreenSaver.h"

#include "core/texts/MessageTable.h"
#include "widgets/ProgramIcon.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusUnixFileDescriptor>

#include <X11/Xlib.h>

#include <optional>

namespace {

constexpr int resetEvery = 20000; // ms; shorter than any delay that a person can choose
constexpr TMessage reason { "ScreenSaverReason", "동영상 재생 중" };
constexpr TMessage soundReason { "NoSleepReason", "재생 중" };

// A service of the desktop that holds something back until it is released.
struct TKeeper {
    const char *Name, *Path, *Interface, *Release;

    QDBusMessage Call(const char* method) const
    {
        return QDBusMessage::createMethodCall(Name, Path, Interface, method);
    }
};

// https://specifications.freedesktop.org/idle-inhibit-spec/latest/
constexpr TKeeper ofScreen { "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver",
    "org.freedesktop.ScreenSaver", "UnInhibit" };
constexpr TKeeper ofPower { "org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
    "org.freedesktop.PowerManagement.Inhibit", "UnInhibit" };
constexpr TKeeper ofSession { "org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager",
    "Uninhibit" };
constexpr uint noWindow = 0, suspending = 4; // of the latter

} // namespace

class TScreenSaver::TRequest {
public:
    TRequest(const TKeeper& keeper, const QVariantList& arguments)
        : keeper(keeper)
    {
        if (qEnvironmentVariableIsEmpty("DBUS_SESSION_BUS_ADDRESS")) // else the library would start a bus
            return;
        QDBusMessage call = keeper.Call("Inhibit");
        call.setArguments(arguments);
        auto* watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), qApp);
        QObject::connect(
            watcher, &QDBusPendingCallWatcher::finished, [watcher, &keeper, wanted = std::weak_ptr(cookie)] {
                const QDBusPendingReply<uint> reply = *watcher;
                watcher->deleteLater();
                if (reply.isError())
                    return;
                if (const auto kept = wanted.lock())
                    *kept = reply.value();
                else
                    Release(keeper, reply.value());
            });
    }

    ~TRequest()
    {
        if (*cookie)
            Release(keeper, **cookie);
    }

private:
    static void Release(const TKeeper& keeper, uint cookie)
    {
        QDBusMessage call = keeper.Call(keeper.Release);
        call << cookie;
        QDBusConnection::sessionBus().asyncCall(call);
    }

    const TKeeper& keeper;
    const std::shared_ptr<std::optional<uint>> cookie = std::make_shared<std::optional<uint>>(); // once it has answered
};

// Of the whole machine. Beside compositors without a desktop, as Sway, only this is heard by what darkens the screen.
class TScreenSaver::TIdleLock {
public:
    explicit TIdleLock(const QString& why)
    {
        QDBusMessage call = QDBusMessage::createMethodCall(
            "org.freedesktop.login1", "/org/freedesktop/login1", "org.freedesktop.login1.Manager", "Inhibit");
        call << "idle" << ProgramName << why << "block";
        auto* watcher = new QDBusPendingCallWatcher(QDBusConnection::systemBus().asyncCall(call), qApp);
        QObject::connect(watcher, &QDBusPendingCallWatcher::finished, [watcher, wanted = std::weak_ptr(lock)] {
            const QDBusPendingReply<QDBusUnixFileDescriptor> reply = *watcher;
            watcher->deleteLater();
            if (const auto kept = wanted.lock(); kept && !reply.isError())
                *kept = reply.value();
        });
    }

private:
    const std::shared_ptr<QDBusUnixFileDescriptor> lock = std::make_shared<QDBusUnixFileDescriptor>(); // until closed
};

TScreenSaver::TScreenSaver() = default;

TScreenSaver::~TScreenSaver() = default;

void TScreenSaver::Prevent(bool on)
{
    if (!on) {
        lit.reset();
        litByMachine.reset();
    } else if (!lit) {
        lit = std::make_unique<TRequest>(ofScreen, QVariantList { ProgramName, reason.Text() });
        litByMachine = std::make_unique<TIdleLock>(reason.Text());
    }
    if (on && (!sinceReset.isValid() || sinceReset.hasExpired(resetEvery)))
        ResetServer();
}

// The screen may go dark over music. But desktops put a computer to sleep that nobody has touched for a while.
void TScreenSaver::PreventSleep(bool on)
{
    if (!on) {
        awake.reset();
        awakeInGnome.reset();
    } else if (!awake) {
        const QString why = soundReason.Text();
        awake = std::make_unique<TRequest>(ofPower, QVariantList { ProgramName, why });
        awakeInGnome = std::make_unique<TRequest>(ofSession, QVariantList { ProgramName, noWindow, why, suspending });
    }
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
