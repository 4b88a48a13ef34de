#include "skin/package/SkinFont.h"

#include "core/texts/MessageTable.h"

#include <QFontDatabase>
#include <QGuiApplication>
#include <QScreen>

QFont SkinFont(const QString& family, int points, bool isBold)
{
    const QString chosen = LanguageFonts().GlobalFontName;
    const QString standard = chosen.isEmpty() ? QStringLiteral("Noto Sans CJK KR") : chosen;
    QFont font(QFontDatabase::hasFamily(family) ? family : standard);
    font.setPointSizeF(std::max(1, points) * 96 / QGuiApplication::primaryScreen()->logicalDotsPerInch());
    font.setBold(isBold);
    return font;
}
