// The base of everything that stands on a skin panel. Qt gives a control its input, hint and cursor; it never paints
// by itself: its panel composes all of them into one picture.
#pragma once

#include "filterbase/pictures/Pixels.h"
#include "skin/layout/Align.h"

#include <QWidget>

class TSkinPanel;

class TBaseSkinControl : public QWidget, public TAligned {
public:
    explicit TBaseSkinControl(TSkinPanel& panel);

    bool IsAllowed = true; // to be enabled, when its command is available
    TSkinLimits Limits;    // seen only while nothing is below
    TSkinLimits Maximums;  // and nothing above

    int Tag = -1; // the command's number, or the kind of slider or label
    QString Hint; // the layout's own, for languages that have none
    bool ShowHint = true;
    void SetShownHint(const QString& text) { setToolTip(ShowHint ? text : QString()); }
    void ShowHintAt(QPoint mouse, const QString& text); // on the screen
    TDrawMode Transparent = TDrawMode::ColorKey;        // of its pictures

    // What the limits say; a control that isn't shown lets the mouse through.
    bool IsShown() const { return isShown; }
    void Arranged() override;

    // Draws onto the panel's picture. `clip` never reaches beyond the control.
    virtual void PaintTo(TPixels& target, const QRect& clip) = 0;

protected:
    bool event(QEvent* event) override;

    bool MouseIsDown = false; // the left button went down here and is still held
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent*) override { }
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }

private:
    bool isShown = true;
};

// A picture fills a place: what lies between its margins is repeated, the margins themselves are drawn once at the
// ends. `upright`: the margins are at the top and the bottom instead of left and right.
void TileWithMargins(TPixels& target, const QRect& place, const QRect& clip, const TPixels& source, int margin1,
    int margin2, bool upright, TDrawMode mode);
