#include "platform/text/LanguageName.h"

#include <QHash>
#include <QRegularExpression>

QLocale::Language LanguageOf(const QString& name)
{
    static const QRegularExpression country("[-_].*");
    static const QHash<QString, QLocale::Language> byCountry { { "KR", QLocale::Korean }, { "JP", QLocale::Japanese },
        { "CN", QLocale::Chinese }, { "CHS", QLocale::Chinese }, { "CHT", QLocale::Chinese },
        { "US", QLocale::English }, { "GR", QLocale::Greek }, { "CZ", QLocale::Czech }, { "DK", QLocale::Danish },
        { "UA", QLocale::Ukrainian }, { "VN", QLocale::Vietnamese } };
    QString word = name.toUpper().remove(country);
    if (word.size() >= 4 && word.endsWith("CC"))
        word.truncate(2);
    if (byCountry.contains(word))
        return byCountry[word];
    if (word.size() <= 3)
        return QLocale::codeToLanguage(word);
    for (int language = QLocale::C + 1; language <= QLocale::LastLanguage; language++) {
        if (QLocale::languageToString(QLocale::Language(language)).compare(word, Qt::CaseInsensitive) == 0)
            return QLocale::Language(language);
    }
    return QLocale::AnyLanguage;
}
