// The lines of a track as rows: those of one class, or of all in the order of time. It holds no copy of them, and
// reads each under the subtitle lock when it is drawn.
#pragma once

#include "subtitles/LineEditing.h"

#include <QTableView>

class TCaptionList : public QTableView {
public:
    static constexpr int allClasses = -1;

    explicit TCaptionList(QWidget* parent);

    // Rows keep their numbers, and so does the scrolling. But the selection goes with its lines where others have come
    // in before them.
    void ShowLines(std::shared_ptr<const TSubtitleTrack> track, int classIndex, int delay);
    bool IsStale() const; // a stream has added lines since
    int ShownClass() const { return shownClass; }

    struct TColors {
        QColor Ground, Text, Current;
    };
    void SetLook(const TColors& colors, const QFont& font, int leastRowHeight);

    int RowCount() const { return rowCount; }
    TLinePlace PlaceOfRow(int row) const;
    int RowOfPlace(TLinePlace place) const;       // -1: it isn't listed
    std::optional<int64_t> TimeOf(int row) const; // ms at which it shows, with all shifts; none: it is untimed
    QString TextOf(int row) const;

    std::vector<int> SelectedRows() const; // from the top
    void Select(const TLinePlaces& places);
    void ShowRow(int row); // in the middle, unless it is to be seen

    bool MarkCurrentLines(int64_t position); // in ms; true: they are others now
    int CurrentRow() const;                  // of the marked line; -1: none

    std::function<void(int row)> Activated;

private:
    class TRows;
    class TRowPainter;

    void keyPressEvent(QKeyEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void PaintCell(QPainter& painter, QRect cell, int row, int column, bool isSelected) const;
    QRect TextPlace(int row) const;
    size_t CountLines() const;

    TRows* const rows;
    std::shared_ptr<const TSubtitleTrack> track;
    int shownClass = 0;
    int delay = 0; // of all subtitles, in ms
    int rowCount = 0;
    std::vector<int> starts;  // of the rows' lines, in ms
    size_t lineCount = 0;     // of all classes
    TLinePlaces combinedRows; // while all classes are shown
    TSmiArrayOfInt currentLines;
    TColors colors;
};

QString SignedClockText(int64_t ms); // "-01:02:03"
