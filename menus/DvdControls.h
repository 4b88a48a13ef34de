// A DVD's menus by keys, by the mouse and by other programs.
#pragma once

#include "commands/ShortCut.h"
#include "engine/Listeners.h"
#include "engine/Player.h"

class QMouseEvent;

class TDvdControls : TPlayerListener {
public:
    explicit TDvdControls(TPlayer& player); // before the menus, whose keys are asked later

private:
    void PictureMoved(QRect place, QSize) override { picture = place; }

    QPoint PointInFilm(QPoint at) const;
    bool TakeKey(TShortCut keys);
    bool TakeMouse(const QMouseEvent& mouse);
    void AddQueries();

    TPlayer& player;
    QRect picture; // on the stage
    QPoint lastPoint;
};
