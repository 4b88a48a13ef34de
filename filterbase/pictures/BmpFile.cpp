/*
 * Turns a BMP stream into the pixels of a TPixels, and a TPixels into a BMP of 24 bits. ReadBmp
 * goes through the stream once, from front to back: ReadHeader and ReadPalette must run in that
 * order, because each starts where the one before it stopped, and the pixels come after them. Run
 * lengths are unpacked straight into the picture, other pixels pass through a buffer of one file
 * row. For both, TRows settles whether the file starts at the top or at the bottom. A damaged
 * header or palette throws, missing pixels don't.
 */
#include "filterbase/pictures/BmpFile.h"

#include "filterbase/frames/ColorRows.h"
#include "filterbase/pictures/PictureSize.h"
#include "filterbase/pictures/Pixels.h"

#include <QIODevice>
#include <QtEndian>

#include <array>
#include <bit>
#include <cstring>

namespace {

// https://learn.microsoft.com/windows/win32/gdi/bitmap-storage
constexpr uint32_t coreHeaderSize = 12;
constexpr uint32_t infoHeaderSize = 40;
constexpr uint32_t infoHeader4Size = 108; // what most programs write today; they begin like the older one
constexpr uint32_t infoHeader5Size = 124;

enum TCompression : uint32_t { uncompressed = 0, runLength8 = 1, runLength4 = 2, colorMasks = 3 };

// Numbers, lowest byte first. What the file doesn't have can't be taken.
class TBytes {
public:
    explicit TBytes(QIODevice& device)
        : stream(device)
    {
    }

    qint64 Left() const { return stream.size() - stream.pos(); }
    qint64 TakeUpTo(void* bytes, qint64 count)
    {
        return std::max(stream.read(static_cast<char*>(bytes), count), qint64(0));
    }

    template <class Number> Number Take()
    {
        Number number;
        if (TakeUpTo(&number, sizeof number) != sizeof number)
            throw EInvalidGraphic("DIB is invalid");
        return qFromLittleEndian(number);
    }

    void Skip(qint64 count)
    {
        if (stream.skip(count) != count)
            throw EInvalidGraphic("DIB is invalid");
    }

private:
    QIODevice& stream;
};

// The bits of a pixel that hold red, green, blue and alpha.
using TMasks = std::array<uint32_t, 4>;
// Five bits a colour. The fourth mask isn't given and so is 0: no alpha.
constexpr TMasks usualMasks16 = { 0x7C00, 0x3E0, 0x1F };
constexpr TMasks usualMasks32 = { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 };

struct THeader {
    // 64 bits, so that std::abs of the lowest height a file can hold, -2147483648, still fits.
    int64_t width = 0;
    int64_t height = 0; // below 0: the top row comes first
    int bitsPerPixel = 0;
    uint32_t compression = uncompressed;
    uint32_t colorsUsed = 0;
    bool isCore = false;
    TMasks masks = usualMasks32; // used if the compression says so
};

// Fields are taken strictly in file order, the unused ones too, to get past them. The first number
// is the header's own length and decides which layout follows. Afterwards the stream stands at the
// palette.
THeader ReadHeader(TBytes& file)
{
    THeader header;
    const auto size = file.Take<uint32_t>();
    header.isCore = size == coreHeaderSize;
    if (header.isCore) {
        header.width = file.Take<uint16_t>();
        header.height = file.Take<uint16_t>();
        file.Take<uint16_t>(); // planes
        header.bitsPerPixel = file.Take<uint16_t>();
    } else if (size == infoHeaderSize || size == infoHeader4Size || size == infoHeader5Size) {
        header.width = file.Take<int32_t>();
        header.height = file.Take<int32_t>();
        file.Take<uint16_t>(); // planes
        header.bitsPerPixel = file.Take<uint16_t>();
        header.compression = file.Take<uint32_t>();
        file.Skip(12); // image size, two resolutions
        header.colorsUsed = file.Take<uint32_t>();
        file.Take<uint32_t>(); // important colours

        // The masks follow the older header and are part of the newer ones: the same place.
        const bool isNewer = size > infoHeaderSize;
        const size_t maskCount = isNewer ? 4 : header.compression == colorMasks ? 3 : 0;
        for (size_t i = 0; i < maskCount; i++)
            header.masks[i] = file.Take<uint32_t>();
        if (isNewer)
            file.Skip(size - infoHeaderSize - sizeof header.masks); // colour space
    } else {
        throw EInvalidGraphic("DIB is invalid");
    }
    return header;
}

using TPalette = std::array<uint32_t, 256>;

// An entry is blue, green, red and, except after the core header, a fourth byte. The bits per
// pixel must have been checked before, as they serve as a shift count here.
TPalette ReadPalette(TBytes& file, const THeader& header)
{
    TPalette palette = {};
    // A count of 0 stands for the full table: 16 entries at 4 bits. Above 8 bits the pixels don't
    // use the table, but a given count is still read, because the pixels come after it.
    size_t count = header.colorsUsed;
    if (count == 0 && header.bitsPerPixel <= 8)
        count = size_t(1) << header.bitsPerPixel;
    for (size_t i = 0; i < std::min(count, palette.size()); i++) {
        // Blue lands in the lowest byte and green above it: the bytes 0x10, 0x20, 0x30 become
        // 0x302010.
        const uint32_t blueGreen = file.Take<uint16_t>(), red = file.Take<uint8_t>();
        palette[i] = blueGreen | red << 16;
        if (!header.isCore)
            file.Skip(1);
    }
    return palette;
}

// One colour of a pixel, brought to 8 bits.
class TMaskedColor {
public:
    // For 0x7C00 the shift is 10 and `most` is 31. An empty mask would give a shift of 32, which
    // is undefined for 32 bits, so it gets 0.
    explicit TMaskedColor(uint32_t mask)
        : shift(mask ? std::countr_zero(mask) : 0)
        , most(mask >> shift)
    {
    }

    // Scales so that the largest value becomes 255: of five bits, 16 gives 16 * 255 / 31 = 131.
    // The product needs 64 bits because a mask may be wide. An empty mask gives 0 instead of a
    // division by 0.
    uint32_t Of(uint32_t pixel) const { return most ? uint32_t(uint64_t(pixel >> shift & most) * 255 / most) : 0; }

private:
    // Must stay before `most`, which is computed from it: members are initialised in the order
    // they are declared.
    int shift;
    uint32_t most;
};

class TRows {
public:
    TRows(TPixels& target, bool topRowFirst)
        : picture(target)
        , topDown(topRowFirst)
    {
    }

    uint32_t* At(int fileRow) const { return picture.GetScanLine(topDown ? fileRow : picture.Height() - 1 - fileRow); }

private:
    TPixels& picture;
    bool topDown;
};

// The leftmost pixel is in the highest bits: at 4 bits, pixel 0 is shifted by 8 - 4 * 1 = 4 and
// pixel 1 by 0. `bits` must divide 8.
void ReadRowIndexed(const uint8_t* from, uint32_t* to, int width, int bits, const TPalette& palette)
{
    const int perByte = 8 / bits;
    for (int x = 0; x < width; x++) {
        const int shift = 8 - bits * (x % perByte + 1);
        to[x] = palette[size_t(from[x / perByte] >> shift & ((1 << bits) - 1))];
    }
}

template <class Pixel> void ReadRowMasked(const uint8_t* from, uint32_t* to, int width, const TMasks& masks)
{
    const TMaskedColor red(masks[0]), green(masks[1]), blue(masks[2]), alpha(masks[3]);
    for (int x = 0; x < width; x++) {
        const uint32_t pixel = qFromLittleEndian<Pixel>(from + size_t(x) * sizeof(Pixel));
        to[x] = alpha.Of(pixel) << 24 | red.Of(pixel) << 16 | green.Of(pixel) << 8 | blue.Of(pixel);
    }
}

// Pairs of bytes: a run (count, value), or 0 and a code. What leaves the picture is dropped.
void ReadRunLengths(TBytes& file, const TRows& rows, int width, int height, int bits, const TPalette& palette)
{
    enum : uint8_t { endOfLine = 0, endOfPicture = 1, delta = 2 };
    int64_t x = 0, y = 0;
    // x moves on even where nothing is drawn. Both edges are checked for each pixel, as a delta
    // may have left the picture.
    const auto put = [&](int index) {
        if (x < width && y < height)
            rows.At(int(y))[x] = palette[size_t(index)];
        x++;
    };
    // Upper half first: a run of 5 with the value 0x12 gives 1, 2, 1, 2, 1.
    const auto nibble = [](int value, int i) { return i % 2 ? value & 15 : value >> 4; };

    // With fewer than two bytes left the picture just ends, so that a file cut short doesn't make
    // Take throw.
    while (file.Left() >= 2 && y < height) {
        const int count = file.Take<uint8_t>();
        const int value = file.Take<uint8_t>();
        if (count > 0) {
            for (int i = 0; i < count; i++)
                put(bits == 8 ? value : nibble(value, i));
        } else if (value == endOfLine) {
            x = 0;
            y++;
        } else if (value == endOfPicture) {
            return;
        } else if (value == delta) {
            uint8_t move[2] = {};
            file.TakeUpTo(move, 2);
            x += move[0];
            y += move[1];
        } else {
            // Values from 3 up are a count of single pixels. The largest, 255, takes 256 bytes
            // with its padding and just fits.
            uint8_t pixels[256];
            // Five pixels of 4 bits fill 3 bytes, and the file pads them to 4. The padding must be
            // taken too, or the next pair would start one byte early.
            const int length = bits == 8 ? value : (value + 1) / 2;
            const qint64 taken = file.TakeUpTo(pixels, length + length % 2);
            for (int i = 0; i < value && i * bits / 8 < taken; i++)
                put(bits == 8 ? pixels[i] : nibble(pixels[i / 2], i));
        }
    }
}

} // namespace

void ReadBmp(QIODevice& stream, TPixels& picture)
{
    TBytes file(stream);
    file.Skip(bmpFileHeaderSize);
    if (file.Left() == 0)
        return;
    const THeader header = ReadHeader(file);
    const int bits = header.bitsPerPixel;
    const bool isRunLength =
        (header.compression == runLength8 && bits == 8) || (header.compression == runLength4 && bits == 4);
    const bool isKnown = header.compression == uncompressed || isRunLength
        || (header.compression == colorMasks && (bits == 16 || bits == 32));
    const bool isDepth = bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
    // All checks, and the reading of the palette, come before Clear: a file that is refused leaves
    // the picture as it was.
    if (!isKnown || !isDepth || !IsPictureSizePlausible(header.width, std::abs(header.height), bits, file.Left()))
        throw EInvalidGraphic("DIB is invalid");

    TMasks masks = header.compression == colorMasks ? header.masks : bits == 16 ? usualMasks16 : usualMasks32;
    if (bits < 32)
        masks[3] = 0; // only whole bytes of alpha are taken
    const TPalette palette = ReadPalette(file, header);

    const int width = int(header.width);
    const int height = int(std::abs(header.height));
    picture.Clear();
    picture.SetSize(width, height);
    const TRows rows(picture, header.height < 0);
    // Run lengths may skip pixels and a file may end early; those places show the first colour of
    // the palette.
    if (bits <= 8)
        std::fill_n(picture.Bits(), size_t(width) * size_t(height), palette[0]);

    if (isRunLength) {
        ReadRunLengths(file, rows, width, height, bits, palette);
    } else {
        std::vector<uint8_t> row(BmpRowLength(width, bits));
        for (int y = 0; y < height; y++) {
            const qint64 taken = file.TakeUpTo(row.data(), qint64(row.size()));
            if (taken == 0)
                break;
            // A row cut short must not show the bytes of the row before it.
            std::fill(row.begin() + taken, row.end(), uint8_t(0));
            if (bits <= 8)
                ReadRowIndexed(row.data(), rows.At(y), width, bits, palette);
            else if (bits == 16)
                ReadRowMasked<uint16_t>(row.data(), rows.At(y), width, masks);
            else if (bits == 24)
                RGB24ToRGB32(row.data(), rows.At(y), width);
            else if (masks == usualMasks32)
                std::memcpy(rows.At(y), row.data(), row.size());
            else
                ReadRowMasked<uint32_t>(row.data(), rows.At(y), width, masks);
        }
    }

    if (masks[3] != 0) {
        picture.AlphaMask.resize(size_t(width) * size_t(height));
        for (size_t i = 0; i < picture.AlphaMask.size(); i++)
            picture.AlphaMask[i] = uint8_t(picture.Bits()[i] >> 24);
    }
    picture.TransparentColor = picture.Bits()[0];
}

// A height above 0 tells readers that the bottom row comes first, hence the loop downwards.
// AlphaMask isn't written.
void WriteBmp(const TPixels& picture, QIODevice& stream)
{
    const size_t rowLength = BmpRowLength(picture.Width(), 24);
    const size_t imageSize = rowLength * size_t(picture.Height());
    constexpr size_t pixelsAt = bmpFileHeaderSize + infoHeaderSize;

    // What isn't put stays 0, among it the compression at 30, which then means `uncompressed`.
    std::array<char, pixelsAt> header = { 'B', 'M' };
    const auto put = [&](size_t at, size_t value) { qToLittleEndian(uint32_t(value), header.data() + at); };
    put(2, pixelsAt + imageSize);
    put(10, pixelsAt);
    put(14, infoHeaderSize);
    put(18, size_t(picture.Width()));
    put(22, size_t(picture.Height()));
    // Two numbers of 16 bits in one: 1 in the lower half, 24 in the upper one.
    put(26, 1 | 24 << 16); // planes, bits per pixel
    put(34, imageSize);
    stream.write(header.data(), header.size());

    std::vector<uint8_t> row(rowLength);
    for (int y = picture.Height() - 1; y >= 0; y--) {
        RGB32ToRGB24(picture.GetScanLine(y), row.data(), picture.Width());
        stream.write(reinterpret_cast<const char*>(row.data()), qint64(rowLength));
    }
}
