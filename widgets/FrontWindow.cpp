#include "widgets/FrontWindow.h"

#include "platform/threads/Post.h"
#include "platform/window/ManagerHabits.h"
#include "platform/window/WindowManager.h"

#include <QApplication>
#include <QCursor>
#include <QDialog>
#include <QElapsedTimer>
#include <QPointer>
#include <QSet>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <utility>

// The window whose dialog has closed last, or who had the keys before it.
static QPointer<QWidget> next;
static QElapsedTimer sinceClosing;

static QSet<QWidget*> Shown()
{
    QSet<QWidget*> shown;
    for (QWidget* each : QApplication::topLevelWidgets()) {
        if (each->isVisible())
            shown += each;
    }
    return shown;
}

static bool IsOurTurn() { return QGuiApplication::applicationState() == Qt::ApplicationActive; }

// The answer may have opened another window than `before`, which has the keys now.
static void ReturnKeys(QWidget& window, const QSet<QWidget*>& before)
{
    if (window.isVisible() && !window.isMinimized() && before.contains(Shown()))
        BringToFront(window);
}

void GoBackTo(QWidget* window)
{
    next = window;
    sinceClosing.start();
    if (window && IsOurTurn() && !QApplication::activeWindow()) // the dialog had the keys
        Post(window, [window, before = Shown()] {
            if (!QGuiApplication::modalWindow() && next == window) // nobody else had them before the dialog
                ReturnKeys(*window, before);
        });
}

void OpenWithKeys(QDialog& dialog)
{
    constexpr int aMoment = 100; // ms
    if (dialog.testAttribute(Qt::WA_ShowWithoutActivating)) {
        dialog.show(); // XFCE gives the keys to whatever blocks its owner, and raises both
        QTimer::singleShot(aMoment, &dialog, RaiseActiveWindow);
        QObject::connect(
            qApp, &QGuiApplication::applicationStateChanged, &dialog, [&dialog] { dialog.activateWindow(); },
            Qt::SingleShotConnection);
        return;
    }
    dialog.open();
    QTimer::singleShot(aMoment, &dialog, [&dialog] {
        if (!dialog.isActiveWindow() && HasKeyboard(dialog))
            dialog.activateWindow();
    });
}

void LeaveKeysToOthers(QDialog& dialog)
{
    dialog.setAttribute(Qt::WA_ShowWithoutActivating, !IsOurTurn() && IsAnotherProgramActive());
}

static bool IsOwnedBy(const QWidget* window, const QWidget* owner)
{
    while (window && window != owner)
        window = window->parentWidget();
    return window;
}

QWidget* FrontWindow()
{
    constexpr int aMoment = 500; // ms, in which none may be active, or the window manager takes the owner first
    QWidget* active = QApplication::activeWindow();
    while (active && !active->isVisible()) // it has just closed, and goes back to its owner
        active = active->parentWidget() ? active->parentWidget()->window() : nullptr;
    const bool isNew = sinceClosing.isValid() && !sinceClosing.hasExpired(aMoment);
    if (isNew && next && next->isVisible() && (!active || IsOwnedBy(next, active)))
        return next;
    if (active)
        return active;
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto shown = std::find_if(windows.begin(), windows.end(),
        [](const QWidget* each) { return each->isVisible() && each->windowType() == Qt::Window; });
    return shown == windows.end() ? nullptr : *shown;
}

namespace {

class TKeysReturn : public QObject {
public:
    explicit TKeysReturn(QWidget& window)
        : QObject(&window)
        , window(window)
    {
        window.installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::WindowBlocked)
            hadKeys |= window.isWindow() && FrontWindow() == &window;
        else if (event->type() == QEvent::WindowUnblocked) {
            hadKeys &= IsOurTurn();
            Post(this, [this, before = Shown()] { Return(before); });
        }
        return false;
    }

    void Return(const QSet<QWidget*>& before)
    {
        const QWindow* asks = QGuiApplication::modalWindow();
        if ((asks && asks != window.windowHandle()) || !std::exchange(hadKeys, false))
            return;
        next = &window;
        ReturnKeys(window, before);
    }

    QWidget& window;
    bool hadKeys = false;
};

} // namespace

void ReturnKeysTo(QWidget& window) { new TKeysReturn(window); }

void ShowHintsBesideOurs(QWidget& window)
{
    const auto choose = [&window] { window.setAttribute(Qt::WA_AlwaysShowToolTips, IsOurTurn()); };
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, &window, choose);
    choose();
}

void LeaveKeysToOwner(QWidget& tool)
{
    if (!IsCinnamon())
        return;
    constexpr int aMoment = 500; // ms, in which the keys go from one of our windows to another
    const auto follow = [&tool, last = QPointer<QWindow>(), ownerHadKeys = false, away = QElapsedTimer(),
                            back = QElapsedTimer()](QWindow* now) mutable {
        if (!now)
            return away.start();
        QWidget* owner = tool.parentWidget()->window();
        if (away.isValid() && away.hasExpired(aMoment)) {
            ownerHadKeys = last == owner->windowHandle();
            back.start();
        }
        away.invalidate();
        last = now;
        const bool hasJustComeBack = back.isValid() && !back.hasExpired(aMoment);
        if (hasJustComeBack && ownerHadKeys && now == tool.windowHandle()
            && !tool.frameGeometry().contains(QCursor::pos()))
            Post(owner, [owner] { BringToFront(*owner); });
    };
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &tool, follow);
}
