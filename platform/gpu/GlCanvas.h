// Draws with OpenGL: where there is a card, and wherever pixel shaders are wanted.
#pragma once

#include "platform/gpu/Canvas.h"

#include <memory>

// Into the window, or into memory without one. Null: no OpenGL here, or none that is worth it: one that is only
// imitated by the processor, unless `evenSoftware`.
std::unique_ptr<Canvas> MakeGlCanvas(uint32_t window, bool evenSoftware);
