// A surface of a skinned window. It composes its tiled picture and all controls that stand on it, and touches the
// screen once for each repaint.
#pragma once

#include "filterbase/pictures/Pixels.h"
#include "skin/layout/Align.h"

#include <QWidget>

#include <functional>

class TBaseSkinControl;
class TSkinSplitter;

class TSkinPanel : public QWidget, public TAligned {
public:
    explicit TSkinPanel(QWidget& parent);

    // As the layout gives them.
    TPixels Image;
    TPixels InactiveImage; // while the window is inactive; may be missing
    int Margin1 = 0;       // parts at the ends of the picture that aren't repeated
    int Margin2 = 0;
    TDrawMode Transparent = TDrawMode::Opaque; // over the panel that it stands on
    int GroupID = 0;                           // above 0: one of its group is open at a time
    bool IsPopup = false;                      // hidden again before every command
    bool IsToggled = false;                    // a command opens and closes it
    bool IsOpen = true;                        // to be seen whenever the panels of its window are
    TSkinSplitter* Splitter = nullptr;         // sizes this panel; owned by the panel's parent

    // Cuts the panel out of its picture, by the colour at one of its points.
    bool UsingTransRgn = false;
    QPoint TransPoint;
    QRegion Shape(); // empty: the whole panel

    // Paints a panel without a picture, such as the stage.
    std::function<void(TPixels& target, const QRect& clip)> OnPaint;
    QColor Color = Qt::black; // without OnPaint

    // Above 0 x 0, OnPaint draws at this size, and the result is stretched onto the panel.
    QSize ScaleSize;

    void RefreshBackground(); // after the pictures have changed
    void SetWindowActive(bool active);
    void ForgetPainting() { paintBuffer.Clear(); } // until the next repaint; for a panel that is covered

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void RebuildBackground(bool force);
    void FillFromBackground(const QRect& dirty);

    TPixels background;
    TPixels paintBuffer;
    bool isWindowActive = true;
};

// The part of a picture that differs from the colour at one of its points.
QRegion CreateRegionFromDIB(const QRect& part, const TPixels& picture, QPoint key);
