/*
 * Finds the name of a code page for a font's character set or for a locale. CharsetToCodePage
 * looks in the table and hands what it doesn't find to CodePageOfLocale, which goes by the
 * language and then by the script.
 */
#include "core/texts/CharacterSets.h"

#include <algorithm>
#include <iterator>

namespace {

// The table is searched from the front by Number, so its order is free, but a Number listed twice
// would give the first.
struct TCharacterSet {
    int Number;
    const char* CodePage;
};

constexpr TCharacterSet characterSets[] = {
    { 0, "CP1252" },     // Western Europe
    { 77, "MACINTOSH" }, // Macintosh
    { 128, "CP932" },    // Japanese
    { 129, "CP949" },    // Korean
    { 130, "JOHAB" },    // Korean, Johab
    { 134, "CP936" },    // simplified Chinese
    { 136, "CP950" },    // traditional Chinese
    { 161, "CP1253" },   // Greek
    { 162, "CP1254" },   // Turkish
    { 163, "CP1258" },   // Vietnamese
    { 177, "CP1255" },   // Hebrew
    { 178, "CP1256" },   // Arabic
    { 186, "CP1257" },   // Baltic
    { 204, "CP1251" },   // Cyrillic
    { 222, "CP874" },    // Thai
    { 238, "CP1250" },   // Central Europe
};

} // namespace

QByteArray CodePageOfLocale(const QLocale& locale)
{
    // Comes before the script because languages with the same script need different pages: Polish
    // gets CP1250, Estonian CP1257, and English, which isn't listed, falls through to CP1252.
    switch (locale.language()) {
    case QLocale::Korean:
        return "CP949";
    case QLocale::Japanese:
        return "CP932";
    case QLocale::Chinese:
        return locale.script() == QLocale::TraditionalChineseScript ? "CP950" : "CP936";
    case QLocale::Thai:
        return "CP874";
    case QLocale::Greek:
        return "CP1253";
    case QLocale::Turkish:
    case QLocale::Azerbaijani:
        return "CP1254";
    case QLocale::Estonian:
    case QLocale::Latvian:
    case QLocale::Lithuanian:
        return "CP1257";
    case QLocale::Vietnamese:
        return "CP1258";
    case QLocale::Albanian:
    case QLocale::Bosnian:
    case QLocale::Croatian:
    case QLocale::Czech:
    case QLocale::Hungarian:
    case QLocale::Polish:
    case QLocale::Romanian:
    case QLocale::Slovak:
    case QLocale::Slovenian:
        return "CP1250";
    default:
        break;
    }
    // Covers the languages without a case above: Russian gets CP1251 through its script.
    switch (locale.script()) {
    case QLocale::CyrillicScript:
        return "CP1251";
    case QLocale::HebrewScript:
        return "CP1255";
    case QLocale::ArabicScript:
        return "CP1256";
    default:
        return "CP1252";
    }
}

QByteArray CharsetToCodePage(int charSet)
{
    // 204 gives "CP1251". 0 is in the table and gives "CP1252", not the page of the locale.
    const auto* found = std::ranges::find(characterSets, charSet, &TCharacterSet::Number);
    return found == std::end(characterSets) ? CodePageOfLocale() : QByteArray(found->CodePage);
}
