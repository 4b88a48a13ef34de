// Tags pad their texts with zeros and blanks. A text cut inside a character loses the piece of it.
#pragma once

#include <QString>

QString TagText(QByteArrayView bytes); // of unknown code page
QString TagTextUtf8(QByteArrayView bytes);
QString TagTextUtf16(QByteArrayView bytes, bool bigEndian = false); // a mark at the start decides instead
QString TrimmedTag(const QString& text);

void AddToTag(QString& text, const QString& another); // "One, Another"

int TagNumber(const QString& text, int otherwise); // "5/12" is 5
