// Outlined text as a picture: for subtitles, messages, and whatever else is written over the video. On any thread.
#pragma once

#include "subtitles/draw/CaptionLayout.h"
#include "subtitles/draw/CaptionPicture.h"

// Pieces in a box. The box is what is placed; tall letters may reach out of it.
struct TComposedCaption {
    QSize Box;
    TCaptionPicture Pieces = {};
};

// For an area of that size; see LayoutCaptionLines. `vertFactor` makes up for pixels that aren't square.
TComposedCaption MakeCaptionBitmap(
    const TStyledText& text, const TCaptionLook& look, QSize area, int usable = 0, double vertFactor = 1);

// The same as one premultiplied picture, from the box's top left corner to the last letter. Null: nothing to see.
QImage RenderCaptionText(const QString& text, const TCaptionLook& look, QSize area);

// One line with a dark outline; `at` is its top left corner.
void DrawCaptionText(QImage& picture, const QFont& font, QPoint at, const QString& text, QRgb color, int opacity = 255);
QSize MeasureTextExtent(const QFont& font, const QString& text);

// Mirrors or flips the pieces inside `box`, as TCaptionLook::Rotate says.
void RotateCaption(TCaptionPicture& pieces, const QRect& box, int rotate);
