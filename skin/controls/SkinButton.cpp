#include "skin/controls/SkinButton.h"

#include "skin/controls/SkinPanel.h"

#include <QMouseEvent>

#include <utility>

void TSkinButton::SetDown(bool down)
{
    if (std::exchange(isDown, down) != down)
        update();
}

void TSkinButton::SetWindowActive(bool active)
{
    if (std::exchange(isWindowActive, active) != active)
        update();
}

void TSkinButton::SetHot(bool hot)
{
    if (std::exchange(isHot, hot) != hot)
        update();
}

void TSkinButton::CheckMouse()
{
    if (isHot && !rect().contains(mapFromGlobal(QCursor::pos())))
        SetHot(false);
}

void TSkinButton::Click()
{
    if (GroupIndex > 0) {
        SetDown(!AllowAllUp || !isDown);
        if (isDown && !AllowAllUp)
            for (QObject* sibling : parent()->children())
                if (auto* other = dynamic_cast<TSkinButton*>(sibling); other && other != this)
                    if (other->GroupIndex == GroupIndex)
                        other->SetDown(false);
    }
    if (OnClick)
        OnClick(*this);
}

void TSkinButton::mousePressEvent(QMouseEvent* event)
{
    if (!OnClick) { // a mere picture: the window is dragged by it
        event->ignore();
        return;
    }
    TBaseSkinControl::mousePressEvent(event);
    if (event->button() != Qt::LeftButton)
        return;
    isHot = true;
    update();
    if (ClickInterval > 0) {
        sincePress.start();
        repeatTimer.start(ClickInterval, this);
    }
}

void TSkinButton::mouseMoveEvent(QMouseEvent* event)
{
    SetHot(rect().contains(event->position().toPoint())); // no leave event comes while the button is held
}

void TSkinButton::mouseReleaseEvent(QMouseEvent* event)
{
    const bool clicked =
        MouseIsDown && event->button() == Qt::LeftButton && rect().contains(event->position().toPoint());
    TBaseSkinControl::mouseReleaseEvent(event);
    repeatTimer.stop();
    update();
    if (clicked)
        Click(); // last: it may bring another layout
}

void TSkinButton::timerEvent(QTimerEvent*)
{
    if (sincePress.elapsed() > ClickDelay)
        Click();
}

void TSkinButton::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::EnabledChange) {
        repeatTimer.stop();
        MouseIsDown = false;
        update();
    }
}

int TSkinButton::Frame() const
{
    enum { AtRest, NotNow, MouseOver, PressedOrOn };
    if (!isEnabled() || !isWindowActive)
        return NotNow;
    if (isDown)
        return MouseIsDown ? MouseOver : PressedOrOn;
    return isHot && MouseIsDown ? PressedOrOn : isHot || MouseIsDown ? MouseOver : AtRest;
}

void TSkinButton::PaintTo(TPixels& target, const QRect& clip)
{
    if (Image.IsEmpty()) {
        target.FillRectColor(clip.x(), clip.y(), clip.width(), clip.height(), 0xFF000000);
        return;
    }
    const int frameWidth = Image.Width() / 4, left = Frame() * frameWidth;
    QPoint at = pos() + QPoint((width() - frameWidth + 1) / 2, (height() - Image.Height() + 1) / 2);
    if (isDown || (MouseIsDown && isHot))
        at += DownOffset;
    if (Transparent != TDrawMode::Opaque)
        Image.TransparentColor = Image.GetPixel(left, Image.Height() - 1);
    DrawPixels(clip, target, at.x(), at.y(), frameWidth, Image.Height(), Image, left, 0, Transparent);

    if (UsingTransRgn && !std::exchange(hasShape, true))
        setMask(CreateRegionFromDIB(QRect(0, 0, frameWidth, Image.Height()), Image, QPoint(0, 0)));
}
