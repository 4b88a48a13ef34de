#include "subtitles/SubtitleEncoding.h"

#include "filterbase/CodecModule.h"
#include "platform/text/CodePage.h"

#include <QByteArrayList>

#include <algorithm>

#if __has_include(<uchardet/uchardet.h>)
#include <uchardet/uchardet.h>
#define HAS_UCHARDET
#endif

namespace {

#ifdef HAS_UCHARDET
struct TUchardet {
    TUchardet()
    {
        const auto bind = [this](auto& entry, const char* name) { return module.Bind(entry, name); };
        isThere = bind(create, "uchardet_new") && bind(destroy, "uchardet_delete")
            && bind(handleData, "uchardet_handle_data") && bind(dataEnd, "uchardet_data_end")
            && bind(getCharset, "uchardet_get_charset");
    }

    QByteArray Guess(QByteArrayView bytes) const
    {
        if (!isThere)
            return {};
        const uchardet_t detector = create();
        handleData(detector, bytes.data(), size_t(bytes.size()));
        dataEnd(detector);
        const QByteArray name = getCharset(detector);
        destroy(detector);
        return name;
    }

private:
    const TCodecModule module = LoadLibraryFromAppFolder("libuchardet.so.0");
    decltype(&uchardet_new) create = nullptr;
    decltype(&uchardet_delete) destroy = nullptr;
    decltype(&uchardet_handle_data) handleData = nullptr;
    decltype(&uchardet_data_end) dataEnd = nullptr;
    decltype(&uchardet_get_charset) getCharset = nullptr;
    bool isThere = false;
};

QByteArray GuessOfLibrary(QByteArrayView bytes)
{
    static const TUchardet library;
    return library.Guess(bytes);
}
#else
QByteArray GuessOfLibrary(QByteArrayView) { return {}; }
#endif

bool IsLetter(char c) { return uchar(c) >= 0x80; }

// Times, tags and what is plain ASCII tell nothing.
QByteArray LinesWithLetters(QByteArrayView bytes)
{
    constexpr qsizetype enough = 64 << 10;
    const auto isEnd = [](char c) { return c == '\n' || c == '\r'; };
    QByteArray lines;
    for (auto at = bytes.begin(); lines.size() < enough;) {
        at = std::find_if(at, bytes.end(), IsLetter);
        if (at == bytes.end())
            break;
        auto start = at;
        while (start != bytes.begin() && !isEnd(start[-1]) && at - start < 1024)
            --start;
        at = std::find_if(at, bytes.end(), isEnd);
        lines += QByteArrayView(start, std::min<qsizetype>(at - start, enough)).toByteArray() + '\n';
    }
    return lines;
}

// Text in the language is known by its most frequent letters, which have at least `UsualShare` of it.
struct TLanguage {
    const char* CodePage;
    QStringView Frequent;
    double UsualShare;
    bool HasPairs = false; // of bytes, many of which are no letter: so text in other code pages shows
};
constexpr TLanguage languages[] = {
    { "CP949", u"이다는가에고하지을어나아도은그니네거요해야안ㅋㅎㅠㅜㅡ", 0.2, true },
    { "CP936", u"的一是不了我你在有这他们", 0.05, true },
    { "CP950", u"的一是不了我你在有這他們", 0.05, true },
    { "CP932", u"のにはをたがでてとしない", 0.1, true },
    { "CP1251", u"оеаинтсрвл", 0.4 },
    { "CP1253", u"αοιετσνηυρ", 0.4 },
    { "CP1255", u"יוהלארמתבש", 0.4 },
    { "CP1256", u"ايلمونرتبه", 0.4 },
};

// Whether it makes good text in that code page, however short it is.
bool ReadsWellIn(const QByteArray& codePage, QByteArrayView bytes)
{
    const auto* language =
        std::ranges::find(languages, codePage, [](const TLanguage& each) { return QByteArrayView(each.CodePage); });
    if (language == std::end(languages) || !language->HasPairs)
        return false;
    double letters = 0, frequent = 0, strays = 0;
    for (const QChar c : TextFromCodePage(bytes, codePage)) {
        letters += c.unicode() >= 0x80 && c.isLetter();
        frequent += language->Frequent.contains(c);
        strays += c == QChar::ReplacementCharacter || c.category() == QChar::Other_PrivateUse;
    }
    return letters > 1 && frequent >= letters * language->UsualShare && 50 * strays <= letters;
}

// In its own code page, letters follow each other, and many of them are the most frequent ones of their language. In
// another one they stand alone among Western letters, or few are frequent. Empty: it is Western, or too short to tell.
QByteArray CodePageOfScript(QByteArrayView bytes)
{
    constexpr qsizetype enough = 64 << 10, fewest = 16;
    bytes = bytes.first(std::min(bytes.size(), enough));
    QByteArray best;
    double bestFit = 1;
    for (const TLanguage& language : languages) {
        const QString text = TextFromCodePage(bytes, language.CodePage).toLower();
        qsizetype signs = 0, letters = 0, inWords = 0, frequent = 0;
        bool isInWord = false;
        for (const QChar c : text) {
            const bool isSign = c.unicode() >= 0x80, isLetter = isSign && c.isLetter();
            signs += isSign;
            letters += isLetter;
            inWords += isLetter && isInWord;
            frequent += isLetter && language.Frequent.contains(c);
            isInWord = isLetter;
        }
        const double fit = double(frequent) / double(std::max(signs, fewest)) / language.UsualShare;
        if (5 * inWords > 3 * letters && fit > bestFit) {
            bestFit = fit;
            best = language.CodePage;
        }
    }
    return best;
}

bool IsLatin(const QByteArray& codePage)
{
    static const QByteArrayList pages { "CP1250", "CP1252", "CP1254", "CP1257", "CP1258" };
    return pages.contains(codePage);
}

// Quotes, dashes and the ellipsis stand at the same places in all code pages of Windows.
bool HasOnlySigns(QByteArrayView bytes)
{
    constexpr QByteArrayView signs = "\x84\x85\x91\x92\x93\x94\x95\x96\x97\xA0";
    return std::ranges::all_of(bytes, [&](char c) { return !IsLetter(c) || signs.contains(c); });
}

// Old subtitles were written on Windows, whose pages hold what the standards have, and more. Empty: nobody wrote any in
// that one; it is a guess from few letters.
QByteArray LikelyPage(const QByteArray& guess, QByteArrayView bytes)
{
    static constexpr struct {
        const char *Guess, *Page;
        bool HasOtherPlaces = false; // for some letters: it is Windows where only that has the signs
    } pages[] = { { "ISO-8859-1", "CP1252" }, { "ISO-8859-2", "CP1250", true }, { "ISO-8859-7", "CP1253", true },
        { "ISO-8859-8", "CP1255" }, { "ISO-8859-9", "CP1254" }, { "ISO-8859-11", "CP874" }, { "ISO-8859-13", "CP1257" },
        { "ISO-8859-15", "CP1252", true }, { "ISO-8859-16", "CP1250" }, { "TIS-620", "CP874" }, { "KOI8-R", "KOI8-U" },
        { "EUC-KR", "CP949" }, { "UHC", "CP949" }, { "SHIFT_JIS", "CP932" }, { "BIG5", "CP950" }, { "ASCII", "" },
        { "UTF-8", "" }, { "ISO-8859-3", "" }, { "ISO-8859-10", "" }, { "MAC-CENTRALEUROPE", "" }, { "VISCII", "" } };
    const auto found = std::ranges::find(pages, guess, [](const auto& page) { return QByteArrayView(page.Guess); });
    const auto isDosLetter = [](char c) { return IsLetter(c) && uchar(c) < 0xB0; };
    const auto isWindowsSign = [](char c) { return IsLetter(c) && uchar(c) < 0xA0; };
    if (guess == "IBM852" && 2 * std::ranges::count_if(bytes, isDosLetter) < std::ranges::count_if(bytes, IsLetter))
        return {}; // letters of Windows, which are capitals there
    if (guess == "KOI8-R" && std::ranges::none_of(bytes, [](char c) { return uchar(c) >= 0xE0; }))
        return "CP1251"; // all in capitals, which are small letters there
    const bool isWindows = std::ranges::any_of(bytes, isWindowsSign);
    if (guess == "WINDOWS-1250" && !isWindows && (bytes.contains('\xB1') || bytes.contains('\xB6')))
        return "ISO-8859-2"; // Polish letters, which are signs there
    if (found == std::end(pages) || (found->HasOtherPlaces && !isWindows))
        return guess;
    return found->Page;
}

} // namespace

bool IsKorean(QByteArrayView bytes)
{
    qsizetype fitting = 0, others = 0, longestWord = 0;
    for (qsizetype at = 0, word = 0; at < bytes.size(); at++) {
        const uchar first = uchar(bytes[at]), next = at + 1 < bytes.size() ? uchar(bytes[at + 1]) : 0;
        const bool isPair = first >= 0xA1 && first <= 0xC8 && next >= 0xA1 && next != 0xFF;
        word = isPair && first >= 0xB0 ? word + 1 : 0;
        longestWord = std::max(longestWord, word);
        if (first >= 0x80) {
            (isPair ? fitting : others)++;
            at += next >= 0x80;
        }
    }
    return longestWord >= 2 && fitting >= 3 * others;
}

QByteArray CodePageByLetters(QByteArrayView bytes, const QByteArray& usual)
{
    const QByteArray lines = LinesWithLetters(bytes);
    if (HasOnlySigns(lines))
        return IsLatin(usual) ? usual : "CP1252";
    if (ReadsWellIn(usual, lines)) // short text may read well in others, too
        return usual;
    if (const QByteArray page = LikelyPage(GuessOfLibrary(lines), lines); !page.isEmpty())
        return page;
    if (IsKorean(lines))
        return "CP949";
    const QByteArray page = CodePageOfScript(lines);
    return !page.isEmpty() ? page : usual == "CP949" ? "CP1252" : usual;
}

QByteArray EncodingOfSubtitle(QByteArrayView bytes, const QByteArray& codePage)
{
    for (const char* mark : { "\xFF\xFE", "\xFE\xFF", "\xEF\xBB\xBF" }) {
        if (bytes.startsWith(mark))
            return mark;
    }
    if (IsMostlyUtf8(bytes))
        return "UTF-8";
    return codePage.isEmpty() ? CodePageByLetters(bytes, ProcessCodePage()) : codePage;
}

QString TextInEncoding(QByteArrayView bytes, const QByteArray& encoding)
{
    const bool isMark = uchar(encoding.front()) >= 0x80;
    return isMark             ? TextFromFile(bytes)
        : encoding == "UTF-8" ? QString::fromUtf8(bytes)
                              : TextFromCodePage(bytes, encoding);
}

QString DecodeSubtitleText(QByteArrayView bytes, const QByteArray& codePage)
{
    return TextInEncoding(bytes, EncodingOfSubtitle(bytes, codePage));
}
