/*
 * Converts frames to planar images and back in every listed layout and compares the samples with
 * those of swscale. The pictures are flat colour bars, compared only away from their borders,
 * because the two sides may blend chroma differently there. Each direction is checked by itself,
 * so an error in one can't hide one in the other. Further tests pin down what needs exact numbers:
 * planar copies, the video range, the matrix for high definition and the carry of rounding errors
 * in 16 bits.
 */
#include "filterbase/frames/FrameConvert.h"

#include "tests/filterbase/Tools.h"

extern "C" {
#include <libavutil/imgutils.h>
#include <libswscale/swscale.h>
}

namespace {

constexpr int blockSize = 12;

// Eight colours in two rows; beyond the last column the last block goes on.
uint32_t BarAt(int x, int y)
{
    constexpr uint32_t colors[] = { 0xFFFFFF, 0xFFFF00, 0x00FFFF, 0x00FF00, 0xFF00FF, 0xFF0000, 0x0000FF, 0x000000 };
    // Four blocks a row, then the second row of colours: at x 50, y 13 the column 50 / 12 = 4 is
    // held at 3, and 3 + 4 = 7 is black.
    return colors[std::min(x / blockSize, 3) + 4 * std::min(y / blockSize, 1)];
}

// No colour occurs twice, so equal colours three pixels up left and down right mean one and the
// same block. At x 10, y 0 it compares white at 7 with yellow at 13 and says no.
bool IsInsideBar(int x, int y) { return BarAt(std::max(x - 3, 0), std::max(y - 3, 0)) == BarAt(x + 3, y + 3); }

TPixels Bars(int width, int height)
{
    TPixels bars(width, height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            bars.GetScanLine(y)[x] = BarAt(x, y);
    return bars;
}

// What swscale makes of a picture: a frame without padding.
struct TPeersFrame {
    // One allocation holds all planes and begins at planes[0], which is why the destructor frees
    // just that one.
    uint8_t* planes[4];
    int strides[4];

    // A pixel 0xRRGGBB lies in memory as blue, green, red and a spare byte, hence BGR0 for the
    // source.
    TPeersFrame(const TPixels& picture, AVPixelFormat format)
        : TPeersFrame({ picture.Width(), picture.Height() }, AV_PIX_FMT_BGR0,
            { reinterpret_cast<const uint8_t*>(picture.Bits()) }, { picture.Width() * 4 }, format)
    {
    }
    TPeersFrame(const TPlanarImage& image, AVPixelFormat format)
        : TPeersFrame({ image.Width, image.Height }, AV_PIX_FMT_YUV420P, { image.PlaneY, image.PlaneU, image.PlaneV },
            { image.Width, image.ChromaWidth(), image.ChromaWidth() }, format)
    {
    }
    ~TPeersFrame() { av_freep(&planes[0]); }
    // A copy would free the same planes a second time.
    Q_DISABLE_COPY_MOVE(TPeersFrame)

private:
    TPeersFrame(QSize size, AVPixelFormat from, std::array<const uint8_t*, 4> pixels, std::array<int, 4> pitches,
        AVPixelFormat to)
    {
        const int width = size.width(), height = size.height();
        // Alignment 1 keeps the strides unpadded. The chroma comparison relies on it, using one
        // index for both sides.
        av_image_alloc(planes, strides, width, height, to, 1);
        // Source and target have the same size, so only the format changes.
        SwsContext* context =
            sws_getContext(width, height, from, width, height, to, SWS_POINT, nullptr, nullptr, nullptr);
        sws_scale(context, pixels.data(), pitches.data(), 0, height, planes, strides);
        sws_freeContext(context);
    }
};

// Pairs a format code with the swscale format of the same bytes in memory.
struct TLayout {
    const char* name;
    TPixelFormatCode code;
    AVPixelFormat peer;
    int bytes; // a pixel
};
// The colour orders look reversed because FFmpeg names the byte formats by their order in memory,
// so RGB24 pairs with BGR24. The 16-bit formats are named from the highest bit on both sides.
constexpr TLayout layouts[] = {
    { "YUY2", formatYUY2, AV_PIX_FMT_YUYV422, 2 },
    { "UYVY", formatUYVY, AV_PIX_FMT_UYVY422, 2 },
    { "YVYU", formatYVYU, AV_PIX_FMT_YVYU422, 2 },
    { "RGB555", formatRGB555, AV_PIX_FMT_RGB555LE, 2 },
    { "RGB565", formatRGB565, AV_PIX_FMT_RGB565LE, 2 },
    { "RGB24", formatRGB24, AV_PIX_FMT_BGR24, 3 },
    { "RGB32", formatRGB32, AV_PIX_FMT_BGR0, 4 },
    { "XBGR", formatXBGR, AV_PIX_FMT_0BGR, 4 },
    { "RGBX", formatRGBX, AV_PIX_FMT_RGB0, 4 },
};

// The samples of a pixel, each with the difference that is allowed.
std::vector<std::pair<int, int>> Samples(const uint8_t* pixel, const TLayout& layout)
{
    // The 16-bit formats are stored with the low byte first.
    const int word = pixel[0] | pixel[1] << 8;
    // One step of five bits is worth about 8 of 255, and so are two steps of the six-bit green
    // below.
    if (layout.code == formatRGB555)
        return { { word >> 10 & 31, 1 }, { word >> 5 & 31, 1 }, { word & 31, 1 } };
    if (layout.code == formatRGB565)
        return { { word >> 11 & 31, 1 }, { word >> 5 & 63, 2 }, { word & 31, 1 } };
    std::vector<std::pair<int, int>> samples;
    // Leaves out the spare byte of four-byte pixels, the first in XBGR and the last in the others,
    // since its value need not match.
    for (int i = 0; i < layout.bytes; i++)
        if (layout.bytes < 4 || i != (layout.code == formatXBGR ? 0 : 3))
            samples.emplace_back(pixel[i], 2);
    return samples;
}

// A failed ASSERT leaves only this function, so the loop that calls it goes on to the next pixel.
void ExpectNear(const uint8_t* ours, const uint8_t* peers, const TLayout& layout)
{
    const auto a = Samples(ours, layout), b = Samples(peers, layout);
    for (size_t i = 0; i < a.size(); i++)
        ASSERT_NEAR(a[i].first, b[i].first, a[i].second) << "sample " << i;
}

} // namespace

TEST(FrameConvert, BarsThereAndBackMatchSwscale)
{
    av_log_set_level(AV_LOG_ERROR);
    for (const TLayout& layout : layouts)
        for (const QSize size : { QSize(64, 32), QSize(47, 25) })
            for (const TPixelFormatCode flip : { 0u, bottomUp })
                for (const bool highQuality : { false, true }) {
                    SCOPED_TRACE(testing::Message() << layout.name << (flip ? " bottom up " : " ") << size.width()
                                                    << (highQuality ? " smooth" : ""));
                    const int width = size.width(), height = size.height();
                    const TPixels bars = Bars(width, height);
                    const TPixels evenBars = Bars((width + 1) & ~1, (height + 1) & ~1); // swscale spoils odd edges
                    const TPeersFrame peers(evenBars, layout.peer), planar(evenBars, AV_PIX_FMT_YUV420P);

                    // Frames as long as they may be read, with nothing behind them.
                    const size_t pitch = FrameSize(width, 1, layout.code),
                                 written = size_t(width) * size_t(layout.bytes);
                    // The exact size, so a memory checker can notice a read or write past the end.
                    std::vector<uint8_t> frame(FrameSize(width, height, layout.code));
                    // Finds row y of the picture, counted from the end when the frame is bottom
                    // up: of 32 rows, row 0 is then stored as the 31st. Input rows are `pitch`
                    // bytes apart, output rows `written` bytes.
                    const auto row = [&](int y, size_t length) {
                        return frame.data() + size_t(flip ? height - 1 - y : y) * length;
                    };
                    // The peer's rows may be a pixel longer, as its picture is rounded up to even
                    // sizes; only our width is copied.
                    for (int y = 0; y < height; y++)
                        memcpy(row(y, pitch), peers.planes[0] + y * peers.strides[0], written);

                    TPlanarImage image(width, height);
                    ConvertFrameToYV12Image(image, width, height, frame.data(), width, layout.code | flip);
                    for (int y = 0; y < height; y++)
                        for (int x = 0; x < width; x++) {
                            if (!IsInsideBar(x, y))
                                continue;
                            // Four pixels share a chroma sample. Width 47 gives 24 samples a row,
                            // the same as the peer's 48 pixels, so the index fits both.
                            const int chroma = y / 2 * image.ChromaWidth() + x / 2;
                            // Two bytes of RGB keep five or six bits a colour, so their samples
                            // may be 8 off. The condition leans on the numeric order of the codes;
                            // a new two-byte format has to be checked against it.
                            const int allowed =
                                layout.bytes == 2 && layout.code >= formatRGB555 && layout.code != formatYVYU ? 8 : 2;
                            ASSERT_NEAR(
                                image.PlaneY[y * width + x], planar.planes[0][y * planar.strides[0] + x], allowed)
                                << x << "," << y;
                            ASSERT_NEAR(image.PlaneU[chroma], planar.planes[1][chroma], allowed) << x << "," << y;
                            ASSERT_NEAR(image.PlaneV[chroma], planar.planes[2][chroma], allowed) << x << "," << y;
                        }

                    // The way back starts from RGB32 bars on both sides instead of the image made
                    // above, so losses of the first direction don't count here. Our own converter
                    // makes the even image too, and swscale only turns it into the layout.
                    TPlanarImage evenImage(evenBars.Width(), evenBars.Height());
                    ConvertFrameToYV12Image(
                        evenImage, evenImage.Width, evenImage.Height, evenBars.Bits(), evenImage.Width, formatRGB32);
                    const TPeersFrame back(evenImage, layout.peer);
                    ConvertFrameToYV12Image(image, width, height, bars.Bits(), width, formatRGB32);
                    ConvertYV12ImageToFrame(image, width, height, frame.data(), width, layout.code | flip, highQuality);
                    for (int y = 0; y < height; y++)
                        for (int x = 0; x < width; x++)
                            if (IsInsideBar(x, y))
                                ExpectNear(row(y, written) + x * layout.bytes,
                                    back.planes[0] + y * back.strides[0] + x * layout.bytes, layout);
                    // Samples skips the spare byte, so it is checked here: smooth output fills it
                    // with 255, plain output with 0.
                    if (layout.code == formatRGB32) {
                        EXPECT_EQ(frame[3], highQuality ? 255 : 0);
                    }
                }
}

TEST(FrameConvert, PlanarFramesKeepEverySample)
{
    for (const TPixelFormatCode code : { formatYV12, formatI420 })
        for (const TPixelFormatCode flip : { 0u, bottomUp }) {
            // Chroma sizes are rounded up: 7 by 5 pixels have 4 by 3 samples, so a frame is 35 + 2
            // * 12 = 59 bytes.
            const int width = 7, height = 5, chroma = 4 * 3;
            const QByteArray frame = Noise(qsizetype(FrameSize(width, height, code)));
            ASSERT_EQ(frame.size(), width * height + 2 * chroma);
            TPlanarImage image(width, height);
            ConvertFrameToYV12Image(image, width, height, frame.data(), width, code | flip);
            // In a bottom-up frame the top row of the image is the last one stored, at 7 * 4 = 28
            // in luma and at 8 within a chroma plane.
            const int lastRow = flip ? width * (height - 1) : 0, lastChromaRow = flip ? 4 * 2 : 0;
            // YV12 stores V before U, which puts U at 35 + 12 = 47; in I420 it is at 35.
            const int u = width * height + (code == formatYV12 ? chroma : 0);
            EXPECT_EQ(memcmp(image.PlaneY, frame.data() + lastRow, width), 0);
            EXPECT_EQ(memcmp(image.PlaneU, frame.data() + u + lastChromaRow, 4), 0);

            QByteArray back(frame.size(), 0);
            ConvertYV12ImageToFrame(image, width, height, back.data(), width, code | flip);
            // Only the first rows of Y and U were compared above; the way back covers every other
            // byte, V included.
            EXPECT_EQ(back, frame);

            // The last argument moves chroma one sample to the left: a row a, b, c, d comes out as
            // b, c, d, d.
            ConvertYV12ImageToFrame(image, width, height, back.data(), width, code | flip, false, true);
            const QByteArray row = frame.mid(width * height, 4); // its last sample has none after it
            EXPECT_EQ(back.mid(width * height, 4), row.mid(1) + row.back());
        }
}

TEST(FrameConvert, WhiteAndBlackFillTheVideoRange)
{
    // Two pixels of each colour, so that each of the two chroma samples lies under a single
    // colour.
    const uint32_t pixels[] = { 0xFFFFFF, 0xFFFFFF, 0, 0 };
    TPlanarImage image(4, 1);
    ConvertFrameToYV12Image(image, 4, 1, pixels, 4, formatRGB32);
    EXPECT_EQ(std::vector(image.PlaneY, image.PlaneY + 4), (std::vector<uint8_t> { 235, 235, 16, 16 }));
    EXPECT_EQ(image.PlaneU[0], 128);
    EXPECT_EQ(image.PlaneV[1], 128);

    uint32_t back[4];
    // Plain output leaves the spare byte 0, so whole pixels can be compared.
    ConvertYV12ImageToFrame(image, 4, 1, back, 4, formatRGB32, false);
    EXPECT_TRUE(std::equal(back, back + 4, pixels));
}

TEST(FrameConvert, HighDefinitionHasItsOwnMatrix)
{
    const uint32_t green = 0x00FF00;
    TPlanarImage image(2, 2);
    const uint8_t luma = 173, u = 42, v = 26; // pure green by BT.709
    std::fill_n(image.PlaneY, 4, luma);
    image.PlaneU[0] = u;
    image.PlaneV[0] = v;
    uint32_t pixels[4];
    // A global switch: left on, it would change the matrix for conversions in later tests.
    UseRec709 = true;
    ConvertYV12ImageToFrame(image, 2, 2, pixels, 2, formatRGB32);
    UseRec709 = false;
    // The spare byte is masked off, as only the colours matter here.
    EXPECT_LE(LargestDifference({ pixels[3] & 0xFFFFFF }, { green }), 2);
}

// A gradient in which every pixel differs, so that a carry that is lost or doubled shows.
TEST(FrameConvert, SixteenBitsKeepTheMeanOfARow)
{
    TPlanarImage image(600, 1);
    for (int x = 0; x < 600; x++)
        image.PlaneY[x] = uint8_t(100 + x / 20);
    std::fill_n(image.PlaneU, 300, uint8_t(117));
    std::fill_n(image.PlaneV, 300, uint8_t(150));
    uint16_t pixels[600];
    uint32_t exact[600];
    ConvertYV12ImageToFrame(image, 600, 1, pixels, 600, formatRGB565);
    // The same colours at full eight bits, without smoothing, are the values that the 16-bit row
    // is measured against.
    ConvertYV12ImageToFrame(image, 600, 1, exact, 600, formatRGB32, false);
    // Where a colour starts in the 32-bit and in the 16-bit pixel, and how many of its low bits
    // don't fit.
    const struct {
        int exactAt, at, lostBits;
    } colors[] = { { 0, 0, 3 }, { 8, 5, 2 }, { 16, 11, 3 } };
    for (const auto& color : colors)
        for (int x = 0, carry = 0; x < 600; x++) {
            // What rounding drops is added to the next pixel. Two blues of 100 give 100 >> 3 = 12
            // with 4 carried, then 104 >> 3 = 13 with nothing left, and 12 and 13 stand for 96 and
            // 104, whose mean is 100.
            const int value = int(exact[x] >> color.exactAt & 255) + carry;
            ASSERT_EQ(pixels[x] >> color.at & (255 >> color.lostBits), value >> color.lostBits) << x;
            carry = value & 7;
        }
}
