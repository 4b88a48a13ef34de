// Names of files and other data as captions of menu rows, where "&" marks the key that chooses a row.
#pragma once

#include <QString>

QString Literal(const QString& text); // shown as it is, in one line

// "&1 - text" for the first of a list, up to 9 and 0; then come the letters, and after them no key.
QString Numbered(int index, const QString& text);
