// A list without a scroll bar of its own. It keeps nothing of the rows, not even the selection, and looks only at those
// that are seen: a long list costs no more than a short one.
#pragma once

#include <QWidget>

#include <functional>

class TNoScrollListBox : public QWidget {
public:
    explicit TNoScrollListBox(QWidget* parent);

    int TopIndex() const { return top; }
    void SetTopIndex(int index);
    int VisibleRows() const; // whole ones
    int ItemHeight() const;
    int RowAt(QPoint point) const; // -1: none

    std::function<void()> OnScroll; // the top row, or how far it can go
    std::function<void()> OnPress;

protected:
    // The owner of the rows.
    virtual int Count() const = 0;
    virtual std::vector<int> Selected() const = 0; // ascending
    virtual bool IsSelected(int row) const = 0;
    virtual void Select(const std::vector<int>& rows, int focusedRow) = 0;
    virtual bool MoveSelection(int delta) = 0; // false: the rows stay where they are
    virtual void Hover(const QMouseEvent&) { }

    void RowsChanged(int focusedRow); // a row that has got the focus comes into view
    int Focused() const { return focused; }
    void Choose(int row, bool extends);

    void resizeEvent(QResizeEvent*) override { SetTopIndex(top); }
    void showEvent(QShowEvent*) override { Reveal(focused); }
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;

private:
    void Reveal(int row);
    void DragTo(int y);

    int top = 0;
    int focused = -1;    // as it was seen last
    int anchor = -1;     // where a range begins that Shift selects
    int dragIndex = -1;  // the row that the mouse holds
    bool isHeld = false; // a selected row was pressed; unless it is dragged, it becomes the only one
    int turned = 0;      // of the wheel, what makes no whole row yet
};
