/*
 * Turns a value between min and max into a place along a line and back: ThumbOffset and the
 * painter's Offset go from value to pixels, Track from the mouse to a value. Position changes in
 * two ways. SetPosition serves the program and the keys and is ignored during a drag, while Track
 * writes the position directly because a drag is under way. PaintTo builds a TPainter for each
 * repaint, which draws from the line upwards to the thumb.
 */
#include "skin/controls/SkinSlider.h"

#include <QKeyEvent>

#include <utility>

void TSkinSlider::SetRange(int newMin, int newMax)
{
    // The exchange stands first so that it runs even when the maximum alone has changed; `max` is
    // still the old one here.
    if (std::exchange(min, newMin) != newMin || max != newMax)
        update();
    max = newMax;
}

int TSkinSlider::ThumbOffset(int value) const
{
    // The thumb's picture holds two frames side by side, so half its width is one thumb. The
    // product is taken in 64 bits, as a long range times the length could overflow an int. With a
    // length of 200 and a range of 0 to 1000, value 250 lies at 50.
    const int length = VertSlider ? height() - ThumbImage.Height() : width() - ThumbImage.Width() / 2;
    return min < max ? int(int64_t(length) * (value - min) / (max - min)) : 0;
}

void TSkinSlider::SetPosition(int value)
{
    if (MouseIsDown || value == position || min >= max)
        return;
    const int old = std::exchange(position, std::clamp(value, min, max));
    // With 200 pixels for 1000 values, going from 250 to 253 stays at pixel 50. The lit line
    // follows the same offset, so it needs no repaint either.
    if (ThumbOffset(old) != ThumbOffset(position))
        update(); // a smaller step costs no repaint
}

void TSkinSlider::SetFixed(bool fixed)
{
    if (std::exchange(isFixed, fixed) != fixed)
        update();
}

void TSkinSlider::SetLitEnd(std::optional<int> value)
{
    if (std::exchange(litEnd, value) != value)
        update();
}

void TSkinSlider::SetMarks(int start, int end)
{
    if (std::exchange(mark1, start) != start || mark2 != end)
        update();
    mark2 = end;
}

void TSkinSlider::SetBookMarks(const std::vector<int>& places)
{
    if (bookMarks == places)
        return;
    bookMarks = places;
    update();
}

// ---------------------------------------------------------------- the mouse

void TSkinSlider::CancelDrag()
{
    // The position stays where the drag left it, but the release that follows no longer counts as
    // the end of a drag, so neither OnChange nor OnRelease is called for it. From here on
    // SetPosition works again.
    MouseIsDown = false;
    update();
}

void TSkinSlider::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::RightButton && MouseIsDown) {
        CancelDrag();
        return;
    }
    if (event->button() == Qt::LeftButton && isFixed)
        return;
    TBaseSkinControl::mousePressEvent(event);
    if (event->button() != Qt::LeftButton)
        return;
    if (OnPress)
        OnPress(*this);
    const QPoint mouse = event->position().toPoint();
    const int across = VertSlider ? mouse.x() : mouse.y();
    const int space = VertSlider ? width() : height();
    const int thumb = VertSlider ? ThumbImage.Width() / 2 : ThumbImage.Height();
    // Only a press near the middle of the slider, across its line, moves the thumb at once. If the
    // slider is 30 high and the thumb 10, that is from 8 to 21. A press beside it sets no value by
    // itself.
    if ((space - thumb - 5) / 2 < across && across < (thumb + space + 5) / 2)
        Track(mouse);
    update();
}

void TSkinSlider::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint mouse = event->position().toPoint();
    if (MouseIsDown)
        Track(mouse);
    // Called after Track, so that a handler finds the new position.
    if (OnMove)
        OnMove(*this, mouse);
}

void TSkinSlider::mouseReleaseEvent(QMouseEvent* event)
{
    // Read before the base class handles the release, since that may change MouseIsDown.
    const bool wasDragged = MouseIsDown && event->button() == Qt::LeftButton;
    TBaseSkinControl::mouseReleaseEvent(event);
    update();
    // Comes for track bars too, though they have reported each step, and even if the value is the
    // same as before the press. OnRelease follows it, so its handler can rely on the value having
    // been reported.
    if (wasDragged && OnChange)
        OnChange(*this);
    if (wasDragged && OnRelease)
        OnRelease(*this);
}

void TSkinSlider::changeEvent(QEvent* event)
{
    // A slider that is disabled during a drag must not go on following the mouse. The repaint is
    // needed as well, because a disabled slider shows its bare line.
    if (event->type() == QEvent::EnabledChange)
        CancelDrag();
}

void TSkinSlider::Track(QPoint mouse)
{
    const int frameWidth = ThumbImage.Width() / 2, thumbHeight = ThumbImage.Height();
    const int length = VertSlider ? height() - thumbHeight : width() - frameWidth;
    if (length <= 0 || min >= max)
        return;
    // Measured to the middle of the thumb, so that it is centred on the mouse; upright sliders
    // count from the bottom. With a width of 220 and a frame of 20 the length is 200, and a mouse
    // at 110 gives 100, the middle of the range. Beyond the ends the clamp below holds the value.
    const int along = VertSlider ? height() - mouse.y() - thumbHeight / 2 : mouse.x() - ThumbImage.Width() / 4;
    const int value = std::clamp(int(int64_t(along) * (max - min) / length + min), min, max);
    // Mouse moves within the same value end here, without a report or a repaint.
    if (std::exchange(position, value) == value)
        return;
    if (TrackBarStyle && OnChange)
        OnChange(*this);
    update();
}

// ---------------------------------------------------------------- the keys

void TSkinSlider::keyPressEvent(QKeyEvent* event)
{
    // A hundredth and a tenth of the range, but at least 1, or short ranges couldn't be stepped
    // through: 0 to 255 gives 2 and 25, 0 to 50 gives 1 and 5.
    const int step = std::max((max - min) / 100, 1), page = std::max((max - min) / 10, 1);
    const std::pair<int, int> targets[] = { { VertSlider ? Qt::Key_Up : Qt::Key_Right, position + step },
        { VertSlider ? Qt::Key_Down : Qt::Key_Left, position - step }, { Qt::Key_PageUp, position + page },
        { Qt::Key_PageDown, position - page }, { Qt::Key_Home, min }, { Qt::Key_End, max } };
    const auto target = std::ranges::find(targets, event->key(), &std::pair<int, int>::first);
    // Keys that aren't in the table, such as arrows across the line, go on to the parent, as do
    // those with modifiers. The keypad's flag is let through because arrow keys may carry it.
    if (target == std::end(targets) || (event->modifiers() & ~Qt::KeypadModifier) || min >= max || isFixed)
        return event->ignore();
    const int old = position;
    // Targets may lie outside the range, as SetPosition clamps them. During a drag it does
    // nothing, and then no change is reported.
    SetPosition(target->second);
    if (position != old && OnChange)
        OnChange(*this);
}

// ---------------------------------------------------------------- painting

struct TSkinSlider::TPainter {
    // PaintTo gives the first three members. The others are worked out from them in the order in
    // which they are declared, so `length` has to come after the sizes that it uses.
    TSkinSlider& slider;
    TPixels& target;
    const QRect& clip;
    const int width = slider.width(), height = slider.height();
    const int frameWidth = slider.ThumbImage.Width() / 2, thumbHeight = slider.ThumbImage.Height();
    const bool upright = slider.VertSlider;
    const int length = upright ? height - thumbHeight : width - frameWidth;

    // A place on the scale, in pixels from where the value is least.
    int Offset(int value) const { return int(int64_t(length) * (value - slider.min) / (slider.max - slider.min)); }

    void Draw(const QRect& within, int x, int y, int w, int h, const TPixels& picture, int fromX, int fromY,
        TDrawMode mode) const
    {
        // Places are relative to the slider until here, where they become the panel's, like
        // `target` and `within`.
        DrawPixels(within, target, slider.x() + x, slider.y() + y, w, h, picture, fromX, fromY, mode);
    }

    void Draw(int x, int y, const TPixels& picture) const
    {
        Draw(clip, x, y, picture.Width(), picture.Height(), picture, 0, 0, slider.Transparent);
    }

    // How far a line lies from the slider's side.
    int SideOf(const TPixels& line) const
    {
        const int thickness = upright ? line.Width() : line.Height();
        const int thumb = upright ? frameWidth : thumbHeight;
        if (!slider.TrackBarStyle)
            return ((upright ? width : height) - thickness) / 2;
        return thickness < (upright ? slider.ThumbImage.Width() : thumbHeight) ? (thumb - thickness) / 2 : 0;
    }

    // A line of a certain length, repeated between its ends.
    void DrawLine(const QRect& within, const TPixels& line, int lineLength, bool withEnd) const
    {
        if (line.IsEmpty())
            return;
        const int margin1 = slider.Margin1, margin2 = slider.Margin2, side = SideOf(line);
        const int whole = upright ? line.Height() : line.Width(), between = whole - margin1 - margin2;
        const auto piece = [&](const QRect& part, int along, int from, int pieceLength) {
            if (upright)
                Draw(part, side, along, line.Width(), pieceLength, line, 0, from, slider.Transparent);
            else
                Draw(part, along, side, pieceLength, line.Height(), line, from, 0, slider.Transparent);
        };
        // A picture of 30 with margins of 5 has 20 to repeat. For a line of 75 the pieces begin at
        // 5, 25, 45 and 65, and `inner` cuts the last one at 70, where the end begins.
        const int betweenLength = lineLength - margin1 - margin2;
        const QRect inner = within
            & (upright ? QRect(slider.x(), slider.y() + margin1, width, betweenLength)
                       : QRect(slider.x() + margin1, slider.y(), betweenLength, height));
        // Without the test of `between`, margins that fill the whole picture would keep this loop
        // from ever ending.
        for (int along = margin1; between > 0 && along < lineLength - margin2; along += between)
            piece(inner, along, margin1, between);
        piece(within, 0, 0, margin1);
        if (withEnd)
            piece(within, lineLength - margin2, whole - margin2, margin2);
    }

    void DrawLitLine() const
    {
        const int litOffset = Offset(slider.litEnd.value_or(slider.position));
        if (upright) {
            // The middle of the thumb: with a height of 120, a thumb of 20 and an offset of 30, it
            // is 80. The lit line is drawn at full height and clipped from there down, so its
            // pattern doesn't shift as the value changes.
            const int top = length + thumbHeight / 2 - litOffset;
            if (top > 0)
                DrawLine(
                    clip & QRect(slider.x(), slider.y() + top, width, height - top), slider.Bar2Image, height, true);
        } else if (const int end = litOffset + slider.ThumbImage.Width() / 4; end > 0) {
            // Sideways, the line itself is made as long as the lit part, up to the middle of the
            // thumb. A very short one goes without its end, which would cover the beginning.
            DrawLine(clip, slider.Bar2Image, end, end >= slider.Margin1 + slider.Margin2 - 2);
        }
    }

    // Where marks hang or stand, beside the line `line`.
    int MarkSide(const TPixels& line) const
    {
        return slider.TrackBarStyle ? SideOf(line) : upright ? (width - frameWidth) / 2 : (height - thumbHeight) / 2;
    }

    void DrawMarks() const
    {
        // One mark above 0 is enough, so a repeat that starts at 0 and ends at 40 is drawn with
        // both marks.
        if ((slider.mark1 <= 0 && slider.mark2 <= 0) || length <= 0)
            return;
        const TPixels &first = slider.Mark1Image, &second = slider.Mark2Image, &line = slider.MarkLineImage;
        const int way = slider.MarkBottom ? 1 : -1;
        const int offset1 = Offset(slider.mark1), offset2 = Offset(slider.mark2);
        if (upright)
            Draw(MarkSide(slider.Bar2Image) + way * first.Width(), length - offset1, first);
        else
            Draw(offset1, MarkSide(slider.Bar2Image) + way * first.Height(), first);
        // The end isn't set yet, or doesn't lie after the start: the first mark stands alone.
        if (slider.mark1 >= slider.mark2)
            return;

        if (upright) {
            const int x = MarkSide(slider.Bar2Image) + way * second.Width(), y2 = height - offset2 + 5;
            Draw(x, y2, second);
            DrawMarkLine(y2 - second.Height() / 4, length - offset1 + first.Height() / 4, x + way * line.Width());
        } else {
            const int x2 = offset2 + frameWidth - 5, y = MarkSide(slider.BarImage) + way * second.Height();
            Draw(x2, y, second);
            DrawMarkLine(
                offset1 - first.Width() / 4, x2 + second.Width() / 4 + second.Width() / 2, y + way * line.Height());
        }
    }

    // From mark to mark: four pixels at each end, the rest repeated.
    void DrawMarkLine(int from, int to, int side) const
    {
        constexpr int end = 4;
        const TPixels& line = slider.MarkLineImage;
        const int whole = upright ? line.Height() : line.Width(), between = whole - 2 * end;
        // The loop below divides by this. A picture of eight pixels or fewer, or none at all,
        // gives no line.
        if (between <= 0)
            return;
        const auto piece = [&](int along, int start, int pieceLength) {
            if (upright)
                Draw(clip, side, along, line.Width(), pieceLength, line, 0, start, slider.Transparent);
            else
                Draw(clip, along, side, pieceLength, line.Height(), line, start, 0, slider.Transparent);
        };
        from += whole / 2;
        to += whole / 2;
        for (int i = 0; i < (to - from) / between; ++i)
            piece(from + end + i * between, end, between);
        // The ends are drawn last, since the repeated pieces can reach into the place of the far
        // end.
        piece(from, 0, end);
        piece(to - end, whole - end, end);
    }

    void DrawBookMarks() const
    {
        const TPixels& symbol = slider.BookMarkImage;
        if (length <= 0 || symbol.IsEmpty())
            return;
        for (const int place : slider.bookMarks) {
            if (upright)
                Draw(MarkSide(slider.Bar2Image) + symbol.Width(), length - Offset(place), symbol);
            else
                Draw(Offset(place), MarkSide(slider.BarImage) + symbol.Height(), symbol);
        }
    }

    void DrawThumb() const
    {
        if (length < 1)
            return;
        const TPixels &thumb = slider.ThumbImage, &bar = slider.BarImage;
        // Centred both ways at first; the coordinate along the line is then replaced by the place
        // of the value.
        int x = (width - frameWidth) / 2, y = (height - thumbHeight) / 2;
        if (slider.TrackBarStyle) {
            x = thumb.Width() > slider.Bar2Image.Width() ? 0 : (bar.Width() - frameWidth) / 2;
            y = bar.Height() < thumbHeight ? 0 : (bar.Height() - thumbHeight) / 2;
        }
        (upright ? y : x) = upright ? length - Offset(slider.position) : Offset(slider.position);
        // A slider that is pressed or has the focus shows the left frame, a track bar in the same
        // state the right one.
        const bool leftFrame = (slider.MouseIsDown || slider.hasFocus()) != slider.TrackBarStyle;
        // Even an opaque slider leaves out the key colour of its thumb, so that the line shows
        // around it.
        const TDrawMode mode = slider.Transparent == TDrawMode::Opaque ? TDrawMode::ColorKey : slider.Transparent;
        Draw(clip, x, y, frameWidth, thumbHeight, thumb, leftFrame ? 0 : frameWidth, 0, mode);
    }
};

void TSkinSlider::PaintTo(TPixels& target, const QRect& clip)
{
    constexpr int leastLength = 11;
    if ((VertSlider ? height() : width()) < leastLength)
        return;
    // These pictures take the colour of their bottom right pixel as the transparent one. It has to
    // be set before the first of them is drawn.
    if (TrackBarStyle && Transparent == TDrawMode::ColorKey)
        for (TPixels* picture : { &ThumbImage, &BarImage, &Bar2Image })
            if (!picture->IsEmpty())
                picture->TransparentColor = picture->GetPixel(picture->Width() - 1, picture->Height() - 1);

    const TPainter painter { *this, target, clip };
    painter.DrawLine(clip, BarImage, VertSlider ? height() : width(), true);
    // Offset divides by max - min, so nothing that uses it may be drawn for an empty range.
    if (!isEnabled() || min >= max)
        return;
    if (IsLit)
        painter.DrawLitLine();
    painter.DrawMarks();
    painter.DrawBookMarks();
    if (!isFixed)
        painter.DrawThumb();
}
