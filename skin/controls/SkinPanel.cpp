#include "skin/controls/SkinPanel.h"

#include "skin/controls/BaseSkinControl.h"

#include <QPaintEvent>
#include <QPainter>

TSkinPanel::TSkinPanel(QWidget& parent)
    : QWidget(&parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_NoSystemBackground);
    setMouseTracking(true);
}

void TSkinPanel::RefreshBackground()
{
    RebuildBackground(true);
    update();
}

void TSkinPanel::SetWindowActive(bool active)
{
    if (active == isWindowActive)
        return;
    isWindowActive = active;
    if (!InactiveImage.IsEmpty())
        RefreshBackground();
}

void TSkinPanel::RebuildBackground(bool force)
{
    const TFastDIB& source = isWindowActive || InactiveImage.IsEmpty() ? Image : InactiveImage;
    if (source.IsEmpty() || (!force && background.Width() == width() && background.Height() == height()))
        return;
    background.SetSize(width(), height());
    const bool upright = Align == TAlign::Left || Align == TAlign::Right;
    TileWithMargins(background, rect(), rect(), source, Margin1, Margin2, upright, TDrawMode::Opaque);
    background.TransparentColor = source.TransparentColor;
    if (UsingTransRgn) {
        const QRegion shape = Shape();
        shape.isEmpty() ? clearMask() : setMask(shape);
    }
}

QRegion TSkinPanel::Shape() { return UsingTransRgn ? CreateRegionFromDIB(rect(), background, TransPoint) : QRegion(); }

void TSkinPanel::FillFromBackground(const QRect& dirty)
{
    const auto* below = dynamic_cast<const TSkinPanel*>(parentWidget());
    const bool blends = below
        && ((Transparent == TDrawMode::AlphaOrColorKey && Image.HasAlphaMask()) || Transparent == TDrawMode::ColorKey);
    if (blends)
        DrawFastDIB(dirty, paintBuffer, dirty.x(), dirty.y(), dirty.width(), dirty.height(), below->paintBuffer,
            x() + dirty.x(), y() + dirty.y(), TDrawMode::Opaque);
    const TDrawMode mode = !blends                  ? TDrawMode::Opaque
        : Transparent == TDrawMode::AlphaOrColorKey ? TDrawMode::Alpha
                                                    : TDrawMode::ColorKey;
    DrawFastDIB(dirty, paintBuffer, dirty.x(), dirty.y(), dirty.width(), dirty.height(), background, dirty.x(),
        dirty.y(), mode);
}

void TSkinPanel::paintEvent(QPaintEvent* event)
{
    RebuildBackground(false);
    QPainter screen(this);
    if (!ScaleSize.isEmpty()) {
        paintBuffer.SetSize(ScaleSize.width(), ScaleSize.height());
        if (OnPaint)
            OnPaint(paintBuffer, QRect(QPoint(), ScaleSize));
        screen.setRenderHint(QPainter::SmoothPixmapTransform);
        screen.drawImage(rect(), paintBuffer.Image());
        return;
    }

    paintBuffer.SetSize(width(), height());
    for (const QRect& dirty : event->region()) {
        if (!background.IsEmpty())
            FillFromBackground(dirty);
        else if (OnPaint)
            OnPaint(paintBuffer, dirty);
        else
            paintBuffer.FillRectColor(dirty.x(), dirty.y(), dirty.width(), dirty.height(), Color.rgba());

        for (QObject* child : children()) {
            auto* control = dynamic_cast<TBaseSkinControl*>(child);
            if (!control || !control->IsShown() || !control->isVisible())
                continue;
            if (const QRect clip = control->geometry() & dirty; !clip.isEmpty())
                control->PaintTo(paintBuffer, clip);
        }
        screen.drawImage(dirty, paintBuffer.Image(), dirty);
    }
}

void TSkinPanel::resizeEvent(QResizeEvent*)
{
    RebuildBackground(false);
    ArrangeChildren(*this);
}

QRegion CreateRegionFromDIB(const QRect& part, const TFastDIB& picture, QPoint keyPoint)
{
    const QRect whole(0, 0, picture.Width(), picture.Height());
    const QRect area = part & whole;
    if (area.isEmpty() || !whole.contains(keyPoint))
        return {};
    const uint32_t key = picture.GetPixel(keyPoint.x(), keyPoint.y());
    std::vector<QRect> runs; // sorted by row and column, as QRegion wants them
    for (int y = area.top(); y <= area.bottom(); ++y) {
        const uint32_t* row = picture.GetScanLine(y);
        for (int x = area.left(); x <= area.right(); ++x) {
            if (row[x] == key)
                continue;
            const int start = x;
            while (x <= area.right() && row[x] != key)
                ++x;
            runs.emplace_back(start, y, x - start, 1);
        }
    }
    QRegion region;
    region.setRects(runs.data(), int(runs.size()));
    return region;
}
