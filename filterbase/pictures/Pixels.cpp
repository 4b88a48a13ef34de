/*
 * Holds a picture's pixels, loads and saves them, and blurs, blends and draws on them. Loading
 * tells BMP from PNG by the first bytes and hands the stream to the matching reader. DrawPixels
 * cuts the block to both pictures and the clip, then works row by row with a copy, a blend or a
 * colour key. Blending reads the alpha inside the pixels, so a separate AlphaMask has to go
 * through ApplyAlphaMask first. A TCanvas borrows the pixel memory, and the picture must keep its
 * size while one lives.
 */
#include "filterbase/pictures/Pixels.h"

#include "filterbase/Vectorised.h"
#include "filterbase/frames/ColorRows.h"
#include "filterbase/pictures/BmpFile.h"
#include "filterbase/pictures/Cut.h"
#include "filterbase/pictures/FastPNG.h"
#include "platform/text/Files.h"

#include <QBuffer>

#include <cstring>

namespace {

constexpr uint32_t colorBits = 0x00FFFFFF;
constexpr size_t spare = 16; // pixels behind the last: who shows a picture uncopied may read them

size_t PixelsOf(const TPixels& picture) { return size_t(picture.Width()) * size_t(picture.Height()); }

bool IsTransparent(const uint32_t* pixels, int count)
{
    // Alpha sits in the top byte, so the combined value exceeds colorBits exactly when some pixel
    // has an alpha above 0.
    uint32_t all = 0;
    for (int i = 0; i < count; i++)
        all |= pixels[i];
    return all <= colorBits;
}

// Source over target by the source's alpha, in each byte (s·a + t·(256 − a) + 128) / 256, which is
// t + ((s − t)·a + 128) / 256. Alpha 255 counts as 256 and so copies the pixel. Every word holds two bytes of a
// pixel, the upper ones alpha and green; what overflows doesn't reach the byte that is kept.
inline void AlphaBlendEight(const uint32_t* source, uint32_t* target)
{
    // After the shift the odd words hold alpha and the even ones green; this copies each pixel's
    // alpha over both of its words.
    constexpr TWords16 wordWithAlpha = { 1, 1, 3, 3, 5, 5, 7, 7, 9, 9, 11, 11, 13, 13, 15, 15 };
    TWords16 s, t;
    std::memcpy(&s, source, sizeof s);
    std::memcpy(&t, target, sizeof t);
    const TWords16 upper = s >> 8;
    TWords16 alpha = SHUFFLED(upper, wordWithAlpha);
    alpha -= TWords16(alpha == 255); // a comparison that holds is −1
    // With s = 100, t = 200 and alpha 128 the change is (−12800 + 128) / 256, rounded down to −50.
    // In a byte that is 206, and 200 + 206 wraps round to 150, the right mean.
    const TWords16 lowerChange = ((s & 255) - (t & 255)) * alpha + 128;
    const TWords16 upperChange = (upper - (t >> 8)) * alpha + 128;
    // Added byte by byte, so that such a wrap doesn't carry into the neighbouring colour.
    const TBytes32 result = TBytes32(t) + TBytes32(lowerChange >> 8 | (upperChange & 0xFF00));
    std::memcpy(target, &result, sizeof result);
}

VECTORISED void AlphaBlendLine(const uint32_t* source, uint32_t* target, int count)
{
    constexpr int stretch = 64; // overlays are empty in most places
    int i = 0;
    // A stretch without alpha may be skipped, since blending it would leave the target as it is.
    // Looking at the first pixel saves the scan where the overlay is visible.
    for (; i + stretch <= count; i += stretch)
        if (source[i] > colorBits || !IsTransparent(source + i, stretch))
            for (int k = i; k < i + stretch; k += 8)
                AlphaBlendEight(source + k, target + k);
    for (; i + 8 <= count; i += 8)
        AlphaBlendEight(source + i, target + i);

    // The last pixels, fewer than 8, go through buffers, so nothing beyond the row is read or
    // written. The zeros that fill them up have alpha 0 and change nothing.
    uint32_t lastSource[8] = {}, lastTarget[8] = {};
    const size_t left = size_t(count - i) * sizeof(uint32_t);
    std::memcpy(lastSource, source + i, left);
    std::memcpy(lastTarget, target + i, left);
    AlphaBlendEight(lastSource, lastTarget);
    std::memcpy(target + i, lastTarget, left);
}

VECTORISED void ColorKeyLine(const uint32_t* source, uint32_t* target, int count, uint32_t key)
{
    for (int i = 0; i < count; i++)
        target[i] = source[i] == key ? target[i] : source[i];
}

VECTORISED void TakeAlpha(uint32_t* pixels, uint8_t* alpha, size_t count)
{
    for (size_t i = 0; i < count; i++) {
        alpha[i] = uint8_t(pixels[i] >> 24);
        pixels[i] &= colorBits;
    }
}

VECTORISED void GiveAlphaBack(uint32_t* pixels, const uint8_t* alpha, size_t count)
{
    // An alpha above 0 can only come from drawing after TakeAlpha; such pixels get 0, the others
    // their saved value.
    for (size_t i = 0; i < count; i++)
        pixels[i] = (pixels[i] & colorBits) | (pixels[i] > colorBits ? 0 : uint32_t(alpha[i]) << 24);
}

// The sums of a box of pixels, which moves along a row.
struct TBoxSum {
    // Whole numbers stay exact in a double up to 2^53, so adding and taking away columns along a
    // row leaves no drift.
    double red = 0, green = 0, blue = 0;

    void Add(const uint32_t* column, double sign)
    {
        red += sign * column[0];
        green += sign * column[1];
        blue += sign * column[2];
    }

    // Half a unit more than the sum keeps the product on the right side of every whole number.
    uint32_t Mean(double inverseCount) const
    {
        // Means are cut, not rounded: 29 over 3 pixels gives 29.5 / 3 = 9.83, so 9. A sum of 30
        // gives 10 even if the inverse is a trifle too small.
        return uint32_t((red + 0.5) * inverseCount) << 16 | uint32_t((green + 0.5) * inverseCount) << 8
            | uint32_t((blue + 0.5) * inverseCount);
    }
};

} // namespace

void TPixels::SetSize(int newWidth, int newHeight)
{
    if (newWidth == width && newHeight == height)
        return;
    // Gives the old memory back before the new is taken, and drops the AlphaMask, which fits only
    // the old size. The sizes are set last, so if the allocation throws, the picture is left
    // empty.
    Clear();
    if (newWidth > 0 && newHeight > 0)
        bits.resize(size_t(newWidth) * size_t(newHeight) + spare);
    width = std::max(newWidth, 0);
    height = std::max(newHeight, 0);
}

void TPixels::Clear()
{
    width = height = 0;
    // Swapping with an empty vector frees the memory, which clear() alone wouldn't do.
    decltype(bits)().swap(bits);
    std::vector<uint8_t>().swap(AlphaMask);
}

void TPixels::LoadFromStream(QIODevice& stream)
{
    if (stream.isSequential()) { // the loaders ask how much is left
        QByteArray data = stream.readAll();
        QBuffer whole(&data);
        whole.open(QIODevice::ReadOnly);
        return LoadFromStream(whole);
    }
    // Peeking leaves the stream where it was, so the chosen loader still meets the header.
    const QByteArray start = stream.peek(bmpFileHeaderSize);
    if (start.isEmpty())
        return;
    if (start.size() < bmpFileHeaderSize)
        throw EInvalidGraphic("DIB is invalid");
    if (start.startsWith("BM"))
        ReadBmp(stream, *this);
    else
        TFastPNG().Load(stream, *this);
}

void TPixels::LoadFromFile(const QString& fileName)
{
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::ReadOnly))
        throw EInvalidGraphic((fileName + ": " + file.errorString()).toStdString());
    LoadFromStream(file);
}

void TPixels::LoadFromImage(const QImage& image)
{
    const QImage pixels = image.convertToFormat(QImage::Format_ARGB32);
    // SetSize alone would keep an old AlphaMask when the size happens to be the same.
    Clear();
    SetSize(pixels.width(), pixels.height());
    for (int y = 0; y < height; y++)
        std::memcpy(GetScanLine(y), pixels.constScanLine(y), size_t(width) * 4);
    // Asked of the original, as the converted picture has an alpha channel in any case.
    if (!image.hasAlphaChannel())
        return;
    AlphaMask.resize(PixelsOf(*this));
    std::transform(
        Bits(), Bits() + AlphaMask.size(), AlphaMask.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
}

void TPixels::LoadFromBits24(std::span<const uint8_t> rows)
{
    const size_t rowLength = BmpRowLength(width, 24);
    // The last row may come without its padding: at a width of 5 a row takes 16 bytes, but 15 are
    // enough. Rows that the data doesn't reach keep their pixels.
    for (int y = height - 1; y >= 0 && rows.size() >= size_t(width) * 3; y--) {
        RGB24ToRGB32(rows.data(), GetScanLine(y), width);
        rows = rows.subspan(std::min(rowLength, rows.size()));
    }
}

void TPixels::SaveToStream(QIODevice& stream) const
{
    if (!IsEmpty())
        WriteBmp(*this, stream);
}

void TPixels::SaveToFile(const QString& fileName) const
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    SaveToStream(file);
    QString error;
    if (!WriteFile(fileName, file.data(), &error))
        throw EInvalidGraphic((fileName + ": " + error).toStdString());
}

void TPixels::ApplyAlphaMask()
{
    if (IsEmpty())
        return;
    TransparentColor = bits[0];
    for (size_t i = 0; i < AlphaMask.size(); i++)
        bits[i] = (bits[i] & colorBits) | uint32_t(AlphaMask[i]) << 24;
}

void TPixels::FillRectColor(int x, int y, int rectWidth, int rectHeight, uint32_t color)
{
    // The source side is given as good as endless, so only the picture's own edges cut the block.
    const TCut columns = CutBlock(x, rectWidth, x, width, INT32_MAX);
    const TCut rows = CutBlock(y, rectHeight, y, height, INT32_MAX);
    for (int row = 0; columns.Length > 0 && row < rows.Length; row++)
        std::fill_n(GetScanLine(rows.At + row) + columns.At, columns.Length, color);
}

// The box mean is built from running sums: `columns` slides down the picture and TBoxSum slides
// along each row, so the work per pixel doesn't grow with the radius. At the edges the box shrinks
// to the pixels that exist. A negative radius acts like a positive one.
void TPixels::Blur(int radius)
{
    if (IsEmpty() || radius == 0)
        return;
    const int64_t reach = std::abs(int64_t(radius));
    // Rows that were already overwritten are still needed with their old colours, to be taken out
    // of the sums.
    const auto source = bits;

    // Red, green and blue of every column, summed over the rows that the box covers.
    std::vector<uint32_t> columns(size_t(width) * 3);
    // A sign of uint32_t(−1) subtracts, because unsigned arithmetic wraps; the sums themselves
    // don't fall below 0.
    const auto addRow = [&](int64_t y, uint32_t sign) {
        const uint32_t* row = source.data() + size_t(y) * size_t(width);
        for (size_t x = 0; x < size_t(width); x++) {
            columns[x * 3] += sign * (row[x] >> 16 & 255);
            columns[x * 3 + 1] += sign * (row[x] >> 8 & 255);
            columns[x * 3 + 2] += sign * (row[x] & 255);
        }
    };

    // Stops one row short, as the main loop begins by adding row y + reach. With radius 1 and 3
    // rows, row 0 covers rows 0 and 1, row 1 covers all three, and row 2 drops row 0.
    for (int64_t y = 0; y < std::min<int64_t>(reach, height); y++)
        addRow(y, 1);
    for (int64_t y = 0; y < height; y++) {
        if (y + reach < height)
            addRow(y + reach, 1);
        if (y > reach)
            addRow(y - reach - 1, uint32_t(-1));
        const int64_t rows = std::min<int64_t>(y + reach, height - 1) - std::max<int64_t>(y - reach, 0) + 1;

        TBoxSum box;
        for (int64_t x = 0; x < std::min<int64_t>(reach, width); x++)
            box.Add(&columns[size_t(x) * 3], 1);
        uint32_t* out = GetScanLine(int(y));
        int64_t count = 0;
        double inverse = 0;
        for (int64_t x = 0; x < width; x++) {
            if (x + reach < width)
                box.Add(&columns[size_t(x + reach) * 3], 1);
            if (x > reach)
                box.Add(&columns[size_t(x - reach - 1) * 3], -1);
            const int64_t covered =
                rows * (std::min<int64_t>(x + reach, width - 1) - std::max<int64_t>(x - reach, 0) + 1);
            // Away from the left and right edges the count stays the same, so the division is
            // seldom needed.
            if (covered != count) {
                count = covered;
                inverse = 1.0 / double(count);
            }
            out[x] = box.Mean(inverse);
        }
    }
}

QImage TPixels::Image(QImage::Format format)
{
    return IsEmpty() ? QImage() : QImage(reinterpret_cast<uchar*>(Bits()), width, height, qsizetype(width) * 4, format);
}

const QImage TPixels::Image(QImage::Format format) const
{
    // Built from a const pointer, the QImage copies the pixels before anything is drawn on it, so
    // a const picture can't be changed this way.
    return IsEmpty() ? QImage()
                     : QImage(reinterpret_cast<const uchar*>(Bits()), width, height, qsizetype(width) * 4, format);
}

// Whatever Qt draws gets an alpha above 0, so with all alpha taken away it tells the drawn pixels from the others.
TPixels::TCanvas::TCanvas(TPixels& target)
    : picture(target)
    , image(target.Image())
    , oldAlpha(PixelsOf(target))
{
    // Has to come before begin: alpha that was still there would later pass for something drawn.
    TakeAlpha(picture.Bits(), oldAlpha.data(), oldAlpha.size());
    if (!image.isNull())
        begin(&image);
}

TPixels::TCanvas::~TCanvas()
{
    // Painting must end here, because `image` is destroyed before the QPainter base. For an empty
    // picture it never began.
    if (isActive())
        end();
    GiveAlphaBack(picture.Bits(), oldAlpha.data(), std::min(oldAlpha.size(), PixelsOf(picture)));
}

void DrawPixels(const QRect& clip, TPixels& target, int x, int y, int width, int height, const TPixels& source,
    int sourceX, int sourceY, TDrawMode mode)
{
    // The right end of the clip is added up in 64 bits, as left plus width may exceed an int.
    const TCut columns =
        CutBlock(x, width, sourceX, target.Width(), source.Width(), clip.left(), int64_t(clip.left()) + clip.width());
    const TCut rows =
        CutBlock(y, height, sourceY, target.Height(), source.Height(), clip.top(), int64_t(clip.top()) + clip.height());
    // Rows need no such test, since the loop below doesn't run for a length of 0 or less.
    if (columns.Length <= 0)
        return;
    if (mode == TDrawMode::AlphaOrColorKey)
        mode = source.HasAlphaMask() ? TDrawMode::Alpha : TDrawMode::ColorKey;

    for (int row = 0; row < rows.Length; row++) {
        const uint32_t* from = source.GetScanLine(rows.SourceAt + row) + columns.SourceAt;
        uint32_t* to = target.GetScanLine(rows.At + row) + columns.At;
        if (mode == TDrawMode::Opaque)
            std::memmove(to, from, size_t(columns.Length) * 4); // a picture may be copied onto itself
        else if (mode == TDrawMode::Alpha)
            AlphaBlendLine(from, to, columns.Length);
        else
            ColorKeyLine(from, to, columns.Length, source.TransparentColor);
    }
}
