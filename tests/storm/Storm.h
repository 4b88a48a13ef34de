// Somebody who does anything at all, in any order: rows, commands, keys, the mouse on whatever is open, files that are
// dropped, options that change. Each step is named before it is done. The same seed tries the same things, as far as
// the player stands the same way when they come.
#pragma once

#include "engine/Player.h"
#include "tests/storm/Chance.h"
#include "tests/storm/Hands.h"
#include "tests/storm/Watch.h"

#include <QElapsedTimer>
#include <QTimer>

class TMainForm;
struct TMenuNode;

class TStorm : public QObject {
public:
    // Closes the player after `seconds`, if nothing else has.
    TStorm(unsigned seed, int seconds, const QStringList& media, TWatch& watch);

private:
    struct TKind {
        int Weight;
        void (TStorm::*Do)();
    };
    static const std::vector<TKind> kinds;

    bool FindPlayer();
    void NoteRows(const TMenuNode& menu);
    void Step();

    void ClickRow();
    void ClickListedRow();
    void SendCommand();
    void MoveSlider();
    void AskFromOutside();
    void StartAgain();
    void SetOption();
    void ShowPreferences();

    QWidget* SomeWindow();
    QPoint SomePlaceIn(const QWidget& window);
    void PressKeys();
    void PasteName();
    void UseMouse();
    void CloseWindow();

    QStringList SomeMedia();
    void OpenMedia();
    void DropMedia();

    TChance chance;
    const int seconds;
    const QStringList media;
    QElapsedTimer sinceStart;
    QTimer stepping, answering;

    TMainForm* window = nullptr;
    const TPlayer* player = nullptr;
    std::vector<const TMenuNode*> rows, lists;
    std::optional<THands> hands;
    QString playing;
};
