/*
 * Paints the stage without a film, in layers from the ground up. The user's logo, if set, replaces
 * everything else; otherwise the skin's colour, its background and its small pictures follow one
 * another. The background arrives in two steps: a worker loads it, then TakeBackground collects
 * it. Logo and background share one scaled copy, which has to be cleared whenever either of them
 * changes.
 */
#include "skin/window/IdleScreen.h"

#include "core/Colors.h"
#include "skin/SkinOptions.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/VideoGeometry.h"

namespace {

void Fill(TPixels& target, const QRect& area, QColor color)
{
    target.FillRectColor(area.x(), area.y(), area.width(), area.height(), color.rgba());
}

TPixels Scaled(const TPixels& picture, const QRect& part, QSize size)
{
    // Cut out before scaling, so that smoothing doesn't mix in pixels of the neighbouring frames.
    const QImage image = picture.Image().copy(part);
    TPixels result;
    result.LoadFromImage(image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    return result;
}

void PaintSkinLogo(TPixels& target, const QRect& clip, const TSkinLogo& logo, int tick)
{
    const QRect& given = logo.Place;
    // Negative positions count from the right or bottom edge, and sizes below 1 from the full size
    // of the target. On a width of 800, x = -100 becomes 700 and a width of -20 becomes 780.
    QRect area(given.x() < 0 ? given.x() + target.Width() : given.x(),
        given.y() < 0 ? given.y() + target.Height() : given.y(),
        given.width() < 1 ? given.width() + target.Width() : given.width(),
        given.height() < 1 ? given.height() + target.Height() : given.height());
    const QRect within = clip & area;
    if (within.isEmpty())
        return;
    const int step = logo.Ticks > 0 ? tick / logo.Ticks : 0;
    // Columns and Rows must be at least 1. With 3 Ticks a frame, tick 16 is step 5; in a strip of
    // 4 columns and one row that shows column 1.
    const QPoint from(step % logo.Columns * logo.Frame.width(), step % logo.Rows * logo.Frame.height());
    const auto draw = [&](QPoint at) {
        DrawPixels(within, target, at.x(), at.y(), logo.Frame.width(), logo.Frame.height(), logo.Picture, from.x(),
            from.y(), TDrawMode::AlphaOrColorKey);
    };
    if (logo.Mode == TSkinLogo::Centred) {
        draw(CentredIn(logo.Frame, area).topLeft());
    } else if (logo.Mode == TSkinLogo::Stretched) {
        const TPixels frame = Scaled(logo.Picture, QRect(from, logo.Frame), area.size());
        DrawPixels(within, target, area.x(), area.y(), area.width(), area.height(), frame, 0, 0, TDrawMode::Opaque);
    } else {
        // The frame must have a width and a height, or these loops never end. Tiles that reach
        // beyond the area are cut by the clip.
        for (int y = area.top(); y <= area.bottom(); y += logo.Frame.height())
            for (int x = area.left(); x <= area.right(); x += logo.Frame.width())
                draw({ x, y });
    }
}

} // namespace

void TIdleScreen::LoadBackground(const TSkinLayout& layout, const TSkinPackage& package)
{
    // The worker holds its own twin of the package and a copy of the name, so it doesn't touch the
    // layout. A second call before TakeBackground waits here for the first worker, and drops its
    // picture.
    coming = std::async(std::launch::async, [own = package.Twin(), name = layout.Info.BackBitmap] {
        TPixels picture;
        own->LoadDIB(name, picture, TSkinPackage::Optional);
        if (picture.IsEmpty())
            own->LoadDIB("Backgrnd.bmp", picture, TSkinPackage::Optional);
        return picture;
    });
}

void TIdleScreen::TakeBackground()
{
    // Waits for the worker if it is still busy. get() empties the future, so each call needs a
    // LoadBackground before it.
    background = coming.get();
    stretched.Clear();
}

void TIdleScreen::SetLogo(TPixels picture)
{
    logo = std::move(picture);
    stretched.Clear();
}

void TIdleScreen::PaintStretched(TPixels& target, const QRect& clip, const TPixels& picture, const QRect& place)
{
    // Only the size is compared, not the picture, so a new picture of the same size would show the
    // old copy unless stretched was cleared.
    if (stretched.Width() != place.width() || stretched.Height() != place.height())
        stretched = Scaled(picture, { 0, 0, picture.Width(), picture.Height() }, place.size());
    DrawPixels(clip, target, place.x(), place.y(), place.width(), place.height(), stretched, 0, 0, TDrawMode::Opaque);
}

void TIdleScreen::PaintLogo(TPixels& target, const QRect& clip)
{
    // The numbers are those of the LogoDrawMode setting; an unknown one is drawn like Centre.
    enum { Centre, Tile, Stretch, StretchInRatio };
    const QRect stage(0, 0, target.Width(), target.Height());
    const QSize size(logo.Width(), logo.Height());
    // The logo's top left pixel gives the colour around it, without its alpha byte.
    const QColor ground =
        options.LogoBkColorAutoDetect ? QColor(logo.GetPixel(0, 0) & 0xFFFFFF) : ColorOfSetting(options.LogoBkColor);
    switch (options.LogoDrawMode) {
    case Tile:
        for (int y = 0; y < target.Height(); y += size.height())
            for (int x = 0; x < target.Width(); x += size.width())
                DrawPixels(clip, target, x, y, size.width(), size.height(), logo, 0, 0, TDrawMode::Opaque);
        break;
    case Stretch:
        PaintStretched(target, clip, logo, stage);
        break;
    case StretchInRatio:
        Fill(target, clip, ground);
        // A logo of 400 x 300 on a stage of 1000 x 600 becomes 800 x 600 at x = 100, and the
        // ground shows on both sides.
        PaintStretched(target, clip, logo, CentredIn(size.scaled(stage.size(), Qt::KeepAspectRatio), stage));
        break;
    default:
        Fill(target, clip, ground);
        const QRect place = CentredIn(size, stage);
        DrawPixels(clip, target, place.x(), place.y(), size.width(), size.height(), logo, 0, 0, TDrawMode::Opaque);
    }
}

void TIdleScreen::Paint(TPixels& target, const QRect& clip, const TSkinLayout& layout, int tick)
{
    if (!logo.IsEmpty()) {
        PaintLogo(target, clip);
        return;
    }
    const QRect stage(0, 0, target.Width(), target.Height());
    // A stretched background covers the whole stage, so the colour is needed only without one or
    // around a centred one.
    if (background.IsEmpty() || !layout.Info.BackStretch)
        Fill(target, clip, layout.Info.BackColor);
    if (!background.IsEmpty()) {
        const QRect place = layout.Info.BackStretch ? stage : CentredIn(BackgroundSize(), stage);
        if (layout.Info.BackStretch)
            PaintStretched(target, clip, background, place);
        else
            DrawPixels(
                clip, target, place.x(), place.y(), place.width(), place.height(), background, 0, 0, TDrawMode::Opaque);
    }
    for (const TSkinLogo& picture : layout.Logos)
        PaintSkinLogo(target, clip, picture, tick);
}
