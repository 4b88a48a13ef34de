#include "tests/filterbase/Tools.h"

#include "platform/text/Files.h"

#include <QTemporaryDir>

namespace {

TPixels Numbered(int width, int height, uint32_t first)
{
    TPixels picture(width, height);
    for (int i = 0; i < width * height; i++)
        picture.Bits()[i] = first + uint32_t(i);
    return picture;
}

constexpr QRect everywhere(0, 0, 1000, 1000);

} // namespace

TEST(Pixels, AnotherSizeClearsThePixels)
{
    TPixels picture = Numbered(3, 2, 1);
    picture.AlphaMask.resize(6);
    picture.SetSize(3, 2);
    EXPECT_EQ(picture.GetPixel(2, 1), 6u);
    EXPECT_TRUE(picture.HasAlphaMask());
    picture.SetSize(2, 3);
    EXPECT_EQ(picture.GetPixel(1, 2), 0u);
    EXPECT_FALSE(picture.HasAlphaMask());
}

TEST(Pixels, DrawsOnlyWhatLiesInBothPicturesAndTheClip)
{
    const struct {
        const char* what;
        QRect clip;
        int x, y, width, height, sourceX, sourceY;
    } cases[] = {
        { "whole", everywhere, 1, 1, 4, 3, 0, 0 },
        { "left of and above the target", everywhere, -2, -1, 4, 3, 0, 0 },
        { "left of and above the source", everywhere, 0, 0, 4, 3, -2, -1 },
        { "past both ends", everywhere, 4, 4, 400, 300, 2, 0 },
        { "clipped", { 2, 1, 2, 1 }, 0, 0, 4, 3, 0, 0 },
        { "clip beyond the target", { -5, -5, 7, 7 }, 0, 0, 4, 3, 0, 0 },
        { "outside", everywhere, 6, 0, 4, 3, 0, 0 },
        { "at the edge of numbers", everywhere, INT32_MIN, 0, INT32_MAX, 3, INT32_MIN, 0 },
    };
    const TPixels source = Numbered(4, 3, 100);
    for (const auto& c : cases) {
        TPixels target(6, 5);
        DrawPixels(c.clip, target, c.x, c.y, c.width, c.height, source, c.sourceX, c.sourceY, TDrawMode::Opaque);
        for (int y = 0; y < 5; y++)
            for (int x = 0; x < 6; x++) {
                const int64_t column = int64_t(x) - c.x, row = int64_t(y) - c.y;
                const int64_t fromX = column + c.sourceX, fromY = row + c.sourceY;
                const bool isDrawn = c.clip.contains(x, y) && column >= 0 && column < c.width && row >= 0
                    && row < c.height && fromX >= 0 && fromX < 4 && fromY >= 0 && fromY < 3;
                ASSERT_EQ(target.GetPixel(x, y), isDrawn ? 100 + fromY * 4 + fromX : 0) << c.what << x << "," << y;
            }
    }
}

TEST(Pixels, BlendsByAlphaOrByKey)
{
    const uint32_t below = 0xFF204060;
    const struct {
        TDrawMode mode;
        bool hasMask;
        uint32_t source, expected;
    } cases[] = {
        { TDrawMode::Opaque, false, 0x00112233, 0x00112233 },
        { TDrawMode::Alpha, false, 0x00112233, below },
        { TDrawMode::Alpha, false, 0xFF112233, 0xFF112233 },
        { TDrawMode::Alpha, false, 0x80FF00FF, 0xC09020B0 },
        { TDrawMode::AlphaOrColorKey, true, 0x00112233, below },
        { TDrawMode::AlphaOrColorKey, false, 0x00112233, 0x00112233 },
        { TDrawMode::AlphaOrColorKey, false, 0xFFFFFF00, below },
        { TDrawMode::ColorKey, false, 0xFFFFFF00, below },
        { TDrawMode::ColorKey, false, 0x00FFFF00, 0x00FFFF00 },
        { TDrawMode(7), false, 0xFFFFFF00, below },
    };
    for (const auto& c : cases) {
        TPixels source(11, 1), target(11, 1);
        source.FillRectColor(0, 0, 11, 1, c.source);
        target.FillRectColor(0, 0, 11, 1, below);
        source.AlphaMask.resize(c.hasMask ? 11 : 0);
        DrawPixels(everywhere, target, 0, 0, 11, 1, source, 0, 0, c.mode);
        EXPECT_EQ(target.GetPixel(0, 0), c.expected) << std::hex << c.source;
        EXPECT_EQ(target.GetPixel(10, 0), c.expected) << std::hex << c.source;
    }
}

TEST(Pixels, LongRowsBlendLikeSinglePixels)
{
    constexpr int width = 333;
    TPixels source(width, 1), row(width, 1);
    std::memcpy(source.Bits(), Noise(width * 4).data(), width * 4);
    std::memcpy(row.Bits(), Noise(width * 4, 2).data(), width * 4);
    source.FillRectColor(60, 0, 140, 1, 0x00FFFFFF); // a hole, with one pixel in it
    source.Bits()[150] = 0x80102030;
    TPixels pixels = row;
    DrawPixels(everywhere, row, 0, 0, width, 1, source, 0, 0, TDrawMode::Alpha);
    for (int x = 0; x < width; x++) {
        DrawPixels(everywhere, pixels, x, 0, 1, 1, source, x, 0, TDrawMode::Alpha);
        ASSERT_EQ(row.GetPixel(x, 0), pixels.GetPixel(x, 0)) << x;
    }
}

TEST(Pixels, FillsWhatLiesInside)
{
    TPixels picture(4, 3);
    picture.FillRectColor(-2, 1, 4, 100, 7);
    picture.FillRectColor(4, 0, 2, 2, 9);
    const std::vector<uint32_t> expected = { 0, 0, 0, 0, 7, 7, 0, 0, 7, 7, 0, 0 };
    EXPECT_EQ(std::vector<uint32_t>(picture.Bits(), picture.Bits() + 12), expected);
}

TEST(Pixels, BlurIsTheMeanOfABox)
{
    for (const int radius : { 1, -3, 40 }) {
        TPixels picture(23, 17);
        const QByteArray noise = Noise(23 * 17 * 4);
        std::memcpy(picture.Bits(), noise.data(), size_t(noise.size()));
        const TPixels source = picture;
        picture.Blur(radius);
        const int reach = std::abs(radius);
        for (int y = 0; y < 17; y++)
            for (int x = 0; x < 23; x++) {
                uint32_t sums[3] = {}, count = 0;
                for (int v = std::max(0, y - reach); v <= std::min(16, y + reach); v++)
                    for (int u = std::max(0, x - reach); u <= std::min(22, x + reach); u++, count++)
                        for (int i = 0; i < 3; i++)
                            sums[i] += source.GetPixel(u, v) >> i * 8 & 255;
                const uint32_t mean = sums[0] / count | sums[1] / count << 8 | sums[2] / count << 16;
                ASSERT_EQ(picture.GetPixel(x, y), mean) << x << "," << y;
            }
    }
}

TEST(Pixels, DrawnPixelsLoseTheirAlphaAndOthersKeepIt)
{
    TPixels picture(40, 20);
    picture.FillRectColor(0, 0, 40, 20, 0xFF000000);
    {
        auto canvas = picture.GetCanvas();
        canvas.fillRect(2, 2, 5, 5, Qt::black);
        canvas.setRenderHint(QPainter::Antialiasing);
        canvas.setPen(Qt::red);
        canvas.drawLine(10, 3, 30, 17);
    }
    EXPECT_EQ(picture.GetPixel(3, 3), 0u);
    EXPECT_EQ(picture.GetPixel(39, 0), 0xFF000000);
    int drawn = 0;
    for (int i = 0; i < 800; i++) {
        const uint32_t pixel = picture.Bits()[i];
        EXPECT_EQ(pixel >> 24, (pixel & 0xFFFFFF) || pixel == 0 ? 0u : 255u);
        drawn += (pixel & 0xFF0000) != 0;
    }
    EXPECT_GT(drawn, 20);
}

TEST(Pixels, FilesComeBack)
{
    QTemporaryDir folder;
    const QString name = folder.filePath(QString::fromUtf8("그림.bmp"));
    const TPixels picture = Numbered(5, 4, 0x010203);
    picture.SaveToFile(name);
    TPixels loaded;
    loaded.LoadFromFile(name);
    EXPECT_EQ(Colors(loaded), Colors(picture));
    EXPECT_THROW(loaded.LoadFromFile(folder.filePath("missing.png")), EInvalidGraphic);
    EXPECT_THROW(picture.SaveToFile(folder.filePath("no/folder.bmp")), EInvalidGraphic);

    ASSERT_TRUE(WriteFile(name, "neither one nor the other"));
    loaded.LoadFromFile(name);
    EXPECT_TRUE(loaded.IsEmpty());
}
