// The background in the settings of a desktop that draws one itself. For workers: each question may take seconds.
#pragma once

#include "platform/window/RootBackground.h"

#include <optional>

struct TWallpaper {
    QString Picture; // as the desktop writes it; of several monitors: all that it says about them
    QString DarkPicture, Style;
};

class TWallpaperSettings {
public:
    // Null: the desktop has no such settings, or others than those that are known.
    static const TWallpaperSettings* OfDesktop();

    virtual ~TWallpaperSettings() = default;
    virtual std::optional<TWallpaper> Read() const = 0;
    virtual TWallpaper With(const QString& fileName, BackgroundStyle style, TWallpaper old) const = 0;
    virtual bool Write(const TWallpaper& wallpaper) const = 0;
};
