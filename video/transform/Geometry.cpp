/*
 * Works out where a film lies in the output from its stored size, its aspect and the settings, in
 * plain functions that keep no state. PlanGeometry turns the size and aspect first, then picks the
 * film's size, then its margins: those that extend the frame to a shape, and on top of them the
 * wanted spaces. The margins are limited so that the frame neither vanishes nor outgrows the
 * longest side. Last, the film is fitted into its frame and the aspect of the whole output is
 * derived.
 */
#include "video/transform/Geometry.h"

#include "video/transform/TransformOptions.h"

#include <QMargins>

#include <algorithm>
#include <cmath>

extern "C" {
#include <libavutil/rational.h>
}

namespace {

constexpr int longestSide = 16384;

int Side(double length) { return int(std::lround(std::clamp(length, 2.0, double(longestSide)))); }
// Rounds down for negative values too: -3 becomes -4.
int Even(int value) { return value & ~1; }
double ShapeOf(QSize size) { return double(size.width()) / size.height(); }

bool IsResized(QSize stored, const TGeometrySettings& settings)
{
    const bool isNarrow = stored.width() < settings.SmallBelow.width();
    const bool isLow = stored.height() < settings.SmallBelow.height();
    // A default SmallBelow is -1 by -1, so no picture counts as small until it is set.
    const bool isSmall = settings.SmallNeedsBoth ? isNarrow && isLow : isNarrow || isLow;
    return settings.Resizing == TGeometrySettings::Always
        || (settings.Resizing == TGeometrySettings::IfSmall && isSmall);
}

// In square pixels.
QSize NewSize(int width, double shape, const TGeometrySettings& settings)
{
    const double height = width / shape;
    // The factor is in thousandths: 1500 takes a width of 720 to 1080.
    if (settings.NewSizeMode == TTransformOptions::ScaledSize)
        return { Side(width * (settings.NewSizeMul / 1000.0)), Side(height * settings.NewSizeMul / 1000) };
    if (settings.NewSizeMode == TTransformOptions::ShapedSize) {
        // One side grows and neither shrinks: 640 by 480 at a shape of 16:9 becomes 853 by 480.
        const double newWidth = std::max<double>(width, height * settings.NewShape);
        return { std::max(Side(newWidth), 160), std::max(Side(newWidth / settings.NewShape), 140) };
    }
    const int newWidth = settings.NewSize.width();
    return { newWidth, settings.WidthOnly ? Side(newWidth / shape) : settings.NewSize.height() };
}

QMargins ExtendMargins(QSize size, double pixelShape, const TGeometrySettings& settings)
{
    if (settings.ExtendShape <= 0)
        return {};
    const double shape = settings.ExtendShape / pixelShape;
    // One of the two differences pads and the other cuts. 1280 by 544 at 16:9 gives wider = -313
    // and higher = 176: extending adds 88 rows above and below, cutting takes 156 and 157 columns
    // from the sides.
    const int wider = Side(size.height() * shape) - size.width();
    const int higher = Side(size.width() / shape) - size.height();
    if (settings.ExtendCuts ? higher < wider : higher > wider)
        return { 0, higher / 2, 0, higher - higher / 2 };
    return { wider / 2, 0, wider - wider / 2, 0 };
}

QMargins Spaces(int height, const TGeometrySettings& settings)
{
    const auto pixels = [](int64_t count) { return int(std::clamp<int64_t>(count, -longestSide, longestSide)); };
    // The 64-bit product lets huge settings reach the clamp instead of overflowing.
    const auto band = [&](int percent, int more) { return Even(pixels(int64_t(height) * percent / 100 + more)); };
    return { pixels(settings.LeftSpace), band(settings.TopSpace, settings.TopSpacePix), pixels(settings.RightSpace),
        band(settings.BottomSpace, settings.BottomSpacePix) };
}

// Two pixels of the film stay in sight, however much is to be cut.
void ClampMargins(int& before, int& after, int length)
{
    const int most = std::max(longestSide - length, 0);
    before = std::clamp(before, std::min(2 - length, 0), most);
    // `after` gets what `before` has left. With a length of 100, -80 and -50 become -80 and -18,
    // and two pixels remain.
    after = std::clamp(after, std::min(2 - length - std::min(before, 0), 0), most - std::max(before, 0));
}

// The film in its own shape, in the middle of a frame that it fills or, where that is cut, overfills.
QRect Fitted(QRect frame, double shape, bool mayBeHigher)
{
    QSize size(frame.width(), Side(frame.width() / shape));
    // At 1280 by 720 a shape of 2.35 gives 545 rows, evened to 544, with 88 free above. A film
    // that would be too high is fitted by its height instead, unless it may overfill.
    if (size.height() > frame.height() && !mayBeHigher)
        size = { Side(frame.height() * shape), frame.height() };
    size = { Even(size.width()), Even(size.height()) };
    const QSize rest = frame.size() - size;
    return { frame.topLeft() + QPoint(rest.width() / 2, rest.height() / 2), size };
}

} // namespace

TOrientation TOrientation::OfRotateImage(int mode)
{
    // Mode 2 is a quarter turn clockwise and mode 3 one counterclockwise, since the exchange of
    // rows and columns comes first.
    return { .Transposed = mode > 0, .Mirrored = mode == 2 || mode == 4, .Flipped = mode >= 3 };
}

TOrientation TOrientation::Then(TOrientation next) const
{
    // If `next` transposes, an earlier left-right mirroring becomes a top-bottom one, so the two
    // flags change places before they are combined. Two clockwise quarter turns give mirrored and
    // flipped, which is a half turn.
    return { Transposed != next.Transposed, (next.Transposed ? Flipped : Mirrored) != next.Mirrored,
        (next.Transposed ? Mirrored : Flipped) != next.Flipped };
}

bool TGeometry::ChangesNothing() const
{
    // Equal sizes don't suffice: 10 rows cut above and 10 added below keep the size but move the
    // film.
    return Orientation == TOrientation {} && !Resizes && Output == Input && Video.topLeft().isNull();
}

double TGeometry::PixelShape() const { return ShapeOf(Aspect) / ShapeOf(Output); }

TGeometry PlanGeometry(QSize stored, QSize aspect, const TGeometrySettings& settings)
{
    TGeometry plan;
    plan.Orientation = settings.Orientation;
    plan.Input = plan.Output = plan.Orientation.Turn(stored);
    plan.Aspect = plan.Orientation.Turn(aspect);
    plan.Video = { {}, plan.Input };
    // The limit is compared with the size before the turn.
    plan.Resizes = IsResized(stored, settings);

    const double shape = ShapeOf(plan.Aspect);
    // Resizing makes the pixels square; otherwise they keep their shape, which ExtendMargins needs
    // to reach the wanted shape on screen.
    const double pixelShape = plan.Resizes ? 1 : plan.PixelShape();
    const QSize size = plan.Resizes ? NewSize(plan.Input.width(), shape, settings) : plan.Input;
    const QMargins extend = ExtendMargins(size, pixelShape, settings);
    // Percentages count from the height with its extension, not from the film's alone.
    const QMargins margins = extend + Spaces(size.grownBy(extend).height(), settings);
    if (margins.isNull() && !plan.Resizes)
        return plan;

    int left = margins.left(), top = margins.top(), right = margins.right(), bottom = margins.bottom();
    ClampMargins(left, right, size.width());
    ClampMargins(top, bottom, size.height());
    // Shares out the rows only where neither edge is cut: 100 rows at 80 put 80 above and 20
    // below.
    if (const int both = top + bottom; settings.VideoMarginPos != 50 && top >= 0 && bottom >= 0) {
        top = both * settings.VideoMarginPos / 100;
        bottom = both - top;
    }
    plan.Output = { std::max(Even(size.width() + left + right), 2), std::max(Even(size.height() + top + bottom), 2) };
    plan.Video = { QPoint(left, top), size };
    if (plan.Resizes && settings.KeepsShape) {
        const bool isPadded = !settings.ExtendCuts;
        // With padding the film may grow into the extension, but not into the extra spaces.
        const QRect frame = isPadded ? plan.Video.marginsAdded(extend) : plan.Video;
        plan.Video = Fitted(frame, shape, top < 0);
    }
    // Colours lie on every other row and column.
    plan.Video.moveTo(Even(plan.Video.x()), Even(plan.Video.y()));

    const AVRational whole = av_d2q(ShapeOf(plan.Output) * pixelShape, 1 << 16);
    // Neither part may be zero, because ShapeOf divides by the height.
    plan.Aspect = { std::max(whole.num, 1), std::max(whole.den, 1) };
    return plan;
}
