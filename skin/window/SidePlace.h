// Keeps the playlist or the control box where a person has put it: asks where that leads now, moves it there, and
// notices a hand.
#pragma once

#include "skin/window/ChosenPlace.h"

#include <QTimer>

class SizeMove;
class TSkinScale;
class TStickyWindow;
struct TPlayer;

class TSidePlace : public QObject {
public:
    // Its settings begin with the prefix. The usual size is that at 100 %.
    TSidePlace(
        QWidget& window, SizeMove& mover, TPlayer& player, const QString& prefix, QSize usual, const TSkinScale& scale);
    ~TSidePlace() override;

    void Open();                           // the window is about to appear
    const TChosenPlace& Chosen();          // by a person, though it may have stepped aside
    void GoTo(const TChosenPlace& chosen); // in the mode that begins; without a place: as before
    void Stand();                          // where that leads now

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void AroundChanges();
    void MainMoves(bool isSpontaneous);
    void Rests();
    void GoAlong();
    void TakePlace(bool isByHand);
    void Complete();
    void Store();
    std::vector<TSidePlace*> Neighbours() const; // and itself
    TSurroundings Around() const;
    QSize OwnSize() const;
    TSideWindowNow Now() const;
    QRect PlaceNow() const;

    QWidget& window;
    SizeMove& mover;
    TPlayer& player;
    const QString prefix;
    const QSize usual;
    const TSkinScale& scale;
    TStickyWindow* const sticky;
    TChosenPlace chosen;
    int inSightByHand = 100; // a dragged film may have taken it farther beyond the edge
    bool isNew = false;      // opened, and hasn't found room yet
    bool isLeftSo = false;   // by a hand, since it was opened; else its title and its X are in reach
    bool isDragged = false;  // what moved it last was the mouse, and so surely a hand
    QTimer resting;
    enum { Nothing, Surroundings, MainLetGo, MainInHand, InHand } moved = Nothing; // what has, since it last rested
};
