/*
 * Shows a track's lines as a table of three columns and translates between table rows and places
 * in the track. ShowLines sets the track, class and delay that the other methods read, and brings
 * the row count into step with them. The model supplies little more than that count and the
 * header; cells are painted by PaintCell, which looks up each line anew. Lines are looked up under
 * the subtitle lock, because the track may change after ShowLines, and IsStale tells the owner
 * when its number of lines has.
 */
#include "forms/subtitles/CaptionList.h"

#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"

#include <QAbstractItemDelegate>
#include <QHeaderView>
#include <QPainter>
#include <QToolTip>
#include <QtEvents>

// The header titles are indexed by these values, so both must keep the same order.
enum TColumn { ClockColumn, TextColumn, StartColumn, columnTotal };
constexpr int cellMargin = 4;

// Replaces one character by one, so the text keeps its length and offsets into it still hold:
// "a\r\nb" becomes "a//b".
static QString OnOneLine(QString text) { return text.replace(u'\r', u'/').replace(u'\n', u'/'); }

// The division drops the fraction, so -1500 gives a minus and 1 second, while -999 gives 0 without
// a minus.
QString SignedClockText(int64_t ms) { return (ms <= -1000 ? "-" : "") + FormatSecondsText(std::abs(ms) / 1000); }

// The count itself lives in the list. It changes only between the begin and end calls, which let
// the view move its selection and current row along.
class TCaptionList::TRows : public QAbstractTableModel {
public:
    explicit TRows(TCaptionList& list)
        : QAbstractTableModel(&list)
        , list(list)
    {
    }

    int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : list.rowCount; }
    int columnCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : columnTotal; }

    QVariant data(const QModelIndex& index, int role) const override
    {
        // No display text is given, because the row painter fetches it from the list itself.
        return role == Qt::AccessibleTextRole ? list.TextOf(index.row()) : QVariant();
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Horizontal && role == Qt::TextAlignmentRole)
            return int(Qt::AlignVCenter | (section == StartColumn ? Qt::AlignRight : Qt::AlignLeft));
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
            return Texts::CapExpHeaderTitle[section].Text();
        return {};
    }

    void Insert(int row, int count)
    {
        // Qt doesn't allow a range whose last row comes before its first, which a count of 0 would
        // make.
        if (count == 0)
            return;
        beginInsertRows({}, row, row + count - 1);
        list.rowCount += count;
        endInsertRows();
    }

    // Adds or removes rows at the bottom only; rows above keep their numbers and selection.
    void Resize(int count)
    {
        if (count > list.rowCount) {
            Insert(list.rowCount, count - list.rowCount);
        } else if (count < list.rowCount) {
            beginRemoveRows({}, count, list.rowCount - 1);
            list.rowCount = count;
            endRemoveRows();
        }
    }

private:
    TCaptionList& list;
};

class TCaptionList::TRowPainter : public QAbstractItemDelegate {
public:
    using QAbstractItemDelegate::QAbstractItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        painter->save();
        // The cast relies on the parent being a TCaptionList, so this painter can't be given to
        // another widget.
        static_cast<const TCaptionList*>(parent())->PaintCell(
            *painter, option.rect, index.row(), index.column(), option.state & QStyle::State_Selected);
        painter->restore();
    }
    // Left empty since row heights and column widths are set in SetLook.
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {}; }
};

TCaptionList::TCaptionList(QWidget* parent)
    : QTableView(parent)
    , rows(new TRows(*this))
{
    // The model comes first: the header must have its columns before TextColumn can get a resize
    // mode of its own.
    setModel(rows);
    setItemDelegate(new TRowPainter(this));
    setSelectionBehavior(SelectRows);
    setShowGrid(false);
    setTabKeyNavigation(false);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    verticalHeader()->hide();
    // Otherwise the style's minimum could keep rows taller than SetLook asks for.
    verticalHeader()->setMinimumSectionSize(1);
    horizontalHeader()->setObjectName("HeaderControl1");
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    horizontalHeader()->setSectionResizeMode(TextColumn, QHeaderView::Stretch);
    connect(this, &QTableView::doubleClicked, [this](const QModelIndex& index) { Activated(index.row()); });
}

void TCaptionList::SetLook(const TColors& newColors, const QFont& font, int leastRowHeight)
{
    colors = newColors;
    QPalette own = palette();
    own.setColor(QPalette::Base, colors.Ground);
    setPalette(own);
    setFont(font);
    // The header would otherwise inherit the list's font, set just above.
    horizontalHeader()->setFont(window()->font());
    const QFontMetrics metrics(font);
    // With a font height of 18, a least height of 16 gives rows of 20, and one of 24 gives 24.
    verticalHeader()->setDefaultSectionSize(std::max(leastRowHeight, metrics.height() + 2));
    setColumnWidth(ClockColumn, metrics.horizontalAdvance("000:00:000") + cellMargin);
    setColumnWidth(StartColumn, metrics.horizontalAdvance("000000000000 ms0"));
    viewport()->update();
}

// ---- rows -----------------------------------------------------------------------------------------

void TCaptionList::ShowLines(std::shared_ptr<const TSubtitleTrack> shown, int classIndex, int newDelay)
{
    std::unique_lock hold(SubtitleLock());
    // Must be worked out before the members it compares are overwritten.
    const bool isSame = track == shown && shownClass == classIndex;
    track = std::move(shown);
    shownClass = classIndex;
    delay = newDelay;
    // CountLines takes the lock again while it is held here, so the lock has to be a recursive
    // one.
    lineCount = CountLines();
    combinedRows = shownClass == allClasses ? CombinedLines(*track) : TLinePlaces();
    // When LineAt finds no first line, the count is that of combinedRows, which is empty unless
    // all classes are shown.
    const size_t count =
        LineAt(*track, { shownClass, 0 }) ? track->Classes[size_t(shownClass)].Lines.size() : combinedRows.size();
    const std::vector<int> before = std::exchange(starts, {});
    for (int row = 0; row < int(count); row++)
        starts.push_back(LineAt(*track, PlaceOfRow(row))->Start);
    // Released before the model signals its changes, because views answer those by calling back.
    hold.unlock();
    // When lines were only added, new rows go in at their places, so the selection stays with its
    // lines. With starts 1000 and 3000 before and 1000, 2000 and 3000 now, one row is inserted at
    // 1. Both lists must be in ascending order for this test.
    if (isSame && std::ranges::includes(starts, before)) {
        int row = 0;
        for (const int start : before) {
            // Searching from `row` onwards pairs equal starts one by one instead of finding the
            // first again.
            const int next = int(std::find(starts.begin() + row, starts.end(), start) - starts.begin());
            rows->Insert(row, next - row);
            row = next + 1;
        }
    }
    // Adds what follows the last old line, or does the whole change when the rows above couldn't
    // be matched.
    rows->Resize(int(count));
    viewport()->update();
}

size_t TCaptionList::CountLines() const
{
    std::lock_guard hold(SubtitleLock());
    size_t count = 0;
    for (const TCaptionClassList& list : track->Classes)
        count += list.Lines.size();
    return count;
}

// Compares the total over all classes, so a line added to a class that isn't shown counts too.
// Edits that keep the number of lines go unnoticed.
bool TCaptionList::IsStale() const { return CountLines() != lineCount; }

// For a single class the row isn't checked, so callers must pass the place through LineAt and
// expect null.
TLinePlace TCaptionList::PlaceOfRow(int row) const
{
    if (shownClass != allClasses)
        return { shownClass, row };
    return row >= 0 && row < std::ssize(combinedRows) ? combinedRows[size_t(row)] : TLinePlace();
}

int TCaptionList::RowOfPlace(TLinePlace place) const
{
    const int row = shownClass == allClasses ? int(std::ranges::find(combinedRows, place) - combinedRows.begin())
        : shownClass == place.Class          ? place.Line
                                             : -1;
    // A place not found among the combined rows yields their size, which equals rowCount and so
    // becomes -1.
    return row < rowCount ? row : -1;
}

// Start, delay and class offset added up: 5000, 200 and -1000 give 4200. Nothing comes back for a
// missing line or a start from LyricsSyncBase up; such rows are drawn as text alone.
std::optional<int64_t> TCaptionList::TimeOf(int row) const
{
    std::lock_guard hold(SubtitleLock());
    const TLinePlace place = PlaceOfRow(row);
    const TCaptionLine* line = LineAt(*track, place);
    if (!line || line->Start >= LyricsSyncBase)
        return {};
    return int64_t(line->Start) + delay + track->Classes[size_t(place.Class)].Offset;
}

QString TCaptionList::TextOf(int row) const
{
    // A line consisting of just this character is treated as empty.
    constexpr QChar emptyLyricsLine(0xF8F7);
    std::lock_guard hold(SubtitleLock());
    const TCaptionLine* line = LineAt(*track, PlaceOfRow(row));
    if (!line || line->Text == emptyLyricsLine)
        return {};
    return track->Kind == TSubtitleTrack::Pictures ? "Bitmap Subtitle" : line->Text;
}

std::vector<int> TCaptionList::SelectedRows() const
{
    std::vector<int> selected;
    for (const QItemSelectionRange& range : selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); row++)
            selected.push_back(row);
    }
    // Selection ranges come in no certain order and may overlap, while callers get each row once,
    // ascending.
    std::ranges::sort(selected);
    selected.erase(std::unique(selected.begin(), selected.end()), selected.end());
    return selected;
}

void TCaptionList::Select(const TLinePlaces& places)
{
    TLinePlaces sorted = places;
    std::ranges::sort(sorted);
    const auto isWanted = [&](int row) {
        return row < rowCount && std::ranges::binary_search(sorted, PlaceOfRow(row));
    };
    QItemSelection selection;
    // Joins neighbouring rows into one range. For rows 2, 3 and 5 the inner loop stops at 4,
    // giving 2 to 3, and the next pass gives 5 alone.
    for (int row = 0; row < rowCount; row++) {
        const int first = row;
        while (isWanted(row))
            row++;
        if (row > first)
            selection.append({ rows->index(first, 0), rows->index(row - 1, columnTotal - 1) });
    }
    if (!selection.isEmpty())
        ShowRow(selection.first().top());
    // NoUpdate moves the current row without touching the selection, which is then replaced as a
    // whole. If no place is found, both are cleared.
    selectionModel()->setCurrentIndex(
        selection.isEmpty() ? QModelIndex() : QModelIndex(selection.first().topLeft()), QItemSelectionModel::NoUpdate);
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

void TCaptionList::ShowRow(int row)
{
    const QModelIndex index = rows->index(row, 0);
    // Scrolls only if the row isn't wholly in view, so the list doesn't jump while a visible row
    // is followed.
    if (index.isValid() && !viewport()->rect().contains(visualRect(index)))
        scrollTo(index, PositionAtCenter);
}

bool TCaptionList::MarkCurrentLines(int64_t position)
{
    // The delay is taken off because the track's own times don't contain it: position 5000 with a
    // delay of 200 asks for 4801.
    const TSmiArrayOfInt lines = track->PositionsAt(position + 1 - delay);
    // Holds one line number for each class. The answer tells whether they changed, and only then
    // is the list painted again.
    if (std::exchange(currentLines, lines) == lines)
        return false;
    viewport()->update();
    return true;
}

int TCaptionList::CurrentRow() const
{
    // A negative shownClass counts as class 0 here.
    const int index = std::max(shownClass, 0);
    return index < std::ssize(currentLines) ? RowOfPlace({ index, currentLines[size_t(index)] }) : -1;
}

// ---- drawing --------------------------------------------------------------------------------------

QRect TCaptionList::TextPlace(int row) const
{
    // A row without a time leaves its other columns unused, so its text gets the full width.
    const QRect cell = visualRect(rows->index(row, TextColumn));
    return (TimeOf(row) ? cell : QRect(0, cell.top(), viewport()->width(), cell.height()))
        .adjusted(cellMargin, 0, -cellMargin, 0);
}

void TCaptionList::PaintCell(QPainter& painter, QRect cell, int row, int column, bool isSelected) const
{
    const TLinePlace place = PlaceOfRow(row);
    std::unique_lock hold(SubtitleLock());
    const TCaptionLine* line = LineAt(*track, place);
    if (!line)
        return;
    // Copied so that drawing can go on without the lock. A selected row gets no styles, as its
    // colours are swapped and the text must stand out from them.
    const TCaptionStyleList styles =
        track->Kind == TSubtitleTrack::TextLines && !isSelected ? line->Styles : TCaptionStyleList();
    const int64_t start = int64_t(line->Start) + delay;
    hold.unlock();

    const bool isCurrent = place.Class < std::ssize(currentLines) && currentLines[size_t(place.Class)] == place.Line;
    const QColor ink = isCurrent ? colors.Current : colors.Text;
    // Intersecting keeps the clip the view has already set. It also cuts untimed text, drawn
    // across the whole row from every column, down to this cell's share.
    painter.setClipRect(cell, Qt::IntersectClip);
    painter.fillRect(cell, isSelected ? ink : colors.Ground);
    painter.setPen(isSelected ? colors.Ground : ink);
    painter.setFont(font());

    constexpr int oneLine = int(Qt::AlignVCenter) | Qt::TextSingleLine;
    const auto time = TimeOf(row);
    cell.adjust(cellMargin, 0, -cellMargin, 0);
    if (time && column == ClockColumn) {
        painter.drawText(cell, oneLine, SignedClockText(*time));
    } else if (time && column == StartColumn) {
        painter.drawText(cell, oneLine | Qt::AlignRight, QString::number(start) + " ms");
    } else {
        const QString text = OnOneLine(TextOf(row));
        const QRect where = TextPlace(row);
        painter.setLayoutDirection(Qt::LayoutDirectionAuto); // or the window's would mix up Arabic lines
        // Plain text, shortened with an ellipsis if need be, is the fallback when no coloured runs
        // were drawn.
        if (!DrawColoredRuns(painter, where, text, styles))
            painter.drawText(where, oneLine, fontMetrics().elidedText(text, Qt::ElideRight, where.width()));
    }
}

bool TCaptionList::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return QTableView::viewportEvent(event);
    const auto& help = *static_cast<QHelpEvent*>(event);
    const int row = rowAt(help.y());
    QString text = TextOf(row);
    // Measured in the one-line form that is painted, so a tip appears only for text that doesn't
    // fit. The empty string passed otherwise hides a tip still showing.
    const bool isCut = !text.isEmpty() && fontMetrics().horizontalAdvance(OnOneLine(text)) > TextPlace(row).width();
    QToolTip::showText(help.globalPos(), isCut ? text.replace(u'\r', u'\n') : QString(), viewport());
    return true;
}

// Keys that don't move among the rows go on to the window.
void TCaptionList::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return Activated(currentIndex().row());
    case Qt::Key_Home:
    case Qt::Key_End: { // a table would move along the row
        // With Control held, the table goes to the first or last row instead of the first or last
        // column.
        QKeyEvent toEnd(event->type(), event->key(), event->modifiers() | Qt::ControlModifier);
        QTableView::keyPressEvent(&toEnd);
        // Control moves the current row without selecting it, so it is selected here. With Shift
        // the table has already extended the selection, which this would undo.
        if (!(event->modifiers() & Qt::ShiftModifier))
            setCurrentIndex(currentIndex());
        return;
    }
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        QTableView::keyPressEvent(event);
        // Accepted even when the current row can't move, so at either end of the list these keys
        // don't slip through to the window.
        return event->accept();
    default:
        event->ignore();
    }
}
