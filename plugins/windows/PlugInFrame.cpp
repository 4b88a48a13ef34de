#include "plugins/windows/PlugInFrame.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int pictureWidth = 158;
constexpr int left = 11, top = 20, right = 8, bottom = 14; // how thick the frame is
constexpr int closeBox = 15;

// Parts of the picture. The title's stand twice, those of a window in front first.
constexpr int titleTile = 25, titleOfOthers = 21;
constexpr int titleLeft = 0, textLeft = 26, textTile = 52, textRight = 78, titleFill = 104, titleRight = 130;
constexpr QRect leftSide(127, 42, left, 29), rightSide(139, 42, right, 29);
constexpr QRect bottomFill(127, 72, 25, bottom), bottomLeft(0, 42, 125, bottom), bottomRight(0, 57, 125, bottom);
constexpr QRect fixedMark(118, 72, 7, 7), pressedClose(148, 42, 9, 9);

} // namespace

void TPlugInFrame::TakePicture(const QImage& picture)
{
    Picture = picture;
    Scale = std::max(picture.width() / pictureWidth, 1);
}

QRect TPlugInFrame::Inside(QSize window) const
{
    return { QPoint(left, top) * Scale, window - QSize(left + right, top + bottom) * Scale };
}

bool TPlugInFrame::IsCloseBox(QPoint point, QSize window) const
{
    return point.x() >= window.width() - closeBox * Scale && point.y() < closeBox * Scale;
}

// The corner at the lower right is larger than the others.
Qt::Edges TPlugInFrame::EdgesAt(QPoint point, QSize window) const
{
    const int x = point.x() / Scale, fromRight = (window.width() - point.x()) / Scale;
    const int y = point.y() / Scale, fromBottom = (window.height() - point.y()) / Scale;
    if (x < 10 && y < 10)
        return Qt::LeftEdge | Qt::TopEdge;
    if (y < 5)
        return Qt::TopEdge;
    if (x < 10 && fromBottom < 10)
        return Qt::LeftEdge | Qt::BottomEdge;
    if (fromRight < 20 && fromBottom < 20)
        return Qt::RightEdge | Qt::BottomEdge;
    if (fromBottom < 10)
        return Qt::BottomEdge;
    if (x < 10)
        return Qt::LeftEdge;
    return fromRight < 10 ? Qt::RightEdge : Qt::Edges();
}

void TPlugInFrame::Paint(QPainter& painter, QSize window, const TState& state) const
{
    const int width = window.width(), height = window.height();
    const auto draw = [&](int x, int y, const QRect& part) {
        painter.drawImage(QPoint(x, y), Picture, QRect(part.topLeft() * Scale, part.size() * Scale));
    };
    const auto drawTitle = [&](int x, int part) {
        draw(x, 0, { part, state.IsActive ? 0 : titleOfOthers, titleTile, top });
    };
    const int tile = titleTile * Scale;
    for (int x = tile; x < width - tile; x += tile)
        drawTitle(x, titleFill);

    QFont font = painter.font();
    font.setPixelSize(QFontInfo(font).pixelSize() * Scale);
    painter.setFont(font);
    const QFontMetrics metrics = painter.fontMetrics();
    const QString caption = metrics.elidedText(state.Caption, Qt::ElideRight, std::max(width - 4 * tile, 0));
    const int textWidth = metrics.horizontalAdvance(caption), start = (width - textWidth) / 2;
    for (int x = start; x < start + textWidth; x += tile)
        drawTitle(x, textTile);
    drawTitle(start - tile, textLeft);
    drawTitle(start + textWidth, textRight);
    painter.setPen(Qt::white);
    painter.drawText(QRect(start, 0, textWidth, top * Scale), Qt::AlignCenter, caption);

    drawTitle(0, titleLeft);
    drawTitle(width - tile, titleRight);
    for (int y = top * Scale; y < height - bottom * Scale; y += leftSide.height() * Scale) {
        draw(0, y, leftSide);
        draw(width - right * Scale, y, rightSide);
    }
    const int lowest = height - bottom * Scale;
    for (int x = 0; x < width; x += bottomFill.width() * Scale)
        draw(x, lowest, bottomFill);
    draw(0, lowest, bottomLeft);
    draw(width - bottomRight.width() * Scale, lowest, bottomRight);
    if (state.IsFixed)
        draw(width - 10 * Scale, height - 10 * Scale, fixedMark);
    if (state.IsClosePressed)
        draw(width - 11 * Scale, 3 * Scale, pressedClose);
}
