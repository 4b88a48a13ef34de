// The background of the server's root window: the wallpaper, where no desktop draws one. It has a connection of its
// own, so any thread may use it.
#pragma once

#include <QImage>
#include <QList>
#include <QRect>

struct _XDisplay;

enum class BackgroundStyle { Centred, Tiled, Stretched };

class RootBackground {
public:
    RootBackground();
    ~RootBackground();
    RootBackground(const RootBackground&) = delete;

    bool IsSeen() const; // there is a server, and no desktop covers the root; the rest needs that

    uint32_t PictureId() const; // of the pixmap that the root names as its background; 0: none
    QImage Picture() const;

    // On each of the monitors, over black. It stays when the program has ended.
    bool Set(const QImage& picture, BackgroundStyle style, const QList<QRect>& monitors);

private:
    _XDisplay* const display;
};
