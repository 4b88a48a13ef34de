// A window that a plug-in has asked for, in the skin's frame. What stands in it is the plug-in's: with that it comes
// and goes. Its place is kept under its title, in "winamp.ini".
#pragma once

#include "platform/window/HostedWindows.h"
#include "plugins/windows/PlugInFrame.h"

#include <QTimer>
#include <QWidget>

class SizeMove;
struct TPlayer;
struct VTLEmbedWindow;

class TEmbedWindow : public QWidget {
public:
    TEmbedWindow(TPlayer& player, VTLEmbedWindow& state, std::shared_ptr<void> library, const TPlugInFrame& frame);
    ~TEmbedWindow() override;

    VTLEmbedWindow* State() const { return state; }       // the plug-in's own record of it
    const void* Library() const { return library.get(); } // of the plug-in; null: it isn't known
    void SkinChanged();

    std::function<void()> Emptied; // the plug-in has taken its window away

private:
    void InsideChanged();
    void TakeTitle(const QString& title);
    void RestorePlace(bool isShowing);
    void StorePlace();
    void ArrangeInside();

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    VTLEmbedWindow* const state;
    const std::shared_ptr<void> library; // stays loaded for its sake
    const TPlugInFrame& frame;
    const bool isFixed; // its size is
    SizeMove* mover;
    std::unique_ptr<HostedWindows> inside;
    QTimer resting;
    bool wasFilled = false;
    bool isClosePressed = false;
};
