// A person corrects subtitles in the explorer, and bytes decide what they do. After each edit the file is saved as the
// player does it, and read again: what is seen must be what the explorer showed.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>

struct TTriedEdit {
    enum TOutcome { Right, NotSaved, Wrong }; // not saved: the player would ask for another file

    const char *File, *Edit; // the kinds
    TOutcome Outcome;
    const char* Fault; // if it went wrong
    QString Story;
};

// It ends with the first edit that isn't right.
void TryEdits(const QByteArray& bytes, const std::function<void(const TTriedEdit&)>& tell);
