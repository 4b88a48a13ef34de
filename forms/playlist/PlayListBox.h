// The rows of the playlist.
#pragma once

#include "skin/layout/Align.h"
#include "widgets/controls/NoScrollListBox.h"

class TPlayList;
struct TPlayListEntry;
struct TPlayListOptions;

struct TListColors {
    QColor Back = Qt::black, SelBack = Qt::white, Text = Qt::white, SelText = Qt::black;

    QColor PlayingBack() const;
    QColor PlayedText() const;
};

class TPlayListBox : public TNoScrollListBox, public TAligned {
public:
    TPlayListBox(QWidget* parent, TPlayList& list, const TPlayListOptions& options);
    ~TPlayListBox() override;

    void SetColors(const TListColors& newColors);
    void ListChanged();

protected:
    int Count() const override;
    std::vector<int> Selected() const override;
    bool IsSelected(int row) const override;
    void Select(const std::vector<int>& rows, int focusedRow) override;
    bool MoveSelection(int delta) override;
    void Hover(const QMouseEvent& mouse) override;

    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    bool IsInUse() const;
    void TellRow();
    QString TitleOf(const TPlayListEntry& entry) const;
    void DrawItem(QPainter& ground, QPainter& painter, int row, QRect place, bool isSelected) const;

    TPlayList& list;
    const TPlayListOptions& options;
    TListColors colors;
    QString hint;
};
