#include "tests/filterbase/Tools.h"

#include "filterbase/pictures/BmpFile.h"

#include <QtEndian>

namespace {

template <class Number> QByteArray Bytes(Number number)
{
    QByteArray bytes(sizeof(Number), 0);
    qToLittleEndian(number, bytes.data());
    return bytes;
}

QByteArray Bmp(int width, int height, int bits, int compression, const QByteArray& colors, const QByteArray& pixels)
{
    const QByteArray info = Bytes(40) + Bytes(width) + Bytes(height) + Bytes<qint16>(1) + Bytes(qint16(bits))
        + Bytes(compression) + Bytes(int(pixels.size())) + QByteArray(16, 0) + colors;
    return "BM" + Bytes(int(14 + info.size() + pixels.size())) + Bytes(0) + Bytes(int(14 + info.size())) + info
        + pixels;
}

} // namespace

TEST(BmpFile, EveryDepthShowsWhatBmptopnmShows)
{
    const QByteArray masks565 = Bytes(0xF800) + Bytes(0x7E0) + Bytes(0x1F);
    const struct {
        int bits, compression;
        QByteArray colors;
    } kinds[] = {
        { 1, 0, Noise(4 << 1) },
        { 4, 0, Noise(4 << 4) },
        { 8, 0, Noise(4 << 8) },
        { 16, 0, {} },
        { 16, 3, masks565 },
        { 24, 0, {} },
        { 32, 0, {} },
    };
    for (const auto& kind : kinds)
        for (const int height : { 11, -11 }) {
            SCOPED_TRACE(testing::Message() << kind.bits << " bits, height " << height);
            const QByteArray pixels = Noise(qsizetype(BmpRowLength(13, kind.bits)) * 11);
            const QByteArray file = Bmp(13, height, kind.bits, kind.compression, kind.colors, pixels);
            const TPixels picture = LoadPicture(file);
            // bmptopnm overlooks the masks, and the other one rounds up.
            const bool hasMasks = kind.compression == 3;
            const TPixmap expected(Shell(hasMasks ? "convert bmp:- -depth 8 ppm:-" : "bmptopnm | ppmtoppm", file));
            EXPECT_LE(LargestDifference(Colors(picture), expected.pixels), hasMasks ? 1 : 0);
            EXPECT_EQ(picture.TransparentColor, picture.GetPixel(0, 0));
            EXPECT_EQ(picture.HasAlphaMask(), kind.bits == 32);
        }
}

// Today's programs write headers of 108 and 124 bytes.
TEST(BmpFile, NewerHeadersBringTheirMasks)
{
    const struct {
        const char* options;
        bool hasAlpha;
    } written[] = {
        { "", false },
        { "-define bmp:format=bmp4", false },
        { "-colors 16 -type palette", false },
        { "-alpha set -channel A -evaluate set 40%", true },
    };
    for (const auto& [options, hasAlpha] : written) {
        const QByteArray file = Shell(QString("convert -size 13x11 gradient:red-blue %1 bmp:-").arg(options), {});
        const TPixels picture = LoadPicture(file);
        EXPECT_GE(file[14], 108) << options;
        EXPECT_EQ(Colors(picture), TPixmap(Shell("convert bmp:- -alpha off -depth 8 ppm:-", file)).pixels) << options;
        EXPECT_EQ(picture.HasAlphaMask(), hasAlpha) << options;
        EXPECT_EQ(picture.GetPixel(0, 0) >> 24, hasAlpha ? 102u : 0u) << options;
    }

    // Some put alpha into the lowest byte, or leave that byte unused.
    for (const int alphaMask : { 0xFF, 0 }) {
        const QByteArray masks = Bytes(0xFF000000) + Bytes(0xFF0000) + Bytes(0xFF00) + Bytes(alphaMask);
        QByteArray file = Bmp(1, 1, 32, 3, masks + QByteArray(52, 0), Bytes(0x10203040));
        file[14] = 108;
        const TPixels picture = LoadPicture(file);
        EXPECT_EQ(picture.GetPixel(0, 0), alphaMask ? 0x40102030u : 0x102030u);
        EXPECT_EQ(picture.HasAlphaMask(), alphaMask != 0);
    }
}

TEST(BmpFile, UnpacksRunLengths)
{
    const struct {
        int bits;
        QByteArray pixels;
        const char* shown; // row by row, from the top
    } cases[] = {
        // a run, single pixels with a byte to fill up, a new line, a move, a run, the end
        { 8,
            QByteArray::fromHex("0507"
                                "0003010203"
                                "00"
                                "0000"
                                "00020201"
                                "0409"
                                "0001"),
            "0000000000000 0099990000000 0000000000000 7777712300000 " },
        { 4,
            QByteArray::fromHex("0517"
                                "0005123450"
                                "00"
                                "0000"
                                "00020201"
                                "049A"
                                "0001"),
            "0000000000000 009a9a0000000 0000000000000 1717112345000 " },
    };
    for (const auto& [bits, pixels, shown] : cases) {
        QByteArray palette; // each colour is its own number
        for (int i = 0; i < 1 << bits; i++)
            palette += Bytes(i);
        QString seen;
        for (const uint32_t color : Colors(LoadPicture(Bmp(13, 4, bits, bits == 8 ? 1 : 2, palette, pixels))))
            seen += QString::number(color, 16) + (seen.size() % 14 == 12 ? " " : "");
        EXPECT_EQ(seen, shown) << bits;
    }

    // Runs that leave the picture, and no end.
    const QByteArray wild = Bmp(3, 2, 8, 1, Noise(4 << 8),
        QByteArray::fromHex("FF01"
                            "0002FFFF"
                            "FF02"
                            "00FF01"));
    EXPECT_EQ(LoadPicture(wild).Width(), 3);
}

TEST(BmpFile, RefusesWhatIsNoPicture)
{
    const QByteArray pixels = Noise(64);
    const QByteArray file = Bmp(4, 4, 32, 0, {}, pixels);
    const struct {
        const char* what;
        QByteArray file;
    } cases[] = {
        { "cut in the first header", file.first(13) },
        { "cut in the length of the second", file.first(16) },
        { "header of an unknown length", file.first(14) + Bytes(41) + file.mid(18) },
        { "sides whose product overflows", Bmp(65536, 65536, 32, 0, {}, pixels) },
        { "lowest height", Bmp(1, INT32_MIN, 1, 0, {}, pixels) },
        { "more pixels than the file can hold", Bmp(16000, 16000, 32, 0, {}, pixels) },
        { "width below 0", Bmp(-4, 4, 32, 0, {}, pixels) },
        { "7 bits", Bmp(4, 4, 7, 0, {}, pixels) },
    };
    for (const auto& [what, damaged] : cases)
        EXPECT_EQ(LoadError(damaged), "DIB is invalid") << what;

    TPixels picture(2, 2);
    QBuffer headerOnly;
    headerOnly.setData(file.first(14));
    headerOnly.open(QIODevice::ReadOnly);
    picture.LoadFromStream(headerOnly);
    EXPECT_EQ(picture.Width(), 2) << "nothing after the first header changes nothing";

    const std::vector<uint32_t> half = Colors(LoadPicture(file.chopped(32)));
    EXPECT_EQ(half[0], 0u);
    EXPECT_EQ(half[15], Colors(LoadPicture(file))[15]);
}

TEST(BmpFile, WritesWhatOthersRead)
{
    TPixels picture(7, 5);
    for (int i = 0; i < 35; i++)
        picture.Bits()[i] = uint32_t(i) * 0x01234567u;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.SaveToStream(file);
    EXPECT_EQ(TPixmap(Shell("bmptopnm | ppmtoppm", file.data())).pixels, Colors(picture));
    EXPECT_EQ(Colors(LoadPicture(file.data())), Colors(picture));
}

TEST(BmpFile, SurvivesDamage)
{
    LoadDamaged([](std::mt19937& random) {
        const int depths[] = { 1, 4, 8, 16, 24, 32, 4, 8 }, kind = int(random() % 8);
        const int compression = kind == 6 ? 2 : kind == 7 ? 1 : kind == 3 ? 3 : 0;
        return Bmp(int(random() % 40), int(random() % 80) - 40, depths[kind], compression, Noise(int(random() % 1100)),
            Noise(int(random() % 6000), random()));
    });
}
