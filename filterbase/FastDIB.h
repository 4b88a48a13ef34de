// filterbase/FastDIB.h
// The one pixel buffer of the player: 32-bit pixels 0xAARRGGBB, top row first, no padding.
#pragma once

#include <QImage>
#include <QPainter>
#include <QString>

#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <vector>

class QIODevice;

struct EInvalidGraphic : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class TFastDIB {
public:
    TFastDIB() = default;
    TFastDIB(int width, int height) { SetSize(width, height); }

    int Width() const { return width; }
    int Height() const { return height; }
    bool IsEmpty() const { return width == 0 || height == 0; }

    void SetSize(int newWidth, int newHeight); // the same size keeps the pixels, another clears them
    void Clear();

    uint32_t* Bits() { return bits.data(); }
    const uint32_t* Bits() const { return bits.data(); }
    uint32_t* GetScanLine(int y) { return bits.data() + size_t(y) * size_t(width); }
    const uint32_t* GetScanLine(int y) const { return bits.data() + size_t(y) * size_t(width); }
    uint32_t GetPixel(int x, int y) const { return GetScanLine(y)[x]; }

    // Alpha beside the pixels, as loaders found it. Blending reads the pixels' own alpha.
    std::vector<uint8_t> AlphaMask; // empty, or Width x Height
    bool HasAlphaMask() const { return !AlphaMask.empty(); }
    void ApplyAlphaMask(); // into the pixels; the top-left pixel becomes the colour key

    uint32_t TransparentColor = 0xFFFFFF00; // compared with all 32 bits

    // BMP or PNG. EInvalidGraphic when the data is damaged; another kind of data leaves the picture empty.
    void LoadFromStream(QIODevice& stream);
    void LoadFromFile(const QString& fileName);
    void SaveToStream(QIODevice& stream) const; // BMP, 24 bits
    void SaveToFile(const QString& fileName) const;

    void FillRectColor(int x, int y, int rectWidth, int rectHeight, uint32_t color);
    void Blur(int radius);

    // The same memory as a picture of Qt, for fonts and shapes. Valid until the size changes.
    QImage Image();

    // Draws with QPainter; when the canvas goes, what it drew has alpha 0 again, as layers expect of drawn pictures.
    class TCanvas;
    std::unique_ptr<TCanvas> GetCanvas();

private:
    int width = 0;
    int height = 0;
    std::vector<uint32_t> bits;
};

enum class TDrawMode { Opaque = 0, ColorKey = 1, AlphaOrColorKey = 1000, Alpha = 2000 };

// Copies a block of `source` onto `target`, cut to both pictures and to `clip` (right and bottom exclusive).
void DrawFastDIB(const QRect& clip, TFastDIB& target, int x, int y, int width, int height, const TFastDIB& source,
    int sourceX, int sourceY, TDrawMode mode);
