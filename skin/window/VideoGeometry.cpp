#include "skin/window/VideoGeometry.h"

#include <algorithm>
#include <cmath>

// Sizes come from files and settings, so they may be absurd.
static int Bounded(double pixels)
{
    constexpr double most = 1 << 20;
    return int(std::clamp(pixels, -most, most));
}

int RoundToEven(double value) { return Bounded(std::nearbyint(value)); }

QSize CorrectMonitorAspect(QSize size, const TMonitorShape& monitor, bool shrink)
{
    if (monitor.Physical.isEmpty() || monitor.Pixels.isEmpty())
        return size;
    // The two ratios over one denominator, so that a whole result isn't cut to the number below it.
    const double physical = double(monitor.Physical.width()) * monitor.Pixels.height();
    const double grid = double(monitor.Pixels.width()) * monitor.Physical.height();
    if ((physical > grid) != shrink)
        return { size.width(), Bounded(physical * size.height() / grid) };
    return { Bounded(grid * size.width() / physical), size.height() };
}

QSize TVideoShape::Ratio() const
{
    switch (Mode) {
    case SourceRatio:
        return Native;
    case Ratio4To3:
        return { 4, 3 };
    case Ratio16To9:
        return { 16, 9 };
    case Ratio185:
        return { 185, 100 };
    case Ratio235:
        return { 235, 100 };
    case UserRatio:
        return Custom;
    default:
        return Aspect;
    }
}

int TVideoShape::HeightFor(int width) const
{
    const QSize ratio = Ratio();
    return ratio.isEmpty() ? 0 : RoundToEven(double(width) * ratio.height() / ratio.width());
}

int TVideoShape::WidthFor(int height) const
{
    const QSize ratio = Ratio();
    return ratio.isEmpty() ? 0 : RoundToEven(double(height) * ratio.width() / ratio.height());
}

QSize FittedSize(const TVideoShape& shape, QSize area, bool fill)
{
    if (shape.Ratio().isEmpty())
        return area;
    const QSize byWidth(area.width(), shape.HeightFor(area.width()));
    QSize size = CorrectMonitorAspect(byWidth, shape.Monitor, false);
    if (!fill && (size.width() > area.width() || size.height() > area.height()))
        size = CorrectMonitorAspect(byWidth, shape.Monitor, true);
    if (fill ? size.height() < area.height() : size.height() > area.height()) {
        const QSize byHeight(shape.WidthFor(area.height()), area.height());
        size = CorrectMonitorAspect(byHeight, shape.Monitor, false);
        if (!fill && size.height() > area.height())
            size = CorrectMonitorAspect(byHeight, shape.Monitor, true);
    }
    return size;
}

QRect CalcVideoRect(const TVideoShape& shape, TFrameSize frameSize, QSize area, bool isFullScreen)
{
    QSize size = shape.Display();
    if (shape.Mode != NoRatio || isFullScreen)
        size.setWidth(shape.WidthFor(size.height()));
    const int halves = frameSize;
    return CentredIn({ size.width() * halves / 2, size.height() * halves / 2 }, { {}, area });
}

QRect CentredIn(QSize size, const QRect& area)
{
    return { area.x() + (area.width() - size.width()) / 2, area.y() + (area.height() - size.height()) / 2, size.width(),
        size.height() };
}

TScreenRatio NearestRatio(QSize size)
{
    if (size.isEmpty())
        return NoRatio;
    constexpr std::pair<TScreenRatio, double> presets[] = { { Ratio185, 1.85 }, // the first wins a tie
        { Ratio4To3, 1.33 }, { Ratio16To9, 1.78 }, { Ratio235, 2.35 } };
    const double ratio = double(size.width()) / size.height();
    // Discs keep 4:3 in narrow pictures, and films from them may not say so: 480x480, 352x576.
    constexpr double narrowestStored = 0.6;
    const bool mayBeFromDisc = size.height() == 480 || size.height() == 576;
    if (ratio < narrowestStored || (ratio <= 1 && !mayBeFromDisc))
        return OutputRatio;
    return std::ranges::min(presets, {}, [ratio](const auto& preset) { return std::abs(preset.second - ratio); }).first;
}

TPanScan TPanScan::After(const TPanScan& step) const
{
    const auto sum = [](int value, int change, int side) {
        return std::max(Bounded(double(value) + change), -std::max(side, 100) * 9 / 10);
    };
    const int width = sum(Width, step.Width, 100), height = sum(Height, step.Height, 100);
    return { sum(X, step.X, 100 + width), sum(Y, step.Y, 100 + height), width, height }; // a large one may go further
}

QRect TPanScan::AppliedTo(const QRect& base) const
{
    const auto share = [](int side, int percent) { return Bounded(double(side) * percent / 100); };
    return { base.x() + share(base.width(), X), base.y() + share(base.height(), Y),
        base.width() + share(base.width(), Width), base.height() + share(base.height(), Height) };
}
