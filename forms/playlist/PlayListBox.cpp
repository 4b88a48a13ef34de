#include "forms/playlist/PlayListBox.h"

#include "core/AppPaths.h"
#include "platform/text/FileName.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "skin/controls/TextLayer.h"

#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

#include <numeric>

static QColor MixColors(QColor one, QColor other)
{
    return { (one.red() + other.red()) / 2, (one.green() + other.green()) / 2, (one.blue() + other.blue()) / 2 };
}

QColor TListColors::PlayingBack() const { return MixColors(SelBack, Back); }

QColor TListColors::PlayedText() const { return MixColors(SelText, Text); }

TPlayListBox::TPlayListBox(QWidget* parent, TPlayList& list, const TPlayListOptions& options)
    : QWidget(parent)
    , list(list)
    , options(options)
    , focused(list.Focused())
{
    setObjectName("OldPlayList");
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::ClickFocus);
    setMouseTracking(true);
    Align = TAlign::Client;
}

void TPlayListBox::SetColors(const TListColors& newColors)
{
    colors = newColors;
    update();
}

// ---- which rows are seen --------------------------------------------------------------------------

int TPlayListBox::ItemHeight() const { return fontMetrics().height() + 4; }

int TPlayListBox::VisibleRows() const { return std::max(height() / ItemHeight(), 1); }

int TPlayListBox::RowAt(QPoint point) const
{
    const int row = top + point.y() / ItemHeight();
    return rect().contains(point) && row < std::min(top + VisibleRows(), list.Count()) ? row : -1;
}

void TPlayListBox::SetTopIndex(int index)
{
    top = std::clamp(index, 0, std::max(list.Count() - VisibleRows(), 0));
    update();
    if (OnScroll)
        OnScroll();
}

void TPlayListBox::Reveal(int row) { SetTopIndex(row < 0 ? top : std::clamp(top, row - VisibleRows() + 1, row)); }

void TPlayListBox::ListChanged()
{
    const bool hasMoved = std::exchange(focused, list.Focused()) != list.Focused();
    Reveal(hasMoved && isVisible() && dragIndex < 0 ? focused : -1);
}

// ---- drawing --------------------------------------------------------------------------------------

void TPlayListBox::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), colors.Back);
    TTextLayer texts(painter, *this);
    const int step = ItemHeight(), end = std::min(top + VisibleRows(), list.Count());
    const bool showsFocus =
        focused >= top && focused < end && !list.Entries().IsSelected(focused) && list.Selected().empty();
    for (int row = top; row < end; row++) {
        const bool isSelected = list.Entries().IsSelected(row) || (showsFocus && row == focused);
        DrawItem(painter, texts.Painter, row, { 0, (row - top) * step, width(), step }, isSelected);
    }
}

void TPlayListBox::DrawItem(QPainter& ground, QPainter& painter, int row, QRect place, bool isSelected) const
{
    const TPlayListEntry& entry = list.At(row);
    const QFontMetrics metrics = fontMetrics();
    if (isSelected || entry.FileName == list.LastPlayedFile())
        ground.fillRect(place, isSelected ? colors.SelBack : colors.PlayingBack());
    painter.setPen(isSelected ? colors.SelText : entry.Played ? colors.PlayedText() : colors.Text);

    const int blank = metrics.horizontalAdvance(u' '), baseLine = place.top() + 2 + metrics.ascent();
    const auto drawUpTo = [&](int right, const QString& text) {
        const int left = right - metrics.horizontalAdvance(text);
        painter.drawText(left, baseLine, text);
        return left;
    };
    int left = 4 * blank, right = place.width() - blank;
    if (options.DisplayPlayListIndex) {
        left += int(QString::number(list.Count()).size()) * metrics.horizontalAdvance(u'0')
            + metrics.horizontalAdvance(u'.');
        drawUpTo(left, QString::number(row + 1) + u'.');
        left += blank;
    }
    if (const int seconds = entry.LengthMs / 1000; seconds > 0 && options.DisplayPlayListTime)
        right = drawUpTo(right, QString::asprintf("[%02d:%02d]", seconds / 60, seconds % 60)) - 2 * blank;

    constexpr int longest = 1000; // no window shows more, and shaping takes its time
    const QString whole = options.DisplayPlayListFile ? DisplayNameOfPath(entry.FileName) : entry.ShownTitle();
    const QString title = ReadableNames(whole.left(longest)).replace(u'\n', u' ');
    painter.drawText(left, baseLine, metrics.elidedText(title, Qt::ElideRight, right - left));
}

void TPlayListBox::ShowHint(const QMouseEvent& mouse)
{
    const TPlayListEntry& entry = list.At(RowAt(mouse.position().toPoint()));
    const QString title = ReadableNames(entry.ShownTitle()), name = ReadableNames(NameInFolder(entry.FileName));
    const QFontMetrics metrics = fontMetrics();
    QString text;
    if (!title.isEmpty() && metrics.horizontalAdvance(title) > width() - metrics.horizontalAdvance("000[00:00]"))
        text = title.compare(name, Qt::CaseInsensitive) == 0 ? title : QString(name + u'\n' + title);
    if (std::exchange(hint, text) == text)
        return;
    // Without a tip of its own, the tabs that hold the list would be asked a moment later, and take this one away.
    setToolTip(text);
    QToolTip::showText(mouse.globalPosition().toPoint(), toolTip(), this);
}

// ---- keys and mouse -------------------------------------------------------------------------------

void TPlayListBox::Choose(int row, bool extends)
{
    if (!extends || !list.Entries().IsSelected(anchor))
        anchor = extends && focused >= 0 ? focused : row;
    std::vector<int> range(size_t(std::abs(row - anchor) + 1));
    std::iota(range.begin(), range.end(), std::min(row, anchor));
    const TPlayList::TUpdate update(list);
    list.Select(range);
    list.Focus(row);
}

void TPlayListBox::keyPressEvent(QKeyEvent* event)
{
    const int page = std::max(VisibleRows() - 1, 1);
    const std::pair<int, int> targets[] = { { Qt::Key_Up, focused - 1 }, { Qt::Key_Down, focused + 1 },
        { Qt::Key_PageUp, focused - page }, { Qt::Key_PageDown, focused + page }, { Qt::Key_Home, 0 },
        { Qt::Key_End, list.Count() - 1 } };
    const auto target = std::ranges::find(targets, event->key(), &std::pair<int, int>::first);
    event->setAccepted(target != std::end(targets) && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)));
    if (event->isAccepted() && list.Count() > 0) {
        Choose(std::clamp(target->second, 0, list.Count() - 1), event->modifiers() & Qt::ShiftModifier);
        Reveal(list.Focused());
    }
}

void TPlayListBox::wheelEvent(QWheelEvent* event)
{
    constexpr int perRow = 60; // two for a notch
    turned -= event->angleDelta().y();
    SetTopIndex(top + turned / perRow);
    turned %= perRow;
}

void TPlayListBox::mousePressEvent(QMouseEvent* event)
{
    if (OnPress)
        OnPress();
    const int row = RowAt(event->position().toPoint());
    const bool isLeft = event->button() == Qt::LeftButton;
    if (row < 0 || (!isLeft && event->button() != Qt::RightButton))
        return;
    const bool wasSelected = list.Entries().IsSelected(row);
    const TPlayList::TUpdate update(list);
    if (isLeft && event->modifiers() & Qt::ControlModifier) {
        std::vector<int> rows = list.Selected();
        if (std::erase(rows, row) == 0)
            rows.push_back(row);
        list.Select(rows);
        list.Focus(anchor = row);
    } else if (isLeft && event->modifiers() & Qt::ShiftModifier) {
        Choose(row, true);
    } else {
        wasSelected ? list.Focus(row) : Choose(row, false);
        isHeld = isLeft && wasSelected;
        dragIndex = isLeft ? row : -1;
    }
}

void TPlayListBox::DragTo(int y)
{
    if (y < 0 || y >= height())
        SetTopIndex(top + (y < 0 ? -1 : 1));
    const int row = top + std::clamp(y / ItemHeight(), 0, VisibleRows() - 1);
    const std::vector<int> selected = row == dragIndex ? std::vector<int>() : list.Selected();
    if (selected.empty())
        return;
    isHeld = false;
    const int delta = std::clamp(row - dragIndex, -selected.front(), list.Count() - 1 - selected.back());
    if (delta != 0 && list.MoveSelection(delta))
        dragIndex += delta;
}

void TPlayListBox::mouseMoveEvent(QMouseEvent* event)
{
    if (dragIndex >= 0 && event->buttons() & Qt::LeftButton)
        DragTo(event->position().toPoint().y());
    else
        ShowHint(*event);
}

void TPlayListBox::mouseReleaseEvent(QMouseEvent*)
{
    const int row = std::exchange(dragIndex, -1);
    if (std::exchange(isHeld, false) && row >= 0 && row < list.Count())
        Choose(row, false);
}

void TPlayListBox::mouseDoubleClickEvent(QMouseEvent* event)
{
    const int row = RowAt(event->position().toPoint());
    if (row < 0 || event->button() != Qt::LeftButton || event->modifiers() != Qt::NoModifier) {
        mousePressEvent(event);
        return;
    }
    Choose(row, false);
    list.PlaySelected();
}
