/*
 * Turns a language or a language code into a name to show. The overload for codes finds the
 * language through LanguageOf and passes it to the other one, which takes the name from the table,
 * or from the toolkit if the table lacks it. The table holds messages rather than finished texts,
 * so names follow the language file that is loaded at the time of the call.
 */
#include "core/texts/LanguageTexts.h"

#include "core/texts/MessageTable.h"
#include "platform/text/LanguageName.h"

#include <algorithm>

namespace {

// Those that films mostly have. The toolkit knows others by their English names.
constexpr struct {
    QLocale::Language Language;
    // The key in language files and the Korean name that holds without one. Both are only pointers
    // to literals, which lets the whole table be constexpr.
    TMessage Name;
} languages[] = {
    { QLocale::Korean, { "LanguageKorean", "한국어" } },
    { QLocale::English, { "LanguageEnglish", "영어" } },
    { QLocale::Japanese, { "LanguageJapanese", "일본어" } },
    { QLocale::Chinese, { "LanguageChinese", "중국어" } },
    { QLocale::French, { "LanguageFrench", "프랑스어" } },
    { QLocale::German, { "LanguageGerman", "독일어" } },
    { QLocale::Spanish, { "LanguageSpanish", "스페인어" } },
    { QLocale::Portuguese, { "LanguagePortuguese", "포르투갈어" } },
    { QLocale::Italian, { "LanguageItalian", "이탈리아어" } },
    { QLocale::Russian, { "LanguageRussian", "러시아어" } },
    { QLocale::Thai, { "LanguageThai", "태국어" } },
    { QLocale::Arabic, { "LanguageArabic", "아랍어" } },
    { QLocale::Basque, { "LanguageBasque", "바스크어" } },
    { QLocale::Bengali, { "LanguageBengali", "벵골어" } },
    { QLocale::Bulgarian, { "LanguageBulgarian", "불가리아어" } },
    { QLocale::Catalan, { "LanguageCatalan", "카탈루냐어" } },
    { QLocale::Croatian, { "LanguageCroatian", "크로아티아어" } },
    { QLocale::Czech, { "LanguageCzech", "체코어" } },
    { QLocale::Danish, { "LanguageDanish", "덴마크어" } },
    { QLocale::Dutch, { "LanguageDutch", "네덜란드어" } },
    { QLocale::Estonian, { "LanguageEstonian", "에스토니아어" } },
    { QLocale::Filipino, { "LanguageFilipino", "필리핀어" } },
    { QLocale::Finnish, { "LanguageFinnish", "핀란드어" } },
    { QLocale::Galician, { "LanguageGalician", "갈리시아어" } },
    { QLocale::Greek, { "LanguageGreek", "그리스어" } },
    { QLocale::Hebrew, { "LanguageHebrew", "히브리어" } },
    { QLocale::Hindi, { "LanguageHindi", "힌디어" } },
    { QLocale::Hungarian, { "LanguageHungarian", "헝가리어" } },
    { QLocale::Icelandic, { "LanguageIcelandic", "아이슬란드어" } },
    { QLocale::Indonesian, { "LanguageIndonesian", "인도네시아어" } },
    { QLocale::Latvian, { "LanguageLatvian", "라트비아어" } },
    { QLocale::Lithuanian, { "LanguageLithuanian", "리투아니아어" } },
    { QLocale::Malay, { "LanguageMalay", "말레이어" } },
    { QLocale::Mongolian, { "LanguageMongolian", "몽골어" } },
    { QLocale::NorwegianBokmal, { "LanguageNorwegian", "노르웨이어" } },
    { QLocale::Persian, { "LanguagePersian", "페르시아어" } },
    { QLocale::Polish, { "LanguagePolish", "폴란드어" } },
    { QLocale::Romanian, { "LanguageRomanian", "루마니아어" } },
    { QLocale::Serbian, { "LanguageSerbian", "세르비아어" } },
    { QLocale::Slovak, { "LanguageSlovak", "슬로바키아어" } },
    { QLocale::Slovenian, { "LanguageSlovenian", "슬로베니아어" } },
    { QLocale::Swedish, { "LanguageSwedish", "스웨덴어" } },
    { QLocale::Tamil, { "LanguageTamil", "타밀어" } },
    { QLocale::Telugu, { "LanguageTelugu", "텔루구어" } },
    { QLocale::Turkish, { "LanguageTurkish", "튀르키예어" } },
    { QLocale::Ukrainian, { "LanguageUkrainian", "우크라이나어" } },
    { QLocale::Urdu, { "LanguageUrdu", "우르두어" } },
    { QLocale::Vietnamese, { "LanguageVietnamese", "베트남어" } },
};

} // namespace

// The names are looked up anew on each call, so a result that was kept doesn't change when another
// language file is loaded.
QString LanguageText(QLocale::Language language)
{
    // Compares the exact value of the toolkit: Norwegian Bokmål is in the table, while Nynorsk is
    // a language of its own there and gets its English name.
    const auto* known = std::ranges::find(languages, language, [](const auto& each) { return each.Language; });
    return known == std::end(languages) ? QLocale::languageToString(language) : known->Name.Text();
}

QString LanguageText(const QString& code)
{
    // Both give an empty text, not the code, so a caller can tell "not stated" from a code that
    // merely isn't known.
    if (code.isEmpty() || code.compare(u"und", Qt::CaseInsensitive) == 0)
        return {};
    const QLocale::Language language = LanguageOf(code);
    // Whatever isn't recognised may still tell a person something, so it is handed back unchanged.
    if (language == QLocale::AnyLanguage)
        return code;
    // Everything behind the first hyphen: "BR" for "pt-BR", "Hant-TW" for "zh-Hant-TW", and empty
    // for "eng". It is shown as written, without translation.
    const QString where = code.section(u'-', 1);
    return LanguageText(language) + (where.isEmpty() ? QString() : " (" + where + ')');
}
