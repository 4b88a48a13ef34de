#include "subtitles/CaptionLanguage.h"

#include <QHash>
#include <QRegularExpression>

#include <algorithm>

namespace {

// "en", "eng", "English", and the classes of SAMI: "ENCC", "ENUSCC".
QLocale::Language LanguageOf(QString word)
{
    static const QHash<QString, QLocale::Language> byCountry { { "KR", QLocale::Korean }, { "JP", QLocale::Japanese },
        { "CN", QLocale::Chinese }, { "CHS", QLocale::Chinese }, { "CHT", QLocale::Chinese },
        { "US", QLocale::English } };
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

} // namespace

TCaptionLanguage::TCaptionLanguage(const QString& name)
{
    static const QRegularExpression separators("[\\s.()\\[\\]]+"), country("[-_].*");
    const QStringList words = name.toUpper().split(separators, Qt::SkipEmptyParts);
    for (auto word = words.rbegin(); word != words.rend(); ++word) { // what stands before may be the film's title
        if (*word == "FORCED")
            IsForced = true;
        else if (*word == "SDH" || *word == "CC" || *word == "HI")
            TellsNoises = true;
        else if (Language == QLocale::AnyLanguage)
            Language = LanguageOf(QString(*word).remove(country));
    }
    if (Language == QLocale::AnyLanguage && words.contains("HI")) {
        Language = QLocale::Hindi;
        TellsNoises = false;
    }
}

qsizetype PlaceOfLanguage(const QStringList& preferred, const QString& name)
{
    const QLocale::Language language = TCaptionLanguage(name).Language;
    const auto found = std::ranges::find_if(preferred, [&](const QString& wish) {
        return wish.compare(name, Qt::CaseInsensitive) == 0
            || (language != QLocale::AnyLanguage && TCaptionLanguage(wish).Language == language);
    });
    return found == preferred.end() ? -1 : found - preferred.begin();
}
