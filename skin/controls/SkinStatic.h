// A picture on a panel, tiled as panels are. It may carry a command.
#pragma once

#include "skin/controls/BaseSkinControl.h"

class TSkinStatic : public TBaseSkinControl {
public:
    using TBaseSkinControl::TBaseSkinControl;

    TPixels Image;
    TPixels InactiveImage; // while the window is inactive; may be missing
    int Margin1 = 0, Margin2 = 0;

    std::function<void(TSkinStatic&)> OnClick;

    void SetWindowActive(bool active);
    void PaintTo(TPixels& target, const QRect& clip) override;

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    bool isWindowActive = true;
};
