/*
 * Reads the language and the marks for forced and noise-telling captions out of a name, going
 * backwards over its words. Two names can then be matched by language where their spelling
 * differs.
 */
#include "subtitles/CaptionLanguage.h"

#include "platform/text/LanguageName.h"

#include <QRegularExpression>

#include <algorithm>

TCaptionLanguage::TCaptionLanguage(const QString& name)
{
    static const QRegularExpression separators("[\\s.()\\[\\]]+");
    static const QRegularExpression chinese("^(CH[ST]|TC)\\b|[简簡繁][体體中]|中[文英]"); // "CHS&ENG" says it first
    // No letter may touch the Latin marks, so the "tc" in "watch" isn't taken for Chinese.
    static const QRegularExpression traditional(
        "(?<![A-Z])(CHT|TC|HANT|TRADITIONAL|(ZH|CHI|ZHO)[-_](TW|HK|MO))(?![A-Z])|[繁正][体體中]",
        QRegularExpression::CaseInsensitiveOption);
    IsTraditional = name.contains(traditional);
    const QStringList words = name.toUpper().split(separators, Qt::SkipEmptyParts);
    for (auto word = words.rbegin(); word != words.rend(); ++word) { // what stands before may be the film's title
        if (*word == "FORCED")
            IsForced = true;
        else if (*word == "SDH" || *word == "CC" || *word == "HI")
            TellsNoises = true;
        else if (Language == QLocale::AnyLanguage)
            Language = word->contains(chinese) ? QLocale::Chinese : LanguageOf(*word);
    }
    if (Language == QLocale::AnyLanguage && words.contains("HI")) {
        Language = QLocale::Hindi;
        TellsNoises = false;
    }
}

qsizetype PlaceOfLanguage(const QStringList& preferred, const QString& name)
{
    const QLocale::Language language = TCaptionLanguage(name).Language;
    // The order of the wishes decides: an earlier one of the same language wins over a later exact
    // match. Unknown languages don't equal each other.
    const auto found = std::ranges::find_if(preferred, [&](const QString& wish) {
        return wish.compare(name, Qt::CaseInsensitive) == 0
            || (language != QLocale::AnyLanguage && TCaptionLanguage(wish).Language == language);
    });
    return found == preferred.end() ? -1 : found - preferred.begin();
}
