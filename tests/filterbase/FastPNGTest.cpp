/*
 * Builds PNG files chunk by chunk, mostly out of noise, and loads them with LoadPicture. Intact
 * files must give the same pixels as pngtopnm, which therefore has to be installed along with
 * ppmtoppm. Damaged files must either show the rows before the damage or be refused with one fixed
 * message. The builders nest: Png joins a Header, optional chunks and rows from NoiseRows, and
 * Chunk adds length and checksum to each part.
 */
#include "tests/filterbase/Tools.h"

#include <QtEndian>

#include <zlib.h>

namespace {

// The array holds a ninth byte, the closing zero, so users pass the length 8.
constexpr char signature[] = "\x89PNG\r\n\x1A\n";

// The length counts the data alone, while the checksum covers name and data. A chunk is thus 12
// bytes longer than its data: 25 bytes for a header, 12 for an empty IEND.
QByteArray Chunk(const QByteArray& name, const QByteArray& data)
{
    QByteArray chunk(4, 0), sum(4, 0);
    qToBigEndian(quint32(data.size()), chunk.data());
    const QByteArray content = name + data;
    qToBigEndian(quint32(crc32(0, reinterpret_cast<const Bytef*>(content.data()), uInt(content.size()))), sum.data());
    return chunk + content + sum;
}

QByteArray Header(int width, int height, int depth, int colorType, bool interlaced)
{
    // Width and height take four bytes each; five single bytes follow, 13 in all.
    QByteArray data(8, 0);
    qToBigEndian(width, data.data());
    qToBigEndian(height, data.data() + 4);
    return Chunk("IHDR", data + char(depth) + char(colorType) + '\0' + '\0' + char(interlaced));
}

// Noise is a valid picture as long as every row begins with one of the five filters.
QByteArray NoiseRows(int width, int height, int bitsPerPixel, bool interlaced)
{
    // First column, first row, column step and row step of each interlacing pass.
    constexpr int passes[7][4] = { { 0, 0, 8, 8 }, { 4, 0, 8, 8 }, { 0, 4, 4, 8 }, { 2, 0, 4, 4 }, { 0, 2, 2, 4 },
        { 1, 0, 2, 2 }, { 0, 1, 1, 2 } };
    QByteArray rows;
    // Rows are padded to whole bytes: 21 pixels of 1 bit take (21 + 7) / 8 = 3. A pass without
    // columns adds nothing, not even filter bytes.
    const auto add = [&](int passWidth, int passHeight) {
        for (int y = 0; y < passHeight && passWidth > 0; y++) {
            const int number = int(rows.size()) + y;
            rows += char(number % 5) + Noise((passWidth * bitsPerPixel + 7) / 8, uint32_t(number));
        }
    };
    if (!interlaced)
        add(width, height);
    // Counts the columns and rows that a pass touches, rounding up. With width 21 the second pass
    // has (21 - 4 + 8 - 1) / 8 = 3 columns: 4, 12 and 20. With width 1 it has none.
    for (int i = 0; interlaced && i < 7; i++)
        add((width - passes[i][0] + passes[i][2] - 1) / passes[i][2],
            (height - passes[i][1] + passes[i][3] - 1) / passes[i][3]);
    return rows;
}

// qCompress puts four bytes of length before the zlib stream, which have no place in a PNG.
QByteArray Packed(const QByteArray& rows) { return qCompress(rows, 6).mid(4); }

// The compressed rows are cut at a third, with an empty IDAT between the parts, so the reader has
// to carry its unpacking across chunks. What is passed as `between` lands after the header and
// before the rows.
QByteArray Png(const QByteArray& header, const QByteArray& between, const QByteArray& rows)
{
    const QByteArray packed = Packed(rows);
    const qsizetype cut = packed.size() / 3;
    return QByteArray(signature, 8) + header + between + Chunk("IDAT", packed.first(cut)) + Chunk("IDAT", {})
        + Chunk("IDAT", packed.mid(cut)) + Chunk("IEND", {});
}

// The value is the gamma times 100000, so 60000 means 0.6.
QByteArray Gamma(quint32 gamma)
{
    QByteArray data(4, 0);
    qToBigEndian(gamma, data.data());
    return Chunk("gAMA", data);
}

} // namespace

TEST(FastPNG, EveryKindShowsWhatPngtopnmShows)
{
    const struct {
        int colorType, samples;
        std::vector<int> depths;
    } kinds[] = {
        { 0, 1, { 1, 2, 4, 8, 16 } },
        { 2, 3, { 8, 16 } },
        { 3, 1, { 1, 2, 4, 8 } },
        { 4, 2, { 8, 16 } },
        { 6, 4, { 8, 16 } },
    };
    for (const auto& kind : kinds)
        for (const int depth : kind.depths)
            for (const auto& [width, interlaced] : { std::pair(21, false), { 21, true }, { 1, true } }) {
                SCOPED_TRACE(testing::Message() << "type " << kind.colorType << ", " << depth << " bits"
                                                << (interlaced ? ", interlaced" : "") << ", width " << width);
                // Noise can hold any index the depth allows, so the palette has an entry for each:
                // 3 << 2 = 12 bytes are four colours at 2 bits.
                const QByteArray palette = kind.colorType == 3 ? Chunk("PLTE", Noise(3 << depth)) : QByteArray();
                const QByteArray file = Png(Header(width, 13, depth, kind.colorType, interlaced), palette,
                    NoiseRows(width, 13, kind.samples * depth, interlaced));
                const TPixels picture = LoadPicture(file);
                EXPECT_EQ(picture.Width(), width);
                EXPECT_EQ(picture.Height(), 13);
                // ppmtoppm turns the grey and black-and-white output of pngtopnm into colour, so
                // one kind of pixmap serves all types.
                EXPECT_EQ(Colors(picture), TPixmap(Shell("pngtopnm | ppmtoppm", file)).pixels);
                EXPECT_EQ(picture.HasAlphaMask(), kind.colorType >= 4);
                if (picture.HasAlphaMask()) {
                    // The mask comes out as grey, with the same value in all three colours, so the
                    // lowest byte is enough.
                    const TPixmap alpha(Shell("pngtopnm -alpha | ppmtoppm", file));
                    for (size_t i = 0; i < alpha.pixels.size(); i++)
                        ASSERT_EQ(picture.AlphaMask[i], alpha.pixels[i] & 255);
                }
            }
}

TEST(FastPNG, AppliesGammaToWhatFollows)
{
    // 13 rows of a filter byte and 21 bytes. They serve 21 grey or palette pixels as well as 7
    // pixels of three colours.
    const QByteArray rows = NoiseRows(21, 13, 8, false);
    const auto load = [&](int colorType, const QByteArray& chunks) {
        return Colors(LoadPicture(Png(Header(21, 13, 8, colorType, false), chunks, rows)));
    };
    // Entry i is the grey i, so a palette picture looks like the grey picture of the same rows.
    QByteArray ramp;
    for (int i = 0; i < 256; i++)
        ramp += QByteArray(3, char(i));

    const QByteArray grey = Png(Header(21, 13, 8, 0, false), Gamma(60000), rows);
    const std::vector<uint32_t> expected = TPixmap(Shell("pngtopnm -gamma=2.2 | ppmtoppm", grey)).pixels;
    EXPECT_EQ(Colors(LoadPicture(grey)), expected);
    // Gamma changes a palette that comes after it; in the next check it comes too late and the
    // colours stay as stored.
    EXPECT_EQ(load(3, Gamma(60000) + Chunk("PLTE", ramp)), expected);
    EXPECT_EQ(load(3, Chunk("PLTE", ramp) + Gamma(60000)), load(0, {}));
    EXPECT_EQ(load(0, Gamma(45455)), load(0, {})) << "what screens expect";

    const QByteArray color = Png(Header(7, 13, 8, 2, false), Gamma(60000), rows);
    EXPECT_EQ(Colors(LoadPicture(color)), TPixmap(Shell("pngtopnm -gamma=2.2 | ppmtoppm", color)).pixels);
}

TEST(FastPNG, ShowsWhatCameBeforeTheDamage)
{
    const QByteArray header = Header(16, 16, 8, 2, false);
    const QByteArray rows = NoiseRows(16, 16, 24, false);
    const QByteArray file = Png(header, {}, rows);
    const std::vector<uint32_t> whole = Colors(LoadPicture(file));

    EXPECT_EQ(Colors(LoadPicture(file.chopped(12))), whole) << "without the last chunk";

    // Noise hardly shrinks, so half the file still holds the first six rows of 16 pixels. The last
    // pixel was never reached and stays 0.
    const std::vector<uint32_t> half = Colors(LoadPicture(file.first(file.size() / 2)));
    EXPECT_TRUE(std::equal(whole.begin(), whole.begin() + 16 * 6, half.begin()));
    EXPECT_EQ(half.back(), 0u);

    QByteArray wrongSum = file;
    // Skips the signature (8), the header chunk (25) and the length and name of the IDAT (8), then
    // changes byte 100 of its data while the checksum stays as it was.
    wrongSum[8 + 25 + 8 + 100]++; // in the first of two chunks of rows
    EXPECT_EQ(Colors(LoadPicture(wrongSum)).back(), 0u);
}

TEST(FastPNG, RefusesWhatIsNoPicture)
{
    const QByteArray rows = NoiseRows(4, 4, 24, false);
    const QByteArray header = Header(4, 4, 8, 2, false);
    QByteArray wrongSum = Chunk("tEXt", "a");
    wrongSum.back()++;
    // Each file breaks one rule and all share one message. Limits are tried just beyond the edge:
    // 65536 pixels of width, 257 transparent entries where a palette has at most 256.
    const struct {
        const char* what;
        QByteArray file;
    } cases[] = {
        { "65536 pixels wide", Png(Header(65536, 4, 8, 2, false), {}, rows) },
        { "more pixels than the file can hold", Png(Header(65535, 65535, 8, 2, false), {}, rows) },
        { "no rows", QByteArray(signature, 8) + header + Chunk("IEND", {}) },
        { "cut before the rows", QByteArray(signature, 8) + header },
        { "width 0", Png(Header(0, 4, 8, 2, false), {}, rows) },
        { "colour of 4 bits", Png(Header(4, 4, 4, 2, false), {}, rows) },
        { "long list of transparent colours", Png(header, Chunk("tRNS", QByteArray(257, 0)), rows) },
        { "wrong checksum before the rows", Png(header, wrongSum, rows) },
        { "chunk of 4 GB", QByteArray(signature, 8) + header + QByteArray("\xFF\xFF\xFF\xFFtEXt") + rows },
        { "palette missing", Png(Header(4, 4, 8, 3, false), {}, rows) },
    };
    for (const auto& [what, file] : cases)
        EXPECT_EQ(LoadError(file), "PNG is invalid") << what;
}

TEST(FastPNG, SurvivesDamage)
{
    LoadDamaged([](std::mt19937& random) {
        // Depth is 1, 2, 4, 8 or 16 whatever the type, so many pairs are not allowed. Sizes start
        // at 0, palettes may pass 256 entries, and the rows are plain noise with filter bytes
        // beyond 4.
        const int types[] = { 0, 2, 3, 4, 6 }, type = types[random() % 5], depth = 1 << random() % 5;
        const QByteArray palette = Chunk("PLTE", Noise(int(random() % 300) * 3));
        const QByteArray header = Header(int(random() % 40), int(random() % 40), depth, type, random() % 2);
        return Png(header, Gamma(random()) + palette, Noise(int(random() % 9000), random()));
    });
}
