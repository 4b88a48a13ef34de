#include "skin/package/SkinCursor.h"

#include "skin/package/SkinPackage.h"

#include <QPixmap>

std::optional<QCursor> LoadSkinCursor(const TSkinPackage& package, const QString& fileName)
{
    // A directory of pictures, each entry 16 bytes; the hot spot is at 4 of the first one.
    constexpr qsizetype hotSpot = 6 + 4, firstPicture = 6 + 16;
    const auto bytes = package.Find(fileName);
    QPixmap picture;
    if (!bytes || bytes->size() < firstPicture || !picture.loadFromData(*bytes, "CUR"))
        return {};
    const auto word = [&](qsizetype at) { return uint8_t((*bytes)[at]) | uint8_t((*bytes)[at + 1]) << 8; };
    return QCursor(picture, word(hotSpot), word(hotSpot + 2));
}
