// Shows pictures in a window, each at its time, with up to seven pictures laid over them.
// It draws on a thread of its own; no type of a graphics library leaves this folder.
#pragma once

#include "platform/graph/Time.h"

#include <QImage>
#include <QRect>

#include <limits>
#include <memory>
#include <vector>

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
    AVColorTransferCharacteristic transfer = AVCOL_TRC_UNSPECIFIED; // matters where it is one of HDR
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

    void Hold();             // paused: the picture stays, the pictures and layers that wait keep waiting
    bool ShowNext();         // the next of those pictures, at once; false: none waits
    void Resume(Time later); // and are due this much later
    void Flush();            // forgets what isn't shown yet; the picture and its layers stay
    void Clear();            // no picture any more: the border's colour everywhere
    void StayUntilNext();    // the picture stays as it is, though the next one's place and look are set already
    void Repaint();          // the last picture once more, at once

    Frame Shown() const; // the picture on the screen; without planes: there is none

    // The picture's place is in the panel's coordinates.
    double PixelRatio() const;    // pixels for each unit of them
    void SetPlace(QRect picture); // empty: the whole panel
    QRect Place() const;          // never empty for that reason
    struct Geometry {
        QSize panel;
        QRect picture;
        bool operator==(const Geometry&) const = default;
    };
    Geometry InPixels() const;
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
    void SetOpenGl(bool always); // also where the processor only imitates it
    static bool HasOpenGl();     // slow the first time; not on a thread that uses OpenGL

    // Changes the picture's colours, not those of border and layers.
    struct Colors {
        double brightness = 0; // steps of luma that are added, of which white has 219
        double contrast = 1, saturation = 1;
        double hue = 0; // degrees
        double gamma = 1;
        bool operator==(const Colors&) const = default;
    };
    void SetColors(const Colors& colors);

    // Layers are drawn in the order of their index over the picture, and stay until they are replaced.
    static constexpr int layerCount = 7;
    enum class Blend {
        Opaque,
        Premultiplied, // colour + beneath x (1 - alpha), as QImage has it
        Transparency,  // colour + beneath x alpha: the picture's alpha says how much shines through
        Additive       // beneath + colour x alpha
    };
    struct Piece {
        QImage picture;
        QRect place; // in the window's own pixels, so that text is sharp on every monitor
        int alpha = 255;
    };
    // No pieces hide it. A layer comes with the first picture at or after `due`, or by itself when no picture is near.
    // It takes the place of those of its index that wait for that time or a later one; atOnce: of all that wait.
    void SetLayer(int index, std::vector<Piece> pieces, Blend blend, Time due = atOnce);
    void SetLayer(int index, QImage picture, QRect place, Blend blend, int alpha = 255); // one piece, at once
    void SetSmoothLayers(bool smooth); // how scaled layers are sampled

    // A pixel shader in the older shading language, run over the picture before it is scaled. Index 0 starts a new
    // chain, the others follow one by one. The result is the compiler's complaint, or empty.
    QString SetShader(int index, const QString& source, const QString& profile);
    void ClearShaders();

    QImage Grab(); // what a person sees now
    // Colours or shaders are set, so a picture looks other than it was decoded. Who wants it that way has it drawn
    // apart: without layers, in any size, on any thread.
    bool ChangesPictures() const;
    QImage DrawApart(Frame picture, QSize size) const;
    struct Stats {
        int shown = 0;
        int dropped = 0;   // overtaken by a later one before they could be shown
        Time lateness = 0; // mean of the shown ones
        Time worst = 0;
        Time deviation = 0;    // of the lateness from its mean
        Time lastDue = atOnce; // when the picture on the screen was due
    };
    Stats GetStats() const; // since the last Clear

private:
    class Worker;
    std::unique_ptr<Worker> worker;
};
