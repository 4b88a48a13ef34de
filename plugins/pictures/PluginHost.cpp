/*
 * Gives plug-ins a table of functions with which they create, copy, convert and blend planar
 * pictures. Each picture function checks its pointers, gets from the plug-in's view to the
 * TPlanarImage behind it with THostImage::Of, and leaves the pixel work to the frame functions. Of
 * casts without a check, so a picture passed in must have begun as a THostImage. The host object
 * itself has no state besides its table.
 */
#include "plugins/pictures/PluginHost.h"

#include "filterbase/frames/FrameConvert.h"
#include "filterbase/pictures/PictureMasks.h"

#include <cstring>

namespace {

enum : int32_t { Done, Refused };

// Keeps the products small enough: 16384 x 16384 pixels of 4 bytes are 1,073,741,824 bytes, which
// an int still holds.
constexpr int longestSide = 16384;

bool IsSize(int width, int height) { return width > 0 && height > 0 && width <= longestSide && height <= longestSide; }

// Whatever isn't 32 or 24 bits counts as two bytes, which fits the 565 and 555 formats.
int BytesPerPixel(TPixelFormatCode format) { return format == formatRGB32 ? 4 : format == formatRGB24 ? 3 : 2; }

// ---- the object -----------------------------------------------------------------------------------

int32_t QueryInterface(IVTLPluginHost* host, const VTLGuid* id, void** found)
{
    constexpr VTLGuid known[] = {
        { 0x249F44BC, 0xB8BF, 0x411F, { 0xB0, 0x47, 0xD9, 0xC0, 0x17, 0xDF, 0xEC, 0xF2 } }, // this one
        { 0, 0, 0, { 0xC0, 0, 0, 0, 0, 0, 0, 0x46 } },                                      // what all have
    };
    const bool isKnown =
        id && std::ranges::any_of(known, [id](const VTLGuid& each) { return !std::memcmp(&each, id, sizeof each); });
    // An unknown id also clears the caller's pointer, so no old value is mistaken for an answer.
    if (found)
        *found = isKnown ? host : nullptr;
    return found && isKnown ? Done : Refused;
}

// Serves as both AddRef and Release. The host is a static object that no release may destroy, so
// there is nothing to count.
int32_t IsNotCounted(IVTLPluginHost*) { return -1; }

// ---- whole pictures -------------------------------------------------------------------------------

int32_t CreateImage(IVTLPluginHost*, int32_t width, int32_t height, VTLPlanarImage** image)
{
    if (!image)
        return Refused;
    *image = nullptr;
    // The result is already null here, so a refused size such as 0 or 16385 leaves the caller no
    // stray pointer.
    if (!IsSize(width, height))
        return Refused;
    // An exception mustn't travel into the plug-in that called, so lack of memory becomes a
    // refusal.
    try {
        *image = new THostImage(std::make_unique<TPlanarImage>(width, height));
    } catch (const std::bad_alloc&) {
        return Refused;
    }
    return Done;
}

int32_t FreeImage(IVTLPluginHost*, VTLPlanarImage** image)
{
    // Nothing to free counts as success, so freeing twice through the same pointer variable does
    // no harm: it is null after the first time.
    if (!image || !*image)
        return Done;
    auto* freed = static_cast<THostImage*>(*image);
    if (!freed->IsOwner()) // a film's picture is only lent
        return Refused;
    // Deleted as a THostImage, because its own member is what frees the planes and masks.
    delete freed;
    *image = nullptr;
    return Done;
}

int32_t CopyImage(IVTLPluginHost*, const VTLPlanarImage* from, VTLPlanarImage* to)
{
    if (!from || !to)
        return Refused;
    CopyYV12ImagePlanes(THostImage::Of(*from), THostImage::Of(*to), true, true, true);
    return Done;
}

// ---- frames ---------------------------------------------------------------------------------------

// A conversion expects rows of 24 bits to end at a multiple of four bytes.
std::vector<uint8_t> WithPaddedRows(std::span<const uint8_t> frame, int width, int height)
{
    // A width of 5 has 15 bytes in a row and gets 16; a width of 4 has 12 and stays at 12. The
    // frame itself must have its rows close together.
    const size_t rowLength = size_t(width) * 3, padded = (rowLength + 3) / 4 * 4;
    std::vector<uint8_t> rows(padded * size_t(height));
    for (size_t y = 0; y < size_t(height); y++)
        std::ranges::copy(frame.subspan(y * rowLength, rowLength), rows.begin() + ptrdiff_t(y * padded));
    return rows;
}

void FlipRows(TMask& mask, int width, int height)
{
    // Swaps the outer rows and moves inwards: of 5 rows, 0 goes with 4 and 1 with 3, while row 2
    // stays.
    for (int y = 0; y < height / 2; y++) {
        const auto row = mask.begin() + ptrdiff_t(y) * width;
        std::swap_ranges(row, row + width, mask.begin() + ptrdiff_t(height - 1 - y) * width);
    }
}

bool Fits(const VTLPlanarImage* image, const void* frame, int width, int height)
{
    // The sizes must match exactly, as nothing here scales. A height comes in without its sign.
    return image && frame && IsSize(width, height) && image->Width == width && image->Height == height;
}

// One instance for each format, because the table's functions have no argument that names it. The
// sign of the height gives only the order of the rows: 240 and -240 both mean 240 rows.
template <TPixelFormatCode format>
int32_t Import(IVTLPluginHost*, const void* frame, int32_t width, int32_t signedHeight, VTLPlanarImage* to)
{
    const int height = std::abs(signedHeight);
    if (!Fits(to, frame, width, height))
        return Refused;
    // Counts the rows without padding: 5 x 2 pixels of 24 bits are 30 bytes.
    const std::span pixels(static_cast<const uint8_t*>(frame), size_t(width) * size_t(height) * BytesPerPixel(format));
    TPlanarImage& image = THostImage::Of(*to);
    const TPixelFormatCode order = signedHeight < 0 ? bottomUp : 0;
    // The padded copy is a temporary that lives until the conversion returns, so its address is
    // good for exactly that call.
    if constexpr (format == formatRGB24) {
        ConvertFrameToYV12Image(
            image, width, height, WithPaddedRows(pixels, width, height).data(), width, format | order);
    } else {
        ConvertFrameToYV12Image(image, width, height, frame, width, format | order);
    }

    // Made from the plug-in's own pixels and not from the padded copy, since the span describes
    // close rows.
    image.LumaMask = MakeColorKeyMask(pixels, width, height, BytesPerPixel(format));
    if (!order)
        FlipRows(image.LumaMask, width, height);
    // Derived after the flip, so that both masks have their rows in the same order.
    image.ChromaMask = DownsampleMask2x2(image.LumaMask, width, height, true);
    // The masks have new memory now. Without this the plug-in's view would keep the old addresses.
    static_cast<THostImage*>(to)->ShowMasks();
    return Done;
}

// Reads the sign of the height as Import does. The frame must have room for the whole picture, as
// its length isn't known here.
template <TPixelFormatCode format>
int32_t Export(IVTLPluginHost*, const VTLPlanarImage* from, void* frame, int32_t width, int32_t signedHeight)
{
    const int height = std::abs(signedHeight);
    if (!Fits(from, frame, width, height))
        return Refused;
    ConvertYV12ImageToFrame(
        THostImage::Of(*from), width, height, frame, width, format | (signedHeight < 0 ? bottomUp : 0));
    return Done;
}

// ---- parts of pictures ----------------------------------------------------------------------------

template <class Draw>
int32_t DrawPart(const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part, int32_t x, int32_t y, Draw draw)
{
    if (!from || !to || !part)
        return Refused;
    // A VTLRect ends before right and bottom, while a QRect made of two points includes both: left
    // 10 and right 20 become the columns 10 to 19.
    const QRect source = QRect(QPoint(part->left, part->top), QPoint(part->right - 1, part->bottom - 1));
    // The place in the target reaches from x, y to its last pixel: at 100, 50 in a picture of 720
    // x 576 that is 620 x 526, whatever the size of the part.
    draw(
        THostImage::Of(*from), THostImage::Of(*to), source, QRect(QPoint(x, y), QPoint(to->Width - 1, to->Height - 1)));
    return Done;
}

int32_t CopyRect(
    IVTLPluginHost*, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part, int32_t x, int32_t y)
{
    return DrawPart(from, to, part, x, y, CopyYV12ImageRect);
}

int32_t BlendRectConst(IVTLPluginHost*, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part, int32_t x,
    int32_t y, uint8_t opacity)
{
    // DrawPart passes four arguments, so the opacity travels in the lambda.
    return DrawPart(from, to, part, x, y, [opacity](const auto& source, auto& target, QRect place, QRect at) {
        BlendYV12ImageRectConst(source, target, place, at, opacity);
    });
}

int32_t BlendRectOwnMask(
    IVTLPluginHost*, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part, int32_t x, int32_t y)
{
    return DrawPart(from, to, part, x, y, BlendYV12ImageRectOwnMask);
}

int32_t BlendRect(IVTLPluginHost*, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part, int32_t x,
    int32_t y, uint8_t opacity)
{
    return DrawPart(from, to, part, x, y, [opacity](const auto& source, auto& target, QRect place, QRect at) {
        BlendYV12ImageRect(source, target, place, at, opacity);
    });
}

// The entries must stay in the order in which the structure declares them, or it won't compile.
// Being constant and static, the table can be used by several threads and outlasts each call.
constexpr IVTLPluginHostTable table = {
    .QueryInterface = QueryInterface,
    .AddRef = IsNotCounted,
    .Release = IsNotCounted,
    .CreateImage = CreateImage,
    .FreeImage = FreeImage,
    .CopyImage = CopyImage,
    .ImportRGB32 = Import<formatRGB32>,
    .ImportRGB24 = Import<formatRGB24>,
    .ImportRGB565 = Import<formatRGB565>,
    .ImportRGB555 = Import<formatRGB555>,
    .ExportRGB32 = Export<formatRGB32>,
    .ExportRGB24 = Export<formatRGB24>,
    .ExportRGB565 = Export<formatRGB565>,
    .ExportRGB555 = Export<formatRGB555>,
    .CopyRect = CopyRect,
    .BlendRectConst = BlendRectConst,
    .BlendRectOwnMask = BlendRectOwnMask,
    .BlendRect = BlendRect,
};

} // namespace

IVTLPluginHost& PluginHost()
{
    // Made once, at the first call, even if several threads ask together.
    static IVTLPluginHost host { &table };
    return host;
}

// Copies the plane addresses once. The picture must outlive this view, and planes exchanged
// afterwards don't show in it; only the masks can be refreshed.
THostImage::THostImage(TPlanarImage& picture)
    : VTLPlanarImage { picture.PlaneY, picture.PlaneU, picture.PlaneV, picture.Width, picture.Height, nullptr, nullptr }
    , picture(&picture)
{
    ShowMasks();
}

THostImage::THostImage(std::unique_ptr<TPlanarImage> made)
    : THostImage(*made)
{
    // The other constructor has already taken the addresses. Moving the pointer leaves the picture
    // where it is, so they stay right.
    own = std::move(made);
}

void THostImage::ShowMasks()
{
    // An empty vector's data() needn't be null, so a missing mask is shown as null explicitly.
    LumaMask = picture->LumaMask.empty() ? nullptr : picture->LumaMask.data();
    ChromaMask = picture->ChromaMask.empty() ? nullptr : picture->ChromaMask.data();
}
