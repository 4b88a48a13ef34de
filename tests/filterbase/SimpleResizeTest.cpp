#include "filterbase/frames/SimpleResize.h"

#include "tests/filterbase/Tools.h"

#include <cmath>

namespace {

// Luma rises from left to right, U too, V from top to bottom.
TPlanarImage Gradient(int width, int height)
{
    TPlanarImage image(width, height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            image.PlaneY[y * width + x] = uint8_t(x * 250 / width);
            image.PlaneU[y / 2 * image.ChromaWidth() + x / 2] = uint8_t(x / 2 * 2 * 250 / width);
            image.PlaneV[y / 2 * image.ChromaWidth() + x / 2] = uint8_t(y / 2 * 2 * 250 / height);
        }
    return image;
}

} // namespace

TEST(SimpleResize, TheSameSizeChangesNothing)
{
    TPlanarImage source(41, 23), target(41, 23);
    memcpy(source.PlaneY, Noise(41 * 23).data(), 41 * 23);
    memcpy(source.PlaneU, Noise(21 * 12).data(), 21 * 12);
    TSimpleResize(41, 23, 41, 23).Resize(source, target);
    EXPECT_EQ(memcmp(source.PlaneY, target.PlaneY, 41 * 23), 0);
    EXPECT_EQ(memcmp(source.PlaneU, target.PlaneU, 21 * 12), 0);
}

TEST(SimpleResize, PlacesStayWhereTheyWere)
{
    for (const QSize size : { QSize(100, 60), QSize(640, 400), QSize(333, 211), QSize(21, 9), QSize(40, 6) })
        for (const double warp : { 1.0, 0.999 }) {
            SCOPED_TRACE(testing::Message() << size.width() << " x " << size.height() << ", warp " << warp);
            const TPlanarImage source = Gradient(200, 120);
            TPlanarImage target(size.width(), size.height());
            TSimpleResize(200, 120, size.width(), size.height(), warp, warp).Resize(source, target);
            const TPlanarImage expected = Gradient(size.width(), size.height());
            const int step = 4 + 500 / size.width(), rowStep = 4 + 500 / size.height();
            for (int i = 0; i < size.width() * size.height(); i++)
                ASSERT_NEAR(target.PlaneY[i], expected.PlaneY[i], step);
            for (int i = 0; i < target.ChromaWidth() * target.ChromaHeight(); i++) {
                ASSERT_NEAR(target.PlaneU[i], expected.PlaneU[i], step);
                ASSERT_NEAR(target.PlaneV[i], expected.PlaneV[i], rowStep);
            }
        }
}

TEST(SimpleResize, AWarpTakesTheColoursAlong)
{
    const TPlanarImage source = Gradient(400, 200);
    TPlanarImage target(600, 300);
    TSimpleResize(400, 200, 600, 300, 1.15, 0.95).Resize(source, target);
    EXPECT_GT(target.PlaneY[150], 250 / 4 + 4) << "the middle is squeezed";
    for (int x = 0; x < 300; x++)
        ASSERT_NEAR(target.PlaneU[x], target.PlaneY[2 * x], 2) << x;
    TSimpleResize(400, 200, 600, 300, 9, -9).Resize(source, target); // stays inside
}

TEST(SimpleResize, FieldsStayApart)
{
    TPlanarImage source(32, 40), target(32, 60);
    for (int i = 0; i < 32 * 40; i++)
        source.PlaneY[i] = i / 32 % 2 ? 200 : 50;
    TSimpleResize(32, 40, 32, 60, 1, 1, true).Resize(source, target);
    for (int y = 0; y < 60; y++)
        ASSERT_EQ(target.PlaneY[y * 32 + 5], y % 2 ? 200 : 50) << y;
}

TEST(SimpleResize, TinyPicturesWork)
{
    for (const auto& [from, to] :
        { std::pair(QSize(1, 1), QSize(50, 50)), { QSize(50, 50), QSize(1, 1) }, { QSize(2, 3), QSize(3, 2) } })
        for (const bool interlaced : { false, true }) {
            TPlanarImage source(from.width(), from.height()), target(to.width(), to.height());
            std::fill_n(source.PlaneY, from.width() * from.height(), uint8_t(77));
            TSimpleResize(from.width(), from.height(), to.width(), to.height(), 1, 1, interlaced)
                .Resize(source, target);
            EXPECT_EQ(target.PlaneY[to.width() * to.height() - 1], 77);
        }
}
