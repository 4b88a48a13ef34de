/*
 * Creates planar pictures and copies, swaps and blends their planes, whole or in blocks. The block
 * operations run through ForEachRow, which cuts the rectangles once in luma pixels, halves them
 * for colour and hands row after row to a small function; the arithmetic of blending is left to
 * the functions of PlaneRows.h. Blending takes the simplest way that gives the wanted result:
 * without a mask it uses one opacity for the block, and at full opacity it copies.
 */
#include "filterbase/frames/PlanarImage.h"

#include "filterbase/frames/PlaneRows.h"
#include "filterbase/pictures/Cut.h"

#include <cstring>
#include <new>

namespace {

// One plane of a picture, as the operations on blocks see it.
struct TPlane {
    uint8_t* pixels;
    int width, height;

    // Rows follow each other without gaps, width bytes apart. The offset is worked out in size_t,
    // so that a large picture doesn't overflow an int.
    uint8_t* At(int x, int y) const { return pixels + size_t(y) * size_t(width) + x; }
};

struct TPlanes {
    TPlane y, u, v;

    explicit TPlanes(const TPlanarImage& image)
        : y { image.PlaneY, image.Width, image.Height }
        , u { image.PlaneU, image.ChromaWidth(), image.ChromaHeight() }
        , v { image.PlaneV, image.ChromaWidth(), image.ChromaHeight() }
    {
    }
};

// Calls row(source, target, offset of the source in its plane, length) for every row of a block, in all planes.
template <class Row> void ForEachRow(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to, Row row)
{
    const TCut columns = CutBlock(to.x(), std::min(from.width(), to.width()), from.x(), target.Width, source.Width);
    const TCut rows = CutBlock(to.y(), std::min(from.height(), to.height()), from.y(), target.Height, source.Height);
    // Only the width is tested here: a block without rows ends in a count of 0 and an empty loop.
    if (columns.Length < 2)
        return;

    // For colour, positions are rounded down and lengths up: luma columns 4 to 8, five of them,
    // become colour columns 2 to 4, three of them.
    const auto plane = [&](const TPlane& a, const TPlane& b, int scale) {
        const int x = columns.At / scale, sourceX = columns.SourceAt / scale;
        const int y = rows.At / scale, sourceY = rows.SourceAt / scale;
        // The last two terms keep the rounded length inside both planes.
        const int length = std::min({ (columns.Length + scale - 1) / scale, a.width - sourceX, b.width - x });
        const int count = std::min({ (rows.Length + scale - 1) / scale, a.height - sourceY, b.height - y });
        for (int i = 0; i < count; i++) {
            const uint8_t* first = a.At(sourceX, sourceY + i);
            row(first, b.At(x, y + i), size_t(first - a.pixels), length, scale == 1);
        }
    };
    const TPlanes a(source), b(target);
    plane(a.y, b.y, 1);
    plane(a.u, b.u, 2);
    plane(a.v, b.v, 2);
}

} // namespace

// Throws std::bad_alloc when there is no memory, so the block returned is never null.
TPlanarImage::TBlock TPlanarImage::MakeBlock(int rowLength, int rows, uint8_t value)
{
    constexpr size_t alignment = 128, rowsBehind = 5;
    const size_t size = size_t(rowLength) * (size_t(rows) + rowsBehind);
    // aligned_alloc wants a multiple of the alignment. 576 rows of 720 bytes take 720 · 581 =
    // 418320 bytes with the rows behind, and (3268 + 1) · 128 makes that 418432. The added 1 also
    // gives an empty picture a block, so null can only mean failure.
    TBlock block(static_cast<uint8_t*>(std::aligned_alloc(alignment, (size / alignment + 1) * alignment)));
    if (!block)
        throw std::bad_alloc();
    std::memset(block.get(), value, size);
    return block;
}

// Luma 0 is black only together with 128, the neutral value of colour. The extra size enlarges the
// blocks but not Width, so rows stay Width bytes apart. The Plane pointers borrow from the blocks
// and have to move along with them.
TPlanarImage::TPlanarImage(int width, int height, int extraWidth, int extraHeight)
    : Width(width)
    , Height(height)
    , blockY(MakeBlock(width + extraWidth, height + extraHeight, 0))
    , blockU(MakeBlock((width + extraWidth + 1) / 2, (height + extraHeight + 1) / 2, 128))
    , blockV(MakeBlock((width + extraWidth + 1) / 2, (height + extraHeight + 1) / 2, 128))
{
    PlaneY = blockY.get();
    PlaneU = blockU.get();
    PlaneV = blockV.get();
}

void CopyYV12ImagePlanes(const TPlanarImage& source, TPlanarImage& target, bool copyY, bool copyU, bool copyV)
{
    // Equal luma sizes make the colour sizes equal too, and without padding each plane goes in a
    // single memcpy.
    if (source.Width != target.Width || source.Height != target.Height)
        return;
    const size_t chromaSize = size_t(source.ChromaWidth()) * size_t(source.ChromaHeight());
    if (copyY)
        std::memcpy(target.PlaneY, source.PlaneY, size_t(source.Width) * size_t(source.Height));
    if (copyU)
        std::memcpy(target.PlaneU, source.PlaneU, chromaSize);
    if (copyV)
        std::memcpy(target.PlaneV, source.PlaneV, chromaSize);
}

void SwapYV12ImagePlanes(TPlanarImage& a, TPlanarImage& b, bool swapY, bool swapU, bool swapV)
{
    if (a.Width != b.Width || a.Height != b.Height)
        return;
    // Pointer and owner change places together. With the pointer alone, a picture would use memory
    // that the other one frees. Masks, name and visible width stay where they are.
    const auto swap = [](uint8_t*& planeA, uint8_t*& planeB, auto& blockA, auto& blockB) {
        std::swap(planeA, planeB);
        std::swap(blockA, blockB);
    };
    if (swapY)
        swap(a.PlaneY, b.PlaneY, a.blockY, b.blockY);
    if (swapU)
        swap(a.PlaneU, b.PlaneU, a.blockU, b.blockU);
    if (swapV)
        swap(a.PlaneV, b.PlaneV, a.blockV, b.blockV);
}

void CopyYV12ImageEdges(
    const TPlanarImage& source, TPlanarImage& target, bool copyY, bool copyU, bool copyV, int visibleWidth)
{
    // After this, visibleWidth - 2 is a valid column, and two columns from there still lie within
    // the row.
    if (source.Width != target.Width || source.Height != target.Height || visibleWidth < 2
        || visibleWidth > source.Width)
        return;
    const auto copy = [&](const TPlane& from, const TPlane& to, int lastRow, int firstColumn, int columns) {
        std::memcpy(to.At(0, 0), from.At(0, 0), size_t(from.width));
        if (source.Height > 3)
            std::memcpy(to.At(0, lastRow), from.At(0, lastRow), size_t(from.width));
        for (int y = 0; y < from.height - 2; y++)
            std::memcpy(to.At(firstColumn, y), from.At(firstColumn, y), size_t(columns));
    };
    const TPlanes from(source), to(target);
    // Counted from 0: 7 visible columns of luma have 4 of colour, and the last of them is 3.
    const int lastChromaColumn = (visibleWidth + 1) / 2 - 1;
    if (copyY)
        copy(from.y, to.y, source.Height - 2, visibleWidth - 2, 2);
    if (copyU)
        copy(from.u, to.u, from.u.height - 1, lastChromaColumn, 1);
    if (copyV)
        copy(from.v, to.v, from.v.height - 1, lastChromaColumn, 1);
}

void CopyYV12ImageRect(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to)
{
    // memmove, because source and target may be the same picture, where a row can overlap itself.
    ForEachRow(source, target, from, to,
        [](const uint8_t* a, uint8_t* b, size_t, int length, bool) { std::memmove(b, a, size_t(length)); });
}

void BlendYV12ImageRectConst(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to, uint8_t opacity)
{
    // The blend divides by 256 and would turn 255 over 255 into 65025 >> 8 = 254. The copy is
    // exact.
    if (opacity == 255)
        return CopyYV12ImageRect(source, target, from, to);
    if (opacity > 0)
        ForEachRow(source, target, from, to,
            [&](const uint8_t* a, uint8_t* b, size_t, int length, bool) { BlendRowConst(a, b, length, opacity); });
}

void BlendYV12ImageRectOwnMask(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to)
{
    // Full opacity leaves the masks as they are; a source without masks is simply copied.
    BlendYV12ImageRect(source, target, from, to, 255);
}

void BlendYV12ImageRect(const TPlanarImage& source, TPlanarImage& target, QRect from, QRect to, uint8_t opacity)
{
    // Only the luma mask is asked, so whoever fills it must fill the colour mask as well.
    if (source.LumaMask.empty())
        return BlendYV12ImageRectConst(source, target, from, to, opacity);
    if (opacity == 0)
        return;
    // Room for one row of scaled mask. Luma rows are the longest, so it serves colour too. At full
    // opacity the masks are read directly and no memory is taken.
    std::vector<uint8_t> fainter(opacity == 255 ? 0 : size_t(source.Width));
    ForEachRow(source, target, from, to, [&](const uint8_t* a, uint8_t* b, size_t offset, int length, bool isLuma) {
        // A mask is laid out like its plane, so the offset of the row holds for both.
        const uint8_t* mask = (isLuma ? source.LumaMask : source.ChromaMask).data() + offset;
        if (opacity < 255) {
            ScaleMaskRow(mask, fainter.data(), length, opacity);
            mask = fainter.data();
        }
        BlendRowMasked(a, b, mask, length);
    });
}
