// The arithmetic of the picture's place, without any window. Each step rounds in its own way, and skins and stored
// presets rely on the pixels that come out.
#pragma once

#include <QRect>

// Stored settings hold the numbers.
enum TScreenRatio { NoRatio, SourceRatio, OutputRatio, Ratio4To3, Ratio16To9, Ratio185, Ratio235, UserRatio };
enum TFrameSize { FitsWindow, HalfFrame, SingleFrame, OneAndHalfFrame, DoubleFrame };

int RoundToEven(double value); // a half goes to the even neighbour

// A monitor whose pixels aren't square.
struct TMonitorShape {
    QSize Physical; // in any unit; empty: nothing is corrected
    QSize Pixels;
};
QSize CorrectMonitorAspect(QSize size, const TMonitorShape& monitor, bool shrink);

// All that decides about the picture's shape.
struct TVideoShape {
    QSize Native; // as it is stored
    QSize Aspect; // with the shape of its pixels
    TScreenRatio Mode = NoRatio;
    QSize Custom; // the sides of UserRatio
    TMonitorShape Monitor;

    QSize Display() const { return CorrectMonitorAspect(Aspect, Monitor, false); }
    QSize Chosen() const { return Mode == SourceRatio ? Native : Display(); } // what a window is sized by
    QSize Ratio() const;                                                      // of the mode; empty: not known
    int HeightFor(int width) const;
    int WidthFor(int height) const;
};

// The largest picture that `area` shows whole or, with `fill`, the smallest that covers it.
QSize FittedSize(const TVideoShape& shape, QSize area, bool fill);

// A picture of a fixed size, in the middle of an area that may be smaller.
QRect CalcVideoRect(const TVideoShape& shape, TFrameSize frameSize, QSize area, bool isFullScreen);

QRect CentredIn(QSize size, const QRect& area);

TScreenRatio NearestRatio(QSize size); // of the four fixed ones; OutputRatio for what is upright or square

// Pan and scan, in percent of the picture's sides.
struct TPanScan {
    int X = 0, Y = 0, Width = 0, Height = 0;

    bool operator==(const TPanScan&) const = default;
    TPanScan After(const TPanScan& step) const; // a tenth of the picture always stays
    QRect AppliedTo(const QRect& base) const;
};
