// forms/playlist/PlayListBox.h
// The rows of the playlist. It keeps nothing of them, not even the selection, and looks only at those that are seen: a
// long list costs no more than a short one.
#pragma once

#include "skin/layout/Align.h"

#include <QWidget>

#include <functional>

class TPlayList;
struct TPlayListOptions;

struct TListColors {
    QColor Back = Qt::black, SelBack = Qt::white, Text = Qt::white, SelText = Qt::black;

    QColor PlayingBack() const;
    QColor PlayedText() const;
};

class TPlayListBox : public QWidget, public TAligned {
public:
    TPlayListBox(QWidget* parent, TPlayList& list, const TPlayListOptions& options);

    void SetColors(const TListColors& newColors);
    void ListChanged(); // a row that has got the focus comes into view

    int TopIndex() const { return top; }
    void SetTopIndex(int index);
    int VisibleRows() const; // whole ones
    int ItemHeight() const;
    int RowAt(QPoint point) const; // -1: none

    std::function<void()> OnScroll; // the top row, or how far it can go
    std::function<void()> OnPress;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent*) override { SetTopIndex(top); }
    void showEvent(QShowEvent*) override { Reveal(focused); }
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void DrawItem(QPainter& ground, QPainter& painter, int row, QRect place, bool isSelected) const;
    void Reveal(int row);
    void Choose(int row, bool extends);
    void DragTo(int y);
    void ShowHint(const QMouseEvent& mouse);

    TPlayList& list;
    const TPlayListOptions& options;
    TListColors colors;
    int top = 0;
    int focused = -1;    // as it was seen last
    int anchor = -1;     // where a range begins that Shift selects
    int dragIndex = -1;  // the row that the mouse holds
    bool isHeld = false; // a selected row was pressed; unless it is dragged, it becomes the only one
    int turned = 0;      // of the wheel, what makes no whole row yet
    QString hint;
};
