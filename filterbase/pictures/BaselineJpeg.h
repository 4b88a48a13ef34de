// A small JPEG encoder that needs no library. TJpegEncoder turns to it when the library fails.
#pragma once

#include <QByteArray>

#include <cstdint>

// Pixels of TPixels, at most 65535 a side. Quality 0 is the finest, 100 the standard's own tables, 255 the coarsest.
// Every pixel keeps its own colour.
QByteArray EncodeBaselineJpeg(const uint32_t* pixels, int width, int height, uint8_t quality);
