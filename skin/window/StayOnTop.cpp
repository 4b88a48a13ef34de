#include "skin/window/StayOnTop.h"

#include "core/Colors.h"
#include "engine/Player.h"
#include "platform/threads/Post.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "widgets/Look.h"

#include <QApplication>
#include <QDialog>

// Menus and hints stand above everything anyway, and the desktop's window beneath.
static bool IsOrdinary(const QWidget& window)
{
    const Qt::WindowType type = window.windowType();
    return (type == Qt::Window || type == Qt::Dialog || type == Qt::Tool)
        && !window.testAttribute(Qt::WA_X11NetWmWindowTypeDesktop);
}

TStayOnTop::TStayOnTop(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TWindowOptions>())
{
    qApp->installEventFilter(this);
    const auto takeScale = [this] {
        constexpr int leastScale = 50; // less is none
        Look::LettersScale = options.FormScaleValue < leastScale ? 1 : options.FormScaleValue / 100.0;
    };
    takeScale();
    options.OnChange(this, [this, takeScale](const TOptionRow&) {
        takeScale();
        ApplyStayOnTop();
    });
}

TOption<TWindowOptions::TTopMost>& TStayOnTop::Mode() const
{
    return player.Skin->Mode() == TSkinMode::Sound ? options.TopMostAudio : options.TopMost;
}

bool TStayOnTop::IsStayOnTopActive() const
{
    return Mode() == TWindowOptions::Always || (Mode() == TWindowOptions::WhilePlaying && player.Now.IsRunning);
}

void TStayOnTop::ApplyStayOnTop()
{
    if (std::exchange(isAbove, IsStayOnTopActive()) == IsStayOnTopActive())
        return;
    QWidgetList windows = QApplication::topLevelWidgets();
    // The last one ends on top: tools above their window, and dialogs above both.
    std::ranges::stable_sort(windows, {}, [](const QWidget* each) {
        return std::tuple(each->windowType() == Qt::Dialog, each->windowType() == Qt::Tool, each->isActiveWindow());
    });
    for (QWidget* each : std::as_const(windows)) {
        if (each->isVisible() && IsOrdinary(*each))
            KeepAbove(*each, isAbove);
    }
}

bool TStayOnTop::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Polish) {
        if (auto* dialog = qobject_cast<QDialog*>(watched); dialog && dialog->isWindow())
            PrepareDialogForm(*dialog, options);
    } else if (event->type() == QEvent::Show && !event->spontaneous() && watched->isWidgetType()) {
        // A window manager forgets what it was told about a window that is hidden.
        if (auto* window = static_cast<QWidget*>(watched); IsOrdinary(*window)) {
            Post(this, [this, window = QPointer(window)] {
                ApplyStayOnTop();
                if (window && isAbove)
                    KeepAbove(*window, true);
            });
        }
    }
    return false;
}

void PrepareDialogForm(QWidget& form, const TWindowOptions& options)
{
    // Above blue, a mark names a colour of the desktop: that is the look's own here.
    if (const int stored = options.FormDefFontColorVal; options.FormDefFontColorUse && stored >> 24 == 0) {
        const QColor color = ColorOfSetting(stored);
        QPalette palette = form.palette();
        for (const auto group : { QPalette::Active, QPalette::Inactive }) {
            for (const auto role : { QPalette::WindowText, QPalette::Text, QPalette::ButtonText })
                palette.setColor(group, role, color);
        }
        form.setPalette(palette);
    }

    if (form.testAttribute(Qt::WA_SetFont)) // the player's own have it from the beginning
        return;
    TakeLetters(form);
    if (form.testAttribute(Qt::WA_Resized))
        form.resize(form.size() * Look::LettersScale);
}
