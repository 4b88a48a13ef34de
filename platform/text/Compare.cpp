#include "platform/text/Compare.h"

#include <algorithm>
#include <optional>

namespace {

// The run of digits that starts at `at`, without its leading zeros; `at` moves behind it.
QStringView TakeNumber(QStringView text, qsizetype& at)
{
    while (at < text.size() && text[at].digitValue() == 0)
        at++;
    const qsizetype start = at;
    while (at < text.size() && text[at].isDigit())
        at++;
    return text.sliced(start, at - start);
}

int CompareNumbers(QStringView first, QStringView second)
{
    if (first.size() != second.size())
        return first.size() < second.size() ? -1 : 1;
    for (qsizetype i = 0; i < first.size(); i++) {
        if (const int difference = first[i].digitValue() - second[i].digitValue())
            return difference;
    }
    return 0;
}

// Against a letter every number counts as "0", so that the order has no circles.
int Rank(QChar character) { return character.isDigit() ? '0' : WithoutGreekAccent(character).toCaseFolded().unicode(); }

// "第二十一集" is the 21st episode. Without 第 before it, such a number may be part of any word.
QString WithPlainOrdinals(QString text)
{
    constexpr qsizetype longest = 9;
    for (qsizetype at = text.indexOf(u'第') + 1; at > 0; at = text.indexOf(u'第', at) + 1) {
        int64_t number = 0, digits = 0;
        qsizetype end = at;
        for (; end < std::min(text.size(), at + longest); end++) {
            const qsizetype digit = text[end] == u'〇' ? 0 : QStringView(u"零一二三四五六七八九").indexOf(text[end]);
            const int unit = text[end] == u'十' ? 10 : text[end] == u'百' ? 100 : 0;
            if (digit < 0 && unit == 0)
                break;
            number += unit * std::max<int64_t>(digits, 1);
            digits = unit ? 0 : 10 * digits + digit;
        }
        if (end > at)
            text.replace(at, end - at, QString::number(number + digits));
    }
    return text;
}

// As it is compared, where that isn't as it stands. A Mac writes each letter of a Korean syllable by itself; such a
// name belongs among the others.
std::optional<QString> Prepared(QStringView text)
{
    const auto isLetter = [](QChar each) { return each.unicode() >= 0x1100 && each.unicode() <= 0x11FF; };
    const bool isApart = std::ranges::any_of(text, isLetter), hasOrdinal = text.contains(u'第');
    if (!isApart && !hasOrdinal)
        return {};
    const QString whole = isApart ? text.toString().normalized(QString::NormalizationForm_C) : text.toString();
    return hasOrdinal ? WithPlainOrdinals(whole) : whole;
}

} // namespace

QChar WithoutGreekAccent(QChar letter)
{
    constexpr QChar first(0x386), last(0x1FFF); // for all other letters it takes no time
    while (letter >= first && letter <= last && letter.isLetter() && letter.script() == QChar::Script_Greek
        && !letter.decomposition().isEmpty())
        letter = letter.decomposition().front(); // some have two
    return letter;
}

int CompareNatural(QStringView first, QStringView second)
{
    const std::optional<QString> prepared[] = { Prepared(first), Prepared(second) };
    first = prepared[0] ? *prepared[0] : first;
    second = prepared[1] ? *prepared[1] : second;
    qsizetype i = 0, k = 0;
    while (i < first.size() && k < second.size()) {
        if (first[i].isDigit() && second[k].isDigit()) {
            if (const int difference = CompareNumbers(TakeNumber(first, i), TakeNumber(second, k)))
                return difference;
        } else if (const int difference = Rank(first[i++]) - Rank(second[k++])) {
            return difference;
        }
    }
    return int(i < first.size()) - int(k < second.size());
}

// A number is "0", how many digits it has, and the digits.
std::u16string NaturalKey(QStringView text)
{
    const std::optional<QString> prepared = Prepared(text);
    text = prepared ? *prepared : text;
    std::u16string key;
    key.reserve(size_t(text.size()) + 8);
    for (qsizetype i = 0; i < text.size();) {
        const char16_t unit = text[i].unicode();
        if (!text[i].isDigit()) {
            key += unit < 0x80 ? char16_t(unit >= 'A' && unit <= 'Z' ? unit + 32 : unit)
                               : WithoutGreekAccent(text[i]).toCaseFolded().unicode();
            i++;
            continue;
        }
        while (i < text.size() && text[i].digitValue() == 0)
            i++;
        key += u'0';
        const size_t length = key.size();
        key += u'\0';
        for (; i < text.size() && text[i].isDigit(); i++)
            key += char16_t(text[i].digitValue());
        key[length] = char16_t(std::min<size_t>(key.size() - length - 1, 0xFFFF));
    }
    return key;
}
