// How the text of one slot is drawn and where it stands. A value: who draws takes a copy, and may change it.
// Colours are 0x00BBGGRR; transparencies go from 0 (opaque) to 255.
#pragma once

#include <QString>

#include <cstdint>

struct TCaptionLook {
    enum TAlign { Left, Centre, Right };                      // in vertical writing: top, middle, bottom
    enum TPosition { Top, Middle, Bottom };                   // in vertical writing: left, middle, right
    enum TScreenPos { OnPanel, OnPicture, OutsideOfPicture }; // whose edge counts
    enum TRotate { Mirrored = 1, Flipped = 2 };

    // Letters.
    QString FontName, SubFontName; // the second is for characters that a Korean face lacks
    int LineNum = 45;              // so many narrow characters fill a line; 0: `FontSize` holds
    int FontSize = 14;             // points
    bool Bold = true, Italic = false, Underline = false;
    int ScaleX = 100, ScaleY = 100;
    int ChWidth = 0, ChHeight = 5; // pixels between characters, and between lines
    bool UseStyles = true;         // those that the text brings

    // Paint.
    uint32_t PrimColor = 0xFFFFFF, OutlineColor = 0, ShadowColor = 0, BakColor = 0;
    int PrimTrans = 0, OutlineTrans = 0, ShadowTrans = 100, BakTrans = 128;
    bool Outline = true, Shadow = true, Bkgnd = false;
    int OutlineDepth = 10, ShadowDepth = 5;
    int Rotate = 0;

    // Without the rasteriser letters have hard edges, or are drawn larger and shrunk.
    bool UseRasterizer = true;
    int Oversampling = 2;
    bool BoldOutline = false, AdvOutline = false;

    // Lines.
    int Align = Centre;
    bool Vertical = false;
    bool TagIgnore = false; // the text's own breaks are blanks
    bool BreakWord = true;  // long lines break between words, near their middle
    bool ParaAlign = true;  // lines at the left or right are one block in the centre
    bool AutoParaAlign = true;
    bool OneTwoLine = false;

    // Place. Margins are percent and pixels.
    int Position = Bottom;
    int ScreenPos = OnPanel;
    int Percent = 2, TBPixel = 0;
    int LRPercent = 2, LRPixel = 0;
    bool LimitFrame = false; // no wider than the video
    bool IdxSubPos = false;  // pictures stand where text would, not at their own place

    bool operator==(const TCaptionLook&) const = default;
};
