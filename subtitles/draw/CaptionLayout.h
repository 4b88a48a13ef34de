// Breaks a caption into lines or columns, and says where its glyphs stand. Lines are shaped whole, so joined scripts
// stay joined and those that run from the right stand in their order. A layout belongs to the thread that made it.
#pragma once

#include "subtitles/CaptionStyle.h"
#include "subtitles/draw/CaptionLook.h"

#include <QFont>
#include <QGlyphRun>

struct TStyledText {
    QString Text;                  // lines end at a carriage return
    TCaptionStyleList Styles = {}; // fewer than characters: the text is plain

    bool operator==(const TStyledText&) const = default;
};

// One line, or one column.
struct TLaidOutLine {
    QString Text;
    int Width = 0;
    bool HasRuby = false;
    int Indent = 0;
    QPoint At = {}; // its top left corner
};

// Glyphs of one colour.
struct TCaptionRun {
    QList<QGlyphRun> Glyphs;
    std::vector<QRectF> Bars; // underline and strike-out
    QPointF Origin;           // on the baseline; glyphs and bars count from here, before they are scaled
    uint32_t Color = 0;
    bool IsRuby = false;
};

struct TCaptionLayout {
    QSize Box; // as wide as the area, or for columns as high
    int FontSize = 0;
    QSizeF Scale { 1, 1 };
    int EmWidth = 0, LineHeight = 0; // outline and shadow go by these
    std::vector<TLaidOutLine> Lines;
    std::vector<TCaptionRun> Runs;
};

// `usable` is the length that lines may take before margins, in the middle of the area; 0: all of it.
TCaptionLayout LayoutCaptionLines(const TStyledText& text, const TCaptionLook& look, QSize area, int usable = 0);
TCaptionLayout LayoutCaptionColumns(const TStyledText& text, const TCaptionLook& look, QSize area, int usable = 0);

// Points are 96 to the inch on every screen. A face that isn't there becomes the player's own.
QFont CaptionFont(const QString& face, int points, bool isBold = true);
