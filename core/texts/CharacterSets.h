// The code pages of text that names only its font's character set, or nothing at all.
#pragma once

#include <QByteArray>
#include <QLocale>

// What old text in the language of a locale is written in.
QByteArray CodePageOfLocale(const QLocale& locale = QLocale::system());

// 129 is "CP949". An unknown character set gives the code page of the locale.
QByteArray CharsetToCodePage(int charSet);
