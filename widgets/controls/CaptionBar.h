// A heading on a gradient.
#pragma once

#include "widgets/Look.h"

#include <QWidget>

// In `steps` bands from left to right, of which only the low byte counts.
void DrawGradient(QPainter& painter, const QRect& area, QColor start, QColor end, int steps);
QColor ColorBetween(QColor start, QColor end, int step, int lastStep);

class TCaptionBar : public QWidget {
public:
    TCaptionBar(QWidget* parent, const QString& caption);

    void SetCaption(const QString& text) { setProperty("Caption", text); } // as language files do
    void SetActive(bool active);

    QColor ActiveStartColor = Look::Line, ActiveEndColor = Look::House;
    QColor InActiveStartColor = Look::Well, InActiveEndColor = Look::House;
    int GradientSteps = 64;
    int XMargin = 5;

    QSize sizeHint() const override { return { 100, fontMetrics().height() + Look::RowGap }; }

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;

private:
    bool isActive = true;
};
