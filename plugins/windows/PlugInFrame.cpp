/*
 * Draws the frame around a plug-in's window from parts of one skin picture, and tells what a point
 * on that frame does. TakePicture comes first, as it sets the scale by which the other methods
 * turn measures of the picture into pixels of the window. Nothing is remembered about a window:
 * its size and state come with the call. Painting and hit tests have their own numbers, so a part
 * that moves in one must be moved in the other.
 */
#include "plugins/windows/PlugInFrame.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr QSize pictureSize(158, 86);
constexpr int left = 11, top = 20, right = 8, bottom = 14; // how thick the frame is
constexpr int closeBox = 15;

// Parts of the picture. The title's stand twice, those of a window in front first.
constexpr int titleTile = 25, titleOfOthers = 21;
// Each title part starts 26 after the last: 25 of picture and one column between.
constexpr int titleLeft = 0, textLeft = 26, textTile = 52, textRight = 78, titleFill = 104, titleRight = 130;
constexpr QRect leftSide(127, 42, left, 29), rightSide(139, 42, right, 29);
constexpr QRect bottomFill(127, 72, 25, bottom), bottomLeft(0, 42, 125, bottom), bottomRight(0, 57, 125, bottom);
constexpr QRect fixedMark(118, 72, 7, 7), pressedClose(148, 42, 9, 9);

} // namespace

void TPlugInFrame::TakePicture(const QImage& picture)
{
    Picture = picture;
    Scale = { picture.size(), pictureSize };
}

QRect TPlugInFrame::Inside(QSize window) const
{
    // At a scale of 1, a window of 300 by 200 leaves 281 by 166, starting at 11, 20.
    return QRect({}, window).adjusted(Scale(left), Scale(top), -Scale(right), -Scale(bottom));
}

bool TPlugInFrame::IsCloseBox(QPoint point, QSize window) const
{
    // Only two sides are compared, so the point must already lie in the window.
    return point.x() >= window.width() - Scale(closeBox) && point.y() < Scale(closeBox);
}

// The corner at the lower right is larger than the others.
Qt::Edges TPlugInFrame::EdgesAt(QPoint point, QSize window) const
{
    const int x = point.x(), fromRight = window.width() - x, y = point.y(), fromBottom = window.height() - y;
    const int edge = Scale(10), topEdge = Scale(5), corner = Scale(20);
    // The first match wins, so the order matters: the corner at the upper left reaches down to 10,
    // the rest of the top only to 5, and the upper right is plain top edge.
    if (x < edge && y < edge)
        return Qt::LeftEdge | Qt::TopEdge;
    if (y < topEdge)
        return Qt::TopEdge;
    if (x < edge && fromBottom < edge)
        return Qt::LeftEdge | Qt::BottomEdge;
    if (fromRight < corner && fromBottom < corner)
        return Qt::RightEdge | Qt::BottomEdge;
    if (fromBottom < edge)
        return Qt::BottomEdge;
    if (x < edge)
        return Qt::LeftEdge;
    return fromRight < edge ? Qt::RightEdge : Qt::Edges();
}

void TPlugInFrame::Paint(QPainter& painter, QSize window, const TState& state) const
{
    const int width = window.width(), height = window.height();
    const auto draw = [&](int x, int y, const QRect& part) { painter.drawImage(QPoint(x, y), Picture, Scale(part)); };
    const auto drawTitle = [&](int x, int part) {
        draw(x, 0, { part, state.IsActive ? 0 : titleOfOthers, titleTile, top });
    };
    const int tile = Scale(titleTile);
    // The last tile may run under the right end, which is painted later and covers it.
    for (int x = tile; x < width - tile; x += tile)
        drawTitle(x, titleFill);

    constexpr double usualScreen = 96, inch = 72; // dots, points
    QFont font = painter.font();
    // From points to pixels: 9 points are 9 * 96 / 72 = 12, then scaled. The painter keeps this
    // font and the white pen afterwards.
    font.setPixelSize(Scale(qRound(QFontInfo(font).pointSizeF() * usualScreen / inch)));
    painter.setFont(font);
    const QFontMetrics metrics = painter.fontMetrics();
    // Four tiles are kept free, two for the ends of the title and two beside the text: 300 wide
    // leaves 200.
    const QString caption = metrics.elidedText(state.Caption, Qt::ElideRight, std::max(width - 4 * tile, 0));
    const int textWidth = metrics.horizontalAdvance(caption), start = (width - textWidth) / 2;
    for (int x = start; x < start + textWidth; x += tile)
        drawTitle(x, textTile);
    drawTitle(start - tile, textLeft);
    drawTitle(start + textWidth, textRight);
    painter.setPen(Qt::white);
    painter.drawText(QRect(start, 0, textWidth, Scale(top)), Qt::AlignCenter, caption);

    drawTitle(0, titleLeft);
    drawTitle(width - tile, titleRight);
    // The last piece may reach into the bottom, so the bottom has to be painted after the sides.
    for (int y = Scale(top); y < height - Scale(bottom); y += Scale(leftSide.height())) {
        draw(0, y, leftSide);
        draw(width - Scale(right), y, rightSide);
    }
    const int lowest = height - Scale(bottom);
    for (int x = 0; x < width; x += Scale(bottomFill.width()))
        draw(x, lowest, bottomFill);
    // Both pieces are 125 wide; in a window narrower than 250 the right one covers part of the
    // left.
    draw(0, lowest, bottomLeft);
    draw(width - Scale(bottomRight.width()), lowest, bottomRight);
    if (state.IsFixed)
        draw(width - Scale(10), height - Scale(10), fixedMark);
    if (state.IsClosePressed)
        draw(width - Scale(11), Scale(3), pressedClose);
}
