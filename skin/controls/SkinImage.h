// A picture that a window brings itself, whatever its layout says: the skin's file that is named after it.
#pragma once

#include "skin/controls/BaseSkinControl.h"

class TSkinImage : public TBaseSkinControl {
public:
    using TBaseSkinControl::TBaseSkinControl;

    TPixels Picture;
    QString FileName() const { return objectName() + ".Bmp"; }

    void PaintTo(TPixels& target, const QRect& clip) override
    {
        DrawPixels(clip, target, x(), y(), Picture.Width(), Picture.Height(), Picture, 0, 0, Transparent);
    }

protected:
    void mousePressEvent(QMouseEvent* event) override { QWidget::mousePressEvent(event); } // it is the panel's
};
