// What people, films and subtitles call a language.
#pragma once

#include <QLocale>

// Understands "en", "eng", "en-US", "English", a country that stands for it ("KR"), or a class of SAMI ("ENCC",
// "ENUSCC"). AnyLanguage: it is none of them.
QLocale::Language LanguageOf(const QString& name);
