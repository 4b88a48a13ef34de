// The one pixel buffer of the player: 32-bit pixels 0xAARRGGBB, top row first, no padding.
#pragma once

#include "filterbase/pictures/ClearedMemory.h"

#include <QImage>
#include <QPainter>
#include <QRect>
#include <QString>

#include <cstdint>
#include <span>
#include <stdexcept>
#include <vector>

class QIODevice;

struct EInvalidGraphic : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class TPixels {
public:
    TPixels() = default;
    TPixels(int newWidth, int newHeight) { SetSize(newWidth, newHeight); }

    int Width() const { return width; }
    int Height() const { return height; }
    bool IsEmpty() const { return width == 0 || height == 0; }

    void SetSize(int newWidth, int newHeight); // the same size keeps the pixels, another clears them
    void Clear();

    // BMP or PNG. EInvalidGraphic when the data is damaged; another kind of data leaves the picture empty,
    // and none at all leaves it as it was. A file that can't be opened throws EInvalidGraphic too.
    void LoadFromStream(QIODevice& stream);
    void LoadFromFile(const QString& fileName);
    void LoadFromImage(const QImage& image);
    void LoadFromBits24(std::span<const uint8_t> rows); // bottom row first, padded to 4 bytes; the size is set before

    void SaveToStream(QIODevice& stream) const;     // BMP, 24 bits; nothing for an empty picture
    void SaveToFile(const QString& fileName) const; // EInvalidGraphic when it can't be written

    // No bounds are checked here.
    uint32_t* Bits() { return bits.data(); }
    const uint32_t* Bits() const { return bits.data(); }
    uint32_t* GetScanLine(int y) { return bits.data() + size_t(y) * size_t(width); }
    const uint32_t* GetScanLine(int y) const { return bits.data() + size_t(y) * size_t(width); }
    uint32_t GetPixel(int x, int y) const { return GetScanLine(y)[x]; }

    // Alpha beside the pixels, as a 32-bit BMP or a PNG brought it. Blending reads the pixels' own alpha.
    std::vector<uint8_t> AlphaMask; // empty, or Width x Height
    bool HasAlphaMask() const { return !AlphaMask.empty(); }
    void ApplyAlphaMask(); // into the pixels; the top-left pixel becomes the colour key

    uint32_t TransparentColor = 0xFFFFFF00; // compared with all 32 bits; a loaded BMP sets its top-left pixel

    void FillRectColor(int x, int y, int rectWidth, int rectHeight, uint32_t color); // cut to the picture
    void Blur(int radius);                                                           // a box; alpha becomes 0

    // The same memory as a picture of Qt, without a copy; valid until the size changes. RGB32 shows every pixel
    // as opaque, ARGB32 uses its alpha. Draw on the returned picture itself: Qt copies when a second one exists.
    QImage Image(QImage::Format format = QImage::Format_RGB32);
    const QImage Image(QImage::Format format = QImage::Format_RGB32) const;

    // Draws text and shapes: picture.GetCanvas().drawText(...), or keep it for several calls. When it goes,
    // the pixels that it drew have alpha 0, as layers expect of drawn pictures, and the others their old alpha.
    class TCanvas;
    TCanvas GetCanvas();

private:
    int width = 0;
    int height = 0;
    std::vector<uint32_t, TClearedMemory<uint32_t>> bits;
};

class TPixels::TCanvas : public QPainter {
public:
    explicit TCanvas(TPixels& target);
    ~TCanvas();
    Q_DISABLE_COPY_MOVE(TCanvas)

private:
    TPixels& picture;
    QImage image;
    std::vector<uint8_t> oldAlpha;
};

inline TPixels::TCanvas TPixels::GetCanvas() { return TCanvas(*this); }

enum class TDrawMode {
    Opaque = 0,
    ColorKey = 1,           // and every other number
    AlphaOrColorKey = 1000, // alpha if the source has a mask
    Alpha = 2000,
};

// Copies a block of `source` onto `target`, cut to both pictures and to `clip`.
void DrawPixels(const QRect& clip, TPixels& target, int x, int y, int width, int height, const TPixels& source,
    int sourceX, int sourceY, TDrawMode mode);
