// A push button or switch, drawn from four frames that lie side by side in one picture.
#pragma once

#include "skin/controls/BaseSkinControl.h"
#include "widgets/Hinted.h"

#include <QBasicTimer>
#include <QElapsedTimer>

class TSkinButton : public TBaseSkinControl, public IHinted {
public:
    using TBaseSkinControl::TBaseSkinControl;

    // As the layout gives them.
    TPixels Image;
    QPoint DownOffset { 1, 1 }; // how far the picture moves while it is pressed or down
    int GroupIndex = 0;         // above 0 it is a switch; switches of one panel and group release each other
    bool AllowAllUp = false;    // unless each of them can be released by itself
    bool UsingTransRgn = false; // only the shape of the picture takes clicks
    bool UseInactiveMode = false;
    int ClickInterval = 0;            // ms between clicks while it is held; 0: none
    int ClickDelay = 500;             // ms until the first of them
    QString Argument;                 // for commands that want one: a layout, a user menu, an address
    TSkinPanel* GroupPanel = nullptr; // what it opens, if it turns pages

    std::function<void(TSkinButton&)> OnClick;

    bool IsDown() const { return isDown; }
    void SetDown(bool down);
    void SetWindowActive(bool active);
    void CheckMouse(); // the system doesn't always tell that the mouse has left
    void Click();      // as a press and release of the mouse does

    void TakeHint(const QString& text) override { SetShownHint(Hint = text); }
    void PaintTo(TPixels& target, const QRect& clip) override;

protected:
    void enterEvent(QEnterEvent*) override { SetHot(true); }
    void leaveEvent(QEvent*) override { SetHot(false); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    int Frame() const;
    void SetHot(bool hot);

    bool isDown = false;
    bool isHot = false;
    bool isWindowActive = true;
    bool hasShape = false;
    QBasicTimer repeatTimer;
    QElapsedTimer sincePress;
};
