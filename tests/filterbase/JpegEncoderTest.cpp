/*
 * Writes pictures and planar images to files with TJpegEncoder and reads them back with djpeg,
 * pngtopnm or ffmpeg. JPEG loses detail, so results are judged by a signal-to-noise ratio in
 * decibels, with a lower limit for each quality; PNG has to match exactly. The number passed as
 * quality runs backwards: 0 is the finest. EncodeBaselineJpeg is also tested directly, without
 * files.
 */
#include "filterbase/pictures/JpegEncoder.h"

#include "filterbase/frames/FrameConvert.h"
#include "filterbase/pictures/BaselineJpeg.h"
#include "platform/text/Files.h"
#include "tests/filterbase/Tools.h"

#include <QTemporaryDir>

#include <cmath>

namespace {

// Soft colours that change all over the picture.
TPixels Waves(int width, int height)
{
    TPixels picture(width, height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            // Stays between 18 and 238, so no colour is clipped.
            const auto wave = [&](double length) {
                return uint32_t(128 + 110 * std::sin(x / length) * std::cos(y / length));
            };
            picture.GetScanLine(y)[x] = wave(40) | wave(29) << 8 | wave(53) << 16;
        }
    return picture;
}

// Relates the mean square error to the full range: an error of 1 a sample gives about 48. The
// lower bound keeps equal pictures from dividing by zero and gives them about 138.
double Decibels(double squares, size_t count)
{
    return 10 * std::log10(255 * 255 / std::max(squares / double(count), 1e-9));
}

// Pictures of different size score 0, which fails every limit used here.
double Likeness(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b)
{
    if (a.size() != b.size())
        return 0;
    double squares = 0;
    for (size_t i = 0; i < a.size(); i++)
        for (const int shift : { 0, 8, 16 })
            squares += std::pow(int(a[i] >> shift & 255) - int(b[i] >> shift & 255), 2);
    return Decibels(squares, a.size() * 3);
}

TPixmap Decoded(const QByteArray& jpeg)
{
    // The order of the redirections matters: messages go to the pipe first, then the picture is
    // thrown away, so only warnings are compared.
    EXPECT_EQ(Shell("djpeg 2>&1 >/dev/null", jpeg), "") << "no warning";
    return TPixmap(Shell("djpeg", jpeg));
}

// A file that can't be read counts as empty, so the comparison that follows fails.
QByteArray Contents(const QString& name) { return ReadFile(name).value_or(QByteArray()); }

} // namespace

TEST(JpegEncoder, SnapshotsLookLikeTheirPictures)
{
    QTemporaryDir folder;
    TJpegEncoder encoder;
    for (const QSize size : { QSize(320, 240), QSize(101, 67), QSize(1, 1) }) {
        const TPixels picture = Waves(size.width(), size.height());
        encoder.SaveToFile(picture, folder.filePath("a.bmp"), 0);
        const QByteArray fine = Contents(folder.filePath("a.jpg"));
        EXPECT_GT(Likeness(Decoded(fine).pixels, Colors(picture)), 40);
        // The same encoder must give the same bytes again, so nothing may linger from one picture
        // to the next.
        encoder.SaveToFile(picture, folder.filePath("again.jpg"), 0);
        EXPECT_EQ(Contents(folder.filePath("again.jpg")), fine);
        encoder.SaveToFile(picture, folder.filePath("a.jpg"), 200);
        // A single pixel makes a file that is nearly all headers, so there it only must not grow.
        EXPECT_LE(Contents(folder.filePath("a.jpg")).size(), size.width() > 1 ? fine.size() / 2 : fine.size());
        EXPECT_GT(Likeness(Decoded(Contents(folder.filePath("a.jpg"))).pixels, Colors(picture)), 28);

        TPlanarImage image(size.width(), size.height());
        // Gives luma from 16 to 235, while JPEG uses the full range. Without stretching it, the
        // decoded picture would look pale and miss the limit below.
        ConvertFrameToYV12Image(image, size.width(), size.height(), picture.Bits(), size.width(), formatRGB32);
        ASSERT_TRUE(encoder.EncodeWithCodecDll(image, size.width(), folder.filePath("planar.jpg"), 0));
        EXPECT_GT(Likeness(Decoded(Contents(folder.filePath("planar.jpg"))).pixels, Colors(picture)), 38)
            << "not washed out";
    }
    // The two ways report failure differently: this one returns false, SaveToFile throws.
    EXPECT_FALSE(encoder.EncodeWithCodecDll(TPlanarImage(16, 16), 16, folder.filePath("no/folder.jpg"), 0));
    EXPECT_THROW(encoder.SaveToFile(Waves(16, 16), folder.filePath("no/folder.jpg"), 0), std::runtime_error);
    EXPECT_THROW(encoder.SaveToFile(TPixels(), folder.filePath("empty.jpg"), 0), std::runtime_error);
}

TEST(JpegEncoder, TheFinestQualityKeepsTheGrain)
{
    constexpr int width = 320, height = 240, area = width * height;
    TPlanarImage image(width, height);
    const QByteArray grain = Noise(area);
    // A slope of 0 to 79 and a grain of 0 to 15 on top of 100 give at most 194, well inside the
    // video range.
    for (int i = 0; i < area; i++)
        image.PlaneY[i] = uint8_t(100 + i % width / 4 + (grain[i] & 15));
    // V is U read backwards, so swapped chroma planes would show.
    for (int i = 0; i < area / 4; i++)
        image.PlaneU[i] = image.PlaneV[area / 4 - 1 - i] = uint8_t(60 + i / 200);

    QTemporaryDir folder;
    ASSERT_TRUE(TJpegEncoder().EncodeWithCodecDll(image, width, folder.filePath("a.jpg"), 0));
    // Squeezes the full range back to the video range, so the planes can be compared with the
    // image that went in.
    const QByteArray planes =
        Shell("ffmpeg -v error -i - -vf scale=in_range=pc:out_range=tv -pix_fmt yuv420p -f rawvideo -",
            Contents(folder.filePath("a.jpg")));
    // Y is followed by U at `area` and V at `area * 5 / 4`, each a quarter of its size.
    ASSERT_EQ(planes.size(), area * 3 / 2);
    const auto likeness = [&](const uint8_t* plane, int at, int length) {
        double squares = 0;
        for (int i = 0; i < length; i++)
            squares += std::pow(plane[i] - uint8_t(planes[at + i]), 2);
        return Decibels(squares, size_t(length));
    };
    // 50 decibels allow a mean square error of about 0.65.
    EXPECT_GT(likeness(image.PlaneY, 0, area), 50);
    EXPECT_GT(likeness(image.PlaneU, area, area / 4), 50);
    EXPECT_GT(likeness(image.PlaneV, area * 5 / 4, area / 4), 50);
}

TEST(JpegEncoder, OnlyTheExtensionAsksForPng)
{
    QTemporaryDir folder;
    // The folder is named like a picture, so looking for ".png" anywhere in the path would turn
    // b.bmp into a PNG.
    ASSERT_TRUE(MakeFolders(folder.filePath("pics.png")));
    const TPixels picture = Waves(33, 21);
    // Taken before saving, so the later comparison also shows that SaveToFile leaves the picture
    // as it was.
    const std::vector<uint32_t> before = Colors(picture);
    TJpegEncoder().SaveToFile(picture, folder.filePath("pics.png/a.PNG"), 0);
    TJpegEncoder().SaveToFile(picture, folder.filePath("pics.png/b.bmp"), 0);
    EXPECT_EQ(TPixmap(Shell("pngtopnm", Contents(folder.filePath("pics.png/a.PNG")))).pixels, before);
    EXPECT_EQ(Colors(picture), before);
    // Any extension but PNG is replaced by .jpg; the two bytes are the start of a JPEG.
    EXPECT_TRUE(Contents(folder.filePath("pics.png/b.jpg")).startsWith("\xFF\xD8"));
    EXPECT_FALSE(FileExists(folder.filePath("pics.png/b.bmp")));
}

TEST(BaselineJpeg, DjpegReadsEveryQuality)
{
    // Neither side is a multiple of 8, so the blocks at the right and bottom edges are only partly
    // filled.
    const TPixels picture = Waves(83, 50);
    for (const auto& [quality, decibels] : { std::pair(0, 45), { 50, 35 }, { 100, 33 }, { 255, 28 } }) {
        const QByteArray file = EncodeBaselineJpeg(picture.Bits(), 83, 50, uint8_t(quality));
        EXPECT_GT(Likeness(Decoded(file).pixels, Colors(picture)), decibels) << quality;
    }
    // Hard edges and noise use every length of code.
    const QByteArray noise = Noise(64 * 64 * 4);
    // Four bytes of noise make a pixel, so the spare top byte is random too and must not affect
    // the colours.
    const auto* pixels = reinterpret_cast<const uint32_t*>(noise.data());
    const std::vector<uint32_t> colors = Colors([&] {
        TPixels same(64, 64);
        std::copy_n(pixels, 64 * 64, same.Bits());
        return same;
    }());
    EXPECT_GT(Likeness(Decoded(EncodeBaselineJpeg(pixels, 64, 64, 0)).pixels, colors), 45);
}
