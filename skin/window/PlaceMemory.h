// Where the main window belongs. A person chooses its place; full screens, large films and lost monitors take it from
// there for a while. Whatever leads it back is remembered here, and nowhere else: WindowFrame moves the window, and
// WindowPlace and ModePositions store its place for the next start and the next item.
#pragma once

#include "skin/window/ModePositions.h"

class QWidget;

class TPlaceMemory {
public:
    explicit TPlaceMemory(const QWidget& window)
        : window(window)
    {
    }

    QRect Place() const;       // where it stands, or will once it is no longer minimised
    QRect NormalPlace() const; // or will once it no longer fills the screen, either
    void PersonPlaces();       // by hand: where it is now, it belongs

    // Full screen and maximised.
    void KeepNormalPlace(const QRect& place);   // until the window manager has put it back there
    void SendTo(const QRect& place);            // once it is normal; the window manager wouldn't put it there
    void ChangeNormalPlace(const QRect& place); // if one is kept
    void Settled() { normal.reset(); }
    void MonitorWent();
    std::optional<QRect> KeptPlace() const { return normal ? std::optional(normal->Place) : std::nullopt; }
    bool IsSent() const { return normal && normal->IsSent; }

    // Films that have no room where a person has put the window.
    QRect MakeRoom(QSize size, const QRect& before, const QRect& workArea, bool keepPosition); // where it will stand
    void StandsAside(QPoint home, QPoint corner, QSize sizeAtHome = {});
    QRect HomeOf(const QRect& place) const; // of a window that stands in `place`; perhaps without a size

    // Monitors that come and go. Window managers move windows then, which is nobody's choice.
    void StandsInFor(QPoint home, QPoint corner); // the same one, if it can be seen there
    void RestsAtHome();
    bool IsStandIn() const;
    QPoint LastHome() const { return lastHome; }

    // Songs and films, which have places of their own.
    void FullScreenIsForNextItem(bool wasFull) { isFullForNext = !wasFull; }
    void ItemOpened() { isFullForNext = false; }
    TModePosition OfItem(const std::optional<TModePosition>& stored) const; // that plays; `stored`: of one before it

private:
    const QWidget& window;

    // Where it stood before it filled the screen. It is kept until the window manager has had time to follow.
    struct TNormal {
        QRect Place;
        bool IsSent; // the window manager doesn't know this place, so the window is sent there
    };
    std::optional<TNormal> normal;

    // It stands in this corner, since a film had no room at home. A smaller one goes back.
    struct TAside {
        // Without a size, where only the corner was stored. The size of today might reach from there just to the edge
        // of the screen, and a smaller film would keep to that edge.
        QRect Home;
        QPoint Corner;
    };
    std::optional<TAside> aside;

    QPoint lastHome;               // the corner at home, when the window last rested there
    std::optional<QPoint> standIn; // the corner where it stands while that can't be seen, since its monitor is away

    bool isFullForNext = false; // full screen was entered for the item that opens next, not for the one that plays
};
