/*
 * Draws a decoded frame into its place in a 32-bit picture, on the processor. Draw clips the
 * place, works out which part of the source is needed and picks one of three ways: ShrinkPixels
 * for BGR0 that gets smaller, one sws_scale straight to pixels, or ScaleInSteps, where swscale
 * gives 4:2:2 and PixelsOfRow makes the colours. Both swscale ways need a successful Prepare
 * first, which keeps its context until a setting changes. The result lands directly in the
 * picture, or in a scratch picture from which the visible rows are copied.
 */
#include "platform/gpu/FrameScaler.h"

#include "platform/gpu/ShrinkPixels.h"

extern "C" {
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace {

int ScalerFlags(Screen::Scaling scaling)
{
    switch (scaling) {
    case Screen::Scaling::Nearest:
        return SWS_POINT;
    case Screen::Scaling::Bilinear:
    case Screen::Scaling::SharpBilinear:
        return SWS_BILINEAR;
    default:
        return SWS_BICUBIC;
    }
}

// Where the part of a plane begins that starts at this pixel of the picture.
const uint8_t* PlaneAt(const Frame& frame, const AVPixFmtDescriptor& about, int plane, int x, int y)
{
    // A plane that is not there stays null. The palette in plane 1 is a table and not rows of the
    // picture, so it must not move with x and y.
    if (!frame.plane[plane] || (plane == 1 && (about.flags & AV_PIX_FMT_FLAG_PAL)))
        return frame.plane[plane];
    const bool chroma = plane == 1 || plane == 2;
    const int row = chroma ? y >> about.log2_chroma_h : y;
    // The pitch can be negative, so the row offset is worked out with a sign. The line size of x
    // pixels is the number of bytes before column x.
    return frame.plane[plane] + ptrdiff_t(row) * frame.pitch[plane]
        + (x ? av_image_get_linesize(frame.format, x, plane) : 0);
}

// Rows in memory are mostly longer than the picture.
bool HasColumn(const Frame& frame, int x)
{
    // Each plane must have bytes for x + 1 pixels in its row. BGR0 with 853 pixels and x = 853
    // needs 854 * 4 = 3416 bytes: a pitch of 3456 will do, one of 3412 will not.
    for (int plane = 0; plane < 4 && frame.plane[plane]; ++plane) {
        if (av_image_get_linesize(frame.format, x + 1, plane) > std::abs(frame.pitch[plane]))
            return false;
    }
    return true;
}

// The part of the source that is needed for the visible part of its place, with a margin for the filter.
QRect NeededPart(QSize source, QRect place, QRect visible)
{
    // Starting at a multiple of 16 lets PlaneAt halve rows and columns for chroma without a
    // remainder. A source 2000 wide in a place 1000 wide at 0, visible from 100 up to 300, needs
    // 200 to 600; the margin makes it 196 to 604 and the grid 192 to 608. The ends are cut to the
    // source.
    constexpr int grid = 16, margin = 4;
    const auto range = [](int from, int to, int placeAt, int placeSize, int size) {
        const int first = int(int64_t(from - placeAt) * size / placeSize) - margin;
        const int last = int(int64_t(to - placeAt) * size / placeSize) + margin;
        const int start = std::max(first, 0) / grid * grid;
        return std::pair(start, std::min((last + grid) / grid * grid, size) - start);
    };
    const auto [x, width] = range(visible.left(), visible.right() + 1, place.left(), place.width(), source.width());
    const auto [y, height] = range(visible.top(), visible.bottom() + 1, place.top(), place.height(), source.height());
    return { x, y, width, height };
}

// Where that part lies, given where the whole picture does.
QRect PlaceOfPart(QSize source, QRect place, QRect part)
{
    // Both edges go through the same rounding down. The part from 192 to 608 of a source 2000
    // wide, in a place 1000 wide at 0, lies from 96 to 304.
    const auto x = [&](int at) { return place.left() + int(int64_t(at) * place.width() / source.width()); };
    const auto y = [&](int at) { return place.top() + int(int64_t(at) * place.height() / source.height()); };
    const QPoint from(x(part.left()), y(part.top()));
    return QRect(from, QPoint(x(part.right() + 1) - 1, y(part.bottom() + 1) - 1));
}

// Luma and chroma are scaled by swscale and made into pixels here: it takes half as long again when it does both. For
// plain 4:2:0 in its own size it has a quick way.
bool TakesSteps(AVPixelFormat format, QSize from, QSize to, Screen::Scaling scaling)
{
    // The format must have a descriptor; both callers have made sure of that before.
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(format);
    const bool hasChroma = about->nb_components >= 3 && !(about->flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_PAL))
        && format != AV_PIX_FMT_XYZ12LE && format != AV_PIX_FMT_XYZ12BE;
    const bool isQuick = from == to && format == AV_PIX_FMT_YUV420P;
    return hasChroma && !isQuick && scaling != Screen::Scaling::Nearest;
}

// What a step of each value adds to a colour, in 2^-fraction of its steps.
struct PixelMatrix {
    static constexpr int fraction = 14;
    int black, luma, red, greenOfBlue, greenOfRed, blue;
};

PixelMatrix MatrixOf(AVColorSpace space, bool fullRange)
{
    // The table holds 2^16 for one, and is made for the limited range.
    const int* const table = sws_getCoefficients(space);
    // The table's numbers go from 2^16 to 2^14 for one. Limited chroma has 224 steps and full
    // range 255, hence the factor.
    const double chroma = (fullRange ? 224.0 / 255 : 1) / (1 << (16 - PixelMatrix::fraction));
    // For the limited range this is 19077. Luma 235 gives 219 * 19077 = 4177863, and with the half
    // of 8192 and the shift 255; luma 16 gives 0.
    const double luma = (fullRange ? 1 : 255.0 / 219) * (1 << PixelMatrix::fraction);
    return { fullRange ? 0 : 16, qRound(luma), qRound(table[0] * chroma), -qRound(table[2] * chroma),
        -qRound(table[3] * chroma), qRound(table[1] * chroma) };
}

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)
__attribute__((target_clones("avx2", "default"))) // each processor gets the way that it knows
#endif
void PixelsOfRow(const uint8_t* __restrict luma, const uint8_t* __restrict blue, const uint8_t* __restrict red,
    QRgb* __restrict to, int pairs, PixelMatrix matrix)
{
    constexpr int half = 1 << (PixelMatrix::fraction - 1);
    // One chroma sample serves two pixels, so the width painted is always even. Draw sees to it
    // that no odd width comes here.
    for (int i = 0; i < pairs; ++i) {
        const int u = blue[i] - 128, v = red[i] - 128;
        const int r = matrix.red * v + half, g = matrix.greenOfBlue * u + matrix.greenOfRed * v + half;
        const int b = matrix.blue * u + half;
        for (int j = 0; j < 2; ++j) {
            const int y = (luma[2 * i + j] - matrix.black) * matrix.luma;
            const auto value = [&](int colour) {
                return uint32_t(std::clamp((y + colour) >> PixelMatrix::fraction, 0, 255));
            };
            to[2 * i + j] = 0xFF000000 | value(r) << 16 | value(g) << 8 | value(b);
        }
    }
}

} // namespace

double CubicSharpness(Screen::Scaling scaling)
{
    switch (scaling) {
    case Screen::Scaling::Bicubic75:
        return 0.751;
    case Screen::Scaling::Bicubic100:
        return 1;
    // Modes that are not cubic may be asked for as well and get this value.
    default:
        return 0.6;
    }
}

FrameColors ColorsOf(const Frame& frame)
{
    FrameColors colors { frame.format, frame.matrix, frame.range == AVCOL_RANGE_JPEG };
    // The format is replaced by its plain twin, and the range that its name carried moves into the
    // flag, whatever the frame's own range says.
    const auto fullRangeOnly = [&](AVPixelFormat format) {
        colors.format = format;
        colors.fullRange = true;
    };
    switch (frame.format) {
    case AV_PIX_FMT_YUVJ411P:
        fullRangeOnly(AV_PIX_FMT_YUV411P);
        break;
    case AV_PIX_FMT_YUVJ420P:
        fullRangeOnly(AV_PIX_FMT_YUV420P);
        break;
    case AV_PIX_FMT_YUVJ422P:
        fullRangeOnly(AV_PIX_FMT_YUV422P);
        break;
    case AV_PIX_FMT_YUVJ440P:
        fullRangeOnly(AV_PIX_FMT_YUV440P);
        break;
    case AV_PIX_FMT_YUVJ444P:
        fullRangeOnly(AV_PIX_FMT_YUV444P);
        break;
    default:
        break;
    }
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(colors.format);
    if (about && (about->flags & AV_PIX_FMT_FLAG_RGB))
        colors.fullRange = true;
    // Without a usable matrix the size decides: 1280x720 is read as BT.709, 720x576 as SMPTE 170M.
    if (colors.matrix == AVCOL_SPC_UNSPECIFIED || colors.matrix == AVCOL_SPC_RESERVED || colors.matrix == AVCOL_SPC_RGB)
        colors.matrix = frame.size.width() >= 1280 || frame.size.height() > 576 ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
    return colors;
}

QPoint ChromaPosition(AVChromaLocation location, AVPixelFormat format)
{
    constexpr int usual = -513;
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(format);
    const bool halfWide = about->log2_chroma_w == 1, halfHigh = about->log2_chroma_h == 1;
    const bool centre =
        location == AVCHROMA_LOC_CENTER || location == AVCHROMA_LOC_TOP || location == AVCHROMA_LOC_BOTTOM;
    const bool top = location == AVCHROMA_LOC_TOPLEFT || location == AVCHROMA_LOC_TOP;
    const bool bottom = location == AVCHROMA_LOC_BOTTOMLEFT || location == AVCHROMA_LOC_BOTTOM;
    // For 4:2:0, left or unspecified gives (0, 128), centre (128, 128) and top left (0, 0). A
    // direction in which chroma is not exactly halved gets the usual value.
    return { halfWide ? (centre ? 128 : 0) : usual, halfHigh ? (top ? 0 : bottom ? 256 : 128) : usual };
}

QImage PictureForScaler(QSize size)
{
    // Rows are rounded up to 16 pixels, or 64 bytes: a width of 850 gives 54 * 64 = 3456 bytes.
    const size_t pitch = size_t(size.width() + 15) / 16 * 64;
    auto bytes = std::make_unique<std::vector<uchar>>(pitch * size_t(size.height()) + scalerSlack);
    uchar* const pixels = bytes->data();
    const auto end = [](void* bytes) { delete static_cast<std::vector<uchar>*>(bytes); };
    // The picture takes over the bytes, and `end` deletes them when its last copy is gone.
    // `pixels` was fetched earlier because release() empties the pointer.
    return QImage(pixels, size.width(), size.height(), qsizetype(pitch), QImage::Format_RGB32, end, bytes.release());
}

FrameScaler::~FrameScaler() { sws_freeContext(context); }

bool FrameScaler::Prepare(const Frame& frame, QSize from, QSize to, Screen::Scaling scaling)
{
    const FrameColors colors = ColorsOf(frame);
    const Setting wanted { colors.format, colors.matrix, colors.fullRange, frame.chroma, from, to, scaling };
    // The context is tested too: after a failure it is null while `setting` still describes an
    // older success, and that must not count as ready.
    if (context && wanted == setting)
        return true;
    sws_freeContext(context);
    context = nullptr;
    if (!sws_isSupportedInput(colors.format))
        return false;

    isInSteps = TakesSteps(colors.format, from, to, scaling);
    context = sws_alloc_context();
    av_opt_set_int(context, "srcw", from.width(), 0);
    av_opt_set_int(context, "srch", from.height(), 0);
    av_opt_set_int(context, "src_format", colors.format, 0);
    av_opt_set_int(context, "dstw", to.width(), 0);
    av_opt_set_int(context, "dsth", to.height(), 0);
    av_opt_set_int(context, "dst_format", isInSteps ? AV_PIX_FMT_YUV422P : AV_PIX_FMT_BGR0, 0);
    av_opt_set_int(context, "sws_flags", ScalerFlags(scaling), 0);
    if (!(av_pix_fmt_desc_get(colors.format)->flags & AV_PIX_FMT_FLAG_RGB))
        av_opt_set(context, "sws_dither", "bayer", 0); // else 4:4:4 takes a way that is eight times as slow
    if (ScalerFlags(scaling) == SWS_BICUBIC) {
        // With the first parameter 0, the second alone shapes the curve. It is positive here,
        // while the shader in GlCanvas takes the same number negated.
        av_opt_set_double(context, "param0", 0, 0);
        av_opt_set_double(context, "param1", CubicSharpness(scaling), 0);
    }
    const QPoint chroma = ChromaPosition(frame.chroma, colors.format);
    av_opt_set_int(context, "src_h_chr_pos", chroma.x(), 0);
    av_opt_set_int(context, "src_v_chr_pos", chroma.y(), 0);
    av_opt_set_int(context, "src_range", colors.fullRange, 0);
    // In steps the values keep the range of the source, since MatrixOf stretches them afterwards;
    // doing it here too would stretch them twice.
    av_opt_set_int(context, "dst_range", isInSteps ? colors.fullRange : 1, 0);
    if (sws_init_context(context, nullptr, nullptr) < 0) {
        sws_freeContext(context);
        context = nullptr;
        return false;
    }
    // Contrast and saturation are 16.16 numbers for swscale, so this is one; the 0 before them is
    // the brightness.
    constexpr int unchanged = 1 << 16;
    // RGB is scaled as luma and chroma too, and must come back by the matrix that it went by.
    const bool isRgb = av_pix_fmt_desc_get(colors.format)->flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_PAL);
    const int* const matrix = sws_getCoefficients(isRgb ? SWS_CS_DEFAULT : int(colors.matrix));
    sws_setColorspaceDetails(
        context, matrix, colors.fullRange, matrix, isInSteps ? colors.fullRange : 1, 0, unchanged, unchanged);
    setting = wanted;
    return true;
}

void FrameScaler::ScaleInSteps(
    const uint8_t* const source[4], const int sourcePitch[4], int rows, uint8_t* pixels, int pitch)
{
    constexpr int vector = 64;
    const int width = setting.to.width(), height = setting.to.height();
    // The luma pitch is a multiple of 128 so that half of it is still whole vectors: a width of
    // 854 gives 896 and 448. Two chroma planes of half the size make 2 * lumaSize in all.
    const int lumaPitch = (width + 2 * vector - 1) / (2 * vector) * 2 * vector, chromaPitch = lumaPitch / 2;
    const size_t lumaSize = size_t(lumaPitch) * size_t(height);
    planes.resize(2 * lumaSize + scalerSlack);
    uint8_t* const to[4] = { planes.data(), planes.data() + lumaSize, planes.data() + lumaSize + lumaSize / 2 };
    const int toPitch[4] = { lumaPitch, chromaPitch, chromaPitch };
    sws_scale(context, source, sourcePitch, 0, rows, to, toPitch);
    // Prepare has stored the values for this frame, so it must have run for the same frame and
    // sizes.
    const PixelMatrix matrix = MatrixOf(AVColorSpace(setting.matrix), setting.range);
    for (int y = 0; y < height; ++y)
        PixelsOfRow(to[0] + y * lumaPitch, to[1] + y * chromaPitch, to[2] + y * chromaPitch,
            reinterpret_cast<QRgb*>(pixels + ptrdiff_t(y) * pitch), width / 2, matrix);
}

bool FrameScaler::Draw(const Frame& frame, QRect place, Screen::Scaling scaling, QImage& to)
{
    const QRect visible = place & to.rect();
    // Nothing to draw is a success; false is kept for frames that cannot be read.
    if (visible.isEmpty() || frame.size.isEmpty())
        return true;
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(frame.format);
    if (!about || (about->flags & AV_PIX_FMT_FLAG_HWACCEL))
        return false;

    const bool whole = visible == place;
    QRect part = whole ? QRect({}, frame.size) : NeededPart(frame.size, place, visible);
    const QRect partPlace = whole ? place : PlaceOfPart(frame.size, place, part);
    // An odd width costs five times as much, so one more pixel is drawn: there must be room for it. One more is read
    // too where the width stays as it is, or all would be stretched and blurred by that pixel.
    QSize drawn(partPlace.width() + (partPlace.width() & 1), partPlace.height());
    // A picture 853 wide in its own size is drawn 854 wide. If its rows hold one more column, 854
    // are read as well and nothing is stretched. If not, 853 are drawn, except in steps, where the
    // last pixel would be left out.
    if (partPlace.width() == part.width() && drawn.width() > part.width()) {
        if (HasColumn(frame, part.right() + 1))
            part.setWidth(drawn.width());
        else if (!TakesSteps(frame.format, part.size(), partPlace.size(), scaling)) // they paint pairs of pixels
            drawn.setWidth(part.width());
    }
    const bool direct = whole && (place.x() + drawn.width()) * 4 <= to.bytesPerLine();
    // Neither side may grow and at least one must shrink. This way needs no context, so Prepare is
    // passed over.
    const bool shrinksPixels = frame.format == AV_PIX_FMT_BGR0 && ScalerFlags(scaling) == SWS_BILINEAR
        && part.width() >= narrowestToShrink && drawn != part.size() && drawn.boundedTo(part.size()) == drawn;
    if (!shrinksPixels && !Prepare(frame, part.size(), drawn, scaling))
        return false;
    if (!direct && scratch.size() != drawn)
        scratch = PictureForScaler(drawn);

    const uint8_t* source[4];
    for (int plane = 0; plane < 4; ++plane)
        source[plane] = PlaneAt(frame, *about, plane, part.x(), part.y());
    QImage& target = direct ? to : scratch;
    uint8_t* const pixels[4] = { target.bits() + (direct ? place.y() * to.bytesPerLine() + place.x() * 4 : 0) };
    const int pitch[4] = { int(target.bytesPerLine()) };
    // This must be asked before isInSteps, which may still be left from an earlier frame when
    // Prepare was passed over.
    if (shrinksPixels)
        ShrinkPixels(source[0], frame.pitch[0], part.size(), pixels[0], pitch[0], drawn);
    else if (isInSteps)
        ScaleInSteps(source, frame.pitch, part.height(), pixels[0], pitch[0]);
    else
        sws_scale(context, source, frame.pitch, 0, part.height(), pixels, pitch);

    // Both offsets count from partPlace, so the margin and the additional pixel are left behind: a
    // part placed at 96 and visible from 100 skips 4 pixels, or 16 bytes.
    for (int y = visible.top(); !direct && y <= visible.bottom(); ++y)
        memcpy(to.scanLine(y) + visible.x() * 4,
            scratch.constScanLine(y - partPlace.y()) + (visible.x() - partPlace.x()) * 4, size_t(visible.width()) * 4);
    return true;
}
