/*
 * Picks a language file by trying shipped names in turn, with English as the last resort.
 */
#include "core/texts/LanguageFile.h"

#include "core/settings/IniFile.h"
#include "platform/text/Files.h"

namespace {

QString FileNameOf(const QLocale& locale)
{
    switch (locale.language()) {
    case QLocale::Chinese:
        return locale.script() == QLocale::TraditionalChineseScript ? "ChineseBig5" : "ChineseSimp";
    case QLocale::Vietnamese:
        return "Vietnam";
    default:
        // The English name from the toolkit is the file's name, so a new file has to be called
        // exactly that.
        return QLocale::languageToString(locale.language()); // "Spanish"
    }
}

} // namespace

QString LanguageFileFor(const QLocale& locale)
{
    if (locale.language() == QLocale::Korean)
        return {};
    for (const QString& name : { QString("Default"), FileNameOf(locale) }) {
        // A file without content counts as missing, so an empty "Default.ini" doesn't hide the
        // locale's own.
        const QString file = FindShipped("Language/" + name + ".ini");
        if (!file.isEmpty() && !TIniFile(file).IsEmpty())
            return file;
    }
    return FindShipped("Language/English.ini");
}
