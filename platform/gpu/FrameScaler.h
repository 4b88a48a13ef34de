// Turns decoded pictures of any format into pixels of a picture in memory, scaled to their place.
#pragma once

#include "platform/gpu/Screen.h"

struct SwsContext;

// How the values of a frame are to be read, with nothing left unspecified.
struct FrameColors {
    AVPixelFormat format; // never one of the formats that only say "full range"
    AVColorSpace matrix;
    bool fullRange;
};
FrameColors ColorsOf(const Frame& frame);

// Where the chroma samples of a picture lie, in 256ths of a pixel; -513: at every pixel, or nobody knows.
QPoint ChromaPosition(AVChromaLocation location, AVPixelFormat format);

double CubicSharpness(Screen::Scaling scaling); // -A of the cubic curve

// A picture that a scaler may draw into: it works in whole vectors, so it writes past the end of a row, and of the
// last.
QImage PictureForScaler(QSize size);
constexpr size_t scalerSlack = 256; // bytes after the last row

class FrameScaler {
public:
    FrameScaler() = default;
    ~FrameScaler();
    FrameScaler(const FrameScaler&) = delete;

    // The place may reach beyond the picture. Right of it, one column may be overwritten. False: no way to read this
    // format.
    bool Draw(const Frame& frame, QRect place, Screen::Scaling scaling, QImage& to);

private:
    bool Prepare(const Frame& frame, QSize from, QSize to, Screen::Scaling scaling);
    void ScaleInSteps(const uint8_t* const source[4], const int sourcePitch[4], int rows, uint8_t* pixels, int pitch);

    struct Setting {
        int format, matrix, range, chroma;
        QSize from, to;
        Screen::Scaling scaling;
        bool operator==(const Setting&) const = default;
    };
    Setting setting {};
    SwsContext* context = nullptr;
    bool isInSteps = false;      // the context gives 4:2:2 in `planes`, still to be made into pixels
    std::vector<uint8_t> planes; // luma, then both of chroma
    QImage scratch;              // where a part of the picture lies before it is cut to the visible
};
