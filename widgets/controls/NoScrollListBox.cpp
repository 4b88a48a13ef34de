/*
 * Turns keys, presses and drags into row numbers and asks the owner, through Select and
 * MoveSelection, to act on them. Only the top row, the last known focus, the anchor and the state
 * of wheel and drag are kept here. The top row changes in SetTopIndex alone, which keeps it in
 * range. The focused row changes in RowsChanged alone, so the owner has to call that after a
 * selection for the next arrow key to start from the right row.
 */
#include "widgets/controls/NoScrollListBox.h"

#include <numeric>

TNoScrollListBox::TNoScrollListBox(QWidget* parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::ClickFocus);
    setMouseTracking(true);
}

// ---- which rows are seen --------------------------------------------------------------------------

int TNoScrollListBox::ItemHeight() const { return fontMetrics().height() + 4; }

int TNoScrollListBox::VisibleRows() const { return std::max(height() / ItemHeight(), 1); }

int TNoScrollListBox::RowAt(QPoint point) const
{
    // A row cut off by the lower edge doesn't count: 105 pixels with rows of 20 show five, and a
    // point at 102 gives -1.
    const int row = top + point.y() / ItemHeight();
    return rect().contains(point) && row < std::min(top + VisibleRows(), Count()) ? row : -1;
}

void TNoScrollListBox::SetTopIndex(int index)
{
    // The last page stays full: of 50 rows with 10 in view, the top one is 40 at most.
    top = std::clamp(index, 0, std::max(Count() - VisibleRows(), 0));
    update();
    if (OnScroll)
        OnScroll();
}

// Scrolls no further than needed: with 10 rows in view from row 3, revealing row 25 makes 16 the
// top one. A negative row only brings the top back into range, as after rows have gone.
void TNoScrollListBox::Reveal(int row) { SetTopIndex(row < 0 ? top : std::clamp(top, row - VisibleRows() + 1, row)); }

void TNoScrollListBox::RowsChanged(int focusedRow)
{
    const bool hasMoved = std::exchange(focused, focusedRow) != focusedRow;
    Reveal(hasMoved && isVisible() && dragIndex < 0 ? focused : -1);
}

// ---- keys and mouse -------------------------------------------------------------------------------

void TNoScrollListBox::Choose(int row, bool extends)
{
    // The anchor stays while its row is selected, so that Shift can shrink a range as well as
    // extend it.
    if (!extends || !IsSelected(anchor))
        anchor = extends && focused >= 0 ? focused : row;
    std::vector<int> range(size_t(std::abs(row - anchor) + 1));
    std::iota(range.begin(), range.end(), std::min(row, anchor));
    Select(range, row);
}

void TNoScrollListBox::keyPressEvent(QKeyEvent* event)
{
    const int page = std::max(VisibleRows() - 1, 1);
    const std::pair<int, int> targets[] = { { Qt::Key_Up, focused - 1 }, { Qt::Key_Down, focused + 1 },
        { Qt::Key_PageUp, focused - page }, { Qt::Key_PageDown, focused + page }, { Qt::Key_Home, 0 },
        { Qt::Key_End, Count() - 1 } };
    const auto target = std::ranges::find(targets, event->key(), &std::pair<int, int>::first);
    event->setAccepted(target != std::end(targets) && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)));
    if (event->isAccepted() && Count() > 0) {
        const int row = std::clamp(target->second, 0, Count() - 1);
        Choose(row, event->modifiers() & Qt::ShiftModifier);
        Reveal(row);
    }
}

void TNoScrollListBox::wheelEvent(QWheelEvent* event)
{
    constexpr int perRow = 60; // two for a notch
    // What is left over is kept, so that fine steps add up: 100 downwards moves one row and leaves
    // 40.
    turned -= event->angleDelta().y();
    SetTopIndex(top + turned / perRow);
    turned %= perRow;
}

void TNoScrollListBox::mousePressEvent(QMouseEvent* event)
{
    if (OnPress)
        OnPress();
    const int row = RowAt(event->position().toPoint());
    const bool isLeft = event->button() == Qt::LeftButton;
    if (row < 0 || (!isLeft && event->button() != Qt::RightButton))
        return;
    if (isLeft && event->modifiers() & Qt::ControlModifier) {
        std::vector<int> rows = Selected();
        if (std::erase(rows, row) == 0)
            rows.push_back(row);
        Select(rows, anchor = row);
    } else if (isLeft && event->modifiers() & Qt::ShiftModifier) {
        Choose(row, true);
    } else {
        const bool wasSelected = IsSelected(row);
        isHeld = isLeft && wasSelected;
        dragIndex = isLeft ? row : -1; // first, so that the rows stay under the mouse
        wasSelected ? Select(Selected(), row) : Choose(row, false);
    }
}

void TNoScrollListBox::DragTo(int y)
{
    if (y < 0 || y >= height())
        SetTopIndex(top + (y < 0 ? -1 : 1));
    const int row = top + std::clamp(y / ItemHeight(), 0, VisibleRows() - 1);
    // Within the pressed row nothing moves and isHeld stays set, so a slightly shaky click still
    // counts as one.
    const std::vector<int> selected = row == dragIndex ? std::vector<int>() : Selected();
    if (selected.empty())
        return;
    isHeld = false;
    // The selection moves as a whole and stops at the ends: rows 3 and 5 of 10 can go up by 3 or
    // down by 4.
    const int delta = std::clamp(row - dragIndex, -selected.front(), Count() - 1 - selected.back());
    if (delta != 0 && MoveSelection(delta))
        dragIndex += delta;
}

void TNoScrollListBox::mouseMoveEvent(QMouseEvent* event)
{
    if (dragIndex >= 0 && event->buttons() & Qt::LeftButton)
        DragTo(event->position().toPoint().y());
    else
        Hover(*event);
}

void TNoScrollListBox::mouseReleaseEvent(QMouseEvent*)
{
    const int row = std::exchange(dragIndex, -1);
    if (std::exchange(isHeld, false) && row >= 0 && row < Count())
        Choose(row, false);
}
