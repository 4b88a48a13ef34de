/*
 * Copies frames of many layouts into a planar picture and back, clipped to the smaller of the two
 * sizes. Planar layouts go plane by plane through CopyPlane; the others go row by row, with
 * TFrameRows hiding whether the frame is upside down and TRowMemory holding what lies between two
 * steps. On the way in, two rows are taken together, since they share one row of colours. On the
 * way out, rows must be made in order from the top, because an odd row may reuse the colours that
 * the row before it left in memory.
 */
#include "filterbase/frames/FrameConvert.h"

#include "filterbase/frames/ColorRows.h"
#include "filterbase/frames/PlaneRows.h"
#include "filterbase/pictures/BmpFile.h"

#include <cstring>

namespace {

// Takes a layout without `bottomUp`. For planar layouts only the luma is counted, and FrameSize
// adds the colours. The 0 for unknown codes is what makes both conversions return without doing
// anything.
int BytesPerPixel(TPixelFormatCode layout)
{
    switch (layout) {
    case formatYV12:
    case formatI420:
        return 1;
    case formatYUY2:
    case formatUYVY:
    case formatYVYU:
    case formatRGB555:
    case formatRGB565:
        return 2;
    case formatRGB24:
        return 3;
    case formatRGB32:
    case formatXBGR:
    case formatRGBX:
        return 4;
    default:
        return 0;
    }
}

bool IsPlanar(TPixelFormatCode layout) { return layout == formatYV12 || layout == formatI420; }
bool IsPacked(TPixelFormatCode layout) { return layout == formatYUY2 || layout == formatUYVY || layout == formatYVYU; }
bool IsRGB16(TPixelFormatCode layout) { return layout == formatRGB555 || layout == formatRGB565; }

// The rows of a frame in the order of the picture.
template <class Byte> struct TFrameRows {
    Byte* first;
    ptrdiff_t pitch;

    // An upside-down frame starts at its last row and goes back: with 3 rows of 8 bytes, `first`
    // is at 16 and the pitch is −8, so At(2) is the start of the frame. `height` must be that of
    // the whole frame, not a clipped one.
    TFrameRows(Byte* frame, ptrdiff_t rowLength, int height, bool flip)
        : first(flip ? frame + (height - 1) * rowLength : frame)
        , pitch(flip ? -rowLength : rowLength)
    {
    }
    Byte* At(int y) const { return first + y * pitch; }
};

// Where the three planes of a planar frame begin.
template <class Byte> struct TPlanarFrame {
    Byte *y, *u, *v;
    int stride, chromaStride;

    // Must agree with FrameSize. With a stride of 7 and a height of 5, the colour planes have 3
    // rows of 4 bytes: they begin at 35 and 47, and the frame ends at 59.
    TPlanarFrame(Byte* frame, int rowLength, int height, TPixelFormatCode layout)
        : y(frame)
        , u(frame + ptrdiff_t(rowLength) * height)
        , stride(rowLength)
        , chromaStride((rowLength + 1) / 2)
    {
        v = u + ptrdiff_t(chromaStride) * ((height + 1) / 2);
        if (layout == formatYV12)
            std::swap(u, v);
    }
};

// Memory for the rows between two steps of a conversion.
struct TRowMemory {
    std::vector<uint32_t> pixels[2];
    std::vector<int16_t> red, green, blue;
    std::vector<uint8_t> chroma[2], mixedU, mixedV;

    explicit TRowMemory(int width)
    {
        // Rounded up to even, because the colours are written for two pixels at a time, also at
        // the end of an odd width.
        const auto even = size_t(width + 1) / 2 * 2;
        for (auto* row : { &pixels[0], &pixels[1] })
            row->resize(even);
        for (auto* row : { &red, &green, &blue })
            row->resize(even);
        for (auto* row : { &chroma[0], &chroma[1], &mixedU, &mixedV })
            row->resize(even);
    }
};

// Gives the row as RGB32. A row that is RGB32 already is returned itself, without a copy;
// otherwise the result lies in `memory` and lasts until that is used again.
const TPixel32* ReadRGB(const uint8_t* row, uint32_t* memory, int width, TPixelFormatCode layout)
{
    const auto* pixels = reinterpret_cast<const TPixel32*>(row);
    switch (layout) {
    case formatRGB32:
        return pixels;
    case formatRGB24:
        RGB24ToRGB32(row, memory, width);
        break;
    case formatRGBX:
        SwapRedAndBlue(pixels, memory, width);
        break;
    case formatXBGR:
        for (int x = 0; x < width; x++)
            memory[x] = pixels[x] >> 8;
        break;
    default:
        // Only the two layouts of 16 bits are left here, provided that callers have dealt with
        // planar, packed and unknown ones.
        RGB16ToRGB32(reinterpret_cast<const TPixel16*>(row), memory, width, layout == formatRGB565);
        break;
    }
    return memory;
}

// The last branch is meant for formatXBGR: the shift moves the colours up by a byte and leaves 0
// in the unused one. ConvertYV12ImageToFrame writes RGB32 and 16 bits without coming here.
void WriteRGB(const uint32_t* pixels, uint8_t* row, int width, TPixelFormatCode layout)
{
    auto* target = reinterpret_cast<TPixel32*>(row);
    if (layout == formatRGB24)
        RGB32ToRGB24(pixels, row, width);
    else if (layout == formatRGBX)
        SwapRedAndBlue(pixels, target, width);
    else
        for (int x = 0; x < width; x++)
            target[x] = pixels[x] << 8;
}

// Two samples of colour stand at every second pixel and the one after it. At an odd width the last pixel's second
// sample is there only if the rows are longer.
void ReadPacked(const uint8_t* row, uint8_t* y, uint8_t* chroma, int width, int stride, bool lumaFirst)
{
    SplitPacked(reinterpret_cast<const TPixel16*>(row), y, chroma, width, lumaFirst);
    // Samples of one colour are two apart. At a width of 5 without longer rows, chroma[5] is
    // therefore copied from chroma[3]. A width of 1 has no such sample and takes 128, which is
    // neutral.
    if (width % 2)
        chroma[width] = stride > width ? row[width * 2 + lumaFirst] : width > 1 ? chroma[width - 2] : 128;
}

// The samples of colour that row y of the picture is made from.
struct TChromaRows {
    const uint8_t *u, *v;

    TChromaRows(const TPlanarImage& image, int y, int height, bool isInterpolated, TRowMemory& memory)
    {
        // `u` and `v` point either into the picture or into `memory`, where the next interpolated
        // row overwrites them.
        const auto stride = size_t(image.ChromaWidth());
        const int near = y / 2;
        u = image.PlaneU + size_t(near) * stride;
        v = image.PlaneV + size_t(near) * stride;
        // At the upper and lower edge the further row may not exist: row 0 would need colour row
        // −1. Those rows take the nearest samples unmixed.
        if (!isInterpolated || y < 2 || y >= height - 2)
            return;
        // An even row lies closer to the colours above, an odd one to those below: row 4 mixes
        // colour rows 2 and 1, row 5 mixes 2 and 3.
        const auto far = size_t(y % 2 ? near + 1 : near - 1);
        MixChromaRows(u, image.PlaneU + far * stride, memory.mixedU.data(), int(memory.mixedU.size() / 2));
        MixChromaRows(v, image.PlaneV + far * stride, memory.mixedV.data(), int(memory.mixedV.size() / 2));
        u = memory.mixedU.data();
        v = memory.mixedV.data();
    }
};

} // namespace

size_t FrameSize(int stride, int height, TPixelFormatCode format)
{
    const TPixelFormatCode layout = format & ~bottomUp;
    const auto rows = size_t(height);
    if (IsPlanar(layout))
        return size_t(stride) * rows + 2 * (size_t(stride + 1) / 2) * ((rows + 1) / 2);
    return (layout == formatRGB24 ? BmpRowLength(stride, 24) : size_t(stride) * size_t(BytesPerPixel(layout))) * rows;
}

void ConvertFrameToYV12Image(
    TPlanarImage& image, int width, int height, const void* frame, int stride, TPixelFormatCode format)
{
    const TPixelFormatCode layout = format & ~bottomUp;
    const bool flip = format & bottomUp;
    const auto* bytes = static_cast<const uint8_t*>(frame);
    // Kept before clipping, because the places of the planes and of the last row depend on the
    // full height of the frame.
    const int frameHeight = height;
    width = std::min(width, image.Width);
    height = std::min(height, image.Height);
    if (BytesPerPixel(layout) == 0 || width <= 0 || height <= 0)
        return;

    const int chromaStride = image.ChromaWidth(), chromaWidth = (width + 1) / 2, chromaHeight = (height + 1) / 2;
    if (IsPlanar(layout)) {
        const TPlanarFrame<const uint8_t> from(bytes, stride, frameHeight, layout);
        CopyPlane(image.PlaneY, image.Width, from.y, from.stride, width, height, flip);
        CopyPlane(image.PlaneU, chromaStride, from.u, from.chromaStride, chromaWidth, chromaHeight, flip);
        CopyPlane(image.PlaneV, chromaStride, from.v, from.chromaStride, chromaWidth, chromaHeight, flip);
        return;
    }

    // The length of one row in bytes, with the padding of RGB24: a stride of 5 gives 16, not 15.
    const auto pitch = ptrdiff_t(FrameSize(stride, 1, layout));
    const TFrameRows<const uint8_t> rows(bytes, pitch, frameHeight, flip);
    TRowMemory memory(width);
    for (int y = 0; y < height; y += 2) {
        const int below = std::min(y + 1, height - 1); // the last row of an odd number counts twice
        // At the end of an odd height both pointers are the same, and the row is written twice
        // with equal values.
        uint8_t* luma[] = { image.PlaneY + ptrdiff_t(y) * image.Width, image.PlaneY + ptrdiff_t(below) * image.Width };
        uint8_t* u = image.PlaneU + ptrdiff_t(y / 2) * chromaStride;
        uint8_t* v = image.PlaneV + ptrdiff_t(y / 2) * chromaStride;
        if (IsPacked(layout)) {
            for (int i = 0; i < 2; i++)
                ReadPacked(
                    rows.At(i ? below : y), luma[i], memory.chroma[i].data(), width, stride, layout != formatUYVY);
            // In this layout V comes first, so the targets change places. Both pointers are set
            // anew for each pair of rows, so the swap doesn't last.
            if (layout == formatYVYU)
                std::swap(u, v);
            MeanOfRowsApart(memory.chroma[0].data(), memory.chroma[1].data(), u, v, chromaWidth);
        } else {
            // Each row has memory of its own, since RGB32ToChroma needs both at once.
            const TPixel32* top = ReadRGB(rows.At(y), memory.pixels[0].data(), width, layout);
            const TPixel32* bottom = ReadRGB(rows.At(below), memory.pixels[1].data(), width, layout);
            RGB32ToLuma(top, luma[0], width);
            RGB32ToLuma(bottom, luma[1], width);
            RGB32ToChroma(top, bottom, u, v, width);
        }
    }
}

void ConvertYV12ImageToFrame(const TPlanarImage& image, int width, int height, void* frame, int stride,
    TPixelFormatCode format, bool highQuality, bool chromaShift)
{
    const TPixelFormatCode layout = format & ~bottomUp;
    const bool flip = format & bottomUp;
    auto* bytes = static_cast<uint8_t*>(frame);
    const int frameHeight = height;
    width = std::min(width, image.Width);
    height = std::min(height, image.Height);
    if (BytesPerPixel(layout) == 0 || width <= 0 || height <= 0)
        return;

    const int chromaStride = image.ChromaWidth(), chromaWidth = (width + 1) / 2, chromaHeight = (height + 1) / 2;
    if (IsPlanar(layout)) {
        const TPlanarFrame<uint8_t> to(bytes, stride, frameHeight, layout);
        CopyPlane(to.y, to.stride, image.PlaneY, image.Width, width, height, flip);
        for (const auto& [target, source] : { std::pair(to.u, image.PlaneU), { to.v, image.PlaneV } }) {
            CopyPlane(target, to.chromaStride, source, chromaStride, chromaWidth, chromaHeight, flip);
            // The second copy overwrites all but the last column, which has no sample further
            // right and keeps its own: a, b, c become b, c, c.
            if (chromaShift)
                CopyPlane(target, to.chromaStride, source + 1, chromaStride, chromaWidth - 1, chromaHeight, flip);
        }
        return;
    }

    const ptrdiff_t pitch = ptrdiff_t(stride) * BytesPerPixel(layout);
    const TFrameRows<uint8_t> rows(bytes, pitch, frameHeight, flip);
    const bool isSmooth = highQuality && (layout == formatRGB32 || layout == formatRGB24);
    const bool isInterpolated = isSmooth || format == formatYUY2;
    // UseRec709 is read once for a frame, so a change in the meantime can't split it between two
    // matrices. Without smooth colours it has no effect.
    const TColorMatrix& matrix = isSmooth && UseRec709 ? matrixRec709 : matrixRec601;
    TRowMemory memory(width);
    for (int y = 0; y < height; y++) {
        const uint8_t* luma = image.PlaneY + ptrdiff_t(y) * image.Width;
        uint8_t* row = rows.At(y);
        // Without interpolation, two rows have the same colours. The odd one skips that work and
        // uses what the even row left in `memory.chroma[0]` or in `share`, so nothing else may
        // write there in between.
        const bool isSameChroma = y % 2 && !isInterpolated;
        const TChromaRows chroma(image, y, height, isInterpolated, memory);
        if (IsPacked(layout)) {
            const bool isVFirst = layout == formatYVYU;
            if (!isSameChroma)
                Interleave(isVFirst ? chroma.v : chroma.u, isVFirst ? chroma.u : chroma.v, memory.chroma[0].data(),
                    chromaWidth);
            JoinPacked(luma, memory.chroma[0].data(), reinterpret_cast<TPixel16*>(row),
                std::min(stride, chromaWidth * 2), layout != formatUYVY);
            continue;
        }

        const TChromaShare share = { memory.red.data(), memory.green.data(), memory.blue.data() };
        // Fills an even number of entries, which is why `share` points into TRowMemory with its
        // rounded sizes.
        if (!isSameChroma)
            (isSmooth ? ShareOfChromaSmoothly : ShareOfChroma)(chroma.u, chroma.v, share, chromaWidth, matrix);
        if (IsRGB16(layout)) {
            YuvToRGB16(luma, share, reinterpret_cast<TPixel16*>(row), width, layout == formatRGB565);
        } else if (layout == formatRGB32) {
            YuvToRGB32(luma, share, reinterpret_cast<TPixel32*>(row), width, isSmooth ? 255 : 0);
        } else {
            // The remaining layouts are made from RGB32, which needs a row of memory in between.
            YuvToRGB32(luma, share, memory.pixels[0].data(), width, 0);
            WriteRGB(memory.pixels[0].data(), row, width, layout);
        }
    }
}
