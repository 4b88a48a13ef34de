// One line of text on a panel, with outline and shadow. Text that doesn't fit may move to and fro.
#pragma once

#include "skin/controls/BaseSkinControl.h"

#include <QBasicTimer>
#include <QElapsedTimer>

class TSkinLabel : public TBaseSkinControl {
public:
    explicit TSkinLabel(TSkinPanel& panel);

    // As the layout gives them.
    QColor Color = Qt::white;
    bool Outline = true, Shadow = false;
    QColor OutlineColor = Qt::black, ShadowColor = Qt::black;
    Qt::Alignment Alignment = Qt::AlignLeft; // across
    Qt::Alignment Layout = Qt::AlignTop;     // upright; only the bottom differs: a line is centred
    int ScrollDistance = 1;
    QString TagString;              // under which a time label's choice is stored
    std::vector<QColor> CharColors; // one for each character, or none

    const QString& Caption() const { return caption; }
    void SetCaption(const QString& text);
    void SetScroll(bool on, int interval);
    void RestartScroll();

    std::function<void(TSkinLabel&)> OnClick; // none: the press is the panel's

    void PaintTo(TPixels& target, const QRect& clip) override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void changeEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void Measure();
    void MoveIfSeen();
    void DrawText(QPainter& painter, const QRect& place, const QColor* color) const;

    QString caption;
    int captionWidth = 0;
    bool isScrolling = false, isMovingBack = false, isSeen = false;
    int scrollInterval = 0; // ms
    int scrollOffset = 0;   // 0 or less
    QBasicTimer scrollTimer;
    QElapsedTimer pause; // valid while it waits at an end
};
