// The main window's panels around the stage: docked, or hidden until the mouse comes to their edge.
#pragma once

#include "core/settings/Option.h"
#include "skin/layout/Align.h"

#include <QRect>

class ISkinPlayer;
class TSkinLayout;
class TSkinPanel;
struct TSkinOptions;

class TPanelFrame {
public:
    TPanelFrame(QWidget& window, TSkinPanel& stage, TSkinLayout& layout, const ISkinPlayer& player,
        const TSkinOptions& options, const TOption<int>& borderWidth);

    void Arrange();           // after the window, a panel or the mode has changed
    void FollowMouse();       // brings hidden panels out and back
    bool HidesPanels() const; // they lie over the stage, and are seen only under the mouse

    QMargins Margins(bool visibleOnly) const; // what docked panels take of the window; false: also those a film hides
    QSize Extent(bool visibleOnly) const;     // both sides together
    QMargins OpenPanels() const;              // what they would take if they were seen, without the border
    QSize MinimumSize() const;
    int Border() const;             // around a stage without panels
    int Covered(TAlign side) const; // the height of the panels that have come out at the top, or at the bottom
    QSize SizeForStage(QSize size, const QRect& workArea) const; // of a normal window

private:
    QPoint Mouse() const;
    bool IsNearPanels(QPoint mouse) const;
    void UpdateRegion();

    QWidget& window;
    TSkinPanel& stage;
    TSkinLayout& layout;
    const ISkinPlayer& player;
    const TSkinOptions& options;
    const TOption<int>& borderWidth;
    bool isOut = false; // hidden panels are out
};
