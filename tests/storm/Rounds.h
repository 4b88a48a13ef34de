// Plays the same items round after round, and says after each round how much memory the player holds.
#pragma once

#include "tests/storm/Watch.h"

#include <QElapsedTimer>
#include <QStringList>
#include <QTimer>

class TMainForm;

class TRounds : public QObject {
public:
    TRounds(int rounds, const QStringList& media, TWatch& watch);

private:
    void Step();
    void TellRound() const;

    const QStringList media;
    TWatch& watch;
    int rounds;
    qsizetype next = 0;
    bool isResting = false; // nothing is open
    QElapsedTimer since;
    QTimer timer;
    TMainForm* window = nullptr;
};
