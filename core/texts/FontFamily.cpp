/*
 * Looks a family up in the font database; the name from LanguageFonts that replaces a missing one
 * isn't looked up itself.
 */
#include "core/texts/FontFamily.h"

#include "core/texts/MessageTable.h"

#include <QFontDatabase>

QString AvailableFamily(const QString& family)
{
    if (!family.isEmpty() && QFontDatabase::hasFamily(family))
        return family;
    const QString chosen = LanguageFonts().GlobalFontName;
    return chosen.isEmpty() ? QStringLiteral("Noto Sans CJK KR") : chosen;
}
