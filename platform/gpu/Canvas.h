// platform/gpu/Canvas.h
// What is to be drawn, and the ways of drawing it. Only the screen's own thread uses a canvas.
#pragma once

#include "platform/gpu/Screen.h"

#include <array>
#include <string>
#include <vector>

struct Layer {
    QImage picture; // premultiplied, or opaque
    QRect used;     // the part of it that isn't empty
    QRect place;
    bool additive = false;
    int alpha = 255;
};

// GLSL, one after the other; an empty one failed to compile.
using ShaderChain = std::shared_ptr<const std::vector<std::string>>;

// All places are in the window's own pixels.
struct Scene {
    QSize size;
    QRect place;
    QRgb border = qRgb(0, 0, 0);
    Screen::Scaling scaling = Screen::Scaling::Bilinear;
    bool smoothLayers = true;
    std::array<Layer, Screen::layerCount> layers;
    ShaderChain shaders = std::make_shared<std::vector<std::string>>();
};

class Canvas {
public:
    virtual ~Canvas() = default;
    virtual void Draw(const Frame* frame, const Scene& scene) = 0; // out of sight; no frame: border and layers alone
    virtual void Present() = 0;                                    // what was drawn last comes to the screen
    virtual QImage Grab() = 0;                                     // what was presented last
};
