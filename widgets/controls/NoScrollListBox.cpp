#include "widgets/controls/NoScrollListBox.h"

TNoScrollListBox::TNoScrollListBox(QWidget* parent)
    : QListView(parent)
{
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setEditTriggers(NoEditTriggers);
    setUniformItemSizes(true);
}

void TNoScrollListBox::Choose(const QModelIndex& item)
{
    selectionModel()->setCurrentIndex(item, QItemSelectionModel::ClearAndSelect);
    Q_EMIT clicked(item);
}

void TNoScrollListBox::wheelEvent(QWheelEvent* event)
{
    constexpr int perItem = 60; // two for a notch
    turned -= event->angleDelta().y();
    const int items = turned / perItem;
    turned %= perItem;
    if (items != 0 && model() && model()->rowCount() > 0)
        Choose(model()->index(std::clamp(ItemIndex() + items, 0, model()->rowCount() - 1), 0));
}

void TNoScrollListBox::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex item = indexAt(event->position().toPoint());
    const bool keeps =
        item.isValid() && selectionModel()->isSelected(item) && !(event->modifiers() & Qt::ControlModifier);
    held = keeps ? item : QModelIndex();
    if (!keeps)
        QListView::mousePressEvent(event);
    if (OnMouseDown)
        OnMouseDown(*event);
}

void TNoScrollListBox::mouseMoveEvent(QMouseEvent* event)
{
    if (!held.isValid())
        QListView::mouseMoveEvent(event);
}

void TNoScrollListBox::mouseReleaseEvent(QMouseEvent* event)
{
    const QModelIndex item = std::exchange(held, {});
    if (!item.isValid())
        QListView::mouseReleaseEvent(event);
    else if (event->button() == Qt::LeftButton && item == indexAt(event->position().toPoint())
        && !(event->modifiers() & Qt::ControlModifier))
        Choose(item);
}
