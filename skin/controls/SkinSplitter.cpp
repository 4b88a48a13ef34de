/*
 * Changes the size wish of a docked panel while the mouse drags the bar beside it. A press stores
 * the mouse's place and the panel's size, each move works out a new size from these two, and
 * Escape sets the stored one again. SetPanelSize only writes to Place and calls OnPosChanged; it
 * doesn't resize the panel itself.
 */
#include "skin/controls/SkinSplitter.h"

#include "widgets/Look.h"

#include <QKeyEvent>
#include <QMouseEvent>

TSkinSplitter::TSkinSplitter(TSkinPanel& sized)
    : TSkinPanel(*sized.parentWidget())
    , sized(sized)
{
    // Must come before IsUpright is asked for the cursor. The panel needs its own Align and a
    // parent by now.
    Align = sized.Align;
    Color = Look::Line;
    setCursor(IsUpright() ? Qt::SplitHCursor : Qt::SplitVCursor);
}

void TSkinSplitter::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    // Screen coordinates, because the bar may move under the mouse during the drag.
    const QPoint mouse = event->globalPosition().toPoint();
    isSizing = true;
    pressed = IsUpright() ? mouse.x() : mouse.y();
    sizeBefore = IsUpright() ? sized.width() : sized.height();
    // Escape then arrives here wherever the focus is. Each way out of the drag has to release the
    // keyboard again.
    grabKeyboard();
}

void TSkinSplitter::mouseMoveEvent(QMouseEvent* event)
{
    if (!isSizing)
        return;
    const QPoint mouse = event->globalPosition().toPoint();
    const int by = (IsUpright() ? mouse.x() : mouse.y()) - pressed;
    // A panel at the right or bottom grows against the axis: from 200, a move by -30 makes it 230.
    SetPanelSize(sizeBefore + (Align == TAlign::Right || Align == TAlign::Bottom ? -by : by));
}

void TSkinSplitter::SetPanelSize(int size)
{
    constexpr int margin = 20; // what is left at either end of the window
    const int space = IsUpright() ? parentWidget()->width() - width() : parentWidget()->height() - height();
    // In a space of 396 the size may be 1 to 376. The inner max keeps the bounds in order when the
    // window is tiny.
    size = std::clamp(size, 1, std::max(1, space - margin));
    (IsUpright() ? sized.Place.Width : sized.Place.Height) = size;
    if (OnPosChanged)
        OnPosChanged();
}

void TSkinSplitter::mouseReleaseEvent(QMouseEvent*)
{
    // After Escape the drag is over already, and the keyboard isn't released twice.
    if (std::exchange(isSizing, false))
        releaseKeyboard();
}

void TSkinSplitter::keyPressEvent(QKeyEvent* event)
{
    if (!isSizing || event->key() != Qt::Key_Escape)
        return;
    SetPanelSize(sizeBefore);
    isSizing = false;
    releaseKeyboard();
}
