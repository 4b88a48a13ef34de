// Changes what a person would be sorry to lose, many times a second: a setting, an album, a bookmark, a key. Each
// change is a higher number, and is told with its time. What the files hold after the program was killed is another
// program's question.
#pragma once

#include "tests/storm/Chance.h"
#include "tests/storm/Watch.h"

#include <QTimer>

struct TPlayer;

class TKeeper : public QObject {
public:
    TKeeper(unsigned seed, int firstNumber, TWatch& watch);

    static void TellStored();

private:
    void Step();
    void ChangeSetting();
    void ChangeAlbum();
    void ChangeBookmark();
    void ChangeKey();

    TChance chance;
    int number;
    TWatch& watch;
    QTimer timer;
    const TPlayer* player = nullptr;
};
