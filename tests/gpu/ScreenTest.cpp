#include "platform/gpu/Screen.h"
#include "platform/gpu/HdrChange.h"

#include <QColor>
#include <QGuiApplication>
#include <QProcess>
#include <QWindow>

#include <gtest/gtest.h>

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/pixdesc.h>
}

#include <cmath>
#include <thread>

namespace {

struct Owned {
    std::vector<uint8_t> bytes;
};

// A picture of one colour, in the format that a decoder might give.
Frame Plain(QRgb color, QSize size = { 64, 48 })
{
    auto owned = std::make_shared<Owned>();
    owned->bytes.resize(size_t(size.width() * size.height() * 4));
    std::fill_n(reinterpret_cast<QRgb*>(owned->bytes.data()), size.width() * size.height(), color);
    Frame frame;
    frame.format = AV_PIX_FMT_BGR0;
    frame.size = size;
    frame.plane[0] = owned->bytes.data();
    frame.pitch[0] = size.width() * 4;
    frame.owner = owned;
    return frame;
}

// The same in a decoder's format, by the definition of its matrix: luma and two scaled differences.
Frame InFormat(QRgb color, QSize size, AVPixelFormat format, AVColorSpace matrix, AVColorRange range)
{
    const double kr = matrix == AVCOL_SPC_BT709 ? 0.2126 : matrix == AVCOL_SPC_BT2020_NCL ? 0.2627 : 0.299;
    const double kb = matrix == AVCOL_SPC_BT709 ? 0.0722 : matrix == AVCOL_SPC_BT2020_NCL ? 0.0593 : 0.114;
    const double r = qRed(color) / 255.0, g = qGreen(color) / 255.0, b = qBlue(color) / 255.0;
    const double y = kr * r + (1 - kr - kb) * g + kb * b;
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(format);
    const bool full = range == AVCOL_RANGE_JPEG || format == AV_PIX_FMT_YUVJ420P;
    const int depth = about->comp[0].depth;
    const double unit = full ? (1 << depth) - 1 : 1 << (depth - 8);
    const double values[] = { full ? y * unit : (16 + 219 * y) * unit,
        (1 << (depth - 1)) + (b - y) / (2 - 2 * kb) * (full ? 1 : 224) * unit,
        (1 << (depth - 1)) + (r - y) / (2 - 2 * kr) * (full ? 1 : 224) * unit };

    std::shared_ptr<AVFrame> picture(av_frame_alloc(), [](AVFrame* frame) { av_frame_free(&frame); });
    picture->format = format;
    picture->width = size.width();
    picture->height = size.height();
    EXPECT_EQ(av_frame_get_buffer(picture.get(), 0), 0);
    for (int c = 0; c < 3; ++c) {
        const auto& component = about->comp[c];
        const int width = c ? size.width() >> about->log2_chroma_w : size.width();
        const int height = c ? size.height() >> about->log2_chroma_h : size.height();
        const int value = int(std::lround(values[c])) << component.shift;
        for (int row = 0; row < height; ++row) {
            uint8_t* at = picture->data[component.plane] + row * picture->linesize[component.plane] + component.offset;
            for (int x = 0; x < width; ++x, at += component.step) {
                at[0] = uint8_t(value);
                if (depth > 8)
                    at[1] = uint8_t(value >> 8);
            }
        }
    }
    Frame frame;
    frame.format = format;
    frame.matrix = matrix;
    frame.range = range;
    frame.size = size;
    std::copy_n(picture->data, 4, frame.plane);
    std::copy_n(picture->linesize, 4, frame.pitch);
    frame.owner = picture;
    return frame;
}

bool Near(QRgb a, QRgb b, int tolerance = 3)
{
    return std::abs(qRed(a) - qRed(b)) <= tolerance && std::abs(qGreen(a) - qGreen(b)) <= tolerance
        && std::abs(qBlue(a) - qBlue(b)) <= tolerance;
}

std::string Name(QRgb color) { return QColor(color).name().toStdString(); }

constexpr QRgb red = qRgb(255, 0, 0), green = qRgb(0, 255, 0), blue = qRgb(0, 0, 255), black = qRgb(0, 0, 0);

// A shader that changes nothing: with it, OpenGL draws.
constexpr char same[] = "sampler s0 : register(s0);\n"
                        "float4 main(float2 at : TEXCOORD0) : COLOR { return tex2D(s0, at); }";

// Both ways of drawing must look the same.
class ScreenTest : public testing::TestWithParam<std::string> {
protected:
    ScreenTest()
    {
        SetTestTime(0);
        if (GetParam() == "OpenGL") {
            EXPECT_EQ(screen.SetShader(0, same, "ps_2_0"), QString());
        }
    }
    ~ScreenTest() override { EndTestTime(); }

    QRgb Middle() { return screen.Grab().pixel(80, 60); }

    Screen screen { nullptr, { 160, 120 } };
};

INSTANTIATE_TEST_SUITE_P(, ScreenTest, testing::Values("pixels", "OpenGL"), [](const auto& way) { return way.param; });

} // namespace

TEST_P(ScreenTest, ShowsEachPictureAtItsTime)
{
    screen.Show(Plain(red), 1 * second);
    screen.Show(Plain(green), 2 * second);
    screen.Show(Plain(blue), 3 * second);
    EXPECT_EQ(Middle(), black);
    SetTestTime(1 * second);
    EXPECT_EQ(Middle(), red);
    SetTestTime(2 * second - 1);
    EXPECT_EQ(Middle(), red);
    SetTestTime(3 * second);
    EXPECT_EQ(Middle(), blue);
    EXPECT_EQ(screen.GetStats().shown, 2);
    EXPECT_EQ(screen.GetStats().dropped, 1);
    EXPECT_EQ(screen.GetStats().lastDue, 3 * second);
}

TEST_P(ScreenTest, WaitsWhileHeldAndGoesOnLater)
{
    screen.Show(Plain(red), 1 * second);
    screen.Hold();
    SetTestTime(5 * second);
    EXPECT_EQ(Middle(), black);
    screen.Show(Plain(green), Screen::atOnce);
    EXPECT_EQ(Middle(), green);
    screen.Resume(5 * second);
    EXPECT_EQ(Middle(), green);
    SetTestTime(6 * second);
    EXPECT_EQ(Middle(), red);
}

TEST_P(ScreenTest, AFlushKeepsThePictureAndLetsTheOthersGo)
{
    Frame next = Plain(green);
    const std::weak_ptr<const void> owner = next.owner;
    screen.Show(Plain(red), 0);
    EXPECT_EQ(Middle(), red);
    screen.Show(std::exchange(next, {}), 1 * second);
    screen.Flush();
    EXPECT_TRUE(owner.expired());
    SetTestTime(1 * second);
    EXPECT_EQ(Middle(), red);
    screen.Clear();
    EXPECT_EQ(Middle(), black);
}

TEST_P(ScreenTest, PlacesThePictureWithinItsBorder)
{
    screen.SetBorder(blue);
    screen.SetPlace({ 40, 30, 80, 60 });
    screen.Show(Plain(red), Screen::atOnce);
    const QImage seen = screen.Grab();
    ASSERT_EQ(seen.size(), QSize(160, 120));
    const QRect place(40, 30, 80, 60);
    for (const QPoint at : { QPoint(0, 0), QPoint(39, 60), QPoint(40, 30), QPoint(119, 89), QPoint(120, 60),
             QPoint(80, 29), QPoint(80, 90), QPoint(159, 119) })
        EXPECT_EQ(seen.pixel(at), place.contains(at) ? red : blue) << at.x() << "," << at.y();
}

TEST_P(ScreenTest, ThePlaceOfTheNextPictureWaitsForIt)
{
    screen.Show(Plain(red), Screen::atOnce);
    EXPECT_EQ(screen.Grab().pixel(10, 60), red);
    screen.StayUntilNext();
    screen.SetPlace({ 40, 0, 80, 120 });
    EXPECT_EQ(screen.Grab().pixel(10, 60), red);
    screen.Show(Plain(green), Screen::atOnce);
    EXPECT_EQ(screen.Grab().pixel(10, 60), black);
    EXPECT_EQ(Middle(), green);
    screen.SetPlace({});
    EXPECT_EQ(screen.Grab().pixel(10, 60), green);
}

TEST_P(ScreenTest, AMagnifiedPictureKeepsItsPlaceBeyondTheEdges)
{
    Frame frame = Plain(red, { 320, 240 });
    auto* pixels = reinterpret_cast<QRgb*>(const_cast<uint8_t*>(frame.plane[0]));
    for (int y = 0; y < 240; ++y)
        std::fill_n(pixels + y * 320 + 160, 160, green);
    screen.SetScaling(Screen::Scaling::Nearest);
    screen.SetPlace({ -1200, -900, 2560, 1920 }); // eight times; the middle is now at 80
    screen.Show(std::move(frame), Screen::atOnce);
    const QImage seen = screen.Grab();
    EXPECT_EQ(seen.pixel(70, 60), red);
    EXPECT_EQ(seen.pixel(90, 60), green);
}

TEST_P(ScreenTest, LaysPicturesOverThePicture)
{
    QImage half(160, 120, QImage::Format_ARGB32);
    half.fill(0);
    const auto draw = [&](QRgb value) {
        for (int y = 50; y < 70; ++y)
            std::fill_n(reinterpret_cast<QRgb*>(half.scanLine(y)) + 70, 20, value);
    };
    const QRect whole(0, 0, 160, 120);
    screen.Show(Plain(red), Screen::atOnce);

    struct Case {
        Screen::Blend blend;
        QRgb pixel;
        int alpha;
        QRgb expected;
    };
    const Case cases[] = {
        { Screen::Blend::Premultiplied, qRgba(0, 0, 128, 128), 255, qRgb(127, 0, 128) },
        { Screen::Blend::Premultiplied, qRgba(0, 0, 255, 255), 128, qRgb(127, 0, 128) },
        { Screen::Blend::Transparency, qRgba(0, 0, 128, 127), 255, qRgb(127, 0, 128) },
        { Screen::Blend::Additive, qRgba(0, 255, 0, 128), 255, qRgb(255, 128, 0) },
        { Screen::Blend::Opaque, qRgba(0, 0, 255, 0), 255, blue },
    };
    for (const Case& one : cases) {
        half.fill(one.blend == Screen::Blend::Transparency ? 0xFF000000 : 0);
        draw(one.pixel);
        QImage picture = half;
        if (one.blend == Screen::Blend::Premultiplied)
            picture.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
        screen.SetLayer(3, picture, whole, one.blend, one.alpha);
        const QImage seen = screen.Grab();
        EXPECT_TRUE(Near(seen.pixel(80, 60), one.expected))
            << Name(seen.pixel(80, 60)) << ", expected " << Name(one.expected);
        EXPECT_EQ(seen.pixel(10, 10), one.blend == Screen::Blend::Opaque ? black : red);
    }
    screen.SetLayer(3, {}, {}, Screen::Blend::Opaque);
    EXPECT_EQ(Middle(), red);
}

TEST_P(ScreenTest, AnOddWidthStaysSharpInItsOwnSize)
{
    const QSize size(159, 120);
    screen.SetPlace(QRect({}, size));
    for (const int rowLength : { 159, 160 }) {
        auto pixels = std::make_shared<std::vector<QRgb>>(size_t(rowLength * size.height()), green);
        for (size_t i = 0; i < pixels->size(); ++i) {
            if (i % size_t(rowLength) % 2)
                (*pixels)[i] = black;
        }
        Frame frame;
        frame.format = AV_PIX_FMT_BGR0;
        frame.size = size;
        frame.plane[0] = reinterpret_cast<const uint8_t*>(pixels->data());
        frame.pitch[0] = rowLength * 4;
        frame.owner = pixels;
        screen.Show(std::move(frame), Screen::atOnce);
        const QImage seen = screen.Grab();
        for (const int x : { 0, 80, 158 })
            EXPECT_TRUE(Near(seen.pixel(x, 60), green) && (x == 158 || Near(seen.pixel(x + 1, 60), black))) << x;
    }
    // Without a byte between its rows. The last column isn't that of the pictures before.
    auto planes = std::make_shared<std::vector<uint8_t>>(size_t(3 * size.width() * size.height()), 128);
    std::fill_n(planes->begin(), size.width() * size.height(), 235);
    for (int shown = 0; shown < 2; ++shown) {
        Frame frame;
        frame.format = AV_PIX_FMT_YUV444P;
        frame.size = size;
        for (int plane = 0; plane < 3; ++plane) {
            frame.plane[plane] = planes->data() + plane * size.width() * size.height();
            frame.pitch[plane] = size.width();
        }
        frame.owner = planes;
        screen.Show(std::move(frame), Screen::atOnce);
        EXPECT_TRUE(Near(screen.Grab().pixel(158, 60), qRgb(255, 255, 255))) << Name(screen.Grab().pixel(158, 60));
    }
}

TEST_P(ScreenTest, RowsMayRunUpwards)
{
    for (const AVPixelFormat format : { AV_PIX_FMT_BGR0, AV_PIX_FMT_BGR24 }) {
        const int pixel = format == AV_PIX_FMT_BGR24 ? 3 : 4;
        for (const QSize size : { QSize(160, 120), QSize(64, 48) }) {
            auto bytes = std::make_shared<std::vector<uint8_t>>(size_t(size.width() * size.height() * pixel + 64));
            for (int i = 0; i < size.width() * size.height() / 2; ++i)
                (*bytes)[size_t(i * pixel)] = 255; // the first half in memory is blue
            Frame frame;
            frame.format = format;
            frame.size = size;
            frame.pitch[0] = -size.width() * pixel;
            frame.plane[0] = bytes->data() + size.width() * pixel * (size.height() - 1);
            frame.owner = bytes;
            screen.Show(std::move(frame), Screen::atOnce);
            const QImage seen = screen.Grab();
            EXPECT_EQ(seen.pixel(80, 20), black) << format << " " << size.width();
            EXPECT_EQ(seen.pixel(80, 100), blue) << format << " " << size.width();
        }
    }
}

// Known colours in every kind of picture that decoders give.
TEST_P(ScreenTest, ShowsTheRightColours)
{
    struct Case {
        AVPixelFormat format;
        AVColorSpace matrix;
        AVColorRange range;
    };
    const Case cases[] = {
        { AV_PIX_FMT_YUV420P, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG },
        { AV_PIX_FMT_YUV420P, AVCOL_SPC_SMPTE170M, AVCOL_RANGE_MPEG },
        { AV_PIX_FMT_YUV420P, AVCOL_SPC_BT709, AVCOL_RANGE_JPEG },
        { AV_PIX_FMT_YUVJ420P, AVCOL_SPC_BT470BG, AVCOL_RANGE_UNSPECIFIED },
        { AV_PIX_FMT_YUV422P, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG },
        { AV_PIX_FMT_YUV444P, AVCOL_SPC_BT2020_NCL, AVCOL_RANGE_MPEG },
        { AV_PIX_FMT_YUV420P10, AVCOL_SPC_BT2020_NCL, AVCOL_RANGE_MPEG },
        { AV_PIX_FMT_YUV444P10, AVCOL_SPC_BT709, AVCOL_RANGE_JPEG },
        { AV_PIX_FMT_NV12, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG },
        { AV_PIX_FMT_P010, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG },
    };
    const QRgb colors[] = { qRgb(255, 255, 255), qRgb(200, 60, 30), qRgb(20, 180, 90), qRgb(40, 50, 220), black };
    for (const QSize size : { QSize(160, 120), QSize(320, 180) }) {
        screen.SetPlace(size == QSize(160, 120) ? QRect() : QRect(0, 0, 160, 90));
        for (const Case& one : cases) {
            for (const QRgb color : colors) {
                screen.Show(InFormat(color, size, one.format, one.matrix, one.range), Screen::atOnce);
                const QRgb seen = screen.Grab().pixel(80, 40);
                EXPECT_TRUE(Near(seen, color, 4)) << "format " << one.format << ", matrix " << one.matrix << ", range "
                                                  << one.range << ": " << Name(seen) << ", expected " << Name(color);
            }
        }
    }
}

// The values were worked out from the light that they mean: what is dim looks as it would in an ordinary film whose
// white is as bright as paper in an HDR film, and highlights stay apart below white.
TEST_P(ScreenTest, HdrFitsAnOrdinaryScreen)
{
    const auto seen = [&](QRgb values, AVColorTransferCharacteristic transfer, AVPixelFormat format) {
        Frame frame = InFormat(values, { 160, 120 }, format, AVCOL_SPC_BT2020_NCL, AVCOL_RANGE_MPEG);
        frame.transfer = transfer;
        screen.Show(std::move(frame), Screen::atOnce);
        return screen.Grab().pixel(80, 40);
    };
    const struct {
        AVColorTransferCharacteristic transfer;
        QRgb values, expected;
    } cases[] = {
        { AVCOL_TRC_SMPTE2084, black, black }, { AVCOL_TRC_SMPTE2084, qRgb(77, 77, 77), qRgb(66, 66, 66) }, // 10 cd/m²
        { AVCOL_TRC_SMPTE2084, qRgb(81, 43, 26), qRgb(89, 0, 0) },         // red, within the wide primaries
        { AVCOL_TRC_SMPTE2084, qRgb(76, 90, 68), qRgb(47, 89, 47) },       // a dull green
        { AVCOL_TRC_SMPTE2084, qRgb(192, 192, 192), qRgb(255, 255, 255) }, // 1000 cd/m²
        { AVCOL_TRC_ARIB_STD_B67, qRgb(165, 80, 44), qRgb(200, 60, 30) },  // only the primaries differ
        { AVCOL_TRC_BT2020_10, qRgb(165, 80, 44), qRgb(200, 60, 30) },     // and here too
    };
    for (const AVPixelFormat format : { AV_PIX_FMT_YUV420P10, AV_PIX_FMT_YUV444P }) {
        for (const auto& one : cases) {
            const QRgb color = seen(one.values, one.transfer, format);
            EXPECT_TRUE(Near(color, one.expected, 12)) << Name(one.values) << " is " << Name(color);
        }
        const int paper = qRed(seen(qRgb(148, 148, 148), AVCOL_TRC_SMPTE2084, format));
        const int lamp = qRed(seen(qRgb(170, 170, 170), AVCOL_TRC_SMPTE2084, format));
        EXPECT_GT(paper, 200);
        EXPECT_GT(lamp, paper + 5);
        EXPECT_LT(lamp, 255);
    }
}

// White is as bright as a page, which is pressed together a little.
TEST(HdrChange, WhatIsDrawnIntoAnHdrPictureKeepsItsColours)
{
    constexpr QRgb white = qRgb(255, 255, 255);
    Frame frame;
    for (const auto& [transfer, shownWhite] :
        { std::pair(AVCOL_TRC_SMPTE2084, 228), { AVCOL_TRC_ARIB_STD_B67, 255 } }) {
        frame.transfer = transfer;
        const HdrChange* const change = HdrChange::For(frame);
        ASSERT_TRUE(change);
        for (const QRgb color : { black, qRgb(128, 128, 128), qRgb(200, 60, 30), qRgb(30, 90, 180), white }) {
            QImage picture(1, 1, QImage::Format_ARGB32);
            picture.setPixel(0, 0, color & 0x80FFFFFF);
            picture = change->Undone(picture);
            EXPECT_EQ(qAlpha(picture.pixel(0, 0)), 0x80);
            change->Apply(picture, picture.rect());
            const QRgb expected = color == white ? qRgb(shownWhite, shownWhite, shownWhite) : color;
            EXPECT_TRUE(Near(picture.pixel(0, 0), expected, 4)) << Name(color) << Name(picture.pixel(0, 0));
        }
    }
}

TEST_P(ScreenTest, RunsPixelShadersInTheirOrder)
{
    const QString swap = "sampler s0 : register(s0);\n"
                         "float4 main(float2 at : TEXCOORD0) : COLOR { return tex2D(s0, at).bgra; }";
    // The second constant is the size of a pixel: the colour from 32 pixels to the left comes along.
    const QString smear = "sampler s0 : register(s0); float4 unit : register(c1);\n"
                          "float4 main(float2 at : TEXCOORD0) : COLOR\n"
                          "{ return tex2D(s0, at) + tex2D(s0, at - float2(32 * unit.x, 0)).gbra; }";
    Frame frame = Plain(red, { 64, 48 });
    auto* pixels = reinterpret_cast<QRgb*>(const_cast<uint8_t*>(frame.plane[0]));
    for (int y = 0; y < 48; ++y)
        std::fill_n(pixels + y * 64 + 32, 32, black);
    screen.Show(std::move(frame), Screen::atOnce);
    const auto halves = [&] {
        const QImage seen = screen.Grab();
        return std::pair(seen.pixel(40, 60), seen.pixel(120, 60));
    };

    EXPECT_EQ(screen.SetShader(0, swap, "ps_2_0"), QString());
    EXPECT_EQ(screen.SetShader(1, smear, "ps_2_0"), QString());
    EXPECT_EQ(halves(), std::pair(qRgb(0, 255, 255), green));
    EXPECT_EQ(screen.SetShader(0, swap, "ps_2_0"), QString()); // a new chain
    EXPECT_EQ(halves(), std::pair(blue, black));
    EXPECT_TRUE(screen.SetShader(0, "\n\nfloat4 main( { }", "ps_2_0").contains("0:3:")); // names the line
    EXPECT_EQ(halves(), std::pair(red, black));
    screen.ClearShaders();
    EXPECT_EQ(halves(), std::pair(red, black));
}

TEST(ScreenShaders, OneThatTheDriverRefusesIsReported)
{
    // It reads more pictures than any driver has places for.
    QString source, sum;
    for (int i = 0; i < 300; i++) {
        source += QString("sampler s%1 : register(s%1);\n").arg(i);
        sum += QString("+ tex2D(s%1, at)").arg(i);
    }
    source += "float4 main(float2 at : TEXCOORD0) : COLOR { return " + sum + "; }";
    Screen screen { nullptr, { 16, 16 } };
    EXPECT_EQ(screen.SetShader(0, source, "ps_2_0"), "CreatePixelShader error!");
    EXPECT_EQ(screen.SetShader(0, same, "ps_2_0"), QString());
}

static QImage Filled(QRgb color, QSize size = { 160, 120 })
{
    QImage picture(size, QImage::Format_ARGB32_Premultiplied);
    picture.fill(color);
    return picture;
}

TEST_P(ScreenTest, LayersWaitForTheirTime)
{
    const auto layer = [&](QRgb color, Time due) {
        screen.SetLayer(0, { { Filled(color), { 0, 0, 160, 120 } } }, Screen::Blend::Premultiplied, due);
    };
    screen.Show(Plain(red), Screen::atOnce);
    layer(green, 1 * second);
    layer(blue, 2 * second);
    screen.SetLayer(0, {}, Screen::Blend::Premultiplied, 3 * second);
    SetTestTime(1 * second - 1);
    EXPECT_EQ(Middle(), red);
    SetTestTime(1 * second);
    EXPECT_EQ(Middle(), green);

    screen.Hold(); // for five seconds
    SetTestTime(6 * second);
    EXPECT_EQ(Middle(), green);
    screen.Resume(5 * second);
    EXPECT_EQ(Middle(), green);
    SetTestTime(7 * second);
    EXPECT_EQ(Middle(), blue);

    screen.Flush(); // what would have hidden it is forgotten
    SetTestTime(9 * second);
    EXPECT_EQ(Middle(), blue);
    layer(green, 10 * second);
    layer(0, Screen::atOnce); // and so is what waits when another comes at once
    SetTestTime(11 * second);
    EXPECT_EQ(Middle(), red);
}

TEST_P(ScreenTest, NothingOfASparseLayerIsLost)
{
    QImage dots = Filled(0, { 150, 101 });
    const QPoint places[] = { { 0, 0 }, { 31, 15 }, { 32, 16 }, { 100, 16 }, { 149, 100 } };
    for (const QPoint at : places)
        dots.setPixel(at, green);
    screen.Show(Plain(red), Screen::atOnce);
    screen.SetLayer(1, { { dots, { { 5, 7 }, dots.size() } }, { Filled(blue, { 40, 40 }), { 140, -20, 40, 40 } } },
        Screen::Blend::Premultiplied);
    QImage expected = Filled(red).convertToFormat(QImage::Format_RGB32);
    for (const QPoint at : places)
        expected.setPixel(at + QPoint(5, 7), green);
    for (int i = 0; i < 400; ++i)
        expected.setPixel(140 + i % 20, i / 20, blue);
    EXPECT_EQ(screen.Grab(), expected);
}

TEST_P(ScreenTest, ColorControlsChangeThePictureAlone)
{
    const struct {
        Screen::Colors colors;
        QRgb from, expected;
    } cases[] = {
        { { .brightness = 43.8 }, qRgb(100, 50, 0), qRgb(151, 101, 51) },
        { { .contrast = 1.5 }, qRgb(100, 50, 200), qRgb(150, 75, 255) },
        { { .saturation = 0 }, red, qRgb(76, 76, 76) },
        { { .hue = 180 }, qRgb(150, 100, 100), qRgb(80, 130, 130) },
        { { .hue = 90 }, qRgb(150, 100, 100), qRgb(103, 128, 70) }, // as ffmpeg's hue=90 has it
        { { .gamma = 2 }, qRgb(64, 64, 64), qRgb(128, 128, 128) },
    };
    screen.SetPlace({ 20, 0, 140, 120 });
    screen.SetLayer(0, Filled(green, { 8, 8 }), { 30, 0, 8, 8 }, Screen::Blend::Premultiplied);
    for (const auto& one : cases) {
        screen.SetColors(one.colors);
        screen.Show(
            InFormat(one.from, { 64, 48 }, AV_PIX_FMT_YUV420P, AVCOL_SPC_SMPTE170M, AVCOL_RANGE_MPEG), Screen::atOnce);
        const QImage seen = screen.Grab();
        EXPECT_TRUE(Near(seen.pixel(80, 60), one.expected)) << Name(seen.pixel(80, 60)) << " " << Name(one.expected);
        EXPECT_EQ(seen.pixel(10, 60), black);
        EXPECT_EQ(seen.pixel(32, 2), green);
    }
}

// Drivers crash where the window goes meanwhile.
TEST(Screen, IsClosedWhileOpenGlStarts)
{
    if (QGuiApplication::platformName() == "xcb") {
        for (int wait = 0; wait < 30; ++wait) {
            QWindow panel;
            Screen screen(&panel);
            screen.SetOpenGl(true);
            screen.Grab(); // when it has answered, OpenGL draws into memory
            panel.show();
            std::this_thread::sleep_for(std::chrono::milliseconds(wait));
        }
        return;
    }
    // Once more, in a process that has windows.
    QProcess server, again;
    server.start("Xvfb", { "-displayfd", "1", "-nolisten", "tcp" });
    while (!server.canReadLine() && server.waitForReadyRead()) { }
    if (!server.canReadLine())
        GTEST_SKIP() << "Xvfb doesn't start";
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", ':' + server.readLine().trimmed());
    environment.insert("QT_QPA_PLATFORM", "xcb");
    again.setProcessEnvironment(environment);
    again.start(QCoreApplication::applicationFilePath(), { "--gtest_filter=Screen.IsClosedWhileOpenGlStarts" });
    EXPECT_TRUE(again.waitForFinished(120000));
    EXPECT_EQ(again.exitStatus(), QProcess::NormalExit);
    server.terminate();
    server.waitForFinished();
}
