// Small readers of text. Positions start at 1, as formats and stored data count them.
#pragma once

#include <QLocale>
#include <QString>

#include <initializer_list>
#include <optional>
#include <variant>

// Reads `input` by a format of "%d", "%f", "%s" and "%x", each ended by the character after it. Blanks are first
// folded to one. The result counts the conversions that were processed; an empty token counts, and leaves its target.
using TScanTarget = std::variant<std::nullptr_t, int*, double*, QString*>;
int WideScanf(QStringView input, QStringView format, std::initializer_list<TScanTarget> targets);

std::optional<double> ParseLooseFloat(QStringView text); // "1,234.5" is 1234.5; "-" counts anywhere
double TextToFloatDef(QStringView text, double standard);
std::optional<int> ParseInteger(QStringView text); // "0x1F" and "$1F" are 31; nothing for "12abc"

// Arabic, Persian and other desktops have digits of their own. The player's numbers are written in plain ones, and may
// be typed in both.
QLocale LocaleOfNumbers();
QString WithPlainDigits(QString text);

QStringView TrimBlanks(QStringView text);  // blanks and control characters at both ends; a wide blank stays
QString NormalizeSpaces(QStringView text); // trimmed, and every run of blanks is one
QString NextWideToken(QStringView text, QChar delimiter, int& index);
int WideLastDelimiter(QStringView delimiters, QStringView text);
int WidePosFrom(QStringView part, QStringView text, int offset);
QString WideExtractUrlPath(QStringView path);

QString WideGetTempPath();     // with its "/" at the end
QString WideGetTempFileName(); // of a new empty file, which the caller removes; empty when there can be none
