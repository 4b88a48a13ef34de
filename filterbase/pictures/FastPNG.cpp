/*
 * Decodes a PNG into a TPixels in one pass over the stream, with two rows and one chunk of image
 * data in memory. Load leads the way: TChunks splits the stream, ReadHeader sets the fields the
 * other methods rely on, and the chunks before the first IDAT fill the gamma table and the
 * palette. Then TImageData inflates row after row across the borders of chunks, Unfilter restores
 * the samples with the help of the row above, and PutRow turns them into colours. A bad header
 * throws, while image data that ends early leaves the remaining rows as they were filled
 * beforehand.
 */
#include "filterbase/pictures/FastPNG.h"

#include "filterbase/pictures/PictureSize.h"
#include "filterbase/pictures/Pixels.h"

#include <QIODevice>
#include <QtEndian>

#include <zlib.h>

#include <cmath>
#include <cstdlib>
#include <numeric>

namespace {

// https://www.w3.org/TR/png/
constexpr char signature[] = "\x89PNG\r\n\x1A\n";
constexpr int signatureSize = 8;
constexpr int largestSide = 65535;
constexpr double screenGamma = 2.2;

struct TChunk {
    QByteArray name; // four letters; empty after the last chunk
    QByteArray data; // in a file cut short, what is left
    bool isIntact = false;

    // Bit 0x20 makes a letter small: 'I' is 0x49 and critical, 'g' is 0x67 and isn't. The name
    // must not be empty.
    bool IsCritical() const { return (name[0] & 0x20) == 0; }
};

class TChunks {
public:
    explicit TChunks(QIODevice& device)
        : stream(device)
    {
    }

    qint64 Left() const { return stream.size() - stream.pos(); }

    // The length is only a claim, so no more is read than is left. A chunk cut short is no error
    // here: it comes back with isIntact false, and the caller decides.
    TChunk Next()
    {
        const QByteArray start = stream.read(8);
        if (start.size() < 8)
            return {};
        const qint64 length = qFromBigEndian<uint32_t>(start.data());
        TChunk chunk = { start.sliced(4), stream.read(std::min(length, Left())), false };
        const QByteArray sum = stream.read(4);
        chunk.isIntact = sum.size() == 4 && qFromBigEndian<uint32_t>(sum.data()) == Crc(Crc(0, chunk.name), chunk.data);
        return chunk;
    }

private:
    static uint32_t Crc(uint32_t sum, const QByteArray& bytes)
    {
        return uint32_t(crc32(sum, reinterpret_cast<const Bytef*>(bytes.data()), uInt(bytes.size())));
    }

    QIODevice& stream;
};

// The rows of the picture, inflated out of one IDAT chunk after the other.
class TImageData {
public:
    TImageData(TChunk first, TChunks& others)
        : chunks(others)
    {
        isReady = inflateInit(&stream) == Z_OK;
        Feed(std::move(first));
    }
    ~TImageData() { inflateEnd(&stream); }
    // `stream` points into the bytes of `chunk`, and zlib's state points back to `stream`, so the
    // object has to stay in its place.
    Q_DISABLE_COPY_MOVE(TImageData)

    // False when there is nothing more. Of a last, broken row the missing bytes are 0.
    bool Read(std::span<uint8_t> row)
    {
        stream.next_out = row.data();
        stream.avail_out = uInt(row.size());
        // Anything but Z_OK ends the reading, the regular end of the data included. isReady then
        // stays false, so later calls find nothing more.
        while (isReady && stream.avail_out > 0) {
            if (stream.avail_in == 0) // a chunk may also be empty
                isReady = FeedNext();
            else
                isReady = inflate(&stream, Z_NO_FLUSH) == Z_OK;
        }
        std::fill(row.end() - stream.avail_out, row.end(), uint8_t(0));
        return stream.avail_out < row.size();
    }

private:
    void Feed(TChunk next)
    {
        chunk = std::move(next);
        stream.next_in = reinterpret_cast<Bytef*>(chunk.data.data());
        stream.avail_in = uInt(chunk.data.size());
    }

    // Past a chunk with a wrong checksum nothing is read.
    bool FeedNext()
    {
        if (!chunk.isIntact)
            return false;
        Feed(chunks.Next());
        return chunk.name == "IDAT";
    }

    TChunks& chunks;
    TChunk chunk;
    z_stream stream = {};
    bool isReady = false;
};

// Picks the neighbour nearest to left + above - corner. For 10, 20 and 12 that is 18: the
// distances are 8, 2 and 6, so `above` wins. On a tie left goes before above and above before
// corner; the format demands this order.
uint8_t Paeth(int left, int above, int corner)
{
    const int toLeft = std::abs(above - corner);
    const int toAbove = std::abs(left - corner);
    const int toCorner = std::abs(left + above - 2 * corner);
    if (toLeft <= toAbove && toLeft <= toCorner)
        return uint8_t(left);
    return uint8_t(toAbove <= toCorner ? above : corner);
}

// Undoes the filter of a row. `distance` is the length of a pixel; both rows have that many zeros before them.
template <size_t distance> void Unfilter(int filter, uint8_t* row, const uint8_t* above, size_t length)
{
    enum { sub = 1, up = 2, average = 3, paeth = 4 };
    // Points into the row that is being restored: left[i] must already be final, so the loops have
    // to run forwards.
    const uint8_t* left = row - distance;
    const uint8_t* corner = above - distance;
    if (filter == sub)
        for (size_t i = 0; i < length; i++)
            row[i] = uint8_t(row[i] + left[i]);
    else if (filter == up)
        for (size_t i = 0; i < length; i++)
            row[i] = uint8_t(row[i] + above[i]);
    else if (filter == average)
        for (size_t i = 0; i < length; i++)
            row[i] = uint8_t(row[i] + (left[i] + above[i]) / 2);
    else if (filter == paeth)
        for (size_t i = 0; i < length; i++)
            row[i] = uint8_t(row[i] + Paeth(left[i], above[i], corner[i]));
}

// Chosen once for a picture, so that the loops know their distance as a constant. Below 8 bits the
// neighbour is simply the byte before. The headers that ReadHeader accepts give 1, 2, 3, 4, 6 or 8
// bytes.
auto UnfilterFor(int bitsPerPixel)
{
    switch (std::max(bitsPerPixel / 8, 1)) {
    case 1:
        return &Unfilter<1>;
    case 2:
        return &Unfilter<2>;
    case 3:
        return &Unfilter<3>;
    case 4:
        return &Unfilter<4>;
    case 6:
        return &Unfilter<6>;
    default:
        return &Unfilter<8>;
    }
}

// A pass takes every stepX-th pixel of every stepY-th row.
struct TPass {
    int x, y, stepX, stepY;
};
constexpr TPass wholePicture[] = { { 0, 0, 1, 1 } };
// The seven passes of Adam7, in the order the data holds them; together they meet each pixel once.
constexpr TPass interlaced[] = { { 0, 0, 8, 8 }, { 4, 0, 8, 8 }, { 0, 4, 4, 8 }, { 2, 0, 4, 4 }, { 0, 2, 2, 4 },
    { 1, 0, 2, 2 }, { 0, 1, 1, 2 } };

} // namespace

bool TFastPNG::IsPNG(const QByteArray& start) { return start.startsWith(QByteArrayView(signature, signatureSize)); }

bool TFastPNG::ReadHeader(const QByteArray& data)
{
    if (data.size() < 13)
        return false;
    const auto sides = std::array { qFromBigEndian<uint32_t>(data.data()), qFromBigEndian<uint32_t>(data.data() + 4) };
    depth = uint8_t(data[8]);
    colorType = uint8_t(data[9]);
    const int compression = data[10], interlace = data[12];
    if (sides[0] > largestSide || sides[1] > largestSide || compression != 0 || interlace < 0 || interlace > 1)
        return false;
    width = int(sides[0]);
    height = int(sides[1]);
    isInterlaced = interlace == 1;

    switch (colorType) {
    case grey:
        return depth == 1 || depth == 2 || depth == 4 || depth == 8 || depth == 16;
    case indexed:
        return depth == 1 || depth == 2 || depth == 4 || depth == 8;
    case color:
    case greyAlpha:
    case colorAlpha:
        return depth == 8 || depth == 16;
    default:
        return false;
    }
}

int TFastPNG::BitsPerPixel() const
{
    // Indexed by the colour type: 3 samples for color, 4 for colorAlpha. The zeros belong to types
    // that ReadHeader refuses, so it has to run first.
    constexpr int samples[] = { 1, 0, 3, 1, 2, 0, 4 };
    return samples[colorType] * depth;
}

bool TFastPNG::ReadPalette(const QByteArray& data)
{
    if (data.size() % 3 != 0 || data.size() / 3 > 256)
        return false;
    // Colours are corrected as they are read, so gAMA has an effect on them only if it comes
    // before PLTE.
    const auto sample = [&](qsizetype i) { return uint32_t(gammaTable[uint8_t(data[i])]); };
    for (qsizetype i = 0; i < data.size(); i += 3)
        palette[size_t(i / 3)] = sample(i) << 16 | sample(i + 1) << 8 | sample(i + 2);
    hasPalette = true;
    return true;
}

void TFastPNG::ReadGamma(const QByteArray& data)
{
    const uint32_t gamma = data.size() == 4 ? qFromBigEndian<uint32_t>(data.data()) : 0;
    if (gamma == 0)
        return;
    // The file holds the gamma times 100000. 45455 gives an exponent of about 1 and changes next
    // to nothing; 100000 gives 1 / 2.2, which lifts 128 to 186.
    const double exponent = 1 / (gamma / 100000.0 * screenGamma);
    for (size_t i = 0; i < gammaTable.size(); i++)
        gammaTable[i] = uint8_t(std::lround(255 * std::pow(double(i) / 255, exponent)));
}

void TFastPNG::MakeGreyPalette()
{
    // Depth 2 has four greys; the second is 1 * 255 / 3 = 85, or 0x555555. At 16 bits PutRow looks
    // at the upper byte alone, so 256 entries are enough.
    const size_t last = (size_t(1) << std::min(depth, 8)) - 1;
    for (size_t i = 0; i <= last; i++)
        palette[i] = gammaTable[i * 255 / last] * 0x010101u;
}

void TFastPNG::PutRow(const uint8_t* row, int count, uint32_t* pixels, uint8_t* alpha, int step) const
{
    const int sample = depth == 16 ? 2 : 1; // bytes; the upper one comes first
    const auto colorAt = [&](const uint8_t* from) {
        return uint32_t(gammaTable[from[0]] << 16 | gammaTable[from[sample]] << 8 | gammaTable[from[sample * 2]]);
    };
    switch (colorType) {
    case grey:
    case indexed:
        for (int i = 0; i < count; i++) {
            const int bit = i * depth;
            // At depth 2, pixel 1 starts at bit 2 and is shifted by 8 - 2 - 2 = 4. At 16 bits the
            // index is the upper byte.
            const int value = depth >= 8 ? row[bit / 8] : row[bit / 8] >> (8 - depth - bit % 8) & ((1 << depth) - 1);
            pixels[i * step] = palette[size_t(value)];
        }
        break;
    case color:
        for (int i = 0; i < count; i++)
            pixels[i * step] = colorAt(row + i * sample * 3) | 0xFF000000;
        break;
    case greyAlpha:
        for (int i = 0; i < count; i++) {
            pixels[i * step] = palette[row[i * sample * 2]];
            alpha[i * step] = row[i * sample * 2 + sample];
        }
        break;
    case colorAlpha:
        for (int i = 0; i < count; i++) {
            const uint8_t* from = row + i * sample * 4;
            alpha[i * step] = from[sample * 3];
            pixels[i * step] = colorAt(from) | uint32_t(from[sample * 3]) << 24;
        }
        break;
    }
}

void TFastPNG::Load(QIODevice& stream, TPixels& picture)
{
    const auto require = [](bool isGood) {
        if (!isGood)
            throw EInvalidGraphic("PNG is invalid");
    };
    *this = {};
    picture.Clear();
    // A stream with another signature, or whose first chunk isn't IHDR, ends with the cleared
    // picture and doesn't throw.
    if (!IsPNG(stream.read(signatureSize)))
        return;
    std::iota(gammaTable.begin(), gammaTable.end(), uint8_t(0));

    TChunks chunks(stream);
    TChunk chunk = chunks.Next();
    if (chunk.name != "IHDR")
        return;
    require(chunk.isIntact && ReadHeader(chunk.data));
    require(IsPictureSizePlausible(width, height, BitsPerPixel(), chunks.Left()));

    for (chunk = chunks.Next(); chunk.name != "IDAT"; chunk = chunks.Next()) {
        // An empty name means that the stream has ended before any image data; IsCritical couldn't
        // look at its first letter.
        require(!chunk.name.isEmpty() && chunk.name != "IEND");
        if (chunk.name == "cHRM")
            continue;
        require(chunk.isIntact);
        if (chunk.name == "PLTE")
            require(ReadPalette(chunk.data));
        else if (chunk.name == "gAMA")
            ReadGamma(chunk.data);
        else if (chunk.name == "tRNS")
            require(chunk.data.size() <= 256);
        else
            require(!chunk.IsCritical());
    }
    // Only now, since the greys depend on the gamma and gAMA may come as late as just before IDAT.
    if (colorType == grey || colorType == greyAlpha)
        MakeGreyPalette();
    require(colorType != indexed || hasPalette);

    picture.SetSize(width, height);
    const size_t area = size_t(width) * size_t(height);
    std::fill_n(picture.Bits(), area, colorType == color ? 0xFF000000 : colorType == colorAlpha ? 0 : palette[0]);
    if (colorType == greyAlpha || colorType == colorAlpha)
        picture.AlphaMask.resize(area);

    TImageData data(std::move(chunk), chunks);
    const auto unfilter = UnfilterFor(BitsPerPixel());
    constexpr size_t margin = 8; // zeros before a row, as long as the longest pixel; the filter's byte is the last
    std::vector<uint8_t> row(margin + (size_t(width) * size_t(BitsPerPixel()) + 7) / 8);
    std::vector<uint8_t> above(row.size());
    for (const TPass& pass : isInterlaced ? std::span<const TPass>(interlaced) : wholePicture) {
        // Rounds up the columns from pass.x on. For the second pass, which starts at 4, a width of
        // 5 gives (5 + 8 - 4 - 1) / 8 = 1 and a width of 4 gives 0.
        const int count = (width + pass.stepX - pass.x - 1) / pass.stepX;
        const size_t length = (size_t(count) * size_t(BitsPerPixel()) + 7) / 8;
        std::fill(above.begin(), above.end(), uint8_t(0));
        // A pass without columns has no bytes in the data, not even for filters, so nothing may be
        // read for it.
        for (int y = pass.y; count > 0 && y < height; y += pass.stepY) {
            if (!data.Read(std::span(row).subspan(margin - 1, length + 1)))
                return;
            // The filter's byte lies where Unfilter looks for the left neighbour of the first
            // pixel, so it is taken out and cleared.
            const int filter = std::exchange(row[margin - 1], uint8_t(0));
            unfilter(filter, row.data() + margin, above.data() + margin, length);
            const size_t at = size_t(y) * size_t(width) + size_t(pass.x);
            uint8_t* alpha = picture.HasAlphaMask() ? picture.AlphaMask.data() + at : nullptr;
            PutRow(row.data() + margin, count, picture.Bits() + at, alpha, pass.stepX);
            // The next row is unfiltered against these raw samples; PutRow has applied the gamma
            // to the picture only.
            std::swap(row, above);
        }
    }
}
