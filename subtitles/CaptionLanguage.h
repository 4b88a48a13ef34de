// What the names of files and classes say of their language: "film.en-US.sdh.srt", "KRCC".
#pragma once

#include <QLocale>
#include <QStringList>

struct TCaptionLanguage {
    QLocale::Language Language = QLocale::AnyLanguage;
    bool IsForced = false;      // only signs and foreign words
    bool TellsNoises = false;   // for people who don't hear them
    bool IsTraditional = false; // Chinese: "CHT", "zh-TW", "繁體"

    explicit TCaptionLanguage(const QString& name); // "en-US.sdh"
};

// The place of the first preferred name, such as "ENCC", that is the same or means the same language; -1: none does.
qsizetype PlaceOfLanguage(const QStringList& preferred, const QString& name);
