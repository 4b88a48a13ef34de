#include "skin/package/SkinFont.h"

#include "core/texts/FontFamily.h"

#include <QGuiApplication>
#include <QScreen>

QFont SkinFont(const QString& family, int points, bool isBold)
{
    QFont font(AvailableFamily(family));
    font.setPointSizeF(std::max(1, points) * 96 / QGuiApplication::primaryScreen()->logicalDotsPerInch());
    font.setBold(isBold);
    return font;
}
