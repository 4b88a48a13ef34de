/*
 * Reads numbers, tokens and paths out of text, and makes temporary files. WideScanf joins most of
 * the readers: NormalizeSpaces evens out input and format, NextWideToken cuts a token and moves
 * the position on, and Convert hands it to ParseInteger or ParseLooseFloat. Those two report a
 * text they can't read by an empty optional and don't throw. Searches answer 0 for "not found",
 * which the positions from 1 leave free.
 */
#include "core/texts/TextRoutines.h"

#include "platform/text/FileName.h"

#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

namespace {

// The target's type decides, not the conversion: "%f" with 2.7 leaves 2 in an int. A null or text
// target takes no number, so nullptr reads past a field.
template <class Number> void StoreNumber(const TScanTarget& target, Number value)
{
    if (auto* const* integer = std::get_if<int*>(&target))
        **integer = int(value);
    else if (auto* const* real = std::get_if<double*>(&target))
        **real = double(value);
}

// False when the token isn't what the conversion asks for.
bool Convert(QChar conversion, QStringView token, const TScanTarget& target)
{
    if (token.isEmpty())
        return true;
    bool ok = true;
    if (conversion == u'd') {
        const auto value = ParseInteger(token);
        if (!value)
            return false;
        StoreNumber(target, *value);
    } else if (conversion == u'x') {
        // Read without a sign, so that all 32 bits fit: "FFFFFFFF" becomes -1.
        const uint value = token.toUInt(&ok, 16);
        if (ok)
            StoreNumber(target, int(value));
    } else if (conversion == u'f') {
        const auto value = ParseLooseFloat(token);
        if (!value)
            return false;
        StoreNumber(target, *value);
    } else if (auto* const* text = std::get_if<QString*>(&target)) {
        **text = token.toString();
    }
    return ok;
}

} // namespace

int WideScanf(QStringView input, QStringView format, std::initializer_list<TScanTarget> targets)
{
    const QString text = NormalizeSpaces(input);
    const QString pattern = NormalizeSpaces(format);
    auto target = targets.begin();
    int at = 1;
    // "%d:%d" on "12:34": the first turn takes "12" and its colon and leaves `at` at 4, the second
    // takes "34", and the result is 2. Reading also ends when the text runs out, so conversions
    // left over aren't counted.
    for (qsizetype i = 0; i < pattern.size() && at <= text.size() && target != targets.end();) {
        if (pattern[i] != u'%') {
            // Other characters must match exactly. The first that differs ends the reading, and
            // the targets filled so far stay filled.
            if (pattern[i++] != text[at++ - 1])
                break;
            continue;
        }
        const QChar conversion = i + 1 < pattern.size() ? pattern[i + 1] : QChar(0);
        if (!QStringView(u"dfsx").contains(conversion))
            break;
        // At the end of the format the delimiter is a zero character, which ordinary text doesn't
        // hold, so the last token takes all that is left.
        const QChar delimiter = i + 2 < pattern.size() ? pattern[i + 2] : QChar(0);
        // Skips the delimiter along with the conversion, because NextWideToken has already passed
        // it in the text.
        i += 3;
        const QString token = NextWideToken(text, delimiter, at);
        if (!Convert(conversion, TrimBlanks(token), *target))
            break;
        target++;
    }
    return int(target - targets.begin());
}

std::optional<double> ParseLooseFloat(QStringView text)
{
    // The leading 0 lets ".5" be read as 0.5 and makes an empty text 0. TextToFloatDef therefore
    // falls back on its standard only when a character doesn't belong in a number.
    QByteArray digits("0"); // as the C library reads them
    bool negative = false, fraction = false;
    for (const QChar character : text) {
        if (character >= u'0' && character <= u'9') {
            digits += char(character.unicode());
        } else if (character == u'.') {
            // Only the first point counts; later ones are dropped, so "1.2.3" is 1.23.
            if (!std::exchange(fraction, true))
                digits += '.';
        } else if (character == u'-') {
            negative = true;
        } else if (character != u'+' && character != u',') {
            return {};
        }
    }
    const double value = digits.toDouble();
    return negative ? -value : value;
}

double TextToFloatDef(QStringView text, double standard) { return ParseLooseFloat(text).value_or(standard); }

// Hexadecimal digits are read without a sign, so "$FFFFFFFF" is -1, while a decimal number must
// fit an int. A bare "0x" falls through to the decimal reading and fails there.
std::optional<int> ParseInteger(QStringView text)
{
    text = TrimBlanks(text);
    bool ok = false;
    int value = 0;
    if (text.startsWith(u'$'))
        value = int(text.sliced(1).toUInt(&ok, 16));
    else if (text.size() > 2 && text.startsWith(u"0x", Qt::CaseInsensitive))
        value = int(text.sliced(2).toUInt(&ok, 16));
    else
        value = text.toInt(&ok, 10);
    return ok ? std::optional(value) : std::nullopt;
}

QLocale LocaleOfNumbers()
{
    // A locale with plain digits is kept along with its separators. Others give way to the C
    // locale altogether.
    const QLocale own;
    return own.zeroDigit() == u"0" ? own : QLocale::c();
}

QString WithPlainDigits(QString text)
{
    // Goes character by character and keeps the length: "٣٫٥" becomes "3.5".
    for (QChar& sign : text)
        sign = sign.isDigit() ? QChar(u'0' + sign.digitValue()) : sign == u'٫' ? QChar(u'.') : sign;
    return text;
}

// The result is a view into the caller's text and must not outlive it.
QStringView TrimBlanks(QStringView text)
{
    while (!text.isEmpty() && text.front() <= u' ')
        text = text.sliced(1);
    while (!text.isEmpty() && text.back() <= u' ')
        text.chop(1);
    return text;
}

QString NormalizeSpaces(QStringView text)
{
    QString normal;
    for (const QChar character : TrimBlanks(text)) {
        // Only the blank itself is folded. A tab inside the text stays, and parts the blanks
        // around it.
        if (character != u' ' || !normal.endsWith(u' '))
            normal += character;
    }
    return normal;
}

QString NextWideToken(QStringView text, QChar delimiter, int& index)
{
    // Past the end the token is empty and the index stays. "a,b" gives "a" with index 3, then "b"
    // with index 4, which is past the end.
    if (index < 1 || index > text.size())
        return {};
    const qsizetype start = index - 1;
    const qsizetype end = text.indexOf(delimiter, start);
    index = int(end < 0 ? text.size() : end + 1) + 1; // behind the delimiter, or behind the text
    return text.sliced(start, (end < 0 ? text.size() : end) - start).toString();
}

// Counted from 1, the position is also the length up to and including the delimiter.
// WideExtractUrlPath uses it so: "a/b/c" gives 4, and its path is "a/b/".
int WideLastDelimiter(QStringView delimiters, QStringView text)
{
    for (qsizetype i = text.size(); i > 0; i--) {
        if (delimiters.contains(text[i - 1]))
            return int(i);
    }
    return 0;
}

int WidePosFrom(QStringView part, QStringView text, int offset)
{
    // Qt counts a negative start from the end of the text, so offsets below 1 are turned away
    // first. A part that isn't found gives -1 + 1, that is 0.
    return part.isEmpty() || offset < 1 ? 0 : int(text.indexOf(part, offset - 1)) + 1;
}

QString WideExtractUrlPath(QStringView path) { return path.first(WideLastDelimiter(u"/\\", path)).toString(); }

QString WideGetTempPath()
{
    // An unset or relative TMPDIR is passed over, so the result is an absolute path in either
    // case.
    const QString named = NameFromNative(qgetenv("TMPDIR"));
    if (!named.startsWith(u'/'))
        return "/tmp/";
    return named.endsWith(u'/') ? named : named + u'/';
}

QString WideGetTempFileName()
{
    // mkostemp writes the chosen characters over the X's in this very buffer, so it must be
    // writable, and afterwards it holds the real name.
    QByteArray name = NativeName(WideGetTempPath()) + "_XXXXXX";
    const int file = mkostemp(name.data(), O_CLOEXEC);
    if (file < 0)
        return {};
    // Only the handle goes. The empty file stays and keeps the name taken.
    close(file);
    return NameFromNative(name);
}
