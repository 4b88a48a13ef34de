// platform/gpu/Screen.h
// Shows pictures in a window, each at its time, with up to seven pictures laid over them.
// It draws on a thread of its own; no type of a graphics library leaves this folder.
#pragma once

#include "platform/graph/Time.h"

#include <QImage>
#include <QRect>

#include <limits>
#include <memory>

extern "C" {
#include <libavutil/pixfmt.h>
}

class QWindow;

// A decoded picture. Nothing is copied until it is drawn.
struct Frame {
    AVPixelFormat format = AV_PIX_FMT_YUV420P;          // any that swscale reads
    AVColorSpace matrix = AVCOL_SPC_UNSPECIFIED;        // unspecified: by the size, as players do
    AVColorRange range = AVCOL_RANGE_UNSPECIFIED;       // unspecified: limited, except in RGB and yuvj formats
    AVChromaLocation chroma = AVCHROMA_LOC_UNSPECIFIED; // unspecified: left
    QSize size;
    const uint8_t* plane[4] = {};      // first row of each plane; 64 bytes after the last can be read, too
    int pitch[4] = {};                 // negative: the rows run upwards
    std::shared_ptr<const void> owner; // keeps the planes alive while they may be drawn again
};

class Screen {
public:
    // A child window of the panel that lets the mouse through and lies beneath its other children. Without a panel,
    // or on a platform without windows, the same pictures are drawn into memory. On the interface's thread.
    explicit Screen(QWindow* panel, QSize size = { 640, 360 });
    ~Screen();
    Screen(const Screen&) = delete;

    // Takes the frame and returns at once; `due` is a MachineTime. Who fills the frames limits how many wait: the owner
    // is let go when its picture has left the screen. Of several that are due together only the last is shown.
    static constexpr Time atOnce = std::numeric_limits<Time>::min();
    void Show(Frame frame, Time due); // atOnce: before all that wait, even while held

    void Hold();             // paused: the picture stays, those that wait keep waiting
    void Resume(Time later); // and are due this much later
    void Flush();            // forgets what isn't shown yet; the picture stays
    void Clear();            // no picture any more: the border's colour everywhere
    void Repaint();          // the last picture once more, at once

    // Places are in the panel's coordinates.
    void SetPlace(QRect picture); // empty: the whole panel
    void SetBorder(QRgb color);
    enum class Scaling {
        Nearest,
        Bilinear,
        SharpBilinear,
        Bicubic60,
        Bicubic75,
        Bicubic100
    }; // bicubic: -A in hundredths
    void SetScaling(Scaling scaling);

    // Layers are drawn in the order of their index over the picture, and stay until they are replaced.
    static constexpr int layerCount = 7;
    enum class Blend {
        Opaque,
        Premultiplied, // colour + beneath x (1 - alpha), as QImage has it
        Transparency,  // colour + beneath x alpha: the picture's alpha says how much shines through
        Additive       // beneath + colour x alpha
    };
    void SetLayer(int index, QImage picture, QRect place, Blend blend, int alpha = 255); // a null picture hides it
    void SetSmoothLayers(bool smooth); // how scaled layers are sampled

    // A pixel shader in the older shading language, run over the picture before it is scaled. Index 0 starts a new
    // chain, the others follow one by one. The result is the compiler's complaint, or empty.
    QString SetShader(int index, const QString& source, const QString& profile);
    void ClearShaders();

    QImage Grab(); // what a person sees now
    struct Stats {
        int shown = 0;
        int dropped = 0;   // overtaken by a later one before they could be shown
        Time lateness = 0; // mean of the shown ones
        Time worst = 0;
        Time lastDue = atOnce; // when the picture on the screen was due
    };
    Stats GetStats() const; // since the last Clear

private:
    class Worker;
    std::unique_ptr<Worker> worker;
};
