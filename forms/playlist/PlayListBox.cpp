#include "forms/playlist/PlayListBox.h"

#include "core/AppPaths.h"
#include "platform/text/FileName.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "skin/controls/TextLayer.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

static QColor MixColors(QColor one, QColor other)
{
    return { (one.red() + other.red()) / 2, (one.green() + other.green()) / 2, (one.blue() + other.blue()) / 2 };
}

QColor TListColors::PlayingBack() const { return MixColors(SelBack, Back); }

QColor TListColors::PlayedText() const { return MixColors(SelText, Text); }

TPlayListBox::TPlayListBox(QWidget* parent, TPlayList& list, const TPlayListOptions& options)
    : TNoScrollListBox(parent)
    , list(list)
    , options(options)
{
    setObjectName("OldPlayList");
    setAttribute(Qt::WA_OpaquePaintEvent);
    Align = TAlign::Client;
    list.IsInUse = [this] { return IsInUse(); };
    ListChanged();
}

void TPlayListBox::SetColors(const TListColors& newColors)
{
    colors = newColors;
    update();
}

// ---- the rows are the playlist's ------------------------------------------------------------------

TPlayListBox::~TPlayListBox() { list.IsInUse = {}; }

// With the keys in it, or with what plays out of sight. Who has marked nothing but what plays only looks on, unless a
// menu or a dialog is open for it, and not for the film.
bool TPlayListBox::IsInUse() const
{
    const int playing = list.GetCurrentIndex();
    const bool isAway = playing >= 0 && (playing < TopIndex() || playing >= TopIndex() + VisibleRows());
    const std::vector<int> marked = list.Selected();
    const QWidget* dialog = QApplication::activeModalWidget();
    const QWidget* owner = dialog ? dialog->parentWidget() : nullptr;
    const bool hasDialog = owner && owner->window() == window() && window()->focusWidget() == this;
    const bool looksOn = !list.IsPlayQueueShown() && !QApplication::activePopupWidget() && !hasDialog
        && (marked.empty() || marked == std::vector({ list.IndexOfFile(list.LastPlayedFile()) }));
    return isVisible() && (((hasFocus() || hasDialog) && !looksOn) || isAway);
}

void TPlayListBox::ListChanged()
{
    RowsChanged(list.Focused());
    TellRow();
}

// The rows are only drawn. A screen reader hears the one with the mark as the name of what has the keys, and each
// change of it.
void TPlayListBox::TellRow()
{
    const int row = Focused();
    const QString name =
        row >= 0 && row < list.Count() ? QString::number(row + 1) + ". " + TitleOf(list.At(row)) : QString();
    if (name != accessibleName())
        setAccessibleName(name);
}

int TPlayListBox::Count() const { return list.Count(); }

std::vector<int> TPlayListBox::Selected() const { return list.Selected(); }

bool TPlayListBox::IsSelected(int row) const { return list.Entries().IsSelected(row); }

void TPlayListBox::Select(const std::vector<int>& rows, int focusedRow)
{
    const TPlayList::TUpdate update(list);
    list.SelectRow(focusedRow);
    list.Select(rows);
}

bool TPlayListBox::MoveSelection(int delta) { return list.MoveSelection(delta); }

// ---- drawing --------------------------------------------------------------------------------------

void TPlayListBox::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), colors.Back);
    TTextLayer texts(painter, *this);
    const int top = TopIndex(), focused = Focused();
    const int step = ItemHeight(), end = std::min(top + VisibleRows(), list.Count());
    const bool showsFocus =
        focused >= top && focused < end && !list.Entries().IsSelected(focused) && list.Selected().empty();
    for (int row = top; row < end; row++) {
        const bool isSelected = list.Entries().IsSelected(row) || (showsFocus && row == focused);
        DrawItem(painter, texts.Painter, row, { 0, (row - top) * step, width(), step }, isSelected);
    }
}

QString TPlayListBox::TitleOf(const TPlayListEntry& entry) const
{
    constexpr int longest = 1000; // no window shows more, and shaping takes its time
    const QString whole = options.DisplayPlayListFile ? DisplayNameOfPath(entry.FileName) : entry.ShownTitle();
    return ReadableNames(whole.left(longest)).replace(u'\n', u' ');
}

void TPlayListBox::DrawItem(QPainter& ground, QPainter& painter, int row, QRect place, bool isSelected) const
{
    const TPlayListEntry& entry = list.At(row);
    const QFontMetrics metrics = fontMetrics();
    const bool isPlaying = entry.FileName == list.LastPlayedFile();
    if (isSelected || isPlaying)
        ground.fillRect(place, isSelected ? colors.SelBack : colors.PlayingBack());
    const bool isDim = entry.Played && !isPlaying; // two mixed colours can't be told apart
    painter.setPen(isSelected ? colors.SelText : isDim ? colors.PlayedText() : colors.Text);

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

    painter.drawText(left, baseLine, metrics.elidedText(TitleOf(entry), Qt::ElideRight, right - left));
}

void TPlayListBox::Hover(const QMouseEvent& mouse)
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
