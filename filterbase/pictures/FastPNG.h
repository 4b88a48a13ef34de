// PNG files in memory. TPixels is their door.
#pragma once

#include <QByteArray>

#include <array>
#include <cstdint>

class QIODevice;
class TPixels;

class TFastPNG {
public:
    static bool IsPNG(const QByteArray& start);

    // Every colour type and depth; of 16 bits the upper 8. Samples pass through the file's gamma for a screen of
    // 2.2. Pixels of grey and palette pictures get alpha 0, others their own or 255; transparent colours are
    // ignored. A damaged file gives the rows before the damage; without any, EInvalidGraphic.
    void Load(QIODevice& stream, TPixels& picture);

private:
    enum TColorType : uint8_t { grey = 0, color = 2, indexed = 3, greyAlpha = 4, colorAlpha = 6 };

    bool ReadHeader(const QByteArray& data);
    bool ReadPalette(const QByteArray& data);
    void ReadGamma(const QByteArray& data);
    int BitsPerPixel() const;
    void MakeGreyPalette();
    void PutRow(const uint8_t* row, int count, uint32_t* pixels, uint8_t* alpha, int step) const;

    int width = 0;
    int height = 0;
    int depth = 0;
    uint8_t colorType = 0;
    bool isInterlaced = false;
    std::array<uint8_t, 256> gammaTable = {};
    std::array<uint32_t, 256> palette = {};
    bool hasPalette = false;
};
