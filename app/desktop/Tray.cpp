#include "app/desktop/Tray.h"

#include "platform/window/ManagerHabits.h"
#include "platform/window/WindowManager.h"
#include "skin/window/WindowOptions.h"
#include "widgets/Look.h"

#include <QEvent>
#include <QIcon>
#include <QMenu>
#include <QSystemTrayIcon>
#include <QWidget>

// A window that is hidden while the window manager still minimises it comes back minimised. And one that comes back is
// said to be minimised for a moment.
constexpr int settlesAfter = 250; // ms
constexpr int filmHasBegunAfter = 2000;

static Qt::WindowStates LargeStateOf(const QWidget& window)
{
    return window.windowState() & (Qt::WindowFullScreen | Qt::WindowMaximized);
}

TTray::TTray(QWidget& window, const TWindowOptions& options)
    : window(window)
    , options(options)
{
    window.installEventFilter(this);
    filling.setSingleShot(true);
    connect(&filling, &QTimer::timeout, this, [this] {
        if (icon->isVisible())
            FillMenu(*menu);
    });
}

bool TTray::IsIconDue() const { return options.ForceUseTrayIcon || isInTray || isOnDesktop; }

void TTray::ApplyState() { ShowIcon(IsIconDue()); }

void TTray::SetOnDesktop(bool on)
{
    isOnDesktop = on;
    ApplyState();
}

void TTray::ShowIcon(bool on)
{
    if (on && !icon && QSystemTrayIcon::isSystemTrayAvailable()) {
        WearLook(); // for its tool tip
        icon = new QSystemTrayIcon(window.windowIcon(), this);
        icon->setToolTip(window.windowTitle());
        menu = MakeMenu();
        icon->setContextMenu(menu.get());
        connect(icon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
            if (reason != QSystemTrayIcon::Context)
                Restore();
        });
    }
    // MATE needs seconds for rows that come later, and hears no click meanwhile. Elsewhere the film comes first.
    if (on && icon && !icon->isVisible() && IsMate())
        FillMenu(*menu);
    if (icon)
        icon->setVisible(on);
    if (on && icon)
        filling.start(settlesAfter);
}

void TTray::SetTitle(const QString& title)
{
    if (!icon)
        return;
    icon->setToolTip(title);
    filling.start(filmHasBegunAfter);
}

bool TTray::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::WindowStateChange && isInTray && !event->spontaneous())
        largeState = LargeStateOf(window); // what opens there may want another
    else if (event->type() == QEvent::WindowStateChange && window.isMinimized() && !isInTray)
        QTimer::singleShot(settlesAfter, this, [this] { Minimise(); });
    return QObject::eventFilter(watched, event);
}

void TTray::Minimise()
{
    const bool isMinimised = window.isMinimized() && !IsDesktopShown() && !IsOnOtherWorkspace(window);
    if (!options.MinToTray || !isMinimised || !QSystemTrayIcon::isSystemTrayAvailable())
        return;
    isInTray = true;
    ShowIcon(true);
    largeState = LargeStateOf(window);
    MinimiseToolsOf(window); // some window managers only hide them, until their owner is hidden itself
    window.hide();
    KeepToolsAway(window);
}

TMenuNode TTray::RestoreRow()
{
    return Item("RestoreMenu", "창 복원", {}, [this] { Restore(); }).VisibleIf([this] {
        return icon && IsIconDue() && (window.isMinimized() || window.isHidden());
    });
}

// The window manager has minimised them together with their owner, and forgot that when it was hidden.
static bool RestoreWindowsOf(const QWidget& owner)
{
    bool hasRestored = false;
    for (QObject* child : owner.children()) {
        auto* window = qobject_cast<QWidget*>(child);
        if (!window || !window->isWindow() || !window->isVisible() || !window->isMinimized())
            continue;
        if (IsCinnamon() || IsMate()) // which don't listen when it is only shown again
            BringToFront(*window);
        else // XFCE would leave the keys there
            window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
        hasRestored = true;
    }
    return hasRestored;
}

void TTray::Restore()
{
    if (isInTray && !largeState && Reappears)
        Reappears();
    if (std::exchange(isInTray, false)) // window managers forget the state of what they hide
        window.setWindowState(largeState);
    BringToFront(window);
    // KWin on Wayland keeps a full-screen film before other programs once it is asked for a window that has the keys.
    if (RestoreWindowsOf(window))
        BringToFront(window); // again, since each of them took the keys
    ApplyState();
}
