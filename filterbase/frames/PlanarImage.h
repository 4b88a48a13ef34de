// A planar picture, luma and two quarter-sized planes of colour, on which frames are changed and overlays blended.
#pragma once

#include <QRect>
#include <QString>

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <vector>

struct TPlanarImage {
    TPlanarImage(int width, int height, int extraWidth = 0, int extraHeight = 0); // black; the extra is only memory
    TPlanarImage(TPlanarImage&&) = default;
    TPlanarImage& operator=(TPlanarImage&&) = default;

    // Odd sizes occur: these are rounded up.
    int ChromaWidth() const { return (Width + 1) / 2; }
    int ChromaHeight() const { return (Height + 1) / 2; }

    // Without padding: a row of luma is Width bytes long, one of colour ChromaWidth(). Rows and planes begin at
    // multiples of 128, and behind the last row there are five more.
    int Width;
    int Height;
    uint8_t* PlaneY;
    uint8_t* PlaneU;
    uint8_t* PlaneV;

    // How much of an overlay covers what is below, 255 all. Both as long as their planes, or empty.
    std::vector<uint8_t> LumaMask;
    std::vector<uint8_t> ChromaMask;

    int VisibleWidth = 0; // set by who uses it, when the picture is narrower than its rows
    QString Name;

private:
    friend void SwapYV12ImagePlanes(TPlanarImage& a, TPlanarImage& b, bool swapY, bool swapU, bool swapV);
    struct TFree {
        void operator()(uint8_t* block) const { std::free(block); }
    };
    using TBlock = std::unique_ptr<uint8_t[], TFree>;
    static TBlock MakeBlock(int rowLength, int rows, uint8_t value);
    TBlock blockY, blockU, blockV;
};

// Whole planes of pictures of one size; others are left alone.
void CopyYV12ImagePlanes(const TPlanarImage& source, TPlanarImage& target, bool copyY, bool copyU, bool copyV);
void SwapYV12ImagePlanes(TPlanarImage& a, TPlanarImage& b, bool swapY, bool swapU, bool swapV);

// The border that a filter of 3 x 3 pixels leaves out, in a picture of which `visibleWidth` columns are shown.
void CopyYV12ImageEdges(
    const TPlanarImage& source, TPlanarImage& target, bool copyY, bool copyU, bool copyV, int visibleWidth);

// Blocks of pixels, cut to both pictures and to the smaller rectangle; one that is a single pixel wide is left out.
// Opacity 0 draws nothing.
void CopyYV12ImageRect(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to);
void BlendYV12ImageRectConst(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to, uint8_t opacity);
void BlendYV12ImageRectOwnMask(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to);
void BlendYV12ImageRect(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to, uint8_t opacity);
