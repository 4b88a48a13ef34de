#include "skin/controls/SkinPanel.h"

#include "skin/controls/BaseSkinControl.h"

#include <QPaintEvent>
#include <QPainter>
#include <QPointer>
#include <QWindow>

namespace {

// A native panel's place is ours alone to choose, but the window system reports each one back, maybe after the next
// was chosen. Qt would take such a report for news: it would lay the panel out for the old place, paint nothing where
// that lies outside the window, and drop a request that equals the report. So the panel never hears these reports,
// and one that differs is answered with the right place.
class TPlaceKeeper : public QObject {
public:
    explicit TPlaceKeeper(QWidget& panel)
        : QObject(&panel)
        , panel(panel)
    {
        panel.installEventFilter(this);
        WatchWindow(); // beside a native panel, a new one is native at once
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (watched != window) {
            if (event->type() == QEvent::WinIdChange)
                WatchWindow();
            return false;
        }
        const bool isReport = event->type() == QEvent::Move || event->type() == QEvent::Resize;
        if (!isReport || panel.isWindow())
            return false;
        const QRect place(panel.mapTo(panel.nativeParentWidget(), QPoint()), panel.size());
        if (!place.isEmpty())
            window->setGeometry(place);
        return true;
    }

private:
    void WatchWindow()
    {
        if (window == panel.windowHandle())
            return;
        window = panel.windowHandle();
        if (window)
            window->installEventFilter(this);
    }

    QWidget& panel;
    QPointer<QWindow> window;
};

} // namespace

TSkinPanel::TSkinPanel(QWidget& parent)
    : QWidget(&parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_NoSystemBackground);
    setMouseTracking(true);
    new TPlaceKeeper(*this); // a child of the panel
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
    const TPixels& source = isWindowActive || InactiveImage.IsEmpty() ? Image : InactiveImage;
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
        DrawPixels(dirty, paintBuffer, dirty.x(), dirty.y(), dirty.width(), dirty.height(), below->paintBuffer,
            x() + dirty.x(), y() + dirty.y(), TDrawMode::Opaque);
    const TDrawMode mode = !blends                  ? TDrawMode::Opaque
        : Transparent == TDrawMode::AlphaOrColorKey ? TDrawMode::Alpha
                                                    : TDrawMode::ColorKey;
    DrawPixels(dirty, paintBuffer, dirty.x(), dirty.y(), dirty.width(), dirty.height(), background, dirty.x(),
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

QRegion CreateRegionFromDIB(const QRect& part, const TPixels& picture, QPoint keyPoint)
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
