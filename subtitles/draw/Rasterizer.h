// Turns letters into pixels: shadow, outline and body. Each glyph is scanned once into masks that all threads share;
// stroking a whole text as one path takes four times as long.
#pragma once

#include "subtitles/draw/CaptionPicture.h"

#include <QGlyphRun>

#include <memory>

// How the letters of a run become masks.
struct TLetterPen {
    QSizeF Scale { 1, 1 };
    double Border = 0;    // pixels on each side, round
    int Diamond = 0;      // in its place: copies at all offsets with |dx| + |dy| up to this
    bool IsSmooth = true; // else a pixel is covered or not
    std::optional<QPoint> Shadow = {};
};

struct TGlyphMasks;

class TRasterizer {
public:
    explicit TRasterizer(const QRect& clip) // what lies outside isn't drawn
        : clip(clip)
    {
    }

    // Positions are scaled by the pen and then moved to `origin`. Colours are 0xAARRGGBB, not multiplied.
    void AddGlyphs(const QGlyphRun& glyphs, QPointF origin, QRgb color, const TLetterPen& pen);
    void AddBar(const QRectF& bar, QPointF origin, QRgb color, const TLetterPen& pen); // under or through letters

    TCaptionPiece Draw(QRgb outline, QRgb shadow) const; // what was added; no outline covers a neighbour's body

private:
    struct TStamp {
        std::shared_ptr<const TGlyphMasks> Masks;
        QPoint At;
        QRgb Color;
        std::optional<QPoint> Shadow;
    };
    void Add(std::shared_ptr<const TGlyphMasks> masks, QPoint origin, QRgb color, const TLetterPen& pen);
    bool IsSeen(const QRectF& extent, const TLetterPen& pen) const;

    const QRect clip;
    std::vector<TStamp> stamps;
    QRect bounds;
};

// 0x00BBGGRR as a pixel with that opacity.
constexpr QRgb SwapRB(uint32_t color, int opacity = 255)
{
    return qRgba(int(color & 255), int(color >> 8 & 255), int(color >> 16 & 255), opacity);
}

// All four channels times `factor` / 255.
constexpr QRgb ScalePixel(QRgb pixel, uint32_t factor)
{
    uint32_t even = (pixel & 0xFF00FF) * factor + 0x800080, odd = (pixel >> 8 & 0xFF00FF) * factor + 0x800080;
    even = (even + (even >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    odd = (odd + (odd >> 8 & 0xFF00FF)) & 0xFF00FF00;
    return even | odd;
}
