/*
 * Turns styled text into picture pieces inside a box, in one of two ways. With the rasteriser a
 * caption is drawn at its own size and may get a background band; without it, the caption is laid
 * out larger by a whole factor and then shrunk. Both ways lead through Compose, which takes the
 * glyph positions from the layout and has DrawLayout paint them. Mirroring comes last, since it
 * needs the final box.
 */
#include "subtitles/draw/CaptionComposer.h"

#include "subtitles/draw/Rasterizer.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QTextLayout>

namespace {

// Transparency is felt sooner than it counts: 128 leaves a quarter.
int OpacityOf(int transparency) { return 255 - transparency - qRound(transparency * (255 - transparency) / 255.0); }

// The divisor is 2 for ruby. Whole-number divisions come after the product, or small values would
// be lost: depth 10 with an em of 50 gives 500 / 20 = 25 and a border of 3.125; for ruby 25 / 2 =
// 12, so 1.5.
TLetterPen SmoothPen(const TCaptionLayout& layout, const TCaptionLook& look, int divisor)
{
    TLetterPen pen { layout.Scale };
    if (look.Outline)
        pen.Border = look.OutlineDepth * layout.EmWidth / 20 / divisor / 8.0;
    if (const int offset = look.ShadowDepth * layout.EmWidth / 40 / divisor; look.Shadow)
        pen.Shadow = QPoint(offset, offset);
    return pen;
}

TLetterPen PlainPen(const TCaptionLayout& layout, const TCaptionLook& look, int divisor)
{
    constexpr int smallestStroked = 17; // points
    TLetterPen pen { .IsSmooth = false };
    // The `| 1` below binds last and makes the stroke odd: an em of 56 gives 56 * 15 / 100 = 8,
    // then 9, and a border of 4.5. Ruby gets a stroke only from 34 points on.
    if (look.Outline && look.AdvOutline && layout.FontSize / divisor >= smallestStroked)
        pen.Border = std::max(3, layout.EmWidth / divisor * (look.BoldOutline ? 25 : 15) / 100 | 1) / 2.0;
    else if (look.Outline)
        pen.Diamond = look.BoldOutline ? 3 : 2;
    if (const double depth = (look.ShadowDepth + (look.Outline ? 17 : 10)) / 200.0; look.Shadow)
        pen.Shadow = QPoint(qRound(depth * layout.EmWidth) / divisor, qRound(depth * layout.LineHeight) / divisor);
    return pen;
}

TCaptionPiece DrawLayout(const TCaptionLayout& layout, const TCaptionLook& look, QSize area)
{
    const auto paint = [&](uint32_t color, int transparency) {
        // Without the rasteriser letters, outline and shadow are opaque, whatever transparency the
        // look asks for.
        return SwapRB(color, look.UseRasterizer ? OpacityOf(transparency) : 255);
    };
    // If a box is larger than the area, only the part at the edge where it stands can be seen.
    const QSize over = (layout.Box - area).expandedTo({ 0, 0 }) * look.Position / 2;
    const int reach = layout.LineHeight;
    // A box 900 high in an area of 720 is 180 too high: the view starts at 180 for Bottom, 90 for
    // Middle, 0 for Top. A line's height is added all round for what reaches out of the box.
    TRasterizer rasterizer(QRect({ over.width(), over.height() }, area).adjusted(-reach, -reach, reach, reach));
    for (const TCaptionRun& run : layout.Runs) {
        const TLetterPen pen = (look.UseRasterizer ? SmoothPen : PlainPen)(layout, look, run.IsRuby ? 2 : 1);
        const QRgb body = run.Color == 0 ? 0 : paint(run.Color, look.PrimTrans); // black text is hollow
        for (const QGlyphRun& glyphs : run.Glyphs)
            rasterizer.AddGlyphs(glyphs, run.Origin, body, pen);
        for (const QRectF& bar : run.Bars)
            rasterizer.AddBar(bar, run.Origin, body, pen);
    }
    return rasterizer.Draw(paint(look.OutlineColor, look.OutlineTrans), paint(look.ShadowColor, look.ShadowTrans));
}

TComposedCaption Compose(const TStyledText& text, const TCaptionLook& look, QSize area, int usable)
{
    const TCaptionLayout layout = (look.Vertical ? LayoutCaptionColumns : LayoutCaptionLines)(text, look, area, usable);
    TComposedCaption caption { layout.Box };
    // With nothing drawn there is no piece, but the box keeps its size and can still get a
    // background.
    if (TCaptionPiece letters = DrawLayout(layout, look, area); !letters.Image.isNull())
        caption.Pieces.push_back(std::move(letters));
    return caption;
}

// Each pixel is the mean of a square of `factor` x `factor`.
TCaptionPiece Downsample(const TCaptionPiece& large, int factor)
{
    // The rectangle is widened to whole squares, or the letters would shift by part of a pixel.
    // With factor 2, a piece from 5 to 15 becomes 2.5 to 7.5, then 2 to 8; the copy starts one
    // pixel before the piece, and QImage::copy fills that with transparency.
    const QRect box = QRectF(QPointF(large.At) / factor, QSizeF(large.Image.size()) / factor).toAlignedRect();
    const QImage whole = large.Image.copy(QRect(box.topLeft() * factor - large.At, box.size() * factor));
    return { whole.scaled(box.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation), box.topLeft() };
}

TComposedCaption ComposePlain(const TStyledText& text, TCaptionLook look, QSize area, int usable)
{
    const int factor = std::max(1, look.Oversampling);
    look.ScaleX = look.ScaleY = 100;
    // These must grow with the area to come out right after shrinking; margins in percent follow
    // by themselves.
    for (int* pixels : { &look.ChWidth, &look.ChHeight, &look.LRPixel, &look.FontSize })
        *pixels *= factor;
    TComposedCaption caption = Compose(text, look, area * factor, usable * factor);
    caption.Box /= factor;
    for (TCaptionPiece& piece : caption.Pieces)
        piece = Downsample(piece, factor);
    return caption;
}

TComposedCaption ComposeSmooth(const TStyledText& text, TCaptionLook look, QSize area, int usable, double vertFactor)
{
    look.ScaleY = qRound(look.ScaleY * vertFactor);
    TComposedCaption caption = Compose(text, look, area, usable);
    if (look.Bkgnd && look.BakTrans < 255 && !caption.Box.isEmpty()) {
        QImage band(caption.Box.boundedTo(area), QImage::Format_ARGB32_Premultiplied);
        // Filling writes the raw pixel, so the colour has to be premultiplied here. The band goes
        // in front of the list because later pieces are painted over it.
        band.fill(qPremultiply(SwapRB(look.BakColor, 255 - look.BakTrans)));
        caption.Pieces.insert(caption.Pieces.begin(), { band, {} });
    }
    return caption;
}

} // namespace

TComposedCaption MakeCaptionBitmap(
    const TStyledText& text, const TCaptionLook& look, QSize area, int usable, double vertFactor)
{
    if (area.isEmpty() || QStringView(text.Text).trimmed().isEmpty())
        return {};
    TComposedCaption caption = look.UseRasterizer ? ComposeSmooth(text, look, area, usable, vertFactor)
                                                  : ComposePlain(text, look, area, usable);
    RotateCaption(caption.Pieces, QRect({}, caption.Box), look.Rotate);
    return caption;
}

QImage RenderCaptionText(const QString& text, const TCaptionLook& look, QSize area)
{
    const TComposedCaption caption = MakeCaptionBitmap({ text }, look, area);
    if (caption.Pieces.empty())
        return {};
    // Starts at the box's corner with its full height, so the picture is never lower than the box.
    // Whatever reaches out to the left or above is cut off.
    QRect covered(0, 0, 1, caption.Box.height());
    for (const TCaptionPiece& piece : caption.Pieces)
        covered |= piece.Rect();
    QImage picture(covered.right() + 1, covered.bottom() + 1, QImage::Format_ARGB32_Premultiplied);
    picture.fill(0u);
    QPainter painter(&picture);
    for (const TCaptionPiece& piece : caption.Pieces)
        painter.drawImage(piece.At, piece.Image);
    painter.end();
    return picture;
}

void DrawCaptionText(QImage& picture, const QFont& font, QPoint at, const QString& text, QRgb color, int opacity)
{
    QTextLayout layout(text, font);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    line.setNumColumns(int(text.size()));
    // Puts the baseline where `font` itself has it, even if a substitute font makes this line
    // taller.
    line.setPosition({ 0, QFontMetricsF(font).ascent() - line.ascent() });
    layout.endLayout();

    TRasterizer rasterizer(picture.rect());
    const QRgb body = qRgba(qRed(color), qGreen(color), qBlue(color), OpacityOf(255 - opacity));
    for (const QGlyphRun& glyphs : line.glyphRuns())
        rasterizer.AddGlyphs(glyphs, at, body, { .Border = 2.5 });
    const TCaptionPiece letters = rasterizer.Draw(SwapRB(0, OpacityOf(30)), 0);
    QPainter(&picture).drawImage(letters.At, letters.Image);
}

QSize MeasureTextExtent(const QFont& font, const QString& text)
{
    const QFontMetricsF metrics(font);
    return text.isEmpty() ? QSize(0, 0) : QSize(qCeil(metrics.horizontalAdvance(text)), qCeil(metrics.height()));
}

void RotateCaption(TCaptionPicture& pieces, const QRect& box, int rotate)
{
    const bool mirrors = rotate & TCaptionLook::Mirrored, flips = rotate & TCaptionLook::Flipped;
    if (!mirrors && !flips)
        return;
    for (TCaptionPiece& piece : pieces) {
        const QRect place = piece.Rect();
        piece.Image = piece.Image.mirrored(mirrors, flips);
        // Right and bottom edges are inclusive: in a box from 0 to 99, a piece from 10 to 29 moves
        // to 99 - 29 = 70.
        piece.At = { mirrors ? box.left() + box.right() - place.right() : place.left(),
            flips ? box.top() + box.bottom() - place.bottom() : place.top() };
    }
}
