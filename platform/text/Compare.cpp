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
int Rank(QChar character) { return character.isDigit() ? '0' : character.toCaseFolded().unicode(); }

// A Mac writes each letter of a Korean syllable by itself. Such a name belongs among the others.
std::optional<QString> Composed(QStringView text)
{
    const auto isLetter = [](QChar each) { return each.unicode() >= 0x1100 && each.unicode() <= 0x11FF; };
    if (std::ranges::none_of(text, isLetter))
        return {};
    return text.toString().normalized(QString::NormalizationForm_C);
}

} // namespace

int CompareNatural(QStringView first, QStringView second)
{
    const std::optional<QString> composed[] = { Composed(first), Composed(second) };
    first = composed[0] ? *composed[0] : first;
    second = composed[1] ? *composed[1] : second;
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
    const std::optional<QString> composed = Composed(text);
    text = composed ? *composed : text;
    std::u16string key;
    key.reserve(size_t(text.size()) + 8);
    for (qsizetype i = 0; i < text.size();) {
        const char16_t unit = text[i].unicode();
        if (!text[i].isDigit()) {
            key += unit < 0x80 ? char16_t(unit >= 'A' && unit <= 'Z' ? unit + 32 : unit)
                               : text[i].toCaseFolded().unicode();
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
