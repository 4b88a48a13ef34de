#include "skin/controls/OutlineText.h"

#include "skin/controls/SkinPanel.h"

#include <QPainter>

TOutlineText::TOutlineText(QWidget* parent)
    : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void TOutlineText::Change()
{
    isShapeOld = true;
    update();
}

void TOutlineText::SetCaption(const QString& text)
{
    if (std::exchange(caption, text) != text)
        Change();
}

void TOutlineText::SetOutline(bool on, QColor color)
{
    hasOutline = on;
    outlineColor = color;
    Change();
}

void TOutlineText::SetTransparent(bool on)
{
    isTransparent = on;
    if (!on)
        clearMask();
    Change();
}

void TOutlineText::SetColor(QColor newGround, QColor text)
{
    ground = newGround;
    textColor = text;
    Change();
}

void TOutlineText::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange)
        Change();
}

void TOutlineText::paintEvent(QPaintEvent*)
{
    if (!PaintEnabled)
        return;
    constexpr int margin = 5;
    TPixels picture(width(), height());
    // Almost black, but no color that a text would have: what keeps it is cut away.
    const QColor fill = ground.isValid() ? ground : QColor(0, 1, 1);
    picture.FillRectColor(0, 0, width(), height(), fill.rgba());
    {
        QImage image = picture.Image();
        QPainter painter(&image);
        painter.setFont(font());
        const QRect place = rect().adjusted(margin, 0, 0, 0);
        const auto draw = [&](QPoint offset, QColor color) {
            painter.setPen(color);
            constexpr int flags = Qt::TextExpandTabs | Qt::TextWordWrap | Qt::TextDontClip;
            painter.drawText(place.translated(offset), flags, caption);
        };
        if (hasOutline)
            for (const QPoint offset : outlineOffsets)
                draw(offset, outlineColor);
        draw({}, textColor);
    }
    if (isTransparent && std::exchange(isShapeOld, false))
        setMask(CreateRegionFromDIB(rect(), picture, { 0, 0 }));
    QPainter(this).drawImage(0, 0, picture.Image());
}
