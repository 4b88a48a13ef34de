/*
 * Holds the texts, pictures and controls shown over the film and hands them out as one scene per
 * frame. Setters prepare their pictures first and then swap them in through Change, which holds
 * the lock briefly and reports the change after releasing it. NextFrame is what moves time on:
 * each call ages the texts and steps the fading of the controls.
 */
#include "video/transform/Overlays.h"

#include "core/texts/SharedTexts.h"

#include <cmath>

namespace {

constexpr int fadeStep = 30;
constexpr int framesFadingIn = 9, framesHeld = 21, framesFadingOut = 8;
constexpr int framesOfText = framesFadingIn + framesHeld + framesFadingOut;
constexpr int hoverMargin = 10;

int OpacityAtAge(int age)
{
    // Ages 0 to 8 rise from 0 to 240, ages 9 to 29 stay at 255, and ages 30 to 37 fall from 225 to
    // 15.
    const int sinceHeld = age - (framesFadingIn + framesHeld - 1);
    return age < framesFadingIn ? age * fadeStep : 255 - std::max(sinceHeld, 0) * fadeStep;
}

} // namespace

TOverlays::TOverlays(std::function<void()> changed)
    : changed(std::move(changed))
{
}

void TOverlays::Change(const std::function<void()>& change)
{
    {
        std::lock_guard hold(lock);
        // Runs under a mutex that isn't recursive, so `change` must not call the public methods
        // here.
        change();
    }
    // Called after the lock is released, so that the listener may ask for the size or the next
    // frame.
    changed();
}

QSize TOverlays::Size() const
{
    std::lock_guard hold(lock);
    return size;
}

double TOverlays::PixelShape() const
{
    std::lock_guard hold(lock);
    return pixelShape;
}

void TOverlays::SetSize(QSize newSize, double newPixelShape)
{
    std::lock_guard hold(lock);
    pixelShape = newPixelShape;
    // The info pieces carry places for the old size, so they go until new ones are set.
    if (std::exchange(size, newSize) != newSize)
        info.clear();
    controls.SetSize(size);
}

void TOverlays::SetLook(const TOsdLook& newLook)
{
    std::lock_guard hold(lock);
    look = newLook;
}

// Texts are written outside the lock, for which the film waits.
TOverlays::TRoom TOverlays::RoomForText() const
{
    std::lock_guard hold(lock);
    // 720 columns shown 1.4222 times as wide as high make a width of 1024.
    return { int(std::lround(size.width() * pixelShape)), pixelShape, look };
}

void TOverlays::DrawOsdText(QPoint at, const QString& text, QColor color)
{
    const auto [width, shape, how] = RoomForText();
    // The width is negative until SetSize has been called, and no text can be laid out then.
    if (text.isEmpty() || width <= 0)
        return;
    const int fontSize = width < 400 ? ChooseOsdFontSize(width, how.LettersAcross, how.FontName, true)
                                     : std::max(FontSizeForCount(width, how.LettersAcross, how.FontName, true), 7);
    const QFont font = OverlayFont(how.FontName, fontSize, true);
    // The start counts for at most half the width, which leaves the text at least the other half
    // to wrap in.
    const int before = std::clamp(int(at.x() * shape), 0, width / 2);
    const QImage picture = OutlinedText(text, font, color, how.Outline, shape, width - before);
    Change([&] { texts.push_back({ picture, at }); });
}

void TOverlays::ClearOsdTexts()
{
    Change([&] { texts.clear(); });
}

void TOverlays::SetHoverText(const QString& text, QColor color)
{
    // The lock lasts only to the end of this statement; RoomForText below takes it again and would
    // otherwise deadlock.
    if (std::lock_guard hold(lock); std::exchange(hoverText, text) == text)
        return;
    const auto [width, shape, how] = RoomForText();
    QImage picture;
    if (const QString family = Texts::DefaultMessageFontName; !text.isEmpty()) {
        const int fontSize = ChooseOsdFontSize(width * 3 / 2, how.LettersAcross, family, true);
        picture = OutlinedText(text, OverlayFont(family, fontSize, true), color, how.Outline, shape);
    }
    // For an empty text the picture is still null here, which removes the old one.
    Change([&] { hoverPicture = picture; });
}

// Nobody shows one yet: it is for a folder browser inside the picture. Today's is a window over it.
void TOverlays::SetPanelImage(const QImage& picture, int opacity, std::optional<QRgb> transparent)
{
    const QImage shown = transparent ? KeyedPicture(picture, transparent) : picture;
    Change([&] { panelImage = { shown, {}, opacity }; });
}

void TOverlays::SetInfoPicture(TCaptionPicture pieces)
{
    Change([&] { info = std::move(pieces); });
}

TOverlayScene TOverlays::NextFrame(int controlOpacity)
{
    std::lock_guard hold(lock);
    TOverlayScene scene;
    scene.Info = info;
    if (!panelImage.Image.isNull()) {
        const QSize rest = size - panelImage.Image.size();
        scene.PanelImage = { { panelImage.Image, { rest.width() / 2, rest.height() / 2 }, panelImage.Opacity } };
    }
    // Done before the texts are drawn, so a text whose last step was shown is gone from this
    // frame.
    std::erase_if(texts, [](const TText& text) { return text.Age >= framesOfText; });
    // Newest first, so that older texts are drawn over newer ones.
    for (auto text = texts.rbegin(); text != texts.rend(); ++text) {
        const int y = std::min(text->At.y(), size.height() - text->Picture.height());
        // The age advances even at opacity 0, which is how a new text gets past its first frame.
        if (const int opacity = OpacityAtAge(text->Age++); opacity > 0)
            scene.Texts.push_back({ text->Picture, { text->At.x(), y }, opacity });
    }
    scene.Controls = controls.NextFrame(controlOpacity);
    if (!hoverPicture.isNull()) { // above the panel, whose buttons it explains
        const int y = size.height() - hoverPicture.height() - hoverMargin - controls.CoveredBelow();
        scene.Controls.push_back({ hoverPicture, { hoverMargin, y } });
    }
    return scene;
}

bool TOverlays::IsMoving() const
{
    std::lock_guard hold(lock);
    // Finished texts still count until NextFrame drops them, which brings about the one frame that
    // clears them from the picture.
    return !texts.empty() || controls.IsMoving();
}
