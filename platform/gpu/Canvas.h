// What is to be drawn, and the ways of drawing it. Only the screen's own thread uses a canvas.
#pragma once

#include "platform/gpu/Screen.h"

#include <array>
#include <string>
#include <vector>

struct LayerPiece {
    QImage picture;          // premultiplied, or opaque
    std::vector<QRect> used; // the parts of it that aren't empty, from the top down; at least one
    QRect place;
    int alpha;

    QRect Around() const;             // all that is used, and an empty pixel more for a filter to fade into
    QRectF PlaceOf(QRect part) const; // where that part of the picture lies
};

struct Layer {
    std::vector<LayerPiece> pieces;
    bool additive = false;
};

Layer MakeLayer(std::vector<Screen::Piece> pieces, Screen::Blend blend);

// GLSL, one after the other; an empty one failed to compile.
using ShaderChain = std::shared_ptr<const std::vector<std::string>>;

// All places are in the window's own pixels.
struct Scene {
    QSize size;
    QRect place;
    QRgb border = qRgb(0, 0, 0);
    Screen::Scaling scaling = Screen::Scaling::Bilinear;
    Screen::Colors colors;
    ShaderChain shaders = std::make_shared<std::vector<std::string>>();
    bool operator==(const Scene&) const = default;
};

struct Layers {
    std::array<Layer, Screen::layerCount> all;
    bool smooth = true;
};

// The picture is drawn ahead of its time, the layers when it has come: so a new layer never costs a second scaling.
class Canvas {
public:
    virtual ~Canvas() = default;
    virtual void Draw(const Frame* frame, const Scene& scene) = 0; // out of sight; no frame: the border alone
    virtual void Present(const Layers& layers) = 0; // what was drawn last comes to the screen, with these over it
    virtual QImage Grab() = 0;                      // what was presented last
    virtual bool Runs(const std::string& /*shader*/) { return false; }
};
