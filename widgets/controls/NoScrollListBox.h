// widgets/controls/NoScrollListBox.h
// A list without a scroll bar of its own, whose selection stays while it is pressed, so that it can be dragged.
#pragma once

#include <QListView>

class TNoScrollListBox : public QListView {
public:
    explicit TNoScrollListBox(QWidget* parent);

    int ItemIndex() const { return currentIndex().row(); } // -1: none
    std::function<void(const QMouseEvent&)> OnMouseDown;

protected:
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void Choose(const QModelIndex& item);

    QPersistentModelIndex held; // a selected item that is pressed
    int turned = 0;             // of the wheel, what makes no whole item yet
};
