// What the stage shows while there is no film: the skin's background or a picture that the user chose, with the skin's
// small pictures over it.
#pragma once

#include "filterbase/pictures/Pixels.h"

#include <future>

class TSkinLayout;
class TSkinPackage;
struct TSkinOptions;

class TIdleScreen {
public:
    explicit TIdleScreen(const TSkinOptions& options)
        : options(options)
    {
    }

    // After a layout or a theme has changed. The background is the largest of a skin's pictures, so a worker unpacks it
    // between these two calls; the theme must stay as it is meanwhile.
    void LoadBackground(const TSkinLayout& layout, const TSkinPackage& package);
    void TakeBackground();

    void SetLogo(TPixels picture); // the user's; empty: the skin's background
    QSize BackgroundSize() const { return { background.Width(), background.Height() }; }

    void ForgetScaled() { stretched.Clear(); } // until it is painted again
    void Paint(TPixels& target, const QRect& clip, const TSkinLayout& layout, int tick);

private:
    void PaintLogo(TPixels& target, const QRect& clip);
    void PaintStretched(TPixels& target, const QRect& clip, const TPixels& picture, const QRect& place);

    const TSkinOptions& options;
    std::future<TPixels> coming;
    TPixels background, logo;
    TPixels stretched; // the last of them that was scaled, for the next repaint
};
