#include "platform/window/ManagerHabits.h"

#include "platform/window/ManagerRequests.h"
#include "platform/window/WindowProperty.h"

#include <QDeadlineTimer>
#include <QEvent>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include "platform/window/X11.h"

#include <X11/Xatom.h>
#include <X11/Xutil.h>

static bool IsGnome() { return qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(u"GNOME"); }

bool IsCinnamon() { return qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(u"Cinnamon"); }

bool IsMate() { return qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(u"MATE"); }

// ---- GNOME ----------------------------------------------------------------------------------------

namespace {

// Motif's hints: which of their numbers count, what the manager may do, how it decorates. Closing goes and comes too:
// GNOME wouldn't tell other programs that only maximising is back.
void TellIfMaximisable(QWidget& window, bool is)
{
    if (!IsGnome())
        return;
    enum { Counts, Functions, Numbers = 5 };
    constexpr unsigned long functionsCount = 1, all = 1, resizeMoveMinimise = 2 | 4 | 8;
    const WId id = window.winId();
    Display* display = ServerConnection();
    if (!display)
        return;
    auto hints = WindowProperty(display, id, "_MOTIF_WM_HINTS");
    hints.resize(Numbers);
    hints[Counts] |= functionsCount;
    hints[Functions] = is ? all : resizeMoveMinimise;
    const Atom name = XInternAtom(display, "_MOTIF_WM_HINTS", False);
    XChangeProperty(display, id, name, name, 32, PropModeReplace, reinterpret_cast<const unsigned char*>(hints.data()),
        int(hints.size()));
    XFlush(display);
}

// GNOME fades in whatever appears until it is solid, and only then listens how solid it should be.
void TellOpacityAgain(QWidget& window)
{
    constexpr int fadesFor = 600; // ms, at most
    QTimer::singleShot(fadesFor, &window, [&window] {
        constexpr const char* name = "_NET_WM_WINDOW_OPACITY";
        const WId id = window.winId();
        Display* display = ServerConnection();
        const auto opacity = display ? WindowProperty(display, id, name) : std::vector<unsigned long>();
        if (opacity.empty())
            return;
        XChangeProperty(display, id, XInternAtom(display, name, False), XA_CARDINAL, 32, PropModeReplace,
            reinterpret_cast<const unsigned char*>(opacity.data()), int(opacity.size()));
        XFlush(display);
    });
}

// By then the window manager has found a place for the window.
class OnceSeen : public QObject {
public:
    OnceSeen(QWidget& window, void (*follows)(QWidget&))
        : QObject(&window)
        , window(window)
        , follows(follows)
    {
        window.windowHandle()->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Expose && window.windowHandle()->isExposed()) {
            follows(window);
            deleteLater();
        }
        return false;
    }

    QWidget& window;
    void (*follows)(QWidget&);
};

} // namespace

void EndFullScreenFirst(QWidget& window)
{
    if (IsGnome())
        AskManager(window, "_NET_WM_STATE", false, "_NET_WM_STATE_FULLSCREEN");
}

void KeepLooksAsItAppears(QWidget& window)
{
    if (!IsGnome())
        return;
    TellIfMaximisable(window, window.isMaximized() || window.isFullScreen());
    new OnceSeen(window, [](QWidget& seen) {
        TellIfMaximisable(seen, true);
        TellOpacityAgain(seen);
    });
}

void AllowMaximising(QWidget& window) { TellIfMaximisable(window, true); }

void KeepOpacityAsItAppears(QWidget& window)
{
    if (IsGnome())
        new OnceSeen(window, TellOpacityAgain);
}

QRect WithoutShellPanel(const QRect& monitor)
{
    Display* display = IsGnome() ? ServerConnection() : nullptr;
    const auto area =
        display ? WindowProperty(display, DefaultRootWindow(display), "_NET_WORKAREA") : std::vector<unsigned long>();
    return area.size() < 4 ? monitor : monitor & QRect(int(area[0]), int(area[1]), int(area[2]), int(area[3]));
}

// The first key or click in a window makes the toolkit add a helper window, which GNOME 43 asks for news. If that has
// been destroyed by then, GNOME ends, and all programs with it. So GNOME has to be done with the window first.
void HideForGood(QWidget& window)
{
    constexpr int longest = 100; // ms
    Display* display = ServerConnection();
    const WId id = window.internalWinId();
    if (!display || !id || !IsGnome())
        return;
    window.hide();
    const auto isManaged = [&] {
        const auto state = WindowProperty(display, id, "WM_STATE");
        return !state.empty() && state[0] != WithdrawnState;
    };
    for (const QDeadlineTimer end(longest); isManaged() && !end.hasExpired();)
        QThread::msleep(1);
}

// It minimises no tools, and shows them again once their owner is hidden. Those of another, minimised one stay away.
// But a tool would take its question along, which blocks the film and wouldn't come back.
void KeepToolsAway(const QWidget& owner)
{
    Display* display = IsGnome() ? ServerConnection() : nullptr;
    if (!display || QGuiApplication::modalWindow())
        return;
    static const WId minimised = [display] {
        const WId window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
        XMapWindow(display, window);
        XIconifyWindow(display, window, DefaultScreen(display));
        AskManager(window, "_NET_WM_STATE", true, "_NET_WM_STATE_SKIP_TASKBAR");
        return window;
    }();
    for (const QWindow* tool : QGuiApplication::topLevelWindows()) {
        if (tool->isVisible() && tool->transientParent() == owner.windowHandle())
            XSetTransientForHint(display, tool->winId(), minimised);
    }
    XFlush(display);
}

// ---- Cinnamon and MATE ----------------------------------------------------------------------------

// The toolkit takes a window that is hidden with its owner for a minimised one, and wouldn't ask.
void MinimiseToolsOf(const QWidget& owner)
{
    Display* display = IsCinnamon() || IsMate() ? ServerConnection() : nullptr;
    for (QWindow* tool : QGuiApplication::topLevelWindows()) {
        if (display && tool->isVisible() && tool->transientParent() == owner.windowHandle())
            XIconifyWindow(display, tool->winId(), DefaultScreen(display));
    }
}

// ---- KDE ------------------------------------------------------------------------------------------

void StayBelowDialogs(QWidget& tool)
{
    if (!qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(u"KDE"))
        return;
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &tool, [&tool](const QWindow* front) {
        const QWidget* owner = tool.parentWidget();
        const bool isDialog = front && front->type() == Qt::Dialog && front->transientParent() != tool.windowHandle();
        const bool isBesideFilm =
            tool.isWindow() && tool.isVisible() && owner->isFullScreen() && owner->screen() != tool.screen();
        Display* display = isDialog && isBesideFilm ? ServerConnection() : nullptr;
        if (!display)
            return;
        constexpr int aMoment = 50; // ms, in which it sees that the tool has no owner
        XDeleteProperty(display, tool.winId(), XA_WM_TRANSIENT_FOR);
        XFlush(display);
        QTimer::singleShot(aMoment, &tool, [&tool, owner, display] {
            XSetTransientForHint(display, tool.winId(), owner->winId());
            XFlush(display);
        });
    });
}

// ---- openbox --------------------------------------------------------------------------------------

void LeaveKeysWhile(const QWidget& window, const std::function<void()>& fillsScreen)
{
    const bool takesKeys = window.isVisible() && ManagerKnows("_OB_VERSION");
    const auto active = takesKeys ? ActiveWindow() : std::vector<unsigned long>();
    fillsScreen();
    if (!active.empty() && active[0] != None && !QWidget::find(active[0]))
        AskManager(active[0], "_NET_ACTIVE_WINDOW", asPager);
}
