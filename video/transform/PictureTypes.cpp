/*
 * Judges which media types are taken as input, builds the type for the output and names a layout
 * for people. One table ties a layout to its name and its switch, and the check and the naming
 * both look it up through InputLayoutOf. Nothing here keeps state: each function works from the
 * types it is handed.
 */
#include "video/transform/PictureTypes.h"

#include "platform/filters/CodecTypes.h"
#include "video/transform/TransformOptions.h"

namespace {

using TSwitch = TOption<bool> TTransformOptions::*;

// The first ones are known by their subtype, the others by their pixels.
struct TInputLayout {
    const char* Name;
    TSwitch Switch; // null: always taken
    Guid Subtype;
    AVPixelFormat Pixels = AV_PIX_FMT_NONE;
};
constexpr TInputLayout inputLayouts[] = {
    { "YUY2", &TTransformOptions::InputYUY2, MEDIASUBTYPE_YUY2 },
    { "YV12", &TTransformOptions::InputYV12, MEDIASUBTYPE_YV12 },
    { "IYUV", &TTransformOptions::InputIYUV, MEDIASUBTYPE_IYUV },
    { "I420", &TTransformOptions::InputIYUV, MEDIASUBTYPE_I420 },
    { "YVYU", &TTransformOptions::InputYVYU, MEDIASUBTYPE_YVYU },
    { "UYVY", &TTransformOptions::InputUYVY, MEDIASUBTYPE_UYVY },
    { "ARGB32", nullptr, MEDIASUBTYPE_ARGB32 },
    { "RGB32", nullptr, MEDIASUBTYPE_RGB32 },
    { "RGB24", &TTransformOptions::InputRGB24, MEDIASUBTYPE_RGB24 },
    { "RGB565", &TTransformOptions::InputRGB565, MEDIASUBTYPE_RGB565 },
    { "RGB555", &TTransformOptions::InputRGB555, MEDIASUBTYPE_RGB555 },
    { "YVU9", &TTransformOptions::InputYUV9, {}, AV_PIX_FMT_YUV410P },
    { "Y800", &TTransformOptions::InputY800, {}, AV_PIX_FMT_GRAY8 },
    { "444P", &TTransformOptions::Input444P, {}, AV_PIX_FMT_YUV444P },
    { "422P", &TTransformOptions::Input422P, {}, AV_PIX_FMT_YUV422P },
    { "411P", &TTransformOptions::Input411P, {}, AV_PIX_FMT_YUV411P },
};

const TInputLayout* InputLayoutOf(const MediaType& type)
{
    const AVPixelFormat pixels = PixelsOf(type);
    for (const TInputLayout& layout : inputLayouts) {
        // A row goes by one mark only, so the empty subtype of the lower rows is never compared.
        if (layout.Pixels == AV_PIX_FMT_NONE ? layout.Subtype == type.subtype : layout.Pixels == pixels)
            return &layout;
    }
    return nullptr;
}

// In the order red, green, blue. 565 gives them five, six and five bits, 555 five each; a subtype
// that isn't named here gets a byte for each.
std::array<uint32_t, 3> MasksOf(const Guid& subtype)
{
    if (subtype == MEDIASUBTYPE_RGB565)
        return { 0xF800, 0x07E0, 0x001F };
    if (subtype == MEDIASUBTYPE_RGB555)
        return { 0x7C00, 0x03E0, 0x001F };
    if (subtype == MEDIASUBTYPE_ARGB32)
        return {};
    return { 0xFF0000, 0xFF00, 0xFF };
}

} // namespace

bool IsInputAllowed(const MediaType& type, const TTransformOptions& options, bool acceptsCommonOnes)
{
    const AVPixelFormat pixels = PixelsOf(type);
    const QSize size = PictureSizeOf(type);
    if (pixels == AV_PIX_FMT_NONE || size.isEmpty() || AspectOf(type).isEmpty() || !sws_isSupportedInput(pixels))
        return false;
    // The bitmap may be larger than the picture, as 1920 × 1088 is for 1920 × 1080, but not
    // smaller. Its height is negative when the top row comes first, hence the abs.
    if (size.width() > BitmapOf(type)->biWidth || size.height() > std::abs(BitmapOf(type)->biHeight))
        return false;
    // A layout without a row passes. With acceptsCommonOnes, a switch that is off counts only for
    // the rows known by their pixels: YV12 still passes, 444P doesn't.
    const TInputLayout* layout = InputLayoutOf(type);
    return !layout || !layout->Switch || options.*layout->Switch
        || (acceptsCommonOnes && layout->Pixels == AV_PIX_FMT_NONE);
}

MediaType OutputType(TOutputLayout layout, const TPictureShape& shape, const MediaType& input)
{
    const auto masks = MasksOf(layout.Subtype);
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, layout.Subtype);
    // The masks lie right behind the header. They are appended before `header` is taken below,
    // since growing the format may move it.
    if (layout.HasBitFields)
        type.format.append(reinterpret_cast<const char*>(masks.data()), sizeof masks);
    const AVPixelFormat pixels = PixelsOf(type);
    const bool isRgb = !IsCodeSubtype(layout.Subtype);
    const int height = shape.Size.height();

    auto& header = *type.Edit<VideoInfoHeader2>();
    header.rcSource = header.rcTarget = { 0, 0, shape.Size.width(), height };
    // A null `from` leaves the rates alone, so both calls can follow each other whichever header
    // the input has.
    const auto copyRates = [&](const auto* from) {
        header.dwBitRate = from ? from->dwBitRate : header.dwBitRate;
        header.dwBitErrorRate = from ? from->dwBitErrorRate : header.dwBitErrorRate;
    };
    copyRates(input.As<VideoInfoHeader>());
    copyRates(input.As<VideoInfoHeader2>());
    header.AvgTimePerFrame = FrameTimeOf(input);
    header.dwPictAspectRatioX = uint32_t(shape.Aspect.width());
    header.dwPictAspectRatioY = uint32_t(shape.Aspect.height());
    header.dwControlFlags = ControlFlagsFor(shape.Colours);

    auto& bitmap = header.bmiHeader;
    bitmap.biSize = sizeof(BitmapInfoHeader);
    bitmap.biWidth = shape.Stride;
    bitmap.biHeight = isRgb ? -height : height; // the top row first
    // Padded, because unused bits take up memory too: RGB555 counts as 16 bits, not 15.
    bitmap.biBitCount = uint16_t(av_get_padded_bits_per_pixel(av_pix_fmt_desc_get(pixels)));
    bitmap.biPlanes = bitmap.biBitCount == 12 ? 3 : 1;
    bitmap.biCompression = !isRgb ? layout.Subtype.a : layout.HasBitFields ? BI_BITFIELDS : BI_RGB;
    // Reckoned from the stride, as the rows in memory are that long: 1920 × 1080 at 12 bits makes
    // 3110400 bytes. An error from FFmpeg, which is negative, becomes 0.
    bitmap.biSizeImage = uint32_t(std::max(av_image_get_buffer_size(pixels, shape.Stride, height, 1), 0));
    type.sampleSize = bitmap.biSizeImage;
    return type;
}

// The table's name comes first, then FFmpeg's, then "Unknown". RGB32 with bit fields reads
// "RGB32-BF".
QString LayoutName(const MediaType& type)
{
    const TInputLayout* layout = InputLayoutOf(type);
    const char* name = layout ? layout->Name : av_get_pix_fmt_name(PixelsOf(type));
    const bool hasBitFields = BitmapOf(type) && BitmapOf(type)->biCompression == BI_BITFIELDS;
    return QString::fromLatin1(name ? name : "Unknown") + (hasBitFields ? "-BF" : "");
}

// Only a VideoInfoHeader2 carries the flag; a type with another header counts as progressive.
bool IsInterlaced(const MediaType& type)
{
    const auto* header = type.As<VideoInfoHeader2>();
    return header && (header->dwInterlaceFlags & AMINTERLACE_IsInterlaced);
}
