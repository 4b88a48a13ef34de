/*
 * Fills the placeholders of a format with values of three kinds: text, whole number and fraction.
 * FillPlaceholders copies plain characters and calls ReadPlaceholder at each "%"; Fill then
 * chooses the form by the value's kind and the type letter. A value that doesn't suit its letter
 * is converted or shown as it is. What can't be read as a placeholder, or has no value, stays in
 * the result as written.
 */
#include "core/texts/Placeholders.h"

#include "core/texts/TextRoutines.h"

#include <QLocale>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// More than any text needs, so that a wrong format can't take the memory.
constexpr int mostWidth = 200;
// Limits both the zeros in front of whole numbers and the decimals of fractions.
constexpr int mostDecimals = 30;

// Type is the letter in lower case, whatever the format has; End is the position right behind it.
struct TPlaceholder {
    std::optional<int> Index; // of its value
    bool AlignLeft = false;
    int Width = 0;
    std::optional<int> Precision;
    char16_t Type = 0;
    qsizetype End = 0;
};

// Moves position past the digits. Nothing means there were none, which differs from a 0. The cap
// on each step keeps a long row of digits from overflowing.
std::optional<int> ReadNumber(QStringView format, qsizetype& position)
{
    const qsizetype start = position;
    int number = 0;
    for (; position < format.size() && format[position] >= u'0' && format[position] <= u'9'; position++)
        number = std::min(number * 10 + (format[position].unicode() - u'0'), 1'000'000);
    return position > start ? std::optional(number) : std::nullopt;
}

// "%" [index ":"] ["-"] [width] ["." precision] type
std::optional<TPlaceholder> ReadPlaceholder(QStringView format, qsizetype position)
{
    TPlaceholder result;
    position++;
    const auto at = [&](char16_t character) { return position < format.size() && format[position] == character; };
    // These digits may be an index or a width, which only the next character tells: in "%1:5d" the
    // 1 is the index and 5 the width, in "%5d" the 5 is the width.
    std::optional<int> number = ReadNumber(format, position);
    if (number && at(u':')) {
        result.Index = number;
        position++;
        number.reset();
    }
    if (!number && at(u'-')) {
        result.AlignLeft = true;
        position++;
    }
    if (!number)
        number = ReadNumber(format, position);
    result.Width = std::min(number.value_or(0), mostWidth);
    if (at(u'.')) {
        position++;
        // A dot without digits means a precision of 0, not the default.
        result.Precision = ReadNumber(format, position).value_or(0);
    }
    if (position == format.size() || !QStringView(u"sduxfngeSDUXFNGE").contains(format[position]))
        return std::nullopt;
    result.Type = format[position].toLower().unicode();
    result.End = position + 1;
    return result;
}

QString WholeNumber(qlonglong value, const TPlaceholder& placeholder)
{
    // Negative result codes are 32 bits wide.
    const bool isCode = value < 0 && value >= INT32_MIN;
    QString digits = placeholder.Type == u'x' ? QString::number(isCode ? uint32_t(value) : quint64(value), 16).toUpper()
                                              : QString::number(value);
    // The sign is taken off first so that the zeros go between it and the digits: -5 with "%.3d"
    // becomes "-005".
    const bool isNegative = digits.startsWith(u'-');
    if (isNegative)
        digits.remove(0, 1);
    digits = digits.rightJustified(std::min(placeholder.Precision.value_or(0), mostDecimals), u'0');
    return isNegative ? u'-' + digits : digits;
}

QString Fraction(double value, const TPlaceholder& placeholder)
{
    QLocale locale = LocaleOfNumbers();
    // Only "n" groups the digits: where the locale uses commas, 1234.5 gives "1,234.50" with "%n"
    // and "1234.50" with "%f". The toolkit has no such format letter, so "n" is passed on as "f".
    locale.setNumberOptions(placeholder.Type == u'n' ? QLocale::DefaultNumberOptions : QLocale::OmitGroupSeparator);
    const int precision = std::min(placeholder.Precision.value_or(placeholder.Type == u'g' ? 15 : 2), mostDecimals);
    return locale.toString(value, placeholder.Type == u'n' ? 'f' : char(placeholder.Type), precision);
}

QString Fill(const TPlaceholder& placeholder, const TPlaceholderValue& value)
{
    const auto* text = std::get_if<QString>(&value);
    const auto* whole = std::get_if<qlonglong>(&value);
    // Text goes in under any type letter, even "%d". Precision cuts it only for "s": "%.3s" keeps
    // three characters.
    if (text)
        return placeholder.Type == u's' && placeholder.Precision ? text->left(*placeholder.Precision) : *text;
    switch (placeholder.Type) {
    case u's':
        return whole ? QString::number(*whole) : LocaleOfNumbers().toString(std::get<double>(value));
    case u'd':
    case u'u':
    case u'x':
        return WholeNumber(whole ? *whole : std::llrint(std::get<double>(value)), placeholder);
    default:
        return Fraction(whole ? double(*whole) : std::get<double>(value), placeholder);
    }
}

} // namespace

QString FillPlaceholders(QStringView format, std::initializer_list<TPlaceholderValue> values)
{
    QString result;
    size_t next = 0;
    for (qsizetype position = 0; position < format.size();) {
        if (format[position] != u'%') {
            result += format[position++];
            continue;
        }
        if (position + 1 < format.size() && format[position + 1] == u'%') {
            result += u'%';
            position += 2;
            continue;
        }
        const auto placeholder = ReadPlaceholder(format, position);
        // An index also moves the count for those that follow: in "%1:s %s" the second placeholder
        // takes value 2.
        const size_t index = placeholder && placeholder->Index ? size_t(*placeholder->Index) : next;
        if (!placeholder || index >= values.size()) {
            // Copies just the "%" and goes on behind it, so the rest comes out as plain text.
            result += format[position++];
            continue;
        }
        const QString text = Fill(*placeholder, values.begin()[index]);
        // Width only pads; a longer text is kept whole.
        result +=
            placeholder->AlignLeft ? text.leftJustified(placeholder->Width) : text.rightJustified(placeholder->Width);
        next = index + 1;
        position = placeholder->End;
    }
    return result;
}
