/*
 * Draws one of two pictures, depending on whether the window is active, and reports a click when
 * the left button is released inside. Without an inactive picture the usual one stays, so
 * SetWindowActive then needs no repaint.
 */
#include "skin/controls/SkinStatic.h"

#include <QMouseEvent>

#include <utility>

void TSkinStatic::SetWindowActive(bool active)
{
    if (std::exchange(isWindowActive, active) != active && !InactiveImage.IsEmpty())
        update();
}

void TSkinStatic::mouseReleaseEvent(QMouseEvent* event)
{
    // Worked out before the base class handles the release, which may change MouseIsDown. Leaving
    // the control before letting go calls the click off.
    const bool clicked =
        MouseIsDown && event->button() == Qt::LeftButton && rect().contains(event->position().toPoint());
    TBaseSkinControl::mouseReleaseEvent(event);
    if (clicked && OnClick)
        OnClick(*this);
}

void TSkinStatic::PaintTo(TPixels& target, const QRect& clip)
{
    const TPixels& picture = isWindowActive || InactiveImage.IsEmpty() ? Image : InactiveImage;
    const bool upright = Align == TAlign::Left || Align == TAlign::Right;
    TileWithMargins(target, geometry(), clip, picture, Margin1, Margin2, upright, Transparent);
}
