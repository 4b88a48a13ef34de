// Which language file a person gets who hasn't chosen one.
#pragma once

#include <QLocale>
#include <QString>

// A distributor's "Default.ini" goes first, then the locale's own file; a locale without one gets English.
// Empty for Korean, which is built in.
QString LanguageFileFor(const QLocale& locale = QLocale::system());
