// measures pictures: processor time of converting, blending, resizing and loading, beside libswscale and QImage
#include "measure/Table.h"

#include "filterbase/frames/FrameConvert.h"
#include "filterbase/frames/SimpleResize.h"
#include "filterbase/pictures/Pixels.h"

#include <QBuffer>

#include <cmath>
#include <string>

extern "C" {
#include <libswscale/swscale.h>
}

namespace {

// Prints the processor time of converting, blending, resizing and loading a picture, each row
// pairing the program's own function with libswscale or QImage. main paints one packed picture,
// derives a planar image from it and hands them to the four Measure functions. They share that
// planar image and two of them write to it: the converters overwrite it and the blending draws on
// it, so the resizing reads what both have left.
constexpr int width = 3840, height = 2160;

// Soft waves with some grain, as films are.
void Paint(TPixels& picture)
{
    // The grain is a fixed sequence that wraps at 32 bits, so the picture is the same in each run
    // of the program. Its top two bits add 0 to 3 to a wave, which then lies between 128 - 100 =
    // 28 and 128 + 100 + 3 = 231. Each value thus fits in its byte and can't spill into the next
    // when shifted.
    uint32_t grain = 1;
    for (int y = 0; y < picture.Height(); y++)
        for (int x = 0; x < picture.Width(); x++) {
            grain = grain * 1664525 + 1013904223;
            const auto wave = [&](double length) {
                return uint32_t(128 + 100 * std::sin(x / length) * std::cos(y / length) + (grain >> 30));
            };
            // The top byte serves as alpha when the picture is blended. As it stays between 28 and
            // 231, no pixel is fully clear or fully opaque, and none can be skipped or simply
            // copied.
            picture.GetScanLine(y)[x] = wave(300) | wave(170) << 8 | wave(90) << 16 | wave(400) << 24;
        }
}

// Owns one swscale context, made in the constructor so that the timed calls of Scale don't pay for
// the set-up. Copying is ruled out because two owners would free the same context.
class TScaler {
public:
    TScaler(QSize from, AVPixelFormat fromFormat, QSize to, AVPixelFormat toFormat, int flags)
        : context(sws_getContext(from.width(), from.height(), fromFormat, to.width(), to.height(), toFormat, flags,
            nullptr, nullptr, nullptr))
        , rows(from.height())
    {
    }
    ~TScaler() { sws_freeContext(context); }
    Q_DISABLE_COPY_MOVE(TScaler)

    struct TPlanes {
        uint8_t* pixels[4];
        int strides[4];

        // A packed picture has one plane, and the other entries become null and 0. rowLength is in
        // bytes, not pixels.
        TPlanes(void* packed, int rowLength)
            : pixels { static_cast<uint8_t*>(packed) }
            , strides { rowLength }
        {
        }
        // Not explicit, so Scale takes a TPlanarImage as it is. Only pointers are kept, and the
        // image has to outlive the call.
        TPlanes(const TPlanarImage& image)
            : pixels { image.PlaneY, image.PlaneU, image.PlaneV }
            , strides { image.Width, image.ChromaWidth(), image.ChromaWidth() }
        {
        }
    };
    void Scale(const TPlanes& from, const TPlanes& to) const
    {
        // Hands over the whole source as one slice from row 0, so `rows` is the height of the
        // source, not of the target.
        sws_scale(context, from.pixels, from.strides, 0, rows, to.pixels, to.strides);
    }

private:
    SwsContext* context;
    int rows;
};

void MeasureConverters(TPlanarImage& image)
{
    const struct {
        const char* name;
        TPixelFormatCode code;
        AVPixelFormat peer;
        int bytes;
    } layouts[] = {
        { "RGB32", formatRGB32, AV_PIX_FMT_BGR0, 4 },
        { "RGB24", formatRGB24, AV_PIX_FMT_BGR24, 3 },
        { "RGB565", formatRGB565, AV_PIX_FMT_RGB565, 2 },
        { "YUY2", formatYUY2, AV_PIX_FMT_YUYV422, 2 },
    };
    const QSize size(width, height);
    // Four bytes a pixel suit the widest layout, and the narrower ones use only the front of the
    // same buffer.
    std::vector<uint8_t> frame(size_t(width) * size_t(height) * 4);
    for (const auto& layout : layouts) {
        const TScaler out(size, AV_PIX_FMT_YUV420P, size, layout.peer, SWS_POINT);
        const TScaler in(size, layout.peer, size, AV_PIX_FMT_YUV420P, SWS_POINT);
        // swscale wants the row in bytes, 3840 * 3 = 11520 for RGB24, while the program's own
        // converters get the width in pixels and the layout code.
        const TScaler::TPlanes packed(frame.data(), width * layout.bytes);
        PrintRow((std::string("planar to ") + layout.name).c_str(), ProcessorMs([&] {
            ConvertYV12ImageToFrame(image, width, height, frame.data(), width, layout.code, false);
        }),
            ProcessorMs([&] { out.Scale(image, packed); }));
        // Reads the packed frame that the row before has just filled in this layout, so the two
        // rows can't change places. The result replaces `image`, from which the next layout
        // starts.
        PrintRow((std::string(layout.name) + " to planar").c_str(),
            ProcessorMs([&] { ConvertFrameToYV12Image(image, width, height, frame.data(), width, layout.code); }),
            ProcessorMs([&] { in.Scale(packed, image); }));
    }
    // The flags make swscale interpolate the colours across the row as well, to match the last
    // argument `true` of the own converter.
    const TScaler smooth(
        size, AV_PIX_FMT_YUV420P, size, AV_PIX_FMT_BGR0, SWS_BILINEAR | SWS_FULL_CHR_H_INT | SWS_ACCURATE_RND);
    PrintRow("planar to RGB32, colours interpolated",
        ProcessorMs([&] { ConvertYV12ImageToFrame(image, width, height, frame.data(), width, formatRGB32, true); }),
        ProcessorMs([&] {
            smooth.Scale(image, { frame.data(), width * 4 });
        }));
}

void MeasureResizing(const TPlanarImage& image)
{
    // Exactly half the size, a third of the width with a height out of proportion, and an
    // enlargement by 4/3.
    for (const QSize size : { QSize(1920, 1080), QSize(1280, 534), QSize(5120, 2880) }) {
        TPlanarImage resized(size.width(), size.height());
        // Both scalers are made before the clock runs, so their tables or contexts are not part of
        // the figures.
        TSimpleResize ours(width, height, size.width(), size.height());
        const TScaler peer({ width, height }, AV_PIX_FMT_YUV420P, size, AV_PIX_FMT_YUV420P, SWS_FAST_BILINEAR);
        PrintRow(("resize to " + std::to_string(size.width()) + " x " + std::to_string(size.height())).c_str(),
            ProcessorMs([&] { ours.Resize(image, resized); }), ProcessorMs([&] { peer.Scale(image, resized); }));
    }
}

void MeasureBlending(const TPixels& picture, TPlanarImage& image)
{
    const QRect all(0, 0, width, height);
    TPixels below(width, height);
    const auto peers = [&](const TPixels& overlay) {
        // Qt blends premultiplied pixels quickest, so the overlay is brought into that format
        // once, outside the measured part.
        const QImage prepared =
            overlay.Image(QImage::Format_ARGB32).convertToFormat(QImage::Format_ARGB32_Premultiplied);
        return ProcessorMs([&] {
            QImage target = below.Image();
            QPainter(&target).drawImage(0, 0, prepared);
        });
    };
    const auto ours = [&](const TPixels& overlay) {
        return ProcessorMs([&] { DrawPixels(all, below, 0, 0, width, height, overlay, 0, 0, TDrawMode::Alpha); });
    };
    TPixels subtitle(width, height);
    // Fills 1920 x 200 pixels from (960, 1800), under 5 percent of the picture, and leaves the
    // rest as the constructor made it.
    DrawPixels(QRect(width / 4, 1800, width / 2, 200), subtitle, 0, 0, width, height, picture, 0, 0, TDrawMode::Opaque);
    // Taken before `ours` draws on `below`, and used for two rows, as the planar overlay further
    // down is compared with the same RGB32 blend.
    const double whole = peers(picture);
    PrintRow("blend an overlay", ours(picture), whole);
    PrintRow("blend an overlay that holds two lines", ours(subtitle), peers(subtitle));

    TPlanarImage overlay(width, height);
    ConvertFrameToYV12Image(overlay, width, height, picture.Bits(), width, formatRGB32);
    // One mask byte for each luma pixel, but one for each 2 x 2 block of chroma, hence the
    // division by 4 in the next line.
    overlay.LumaMask.assign(size_t(width) * size_t(height), 100);
    overlay.ChromaMask.assign(size_t(width) * size_t(height) / 4, 100);
    PrintRow("blend a planar overlay (peer: RGB32)",
        ProcessorMs([&] { BlendYV12ImageRect(overlay, image, all, all, 200); }), whole);
}

void MeasureLoading(const TPixels& picture)
{
    for (const char* format : { "PNG", "BMP" }) {
        QBuffer file;
        file.open(QIODevice::ReadWrite);
        picture.Image().save(&file, format);
        TPixels loaded;
        QImage peers;
        // Saving, and each earlier load, leave the position at the end, so every run has to go
        // back to 0 or it would find nothing to read. The file lies in memory, which keeps the
        // disk out of the figures.
        PrintRow((std::string("load a ") + format).c_str(),
            ProcessorMs([&] { file.seek(0), loaded.LoadFromStream(file); }, 3),
            ProcessorMs([&] { file.seek(0), peers.load(&file, format); }, 3));
    }
}

} // namespace

int main()
{
    TPixels picture(width, height);
    Paint(picture);
    TPlanarImage image(width, height);
    ConvertFrameToYV12Image(image, width, height, picture.Bits(), width, formatRGB32);

    PrintHeading("ms of one thread, 3840 x 2160", "peer");
    MeasureConverters(image);
    MeasureBlending(picture, image);
    MeasureResizing(image);
    MeasureLoading(picture);
}
