// Outlined texts for the picture, and how large they are written.
#pragma once

#include <QColor>
#include <QFont>
#include <QImage>

struct TOutline {
    QColor Color = Qt::black;
    bool IsThick = false;
    bool operator==(const TOutline&) const = default;
};

// Sizes are points on a screen of 96 dots to the inch, whatever the monitor is.
QFont OverlayFont(const QString& family, int size, bool isBold);

// The size at which `count` of the widest letters fill `width`.
int FontSizeForCount(int width, int count, const QString& family, bool isBold);
int ChooseOsdFontSize(int width, int count, const QString& family, bool isBold, bool smaller = false);

// Wrapped to `width`, premultiplied. The letters begin `textInset` pixels from its corner. Where a pixel of the picture
// is shown `pixelShape` times as wide as high, the text is made that much narrower, so that it looks the same.
constexpr int textInset = 3;
QImage OutlinedText(const QString& text, const QFont& font, QColor color, const TOutline& outline, double pixelShape,
    int width = 1 << 14);
