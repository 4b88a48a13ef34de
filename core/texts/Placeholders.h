// Fills the placeholders of a format that a translator wrote. Whatever stands in it, the result is only a text.
#pragma once

#include <QString>

#include <initializer_list>
#include <variant>

// A whole number, a fraction or a text.
using TPlaceholderValue = std::variant<qlonglong, double, QString>;

// "%s" a text; "%d" a whole number, "%.2d" with at least two digits; "%x" in hexadecimal; "%f" and "%.3f" a fraction,
// "%.0n" the same with thousands separators, "%.5g" as short as five digits allow; "%%" a "%". "%1:s" takes the second
// value, "%8d" and "%-8d" pad with blanks. What isn't a placeholder, or has no value, is left as it stands.
QString FillPlaceholders(QStringView format, std::initializer_list<TPlaceholderValue> values);
