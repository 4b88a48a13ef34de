/*
 * Converts caption pieces to planar luma and colours with separate masks, and blends them into the
 * working picture. Blend looks each piece up among the conversions of this frame and the last, and
 * converts it only if neither has it. EndFrame must follow the blending of each frame, since it is
 * what discards old conversions. The two maps have no lock of their own.
 */
#include "video/transform/OverlayBlender.h"

#include "platform/filters/CodecTypes.h"
#include "platform/gpu/HdrChange.h"

#include <cmath>

namespace {

// From red, green and blue to limited luma and colours, in 65536ths. https://www.itu.int/rec/T-REC-H.273 table 4
struct TWeights {
    explicit TWeights(Colour::Matrix matrix)
    {
        using enum Colour::Matrix;
        // Only red and blue are given: the three weights add up to 1, so green is the rest. Any
        // matrix not named here gets the last pair.
        const auto [red, blue] = matrix == Bt709 ? std::pair(0.2126, 0.0722)
            : matrix == Bt2020                   ? std::pair(0.2627, 0.0593)
            : matrix == Smpte240                 ? std::pair(0.212, 0.087)
                                                 : std::pair(0.299, 0.114);
        const double luma[3] = { red, 1 - red - blue, blue };
        for (int i = 0; i < 3; i++) {
            Y[i] = int(std::lround(luma[i] * 219 / 255 * 65536));
            // Blue's own weight comes to 28784 for every matrix, as 1 - blue cancels out.
            U[i] = int(std::lround(((i == 2) - luma[i]) / (1 - blue) * 112 / 255 * 65536));
            V[i] = int(std::lround(((i == 0) - luma[i]) / (1 - red) * 112 / 255 * 65536));
        }
    }
    int Y[3], U[3], V[3];
};

// A sum of premultiplied pixels.
struct TMix {
    int Red = 0, Green = 0, Blue = 0, Alpha = 0;

    void Add(QRgb pixel)
    {
        Red += qRed(pixel);
        Green += qGreen(pixel);
        Blue += qBlue(pixel);
        Alpha += qAlpha(pixel);
    }
    uint8_t Weighed(const int (&by)[3], int zero) const
    {
        // A fully transparent sum has no colour, and dividing by its alpha would fail.
        if (Alpha == 0)
            return uint8_t(zero);
        // Dividing by the alpha undoes the premultiplication. It comes before the factor 255
        // because four white pixels would otherwise exceed 32 bits. White at half opacity still
        // gives 219, and so a luma of 235; the opacity goes into the mask alone.
        const int sum = (Red * by[0] + Green * by[1] + Blue * by[2]) / Alpha * 255;
        return uint8_t(std::clamp(zero + ((sum + 32768) >> 16), 0, 255));
    }
};

TPlanarImage PlanarOf(const QImage& picture, const Colour& colours)
{
    Frame target;
    target.transfer = TransferOf(colours);
    const HdrChange* const change = HdrChange::For(target);
    const QImage image =
        (change ? change->Undone(picture) : picture).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const TWeights weights(colours.matrix);
    // Rounded up to even sides, so that each block of two by two pixels has its colour sample.
    TPlanarImage planar((image.width() + 1) & ~1, (image.height() + 1) & ~1);
    planar.LumaMask.resize(size_t(planar.Width) * size_t(planar.Height));
    planar.ChromaMask.resize(planar.LumaMask.size() / 4);
    for (int top = 0; top < image.height(); top += 2) {
        const int rows = std::min(2, image.height() - top);
        // With a single row left, both pointers name that row.
        const QRgb* lines[2] = { reinterpret_cast<const QRgb*>(image.constScanLine(top)),
            reinterpret_cast<const QRgb*>(image.constScanLine(top + rows - 1)) };
        for (int left = 0; left < image.width(); left += 2) {
            TMix four;
            for (int y = 0; y < rows; y++) {
                for (int x = left; x < std::min(left + 2, image.width()); x++) {
                    TMix one;
                    one.Add(lines[y][x]);
                    four.Add(lines[y][x]);
                    const size_t at = size_t(top + y) * size_t(planar.Width) + size_t(x);
                    planar.PlaneY[at] = one.Weighed(weights.Y, 16);
                    planar.LumaMask[at] = uint8_t(one.Alpha);
                }
            }
            const size_t at = size_t(top / 2) * size_t(planar.ChromaWidth()) + size_t(left / 2);
            planar.PlaneU[at] = four.Weighed(weights.U, 128);
            planar.PlaneV[at] = four.Weighed(weights.V, 128);
            // Divided by 4 even at an odd edge, where absent pixels count as transparent: two
            // opaque ones give 510 / 4 = 127.
            planar.ChromaMask[at] = uint8_t(four.Alpha / 4);
        }
    }
    return planar;
}

} // namespace

void TOverlayBlender::Blend(const TCaptionPicture& pieces, TPlanarImage& target, const Colour& colours)
{
    for (const TCaptionPiece& piece : pieces) {
        if (piece.Image.isNull())
            continue;
        // Qt gives an image another cache key when its pixels change, so a redrawn picture is
        // converted anew.
        const TKey key(piece.Image.cacheKey(), colours.matrix, colours.light);
        // Moves a conversion from the last frame without copying it. If there is none, the empty
        // node handle inserts nothing.
        drawn.insert(earlier.extract(key));
        auto found = drawn.find(key);
        if (found == drawn.end())
            found = drawn.emplace(key, PlanarOf(piece.Image, colours)).first;
        const TPlanarImage& planar = found->second;
        const QSize size(planar.Width, planar.Height);
        const QPoint at(piece.At.x() & ~1, piece.At.y() & ~1); // so that its colours lie under its letters
        // Clamped before the cast, which would turn 300 into 44.
        BlendYV12ImageRect(planar, target, { {}, size }, { at, size }, uint8_t(std::clamp(piece.Opacity, 0, 255)));
    }
}

// What was drawn in this frame survives one more; what only `earlier` still held is freed here.
void TOverlayBlender::EndFrame() { earlier = std::exchange(drawn, {}); }
