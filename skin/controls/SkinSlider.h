// A line that is lit as far as the value goes, with a thumb on it. Seek bar, volume, equaliser bands, scroll bars.
#pragma once

#include "skin/controls/BaseSkinControl.h"

#include <vector>

class TSkinSlider : public TBaseSkinControl {
public:
    using TBaseSkinControl::TBaseSkinControl;

    // Track bars report every change while they are dragged, sliders only the last one. The two also centre their
    // pictures differently and hold the frames of the thumb in opposite order.
    bool TrackBarStyle = false;
    bool VertSlider = false; // the value grows upwards

    // As the layout gives them.
    TPixels BarImage, Bar2Image, ThumbImage; // the line, the lit line, two frames of the thumb
    TPixels Mark1Image, Mark2Image, MarkLineImage, BookMarkImage;
    int Margin1 = 0, Margin2 = 0; // ends of the line that aren't repeated
    bool MarkBottom = false;      // marks hang below the line instead of standing on it

    int Min() const { return min; }
    int Max() const { return max; }
    int Position() const { return position; }
    void SetRange(int newMin, int newMax);
    void SetPosition(int value); // ignored while a person drags

    void SetFixed(bool fixed); // it has no thumb, and only shows its value

    // How far the line is lit: to the position, or to a value of its own (what has been downloaded).
    void SetLitEnd(std::optional<int> value);
    bool IsLit = true;

    // The start and end of a repeated part, 0 for none, and places that somebody marked.
    void SetMarks(int start, int end);
    void SetBookMarks(const std::vector<int>& places);

    bool IsDragged() const { return MouseIsDown; }
    void CancelDrag();

    std::function<void(TSkinSlider&)> OnChange;             // a person has set a value
    std::function<void(TSkinSlider&)> OnPress;              // before the value follows the mouse
    std::function<void(TSkinSlider&, QPoint mouse)> OnMove; // dragged, or only hovered
    std::function<void(TSkinSlider&)> OnRelease;

    void PaintTo(TPixels& target, const QRect& clip) override;

protected:
    void keyPressEvent(QKeyEvent* event) override; // where it may have the keys; arrows only along its line
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    struct TPainter;
    int ThumbOffset(int value) const;
    void Track(QPoint mouse);

    int min = 0, max = 100, position = 0;
    bool isFixed = false;
    std::optional<int> litEnd;
    int mark1 = 0, mark2 = 0;
    std::vector<int> bookMarks;
};
