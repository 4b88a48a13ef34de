/*
 * Gives skin controls their visibility by size, their hints and the state of the left button, and
 * draws pictures with fixed ends and a repeated middle. After a layout step Arranged compares the
 * new geometry with the limits; event shows hints and has the siblings arranged again when a
 * docked control comes or goes. TileWithMargins stands apart and works only on the pixels it is
 * given.
 */
#include "skin/controls/BaseSkinControl.h"

#include "skin/controls/SkinPanel.h"
#include "widgets/Look.h"

#include <QApplication>
#include <QMouseEvent>
#include <QToolTip>

TBaseSkinControl::TBaseSkinControl(TSkinPanel& panel)
    : QWidget(&panel)
{
    // Without tracking, Qt sends move events only while a button is held.
    setMouseTracking(true);
}

void TBaseSkinControl::Arranged()
{
    const QSize parent = parentWidget()->size();
    const bool shown = Limits.IsReachedBy(geometry(), parent) && !Maximums.IsExceededBy(geometry(), parent);
    if (shown == isShown)
        return;
    isShown = shown;
    // The control isn't hidden in Qt's sense. That would send HideToParent, and for a docked
    // control event() would then arrange the siblings again from within an arrangement.
    setAttribute(Qt::WA_TransparentForMouseEvents, !shown);
    update();
}

// The one that shows.
static QWidget* HintWindow()
{
    for (QWidget* each : QApplication::topLevelWidgets()) {
        // Qt keeps the class of its tooltip window private, so it can only be known by its name.
        if (each->inherits("QTipLabel") && each->isVisible())
            return each;
    }
    return nullptr;
}

void TBaseSkinControl::ShowHintAt(QPoint mouse, const QString& text)
{
    WearLook(); // it may come before any menu or dialog
    QToolTip::showText(mouse, text, this);
    QWidget* const hint = HintWindow();
    // A hint that starts below the mouse is where it belongs; one that starts at the mouse or
    // above was pushed up.
    if (!hint || hint->y() > mouse.y())
        return;
    // The screen ends below the mouse, so the hint lies on the buttons beside this one.
    for (const QWidget* each = parentWidget(); each; each = each->parentWidget()) {
        const auto* strip = dynamic_cast<const TSkinPanel*>(each);
        // The walk goes on to the outermost parent, so the last bottom strip found decides. With
        // its top at 1000, a hint 20 high moves to 980.
        if (strip && strip->Align == TAlign::Bottom)
            hint->move(hint->x(), strip->mapToGlobal(QPoint()).y() - hint->height());
    }
}

// A docked control that comes or goes makes the others move.
bool TBaseSkinControl::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip && !toolTip().isEmpty()) {
        ShowHintAt(static_cast<QHelpEvent*>(event)->globalPos(), toolTip());
        // Handled here, so QWidget doesn't show the same hint at its own place.
        return true;
    }
    const bool isDone = QWidget::event(event);
    const bool comesOrGoes = event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent;
    if (comesOrGoes && Align != TAlign::None)
        ArrangeChildren(*parentWidget());
    return isDone;
}

void TBaseSkinControl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        MouseIsDown = true;
    else
        event->ignore(); // the panel's, for the menu
}

void TBaseSkinControl::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        MouseIsDown = false;
}

void TileWithMargins(TPixels& target, const QRect& place, const QRect& clip, const TPixels& source, int margin1,
    int margin2, bool upright, TDrawMode mode)
{
    const int width = source.Width(), height = source.Height();
    if (source.IsEmpty() || place.isEmpty())
        return;
    const int length = upright ? height : width;
    // A source 30 long with margins 5 and 7 has 18 to repeat. In a place 60 long the pieces start
    // at 5, 23, 41 and 59, and the end margin at 53.
    const int between = length - margin1 - margin2;
    const int placeLength = upright ? place.height() : place.width();

    // In the modes that blend, a repeated piece must not show through the margins.
    QRect inner = clip & place;
    if (mode >= TDrawMode::AlphaOrColorKey)
        inner &= upright ? place.adjusted(0, margin1, 0, -margin2) : place.adjusted(margin1, 0, -margin2, 0);

    // Lets the loop below count along and across the direction of repetition; only here do these
    // become x and y.
    const auto piece = [&](const QRect& pieceClip, int across, int along, int from, int pieceLength) {
        if (upright)
            DrawPixels(pieceClip, target, across, place.top() + along, width, pieceLength, source, 0, from, mode);
        else
            DrawPixels(pieceClip, target, place.left() + along, across, pieceLength, height, source, from, 0, mode);
    };
    const int acrossStart = upright ? place.left() : place.top();
    const int acrossEnd = upright ? place.right() : place.bottom();
    // A place thicker than the picture gets further rows of it. The end is inclusive, as QRect's
    // right and bottom are.
    for (int across = acrossStart; across <= acrossEnd; across += upright ? width : height) {
        // With nothing between the margins the step would be zero or negative and the inner loop
        // would never end.
        if (between > 0)
            for (int along = margin1; along < placeLength; along += between)
                piece(inner, across, along, margin1, between);
        if (margin1 > 0)
            piece(clip & place, across, 0, 0, margin1);
        if (margin2 > 0)
            piece(clip & place, across, placeLength - margin2, length - margin2, margin2);
    }
}
