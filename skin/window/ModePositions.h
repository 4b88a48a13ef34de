// Two places that the main window remembers: one for sound, one for everything else. The playlist and the control box
// go with it.
#pragma once

#include "skin/window/ChosenPlace.h"

struct TModePosition {
    QRect Place; // the normal one, when the window was maximised or full screen
    QPoint Home; // the corner that it goes back to; another one where there was no room
    bool IsMaximised = false, IsFullScreen = false;
    TChosenPlace PlayList, ControlBox;
};

class TModePositions {
public:
    explicit TModePositions(const TSettingsKey& key)
        : key(key)
    {
    }

    enum TKind { Sound, Picture };
    std::optional<TModePosition> Read(TKind kind) const;
    void Write(TKind kind, const TModePosition& position) const;

    // Two open windows of the program don't stand in one place.
    void Take(TKind kind) const;
    bool IsOurs(TKind kind) const;  // taken since this start
    bool IsTaken(TKind kind) const; // by another one

    // The named layout that was worn; it is worn again once.
    void WriteLayoutName(TKind kind, const QString& name);
    QString TakeLayoutName(TKind kind);

private:
    const TSettingsKey key;
    std::optional<QString> layoutNames[2]; // of this window; another one stores its own over them
};
