// skin/window/PanelFrame.h
// The main window's panels around the stage: docked, or hidden until the mouse comes to their edge.
#pragma once

#include <QObject>
#include <QRect>

class ISkinPlayer;
class TSkinLayout;
class TSkinPanel;
struct TSkinOptions;

class TPanelFrame {
public:
    TPanelFrame(QWidget& window, TSkinPanel& stage, TSkinLayout& layout, const ISkinPlayer& player,
        const TSkinOptions& options);

    void Arrange();           // after the window, a panel or the mode has changed
    void FollowMouse();       // brings hidden panels out and back
    bool HidesPanels() const; // they lie over the stage, and are seen only under the mouse

    QSize Extent(bool visibleOnly) const; // what the docked panels take from the window
    QSize MinimumSize() const;
    QRect PlaceForStage(QSize size, bool keepPosition) const; // of the window

private:
    bool ShowsPanels() const;
    QPoint Mouse() const;
    bool IsNearPanels(QPoint mouse) const;
    void UpdateRegion();

    QWidget& window;
    TSkinPanel& stage;
    TSkinLayout& layout;
    const ISkinPlayer& player;
    const TSkinOptions& options;
    bool isOut = false; // hidden panels are out
};
