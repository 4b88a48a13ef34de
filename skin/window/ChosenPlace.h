// Where the playlist and the control box stand. What a person chose is one value, which only a hand changes. Where they
// stand now is worked out from that and from what is there now: they step aside for a while, and come back.
#pragma once

#include "core/settings/StoredPlace.h"

#include <QMargins>

#include <optional>
#include <vector>

struct TSurroundings;

// As a person has left a window.
struct TChosenPlace {
    QSize Size;                       // a side as long as that of the usual skin follows the skin
    std::optional<QPoint> Place;      // none: nobody has placed it yet
    QSize There;                      // what it had there, also where the monitor's edge has cut it
    std::optional<Qt::Corner> Corner; // of the main window, to which it is glued
    QPoint CornerPlace;               // where that was
    int InSight = 100;                // per cent; the rest was beyond the screen. 0: not known yet
    bool Overlaps = true;             // the other one
    bool IsOnFilm = false;            // that filled the screen, though another one was free

    void Take(const QRect& whole, const TSurroundings& around);         // by a hand; the room there may be smaller
    void LeaveInSight(const QRect& whole, const TSurroundings& around); // what can be seen of it there
    void GlueTo(const QRect& main, Qt::Corner before = Qt::BottomLeftCorner); // if it touches that
    QRect Home(const QRect& main, QSize size) const;                          // where it belongs now

    static TChosenPlace Read(
        const TSettingsKey& key, const QString& prefix, const TStoredPlace::TNames& names, QSize standard);
    void Write(const TSettingsKey& key, const QString& prefix, const TStoredPlace::TNames& names) const;
};

struct TSurroundings {
    struct TMonitor {
        QRect Whole, WorkArea;
    };
    std::vector<TMonitor> Monitors;
    QRect Main;                // the main window, or where it will be when it no longer fills the screen
    QRect MainNow;             // as it is seen
    QMargins Panels;           // of the main window, around the picture
    bool IsFullScreen = false; // then its monitor is no room for others, if another one is free

    QList<QRect> Rooms(bool alsoOnFilm) const;
    int PercentSeen(const QRect& place, bool alsoOnFilm) const;
};

struct TSideWindowNow {
    TChosenPlace Chosen;
    QSize Size;      // as the skin has it
    int LeastHeight; // where there is no more room
};

// Of all of them, since none hides another. Where they can't all be at home, the arrangement is taken that hides least,
// and the first one's where nobody has placed any.
std::vector<QRect> PlacesNow(const std::vector<TSideWindowNow>& windows, const TSurroundings& around);
