#include "filterbase/frames/PlanarImage.h"

#include "filterbase/frames/PlaneRows.h"
#include "filterbase/frames/SimpleResize.h"
#include "filterbase/pictures/PictureMasks.h"
#include "tests/filterbase/Tools.h"

namespace {

TPlanarImage Filled(int width, int height, uint8_t value)
{
    TPlanarImage image(width, height);
    std::fill_n(image.PlaneY, width * height, value);
    for (uint8_t* plane : { image.PlaneU, image.PlaneV })
        std::fill_n(plane, image.ChromaWidth() * image.ChromaHeight(), value);
    return image;
}

TPlanarImage Noisy(int width, int height)
{
    TPlanarImage image(width, height);
    memcpy(image.PlaneY, Noise(width * height).data(), size_t(width * height));
    const int chroma = image.ChromaWidth() * image.ChromaHeight();
    memcpy(image.PlaneU, Noise(chroma, 2).data(), size_t(chroma));
    memcpy(image.PlaneV, Noise(chroma, 3).data(), size_t(chroma));
    return image;
}

} // namespace

TEST(PlanarImage, NewOnesAreBlackAndAligned)
{
    const TPlanarImage image(9, 7);
    EXPECT_EQ(image.PlaneY[62], 0);
    EXPECT_EQ(image.PlaneU[5 * 4 - 1], 128);
    EXPECT_EQ(uintptr_t(image.PlaneY) % 128, 0u);
    EXPECT_EQ(uintptr_t(image.PlaneV) % 128, 0u);
}

TEST(PlanarImage, BlocksAreCutToBothPictures)
{
    const TPlanarImage source = Noisy(20, 12);
    const struct {
        const char* what;
        QRect from, to;
        QRect drawn;   // of the target
        QPoint origin; // where the drawn part begins in the source
    } cases[] = {
        { "left of the target", { 0, 0, 20, 12 }, { -10, 0, 20, 12 }, { 0, 0, 10, 12 }, { 10, 0 } },
        { "above the source", { 0, -4, 8, 8 }, { 2, 2, 8, 8 }, { 2, 6, 8, 4 }, { 0, 0 } },
        { "past the end of the source", { 16, 8, 90, 90 }, { 0, 0, 90, 90 }, { 0, 0, 4, 4 }, { 16, 8 } },
        { "past the end of the target", { 0, 0, 20, 12 }, { 24, 10, 20, 12 }, { 24, 10, 6, 6 }, { 0, 0 } },
        { "the smaller rectangle", { 0, 0, 20, 12 }, { 2, 2, 4, 90 }, { 2, 2, 4, 12 }, { 0, 0 } },
        { "one pixel wide", { 0, 0, 1, 12 }, { 0, 0, 1, 12 }, {}, {} },
        { "outside", { 30, 0, 20, 12 }, { 0, 0, 20, 12 }, {}, {} },
    };
    for (const auto& c : cases) {
        TPlanarImage target = Filled(30, 16, 1);
        CopyYV12ImageRect(source, target, c.from, c.to);
        for (int y = 0; y < 16; y++)
            for (int x = 0; x < 30; x++) {
                const bool isDrawn = c.drawn.contains(x, y);
                const int fromX = x - c.drawn.x() + c.origin.x(), fromY = y - c.drawn.y() + c.origin.y();
                ASSERT_EQ(target.PlaneY[y * 30 + x], isDrawn ? source.PlaneY[fromY * 20 + fromX] : 1)
                    << c.what << x << "," << y;
                ASSERT_EQ(target.PlaneV[y / 2 * 15 + x / 2], isDrawn ? source.PlaneV[fromY / 2 * 10 + fromX / 2] : 1)
                    << c.what << x << "," << y;
            }
    }
}

TEST(PlanarImage, BlendsByOpacityAndMask)
{
    const struct {
        const char* what;
        int mask; // -1: none
        uint8_t opacity, expected;
    } cases[] = {
        { "nothing", -1, 0, 100 },
        { "half", -1, 128, 149 },
        { "all", -1, 255, 200 },
        { "masked away", 0, 255, 100 },
        { "half masked", 128, 255, 149 },
        { "half masked, fainter", 255, 128, 149 },
        { "uncovered", 255, 255, 200 },
        { "masked, nothing", 255, 0, 100 },
    };
    const QRect all(0, 0, 37, 5);
    for (const auto& c : cases) {
        TPlanarImage overlay = Filled(37, 5, 200), frame = Filled(37, 5, 100);
        if (c.mask >= 0) {
            overlay.LumaMask.assign(37 * 5, uint8_t(c.mask));
            overlay.ChromaMask.assign(19 * 3, uint8_t(c.mask));
        }
        BlendYV12ImageRect(overlay, frame, all, all, c.opacity);
        EXPECT_EQ(frame.PlaneY[0], c.expected) << c.what;
        EXPECT_EQ(frame.PlaneY[37 * 5 - 1], c.expected) << c.what;
        EXPECT_EQ(frame.PlaneU[19 * 3 - 1], c.expected) << c.what;
    }
}

TEST(PlanarImage, SwappedPlanesOutliveTheirFirstOwner)
{
    TPlanarImage image = Filled(8, 8, 1);
    {
        TPlanarImage other = Filled(8, 8, 2);
        SwapYV12ImagePlanes(image, other, true, false, true);
        EXPECT_EQ(other.PlaneY[5], 1);
    }
    EXPECT_EQ(image.PlaneY[63], 2);
    EXPECT_EQ(image.PlaneU[15], 1);
    EXPECT_EQ(image.PlaneV[15], 2);
}

TEST(PlanarImage, EdgesComeFromTheUnfilteredPicture)
{
    const TPlanarImage before = Filled(12, 10, 1);
    TPlanarImage filtered = Filled(12, 10, 9);
    CopyYV12ImageEdges(before, filtered, true, true, false, 10);
    for (int y = 0; y < 10; y++)
        for (int x = 0; x < 12; x++) {
            const bool isEdge = y == 0 || y == 8 || (y < 8 && (x == 8 || x == 9));
            ASSERT_EQ(filtered.PlaneY[y * 12 + x], isEdge ? 1 : 9) << x << "," << y;
        }
    for (int y = 0; y < 5; y++)
        for (int x = 0; x < 6; x++)
            ASSERT_EQ(filtered.PlaneU[y * 6 + x], y == 0 || y == 4 || (y < 3 && x == 4) ? 1 : 9) << x << "," << y;
    EXPECT_EQ(filtered.PlaneV[0], 9);
}

TEST(PictureMasks, ComeFromKeysAndAlpha)
{
    TPixels picture(3, 2);
    const uint32_t pixels[] = { 0xFFFF00FF, 0x00FF00FF, 0x80102030, 0x00FF00FE, 0xFFFF00FF, 0x01000000 };
    std::copy(pixels, pixels + 6, picture.Bits());
    EXPECT_EQ(MakeColorKeyMaskFromDIB(picture), (TMask { 0, 0, 255, 255, 0, 255 }));
    EXPECT_EQ(MakeColorKeyMaskFromDIB(picture, 0x102030), (TMask { 255, 255, 0, 255, 255, 255 }));
    EXPECT_EQ(MakeMaskFromDIBAlpha(picture), (TMask { 0, 255, 127, 255, 0, 254 }));

    const std::vector<uint8_t> raw = { 1, 2, 3, 4, 5, 6, 7, 8, 9, 1, 2, 3 };
    EXPECT_EQ(MakeColorKeyMask(raw, 2, 2, 3), (TMask { 255, 0, 0, 255 })) << "bottom row first";
}

TEST(PictureMasks, ShrinkForTheColourPlanes)
{
    TMask luma = { 0, 255, 255, 255, 255, 255, 0, 0, 8 }; // 3 x 3
    EXPECT_EQ(DownsampleMask2x2(luma, 3, 3, true), (TMask { 191, 255, 0, 8 }));
    EXPECT_EQ(luma[4], 255) << "too small to be smoothed";

    TMask dot(25);
    dot[6] = 90;
    DownsampleMask2x2(dot, 5, 5, true);
    EXPECT_EQ(dot[6], 10);
    EXPECT_EQ(dot[7], 1) << "means take in the ones before them";
    EXPECT_EQ(dot[18], 0);
}

TEST(PictureMasks, AlphaOfAPictureChanges)
{
    const auto alphas = [](auto change) {
        TPixels picture(4, 1);
        const uint32_t pixels[] = { 0xFF00FF00, 0xFF00FF00, 0x00123456, 0xFF00FF00 };
        std::copy(pixels, pixels + 4, picture.Bits());
        change(picture);
        std::vector<int> alphas;
        for (int x = 0; x < 4; x++)
            alphas.push_back(int(picture.GetPixel(x, 0) >> 24));
        return alphas;
    };
    using TAlphas = std::vector<int>;
    EXPECT_EQ(alphas([](TPixels& p) { SetDIBAlphaFromColorKey(p, 255); }), (TAlphas { 255, 255, 0, 255 }));
    EXPECT_EQ(alphas([](TPixels& p) { SetDIBAlphaFromColorKeySmooth(p, 256); }), (TAlphas { 0, 0, 127, 63 }));
    EXPECT_EQ(alphas([](TPixels& p) { ScaleDIBAlpha(p, 128); }), (TAlphas { 255, 255, 128, 255 }));
    EXPECT_EQ(alphas([](TPixels& p) { InvertScaleDIBAlpha(p, 128); }), (TAlphas { 0, 0, 127, 0 }));
}

TEST(PlaneRows, DeinterlacingBlendsNeighbours)
{
    const std::vector<uint8_t> source = { 0, 10, 99, 255, 20, 99, 0, 30, 99, 4, 40, 99 }; // two columns of three
    std::vector<uint8_t> target(12, 7);
    DeinterlaceBlendPlane(target.data(), source.data(), 2, 3, 4);
    EXPECT_EQ(target, (std::vector<uint8_t> { 128, 15, 7, 128, 20, 7, 65, 30, 7, 2, 35, 7 }));
}

TEST(PlaneRows, MasksThatAreMostlyEmptyKeepTheirFewBytes)
{
    std::vector<uint8_t> mask(700), target(700, 100), expected(700, 100);
    const std::vector<uint8_t> source(700, 200);
    for (const auto& [at, opacity, result] : { std::tuple(255, 255, 200), { 300, 128, 149 }, { 699, 255, 200 } }) {
        mask[size_t(at)] = uint8_t(opacity);
        expected[size_t(at)] = uint8_t(result);
    }
    BlendRowMasked(source.data(), target.data(), mask.data(), 700);
    EXPECT_EQ(target, expected);
}

TEST(PlaneRows, GainStopsAtWhite)
{
    std::vector<uint8_t> row = { 100, 200, 255, 0 };
    GainBytes(row.data(), 4, 128);
    EXPECT_EQ(row, (std::vector<uint8_t> { 200, 255, 255, 0 }));
}
