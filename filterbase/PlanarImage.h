// filterbase/PlanarImage.h
// A planar picture, luma and two quarter-sized planes of colour, on which frames are changed and overlays blended.
#pragma once

#include <QRect>
#include <QString>

#include <cstdint>
#include <memory>
#include <vector>

class TFastDIB;

struct TPlanarImage {
    TPlanarImage(int width, int height); // black

    int Width; // also the luma row's length in bytes; colour rows have half
    int Height;
    uint8_t* PlaneY;
    uint8_t* PlaneU;
    uint8_t* PlaneV;
    std::vector<uint8_t> LumaMask; // opacity, 255 opaque; empty without one
    std::vector<uint8_t> ChromaMask;
    int VisibleWidth = 0; // when the picture is narrower than its rows
    QString Name;

private:
    std::shared_ptr<uint8_t[]> memory;
};
