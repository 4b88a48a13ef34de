// platform/text/Compare.h
// The order in which people expect names.
#pragma once

#include <QStringView>

// Runs of digits compare as numbers wherever they stand, the rest ignores case: "Show 9" comes before "Show 10".
// Negative, 0 or positive; fit for sorting.
int CompareNatural(QStringView first, QStringView second);
