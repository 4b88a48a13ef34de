// platform/gpu/Screen.h
// Shows pictures in a window, each at its time, with up to seven pictures laid over them.
// It has its own thread and OpenGL context; no OpenGL type leaves this folder.
#pragma once

#include "platform/graph/Time.h"

#include <QImage>
#include <QRect>
#include <QWindow>

#include <memory>

struct Frame {
    enum class Layout { Planar420, Rgb32 };
    enum class Matrix { Bt601, Bt709 };

    Layout layout = Layout::Planar420;
    Matrix matrix = Matrix::Bt601;
    bool fullRange = false;
    QSize size;
    const uint8_t* plane[3] = {};
    int pitch[3] = {};
    std::shared_ptr<const void> owner; // keeps the planes alive until they are drawn
};

class Screen {
public:
    explicit Screen(QWindow* panel); // a child window that lets the mouse through
    ~Screen();

    void Show(Frame frame, Time due); // on the machine's clock
    void Hold();                      // paused: the picture stays, those that wait keep waiting
    void Resume(Time later);          // and are due this much later
    void Flush();                     // forget what is not shown yet
    void Repaint();
    void SetPlace(QRect picture); // within the panel
    void SetBorder(QRgb color);

    enum class Blend { Opaque, Premultiplied, Additive };
    void SetLayer(int index, QImage picture, QRect place, Blend blend, int alpha = 255);

    // A pixel shader in the older shading language; the result is the compiler's complaint, or empty.
    QString SetShader(int index, const QString& source, const QString& profile);

    QImage Grab(); // what a person sees now
    struct Stats {
        int shown, dropped;
        Time lateness;
    };
    Stats GetStats() const;
};
