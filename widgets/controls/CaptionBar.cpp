#include "widgets/controls/CaptionBar.h"

QColor ColorBetween(QColor start, QColor end, int step, int lastStep)
{
    const auto mix = [&](int from, int to) {
        return from + (lastStep > 0 ? int(std::lround(double(step) * (to - from) / lastStep)) : 0);
    };
    return { mix(start.red(), end.red()), mix(start.green(), end.green()), mix(start.blue(), end.blue()) };
}

void DrawGradient(QPainter& painter, const QRect& area, QColor start, QColor end, int steps)
{
    if (area.isEmpty())
        return;
    const int bands = std::clamp(steps & 255, 1, area.width()), width = area.width() / bands;
    for (int i = 0; i < bands; i++)
        painter.fillRect(
            area.left() + i * width, area.top(), width, area.height(), ColorBetween(start, end, i, bands - 1));
    painter.fillRect(area.adjusted(bands * width, 0, 0, 0), end);
}

TCaptionBar::TCaptionBar(QWidget* parent, const QString& caption)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    SetCaption(caption);
}

void TCaptionBar::SetActive(bool active)
{
    isActive = active;
    update();
}

bool TCaptionBar::event(QEvent* event)
{
    if (event->type() == QEvent::DynamicPropertyChange)
        update();
    return QWidget::event(event);
}

void TCaptionBar::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    DrawGradient(painter, rect(), isActive ? ActiveStartColor : InActiveStartColor,
        isActive ? ActiveEndColor : InActiveEndColor, GradientSteps);
    painter.setPen(QColor(isActive ? Look::Text : Look::Quiet));
    painter.drawText(
        rect().adjusted(XMargin, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, property("Caption").toString());
}
