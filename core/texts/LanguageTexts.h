// Languages as the person at the machine calls them.
#pragma once

#include <QLocale>

QString LanguageText(QLocale::Language language);

// Names the language that a film or a file states: "eng" is "English", "pt-BR" is "Portuguese (BR)". What is no
// language stays as it is; empty: unknown, such as "und".
QString LanguageText(const QString& code);
