/*
 * Chooses font sizes from the picture's width and paints outlined text onto a transparent image.
 * Sizes are found by measuring a wide string once at a fixed size and scaling in proportion. The
 * text is laid out in pixels as they are shown and squeezed only when painted.
 */
#include "video/transform/OverlayText.h"

#include "core/texts/SharedTexts.h"

#include <QFontMetrics>
#include <QPainter>

#include <cmath>

QFont OverlayFont(const QString& family, int size, bool isBold)
{
    QFont font(family);
    // Adding 36 rounds to the nearest pixel: 11 points are 14.67 and become 15. Qt needs a size
    // above zero.
    font.setPixelSize(std::clamp((size * 96 + 36) / 72, 1, 2000));
    font.setBold(isBold);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}

int FontSizeForCount(int width, int count, const QString& family, bool isBold)
{
    const int widest = QFontMetrics(OverlayFont(family, 100, isBold)).horizontalAdvance(Texts::MBCSWidestString);
    // If the string measures 130 at size 100, 50 of them across 1300 pixels give size 20.
    return int(int64_t(width) * 100 / (int64_t(std::max(widest, 1)) * std::max(count, 1)));
}

int ChooseOsdFontSize(int width, int count, const QString& family, bool isBold, bool smaller)
{
    if (width < 400)
        return width < 100 ? 5 : width < 200 ? 6 : 7;
    const int size = FontSizeForCount(width, count, family, isBold);
    return std::max(smaller ? size * 4 / 5 : size, 11);
}

QImage OutlinedText(
    const QString& text, const QFont& font, QColor color, const TOutline& outline, double pixelShape, int width)
{
    constexpr int flags = Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap;
    constexpr int highest = 1 << 13;
    const QRect room(textInset, textInset, std::max(width - 2 * textInset, 1), highest);
    const QSize size = QFontMetrics(font).boundingRect(room, flags, text).size().boundedTo(room.size());

    // Only the width is divided by the pixel shape, to match the painter's scale below. The height
    // is made even.
    QImage picture(int(std::ceil((size.width() + 2 * textInset) / pixelShape)),
        (size.height() + 2 * textInset + 1) & ~1, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.scale(1 / pixelShape, 1);
    painter.setFont(font);
    painter.setPen(outline.Color);
    const int radius = outline.IsThick ? 3 : 2;
    for (int y = -radius; y <= radius; y++) {
        // The offsets form a diamond, 13 copies at radius 2 and 25 at 3. The inset of 3 leaves
        // room for the thicker one.
        for (int x = std::abs(y) - radius; x <= radius - std::abs(y); x++)
            painter.drawText(room.translated(x, y), flags, text);
    }
    painter.setPen(color);
    painter.drawText(room, flags, text);
    return picture;
}
