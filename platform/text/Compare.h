// The order in which people expect names.
#pragma once

#include <QStringView>

#include <string>

// "ή" as "η": Greek capitals have no accents, and many people don't type them. No other letter changes.
QChar WithoutGreekAccent(QChar letter);

// Runs of digits compare as numbers wherever they stand, the rest ignores case: "Show 9" comes before "Show 10", and
// "第九集" before "第十集". Negative, 0 or positive; fit for sorting.
int CompareNatural(QStringView first, QStringView second);

// The same order for keys that compare unit by unit. Made once for each text, they sort a long list in a quarter of
// the time.
std::u16string NaturalKey(QStringView text);
