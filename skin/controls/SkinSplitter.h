// The bar between a docked panel and the rest of the window. Dragging it sizes the panel; Escape gives the old size
// back.
#pragma once

#include "skin/controls/SkinPanel.h"

class TSkinSplitter : public TSkinPanel {
public:
    explicit TSkinSplitter(TSkinPanel& sized); // stands beside it, on the same parent

    std::function<void()> OnPosChanged; // after each step of a drag

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool IsUpright() const { return Align == TAlign::Left || Align == TAlign::Right; }
    void SetPanelSize(int size);

    TSkinPanel& sized;
    bool isSizing = false;
    int pressed = 0; // along the axis, on the screen
    int sizeBefore = 0;
};
