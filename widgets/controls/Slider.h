// A slider made of pictures: a ruler that is repeated to its length, and a thumb. Upright, its values grow upwards.
// No window has one yet: it is for one with pictures of its own but no skin, or with a range to choose.
#pragma once

#include <QBasicTimer>
#include <QLabel>
#include <QPointer>

class TSlider : public QWidget {
public:
    explicit TSlider(QWidget* parent, Qt::Orientation orientation = Qt::Horizontal);

    // A picture's last pixel has the colour that isn't drawn. An empty one brings the built-in picture back.
    enum TImage { ImageHThumb, ImageHRuler, ImageHRulerSel, ImageVThumb, ImageVRuler, ImageVRulerSel };
    void SetImage(TImage slot, const QImage& picture);
    void SetEdgeSize(int size); // of the ruler's ends, which aren't repeated; refused unless a middle is left
    int EdgeSize() const { return edgeSize; }
    void SetOrientation(Qt::Orientation newOrientation);

    void SetRange(int least, int most); // refused when it is upside down
    void SetIncrement(int step) { increment = std::max(step, 1); }
    void SetValue(int value) { SetThumb(0, value); }
    int Value() const { return thumbs[0].Value; }
    int MinValue() const { return minValue; }
    int MaxValue() const { return maxValue; }

    int NumThumbStates = 2; // frames in the thumb's picture: at rest, and pressed
    bool ShowFocus = true, ShowPoints = true;
    bool Smooth = true;        // else a dragged thumb snaps to the increment
    bool ShowSelRuler = false; // up to the thumb
    bool Transparent = false;

    // While its place or its parent is smaller than one of these, it is neither seen nor used. 0 is no limit.
    int LimitLeft = 0, LimitTop = 0, LimitWidth = 0, LimitHeight = 0, LimitParentWidth = 0, LimitParentHeight = 0;

    std::function<void()> OnChange, OnStartTracking, OnStopTracking;
    std::function<void(QPainter&, const QRect& area)> OnDrawPoints; // instead of the ticks

    QSize sizeHint() const override;

protected:
    struct TSliderThumb {
        int Value = 0;
    };
    std::vector<TSliderThumb> thumbs { 1 };
    void SetThumb(size_t index, int value);
    virtual void Changed();

    void paintEvent(QPaintEvent*) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent*) override;

private:
    // Everything is worked out as if it lay flat; Turn leads from there to the widget.
    QTransform Turn() const;
    const QImage& Image(TImage flatSlot) const;
    int Length() const { return orientation == Qt::Horizontal ? width() : height(); }
    QSize ThumbSize() const;
    QRect ThumbPlace(int value) const;
    int ValueAt(int position) const;
    QPoint Flat(const QMouseEvent& event) const;
    int SideOf(QPoint mouse) const; // 1: beyond the first thumb, -1: before it
    void Step(int direction);
    bool IsWithinLimits() const;
    void DrawRuler(QPainter& painter, const QImage& source, int top) const;
    void DrawPoints(QPainter& painter, const QRect& area) const;

    std::array<QImage, 6> images; // flat, with alpha
    Qt::Orientation orientation;
    int edgeSize = 2;
    int minValue = 0, maxValue = 100, increment = 10;

    std::optional<size_t> tracked; // the thumb that is dragged
    int grabOffset = 0;
    QBasicTimer repeat; // while the ruler is held
    int heldSide = 0;
    QPoint lastMouse;
};

// With a second thumb; both values are written into a label.
class TLevelSlider : public TSlider {
public:
    // `format` has two placeholders, for the values divided by `devider`. Language files may replace it.
    TLevelSlider(QWidget* parent, QLabel* tntLabel, const QString& format, double devider = 1);

    void SetValue2(int value) { SetThumb(1, value); }
    int Value2() const { return thumbs[1].Value; }

protected:
    void Changed() override;
    bool event(QEvent* event) override;

private:
    void WriteLabel();

    QPointer<QLabel> tntLabel;
    double devider;
};
