#include "subtitles/draw/Rasterizer.h"

#include "filterbase/Vectorised.h"

#include <QCache>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>

struct TGlyphMasks {
    QPoint Offset;       // of their corner, from the glyph's origin
    QImage Body, Border; // of one size; the border covers the body too
    QImage Colors;       // of an emoji, as large and opaque; null: the text's colour holds
};

namespace {

constexpr int largestGlyph = 4096; // pixels each way
constexpr double widestBorder = 64;
constexpr int keptBytes = 24 << 20; // of masks
constexpr int smallLetters = 48;    // below this size in pixels, letters stand at quarters of a pixel
constexpr int stepsOfSmallLetters = 4;

// The larger of the two values, for each pixel of `mask` at `at`.
void Stamp(QImage& plane, const QImage& mask, QPoint at)
{
    const QRect part = QRect(at, mask.size()) & plane.rect();
    for (int y = part.top(); y <= part.bottom(); y++) {
        const uchar* from = mask.constScanLine(y - at.y()) + part.left() - at.x();
        uchar* to = plane.scanLine(y) + part.left();
        std::transform(from, from + part.width(), to, to, [](uchar a, uchar b) { return std::max(a, b); });
    }
}

void StampColor(QImage& picture, const TGlyphMasks& masks, QPoint at, QRgb color)
{
    const QRect part = QRect(at, masks.Body.size()) & picture.rect();
    for (int y = part.top(); y <= part.bottom(); y++) {
        const uchar* from = masks.Body.constScanLine(y - at.y()) + part.left() - at.x();
        QRgb* to = reinterpret_cast<QRgb*>(picture.scanLine(y)) + part.left();
        if (masks.Colors.isNull()) {
            std::transform(
                from, from + part.width(), to, to, [=](uchar cover, QRgb old) { return cover ? color : old; });
            continue;
        }
        const auto* own = reinterpret_cast<const QRgb*>(masks.Colors.constScanLine(y - at.y())) + part.left() - at.x();
        for (int x = 0; x < part.width(); x++)
            to[x] = from[x] ? ScalePixel(own[x], color >> 24) : to[x];
    }
}

QImage EmptyImage(QSize size, QImage::Format format = QImage::Format_Alpha8)
{
    QImage image(size, format);
    image.fill(0u);
    return image;
}

// Every pixel on the body's edge stamps a disc, which reaches as much further as that pixel is covered. The masks have
// room for it. Stroking the path instead takes ten times as long.
VECTORISED void CreateWidenedRegion(const QImage& body, QImage& border, double radius)
{
    const int reach = int(std::ceil(radius)), side = 2 * reach + 1;
    std::vector<int16_t> disc;
    for (int dy = -reach; dy <= reach; dy++) {
        for (int dx = -reach; dx <= reach; dx++)
            disc.push_back(int16_t(255 * std::clamp(radius - std::hypot(dx, dy), -1.0, 1.0)));
    }
    const ptrdiff_t pitch = body.bytesPerLine();
    uchar* const widened = border.bits();
    for (int y = reach; y < body.height() - reach; y++) {
        const uchar* row = body.constScanLine(y);
        for (int x = reach; x < body.width() - reach; x++) {
            const int16_t cover = row[x];
            if (cover == 0 || (cover & row[x - 1] & row[x + 1] & row[x - pitch] & row[x + pitch]) == 255)
                continue;
            for (int line = 0; line < side; line++) {
                uchar* __restrict to = widened + (y - reach + line) * pitch + x - reach;
                const int16_t* __restrict from = disc.data() + line * side;
                for (int i = 0; i < side; i++)
                    to[i] = uchar(std::max<int16_t>(to[i], std::min<int16_t>(int16_t(cover + from[i]), 255)));
            }
        }
    }
}

double EdgeOf(const TLetterPen& pen) { return std::min(pen.Border, widestBorder) + pen.Diamond + 2; }

// `paint` draws inside `extent`.
template <class Paint>
std::shared_ptr<const TGlyphMasks> Scan(const QRectF& extent, const TLetterPen& pen, bool isColored, Paint paint)
{
    const double edge = EdgeOf(pen);
    const QRectF reach = extent.adjusted(-edge, -edge, edge, edge);
    const auto masks = std::make_shared<TGlyphMasks>();
    if (extent.isEmpty() || reach.width() > largestGlyph || reach.height() > largestGlyph)
        return masks;

    const QRect box = reach.toAlignedRect();
    masks->Offset = box.topLeft();
    QImage scanned = EmptyImage(box.size(), QImage::Format_ARGB32_Premultiplied); // Qt paints this one fastest
    QPainter painter(&scanned);
    painter.setRenderHint(QPainter::Antialiasing, pen.IsSmooth);
    painter.translate(-box.topLeft());
    paint(painter);
    painter.end();
    if (isColored)
        masks->Colors = scanned.convertToFormat(QImage::Format_RGB32);
    masks->Border = masks->Body = scanned.convertToFormat(QImage::Format_Alpha8);
    if (pen.Border > 0)
        CreateWidenedRegion(masks->Body, masks->Border, std::min(pen.Border, widestBorder));
    for (int dy = -pen.Diamond; dy <= pen.Diamond && pen.Diamond > 0; dy++) {
        for (int dx = std::abs(dy) - pen.Diamond; dx <= pen.Diamond - std::abs(dy); dx++)
            Stamp(masks->Border, masks->Body, { dx, dy });
    }
    return masks;
}

std::shared_ptr<const TGlyphMasks> ScanConvert(QPainterPath path, double shift, const TLetterPen& pen)
{
    path = QTransform(pen.Scale.width(), 0, 0, pen.Scale.height(), shift, 0).map(path);
    path.setFillRule(Qt::WindingFill);
    return Scan(path.boundingRect(), pen, false, [&](QPainter& painter) { painter.fillPath(path, Qt::black); });
}

std::shared_ptr<const TGlyphMasks> ScanGlyph(const QRawFont& font, quint32 glyph, double shift, const TLetterPen& pen)
{
    // Emoji may be pictures. Whoever asks Qt for the outline of one gets none, and no picture afterwards.
    if (font.fontTable("CBLC").isEmpty())
        return ScanConvert(font.pathForGlyph(glyph), shift, pen);
    const auto toPixels = QTransform::fromScale(pen.Scale.width(), pen.Scale.height());
    return Scan(toPixels.mapRect(font.boundingRect(glyph)), pen, true, [&](QPainter& painter) {
        QGlyphRun run;
        run.setRawFont(font);
        run.setGlyphIndexes({ glyph });
        run.setPositions({ {} });
        painter.setTransform(toPixels, true);
        painter.drawGlyphRun({}, run);
    });
}

// Where no font has a letter, Qt gives one that draws boxes, and crashes when that is asked for its name.
bool IsStandIn(const QRawFont& font)
{
    return !font.isValid() || (font.descent() == 0 && font.fontTable("head").isEmpty());
}

// A font belongs to the thread that made it, so the masks are kept under its description.
class TMaskCache {
public:
    static QString KeyOf(const QRawFont& font, const TLetterPen& pen)
    {
        return font.familyName() + u'/' + font.styleName()
            + QString::asprintf("/%d/%d/%g/%g/%g/%g/%d/%d", font.weight(), int(font.style()), font.pixelSize(),
                pen.Scale.width(), pen.Scale.height(), pen.Border, pen.Diamond, int(pen.IsSmooth));
    }

    template <class Make> std::shared_ptr<const TGlyphMasks> Get(const QString& font, quint32 glyph, Make make)
    {
        const TKey key { font, glyph };
        std::unique_lock hold(lock);
        if (const auto* known = masks.object(key))
            return *known;
        hold.unlock();
        const TShared made = make();
        hold.lock();
        masks.insert(key, std::make_unique<TShared>(made).release(),
            2 * made->Body.sizeInBytes() + made->Colors.sizeInBytes() + 200);
        return made;
    }

private:
    using TKey = std::pair<QString, quint32>;
    using TShared = std::shared_ptr<const TGlyphMasks>;

    std::mutex lock;
    QCache<TKey, TShared> masks { keptBytes };
};

// `row` holds the body's colours. Body and outline share a pixel, and both lie over the shadow.
VECTORISED void MixRow(
    QRgb* row, const uchar* body, const uchar* border, const uchar* shade, int width, QRgb outline, QRgb shadow)
{
    for (int x = 0; x < width; x++) {
        const uint32_t around = std::max(border[x], body[x]) - body[x];
        const QRgb letter = ScalePixel(row[x], body[x]) + ScalePixel(outline, around);
        row[x] = letter + ScalePixel(ScalePixel(shadow, shade[x]), 255 - (letter >> 24));
    }
}

} // namespace

bool TRasterizer::IsSeen(const QRectF& extent, const TLetterPen& pen) const
{
    const double edge = EdgeOf(pen);
    const QRectF reach = extent.adjusted(-edge, -edge, edge, edge);
    return reach.intersects(clip) || reach.translated(pen.Shadow.value_or(QPoint())).intersects(clip);
}

void TRasterizer::AddGlyphs(const QGlyphRun& glyphs, QPointF origin, QRgb color, const TLetterPen& pen)
{
    static TMaskCache cache;
    const QRawFont font = glyphs.rawFont();
    if (IsStandIn(font))
        return;
    const QString key = TMaskCache::KeyOf(font, pen);
    const int steps = font.pixelSize() < smallLetters && pen.IsSmooth ? stepsOfSmallLetters : 1;
    constexpr double largeLetters = 200; // pixels: their masks take long, and few of a long text are seen
    const bool areLarge = font.pixelSize() * std::max(pen.Scale.width(), pen.Scale.height()) > largeLetters;
    const auto toPixels = QTransform::fromScale(pen.Scale.width(), pen.Scale.height());
    const auto indexes = glyphs.glyphIndexes();
    const auto positions = glyphs.positions();
    for (qsizetype i = 0; i < indexes.size(); i++) {
        const double x = std::round((origin.x() + positions[i].x() * pen.Scale.width()) * steps) / steps;
        const double shift = x - std::floor(x), y = std::round(origin.y() + positions[i].y() * pen.Scale.height());
        if (areLarge && !IsSeen(toPixels.mapRect(font.boundingRect(indexes[i])).translated(x, y), pen))
            continue;
        const auto masks = cache.Get(key, indexes[i] * stepsOfSmallLetters + quint32(shift * stepsOfSmallLetters),
            [&] { return ScanGlyph(font, indexes[i], shift, pen); });
        Add(masks, { int(std::floor(x)), int(y) }, color, pen);
    }
}

void TRasterizer::AddBar(const QRectF& bar, QPointF origin, QRgb color, const TLetterPen& pen)
{
    // In pieces that overlap a little: a mask has a largest size.
    const double longest = largestGlyph / 2 / pen.Scale.width();
    for (double left = bar.left(); left < bar.right(); left += longest - 2) {
        QPainterPath path;
        path.addRect(left, bar.top(), std::min(longest, bar.right() - left), bar.height());
        Add(ScanConvert(path, 0, pen), origin.toPoint(), color, pen);
    }
}

void TRasterizer::Add(std::shared_ptr<const TGlyphMasks> masks, QPoint origin, QRgb color, const TLetterPen& pen)
{
    if (masks->Body.isNull())
        return;
    const QRect box(origin + masks->Offset, masks->Body.size());
    bounds |= box | box.translated(pen.Shadow.value_or(QPoint()));
    stamps.push_back({ std::move(masks), box.topLeft(), qPremultiply(color), pen.Shadow });
}

TCaptionPiece TRasterizer::Draw(QRgb outline, QRgb shadow) const
{
    const QRect box = bounds & clip;
    if (box.isEmpty())
        return {};
    QImage picture = EmptyImage(box.size(), QImage::Format_ARGB32_Premultiplied);
    QImage body = EmptyImage(box.size()), border = EmptyImage(box.size()), shade = EmptyImage(box.size());
    if (picture.isNull() || body.isNull() || border.isNull() || shade.isNull())
        return {};
    for (const TStamp& stamp : stamps) {
        const QPoint at = stamp.At - box.topLeft();
        StampColor(picture, *stamp.Masks, at, stamp.Color);
        Stamp(body, stamp.Masks->Body, at);
        Stamp(border, stamp.Masks->Border, at);
        if (stamp.Shadow)
            Stamp(shade, stamp.Masks->Border, at + *stamp.Shadow);
    }
    for (int y = 0; y < box.height(); y++) {
        MixRow(reinterpret_cast<QRgb*>(picture.scanLine(y)), body.constScanLine(y), border.constScanLine(y),
            shade.constScanLine(y), box.width(), qPremultiply(outline), qPremultiply(shadow));
    }
    return { picture, box.topLeft() };
}
