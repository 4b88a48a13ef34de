// Masks for overlays, made from the pictures that are laid over a frame, and changes of a picture's own alpha. Only
// what other people's modules draw needs them: a colour key today, and the rest for pictures that bring their alpha.
// The player's own layers are premultiplied from the start.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class TPixels;

using TMask = std::vector<uint8_t>; // top row first; 0 lets the frame show, 255 covers it

constexpr int topLeftColor = -1;

// 0 where red, green and blue equal the key.
TMask MakeColorKeyMaskFromDIB(const TPixels& picture, int key = topLeftColor);

// The same for raw pixels of 2, 3 or 4 bytes, bottom row first and without padding; the first one is the key.
TMask MakeColorKeyMask(std::span<const uint8_t> pixels, int width, int height, int bytesPerPixel);

// For pictures whose alpha means transparency: 255 minus alpha.
TMask MakeMaskFromDIBAlpha(const TPixels& picture);

// The mask of the colour planes. With `smooth` the mask of the luma plane is blurred afterwards.
TMask DownsampleMask2x2(TMask& lumaMask, int width, int height, bool smooth);

// The next four take the pixel at the top left as the key, all 32 bits of it, or change every alpha alike.
void SetDIBAlphaFromColorKey(TPixels& picture, int opacity); // keyed pixels: black with 255; others: 255 − opacity
void SetDIBAlphaFromColorKeySmooth(TPixels& picture, int opacity); // rises and falls over some pixels at edges
void ScaleDIBAlpha(TPixels& picture, int level);       // 255 − (255 − alpha) · level / 256; from 255 on nothing
void InvertScaleDIBAlpha(TPixels& picture, int level); // (255 − alpha) · level / 256
