/*
 * Lays out the information lines from the top left and the times from the top right, each as a
 * picture of its own. Fonts are chosen from the area's width, and positions are reckoned in square
 * pixels and turned back at the end. DrawInfoLine takes an unchanged line from the call before, so
 * a clock that ticks costs one new picture and not all of them.
 */
#include "video/transform/PlaybackInfo.h"

#include <QFontMetrics>

#include <cmath>

namespace {

constexpr int narrow = 300; // below this width the sizes are fixed
constexpr int smallestSize = 7;

QFont InfoFont(const TPlaybackInfo& info, QSize area)
{
    constexpr int linesToFit = 13, lettersWhenLow = 50;
    const auto fontFor = [&](int width, int count) {
        return OverlayFont(
            info.FontName, std::max(FontSizeForCount(width, count, info.FontName, false), smallestSize), false);
    };
    if (area.width() < narrow)
        return OverlayFont(
            info.FontName, ChooseOsdFontSize(area.width(), info.LettersAcross, info.FontName, false), false);
    const QFont font = fontFor(2 * area.width(), info.AutoSize);
    // If thirteen lines don't fit the height, the size follows the lower count instead: a font 30
    // high needs 390 rows, so an area of 360 gets the other.
    return area.height() < linesToFit * QFontMetrics(font).height() ? fontFor(area.width(), lettersWhenLow) : font;
}

QFont TimeFont(const TPlaybackInfo& info, int width)
{
    const int size = width < narrow
        ? ChooseOsdFontSize(width, info.LettersAcross, info.TimeFontName, true)
        : std::max(FontSizeForCount(2 * width, info.TimeAutoSize, info.TimeFontName, true), smallestSize);
    return OverlayFont(info.TimeFontName, size, true);
}

} // namespace

QImage TInfoPainter::DrawInfoLine(const TPlaybackInfo& info, const QString& text, const QFont& font, QColor color)
{
    // Compares all that shapes the picture. Opacity isn't among it, as it goes with the piece.
    const auto same = std::ranges::find_if(earlier, [&](const TWritten& line) {
        return line.Text == text && line.Font == font && line.Color == color && line.Outline == info.Outline
            && line.PixelShape == info.PixelShape;
    });
    const QImage picture =
        same != earlier.end() ? same->Picture : OutlinedText(text, font, color, info.Outline, info.PixelShape);
    // A reused line is noted again as well, or it would be gone at the next call.
    written.push_back({ text, font, color, info.Outline, info.PixelShape, picture });
    return picture;
}

TCaptionPicture TInfoPainter::DrawPlaybackInfo(const TPlaybackInfo& info, QSize area)
{
    // Only the lines of the last call are kept for reuse; older ones are dropped here.
    earlier = std::exchange(written, {});
    // From square pixels back to those of the area: with a shape of 1.5, an area 720 wide is laid
    // out as 1080, and 1080 becomes 720 again.
    const auto across = [&info](int shown) { return int(std::lround(shown / info.PixelShape)); };
    area.setWidth(int(std::lround(area.width() * info.PixelShape)));
    TCaptionPicture pieces;
    if (!info.Lines.empty()) {
        const QFont font = InfoFont(info, area);
        const QFontMetrics metrics(font);
        const int margin = std::max(metrics.horizontalAdvance(u'A') - textInset, 0);
        // Rounded up to even, so that half a line is a whole number: 17 becomes 18 and a block
        // begins 9 lower.
        const int height = (metrics.height() + 1) & ~1;
        int y = margin;
        for (const TInfoLine& line : info.Lines) {
            y += line.BeginsBlock ? height / 2 : 0;
            pieces.push_back({ DrawInfoLine(info, line.Text, font, line.Color), { across(margin), y }, info.Opacity });
            y += height;
        }
    }
    if (!info.Times.isEmpty()) {
        const QFont font = TimeFont(info, area.width());
        const QPoint corner(area.width() - info.TimeMargins.x() - 4 + textInset, info.TimeMargins.y() + 4 - textInset);
        int y = corner.y();
        for (const QString& time : info.Times) {
            const QImage picture = DrawInfoLine(info, time, font, info.TimeColor);
            // The picture's width is already in the area's pixels, so it is taken off after the
            // corner is turned back.
            pieces.push_back({ picture, { across(corner.x()) - picture.width(), y }, info.Opacity });
            y += QFontMetrics(font).height() * 120 / 100;
        }
    }
    return pieces;
}
