/*
 * Makes planar 4:2:0 pictures, lends views of them, and copies, turns, blackens and converts what
 * they hold. Views and UpsideDown only set pointers and pitches, so they cost nothing but hold no
 * memory of their own. PlacePlanes and ClearFrameMargins go through PlanesOf, which gives the
 * three planes in the order Y, U, V with the scale of each. Other layouts and ranges go through
 * TLayoutConverter, which keeps its swscale context from one frame to the next.
 */
#include "video/transform/Planes.h"

#include "filterbase/frames/PlaneRows.h"

extern "C" {
#include <libavutil/opt.h>
}

#include <cstring>

namespace {

// Black in limited range, and the middle value at which chroma has no colour.
constexpr uint8_t blackLuma = 16, noColour = 128;

struct TPlane {
    uint8_t* Rows;
    int Pitch;
    QSize Size;
    int Step; // pixels of the picture for each sample

    uint8_t* At(int x, int y) const { return Rows + ptrdiff_t(y) * Pitch + x; }
};

// Rounds up, so that an odd last column or row keeps its chroma: 1919 gives 960.
QSize Halved(QSize size) { return { (size.width() + 1) / 2, (size.height() + 1) / 2 }; }

std::array<TPlane, 3> PlanesOf(TPlanarImage& picture)
{
    const QSize size = VisibleSize(picture);
    return { { { picture.PlaneY, picture.Width, size, 1 }, { picture.PlaneU, picture.ChromaWidth(), Halved(size), 2 },
        { picture.PlaneV, picture.ChromaWidth(), Halved(size), 2 } } };
}

// target(x, y) = source[x · across + y · down], in tiles that stay in the cache.
void CopyStepping(const uint8_t* source, ptrdiff_t across, ptrdiff_t down, uint8_t* target, int pitch, QSize size)
{
    // In a transposed picture each step to the right jumps a whole source row. Within a tile the
    // same 64 source rows serve again for the next target row, before the cache drops them.
    constexpr int tile = 64;
    for (int top = 0; top < size.height(); top += tile) {
        for (int left = 0; left < size.width(); left += tile) {
            const int right = std::min(left + tile, size.width()), bottom = std::min(top + tile, size.height());
            for (int y = top; y < bottom; y++) {
                for (int x = left; x < right; x++)
                    target[ptrdiff_t(y) * pitch + x] = source[x * across + y * down];
            }
        }
    }
}

// Clips the turned plane to the target, then walks the source with one step for a target column
// and one for a target row. Turning is thus a matter of start and steps alone.
void PlacePlane(const uint8_t* source, int pitch, QSize size, TOrientation orientation, const TPlane& to, QPoint at)
{
    const QSize turned = orientation.Turn(size);
    const QRect seen = QRect(at, turned) & QRect({}, to.Size);
    if (seen.isEmpty())
        return;
    ptrdiff_t across = orientation.Transposed ? pitch : 1, down = orientation.Transposed ? 1 : pitch;
    // Mirrored, the walk starts at the last column and goes back: with 640 columns, not
    // transposed, it starts at sample 639 with a step of -1.
    if (orientation.Mirrored) {
        source += (turned.width() - 1) * across;
        across = -across;
    }
    if (orientation.Flipped) {
        source += (turned.height() - 1) * down;
        down = -down;
    }
    // Skips what is cut off at the left and the top: with `at` at x = -8, the first eight columns
    // of the turned picture.
    source += (seen.x() - at.x()) * across + (seen.y() - at.y()) * down;
    // With a step of 1 the samples of a row lie side by side, so whole rows are copied. A flipped
    // picture goes this way too, with a negative pitch.
    if (across == 1)
        CopyPlane(to.At(seen.x(), seen.y()), to.Pitch, source, down, seen.width(), seen.height());
    else
        CopyStepping(source, across, down, to.At(seen.x(), seen.y()), to.Pitch, seen.size());
}

bool IsRgb(AVPixelFormat format) { return av_pix_fmt_desc_get(format)->flags & AV_PIX_FMT_FLAG_RGB; }

} // namespace

std::unique_ptr<TPlanarImage> MakePlanar(QSize size, int alignment)
{
    // The width is rounded up for the rows in memory, 1930 to 1984 with an alignment of 64;
    // VisibleWidth keeps the true one.
    auto picture =
        std::make_unique<TPlanarImage>((size.width() + alignment - 1) / alignment * alignment, size.height());
    picture->VisibleWidth = size.width();
    return picture;
}

// With the same size the old pixels stay in it. With another the old picture is freed, and
// references and views of it end.
TPlanarImage& KeepPlanar(std::unique_ptr<TPlanarImage>& picture, QSize size)
{
    if (!picture || VisibleSize(*picture) != size)
        picture = MakePlanar(size);
    return *picture;
}

Frame ViewOf(const TPlanarImage& picture, AVColorSpace matrix)
{
    Frame frame;
    frame.matrix = matrix;
    frame.range = AVCOL_RANGE_MPEG;
    frame.size = VisibleSize(picture);
    frame.plane[0] = picture.PlaneY;
    frame.plane[1] = picture.PlaneU;
    frame.plane[2] = picture.PlaneV;
    frame.pitch[0] = picture.Width;
    frame.pitch[1] = frame.pitch[2] = picture.ChromaWidth();
    return frame;
}

// A range that isn't given counts as limited.
bool IsPlainPlanar(const Frame& frame) { return frame.format == AV_PIX_FMT_YUV420P && frame.range != AVCOL_RANGE_JPEG; }

// Points each plane at its last row and makes the pitch negative. With 1080 rows of 4:2:0, luma
// moves on by 1079 rows and chroma by 539. Planes 1 and 2 are chroma; a fourth, alpha, has full
// height.
Frame UpsideDown(Frame frame)
{
    const int shift = av_pix_fmt_desc_get(frame.format)->log2_chroma_h;
    for (int i = 0; i < 4 && frame.plane[i]; i++) {
        const int rows = i == 1 || i == 2 ? AV_CEIL_RSHIFT(frame.size.height(), shift) : frame.size.height();
        frame.plane[i] += ptrdiff_t(rows - 1) * frame.pitch[i];
        frame.pitch[i] = -frame.pitch[i];
    }
    return frame;
}

void PlacePlanes(const Frame& frame, TOrientation orientation, TPlanarImage& target, QPoint at)
{
    for (int i = 0; const TPlane& to : PlanesOf(target)) {
        // The corner shrinks with the plane: 10 in luma is 5 in chroma. An odd one would lose its
        // half and part the colours from the luma.
        PlacePlane(frame.plane[i], frame.pitch[i], i ? Halved(frame.size) : frame.size, orientation, to,
            { at.x() / to.Step, at.y() / to.Step });
        i++;
    }
}

void ClearFrameMargins(TPlanarImage& picture, QRect video)
{
    for (const TPlane& plane : PlanesOf(picture)) {
        const uint8_t black = plane.Step == 1 ? blackLuma : noColour;
        // For a video at row 140, 800 high, rows 140 to 939 of luma are kept and 70 to 469 of
        // chroma. If nothing of it falls into the plane, `kept` is empty and every row counts as a
        // band.
        const QRect kept = QRect(video.x() / plane.Step, video.y() / plane.Step, video.width() / plane.Step,
                               video.height() / plane.Step)
            & QRect({}, plane.Size);
        for (int y = 0; y < plane.Size.height(); y++) {
            const bool isBand = y < kept.top() || y > kept.bottom();
            // In a band the first memset writes nothing and the second the whole row.
            const int left = isBand ? 0 : kept.left(), right = isBand ? 0 : kept.right() + 1;
            std::memset(plane.At(0, y), black, size_t(left));
            std::memset(plane.At(right, y), black, size_t(plane.Size.width() - right));
        }
    }
}

bool TLayoutConverter::Convert(const Frame& from, const Frame& to, bool isExact)
{
    const TSetting wanted { from.format, to.format, from.range, to.range, from.matrix, from.size, isExact };
    // The setting is stored even if swscale then refuses it, so a hopeless one isn't tried again
    // for each frame: the scaler stays null and the result false.
    if (wanted != std::exchange(setting, wanted)) {
        // The ranges must be known before it starts, or it takes a short cut that ignores them.
        const bool fromFull = from.range == AVCOL_RANGE_JPEG && !IsRgb(from.format);
        // RGB has no limited range here, so only a YUV side can be marked as full.
        const bool toFull = to.range == AVCOL_RANGE_JPEG && !IsRgb(to.format);
        const std::pair<const char*, int> options[] = { { "srcw", from.size.width() }, { "srch", from.size.height() },
            { "dstw", from.size.width() }, { "dsth", from.size.height() }, { "src_format", from.format },
            { "dst_format", to.format }, { "src_range", fromFull }, { "dst_range", toFull },
            { "sws_flags", SWS_BILINEAR | (isExact ? SWS_ACCURATE_RND : 0) } };
        scaler.reset(sws_alloc_context());
        for (const auto& [name, value] : options)
            av_opt_set_int(scaler.get(), name, value, 0);
        if (!scaler || sws_init_context(scaler.get(), nullptr, nullptr) < 0) {
            scaler.reset();
        } else if (IsRgb(from.format) != IsRgb(to.format)) {
            // The matrix matters only between RGB and YUV. The last three values are neutral: no
            // change of brightness, and contrast and saturation of 1 in 16.16 fixed point.
            const int* matrix = sws_getCoefficients(from.matrix);
            sws_setColorspaceDetails(scaler.get(), matrix, fromFull, matrix, toFull, 0, 1 << 16, 1 << 16);
        }
    }
    const auto* target = const_cast<uint8_t* const*>(to.plane);
    // sws_scale returns the rows it has written, so zero or less is a failure.
    return scaler && sws_scale(scaler.get(), from.plane, from.pitch, 0, from.size.height(), target, to.pitch) > 0;
}
