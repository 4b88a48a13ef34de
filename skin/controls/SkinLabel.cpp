#include "skin/controls/SkinLabel.h"

#include "skin/controls/OutlineText.h"

#include <QMouseEvent>
#include <QStyle>

TSkinLabel::TSkinLabel(TSkinPanel& panel)
    : TBaseSkinControl(panel)
{
    Tag = -1;
}

void TSkinLabel::SetCaption(const QString& text)
{
    if (text == caption)
        return;
    if (text.size() != caption.size())
        scrollOffset = 0;
    caption = text;
    Measure();
    update();
}

void TSkinLabel::Measure()
{
    captionWidth = fontMetrics().horizontalAdvance(caption);
    if (captionWidth <= width())
        scrollOffset = 0;
    MoveIfSeen();
}

// The machine isn't woken for a text that stands still.
void TSkinLabel::MoveIfSeen()
{
    if (!isScrolling || !isSeen || !isEnabled() || captionWidth <= width())
        scrollTimer.stop();
    else if (!scrollTimer.isActive())
        scrollTimer.start(scrollInterval, this);
}

void TSkinLabel::SetScroll(bool on, int interval)
{
    isScrolling = on;
    scrollInterval = interval;
    scrollTimer.stop();
    MoveIfSeen();
}

void TSkinLabel::RestartScroll()
{
    scrollOffset = 0;
    isMovingBack = false;
    pause.invalidate();
}

void TSkinLabel::timerEvent(QTimerEvent*)
{
    constexpr int pauseAtEnds = 3000; // ms
    if (pause.isValid() && pause.elapsed() < pauseAtEnds)
        return;
    pause.invalidate();
    scrollOffset += isMovingBack ? ScrollDistance : -ScrollDistance;
    if (isMovingBack ? scrollOffset >= 0 : captionWidth + scrollOffset < width()) {
        isMovingBack = !isMovingBack;
        pause.start();
    }
    update();
}

void TSkinLabel::mousePressEvent(QMouseEvent* event)
{
    // Beside its text the window is dragged by it.
    constexpr int reach = 8;
    const QRect text = QStyle::alignedRect(Qt::LeftToRight, Alignment, { captionWidth, height() }, rect());
    const bool isOnText =
        !caption.isEmpty() && text.adjusted(-reach, 0, reach, 0).contains(event->position().toPoint());
    if (OnClick && isOnText && event->button() == Qt::LeftButton)
        OnClick(*this);
    else
        event->ignore();
}

void TSkinLabel::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange || event->type() == QEvent::EnabledChange)
        Measure();
}

void TSkinLabel::showEvent(QShowEvent*)
{
    isSeen = true;
    MoveIfSeen();
}

void TSkinLabel::hideEvent(QHideEvent*) // its window may have been minimised
{
    isSeen = false;
    MoveIfSeen();
}

void TSkinLabel::resizeEvent(QResizeEvent*) { Measure(); }

void TSkinLabel::PaintTo(TPixels& target, const QRect& clip)
{
    if (caption.isEmpty())
        return;
    // Drawn straight onto the panel, light text on a dark ground would come out fat: Qt blends it in linear light.
    QImage layer(clip.size(), QImage::Format_ARGB32_Premultiplied);
    layer.fill(0);
    QPainter painter(&layer);
    painter.translate(-clip.topLeft());
    painter.setFont(font());

    QRect place = geometry();
    if (isScrolling)
        place.setLeft(place.left() + scrollOffset);
    if (Layout == Qt::AlignBottom)
        place.setTop(place.bottom() + 1 - painter.fontMetrics().height());

    if (Outline)
        for (const QPoint offset : outlineOffsets)
            DrawText(painter, place.translated(offset), &OutlineColor);
    if (Shadow)
        DrawText(painter, place.translated(1, 1), &ShadowColor);
    DrawText(painter, place, nullptr);
    painter.end();

    QImage panel = target.Image();
    QPainter(&panel).drawImage(clip.topLeft(), layer);
}

// Without a color, in those of the text.
void TSkinLabel::DrawText(QPainter& painter, const QRect& place, const QColor* color) const
{
    const bool isCut = isScrolling && captionWidth > width();
    const int flags = int(Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextExpandTabs | Qt::TextDontClip
        | (isCut ? Qt::AlignLeft : Alignment));
    if (color || CharColors.empty()) {
        painter.setPen(color ? *color : Color);
        painter.drawText(place, flags, caption);
        return;
    }
    const auto colorAt = [&](qsizetype i) { return i < qsizetype(CharColors.size()) ? CharColors[size_t(i)] : Color; };
    QRect rest = place;
    if (!isCut && Alignment != Qt::AlignLeft)
        rest.translate((place.width() - captionWidth) / (Alignment == Qt::AlignHCenter ? 2 : 1), 0);
    for (qsizetype start = 0, end; start < caption.size(); start = end) {
        for (end = start + 1; end < caption.size() && colorAt(end) == colorAt(start);)
            ++end;
        const QString run = caption.mid(start, end - start);
        painter.setPen(colorAt(start));
        painter.drawText(rest, int(Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine | Qt::TextDontClip), run);
        rest.setLeft(rest.left() + painter.fontMetrics().horizontalAdvance(run));
    }
}
