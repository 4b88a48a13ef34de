// One subtitle of a DVD, decoded from its sub-picture unit: http://dvd.sourceforge.net/dvdinfo/spu.html
#pragma once

#include "filterbase/pictures/Pixels.h"

#include <QRect>

#include <array>
#include <cstdint>
#include <span>

struct TVobSubColors {
    std::array<uint32_t, 16> Palette {}; // 0x00RRGGBB
    bool IsGuessed = false;              // the media didn't say it
    std::array<uint32_t, 4> Custom {};   // 0xAARRGGBB, in place of the unit's own choice
    bool UseCustom = false;
};

class TVobSubImage {
public:
    // False, and nothing to see, when the unit is damaged.
    bool Decode(std::span<const uint8_t> unit, const TVobSubColors& colors);

    TPixels Picture;     // 0xAARRGGBB, with a transparent edge of one pixel
    QRect Bounds;        // of the picture, inside the video's frame
    int DisplayTime = 0; // ms; 0: the unit doesn't say
    bool Forced = false;

    // Scaled into `rect`. As in all caption pictures the top byte is transparency, and colours are multiplied.
    void Draw(TPixels& target, const QRect& rect) const;

private:
    void Trim();
};
