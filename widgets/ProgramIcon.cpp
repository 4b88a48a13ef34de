#include "widgets/ProgramIcon.h"

#include <QPainter>

// Drawn on a grid of 16, so that its edges are sharp in every size.
QImage ProgramPicture(int size)
{
    constexpr QRgb house = 0x211F1D, line = 0xCBC5BC, lamp = 0xF2B340; // as in the default skin
    QImage picture(size, size, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size / 16.0, size / 16.0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(house));
    painter.drawRoundedRect(0, 0, 16, 16, 3, 3);
    painter.fillRect(1, 5, 14, 1, QColor(line));
    painter.setBrush(QColor(lamp));
    painter.fillRect(3, 5, 10, 1, painter.brush());
    painter.drawChord(3, 1, 10, 10, 180 * 16, 180 * 16);
    return picture;
}

QIcon ProgramIcon()
{
    QIcon icon;
    for (const int size : { 16, 32, 64 })
        icon.addPixmap(QPixmap::fromImage(ProgramPicture(size)));
    return icon;
}
