// Where a film lies in the transform's output: turned, resized, and with its margins added or cut.
#pragma once

#include <QRect>

// One of the eight ways in which a picture can lie. Rows and columns are exchanged first.
struct TOrientation {
    bool Transposed = false;
    bool Mirrored = false; // left and right
    bool Flipped = false;  // top and bottom

    static TOrientation OfRotateImage(int mode);
    TOrientation Then(TOrientation next) const;
    QSize Turn(QSize size) const { return Transposed ? size.transposed() : size; }
    bool operator==(const TOrientation&) const = default;
};

// The settings that decide it, as TTransformOptions describes them.
struct TGeometrySettings {
    TOrientation Orientation = {};

    int LeftSpace = 0, RightSpace = 0;
    int TopSpace = 0, BottomSpace = 0; // percent
    int TopSpacePix = 0, BottomSpacePix = 0;
    int VideoMarginPos = 50;
    double ExtendShape = 0; // width by height; 0: none
    bool ExtendCuts = false;

    enum TResizing { IfSmall, Always, Never };
    TResizing Resizing = Never;
    QSize SmallBelow = {};
    bool SmallNeedsBoth = false;
    int NewSizeMode = 0;
    QSize NewSize = {};
    bool WidthOnly = false;
    int NewSizeMul = 1000;
    double NewShape = 1;
    bool KeepsShape = true;
};

struct TGeometry {
    TOrientation Orientation;
    QSize Input; // as it is turned
    QSize Output;
    QSize Aspect; // of the whole output
    QRect Video;  // in the output; it may reach over the edges
    bool Resizes = false;

    bool ChangesNothing() const;
    double PixelShape() const; // how much wider than high a pixel of the output is shown
    bool operator==(const TGeometry&) const = default;
};

// `size` and `aspect` are those of the picture as it is stored; neither is empty.
TGeometry PlanGeometry(QSize size, QSize aspect, const TGeometrySettings& settings);
