// How the frame around a plug-in's window looks, and what lies where on it. Measures are those of the skin's picture
// "GEN.BMP", which a skin for fine screens has larger.
#pragma once

#include "skin/package/SkinScale.h"

#include <QImage>
#include <QRect>
#include <QString>

#include <optional>

class QPainter;

struct TPlugInFrame {
    QImage Picture; // its parts stand where PlugInFrame.cpp says
    TSkinScale Scale;

    void TakePicture(const QImage& picture);

    QSize MinimumSize() const { return Scale(QSize(100, 50)); }
    QRect Inside(QSize window) const; // where the plug-in's own window stands

    // A point of the frame: the close box, the edges by which it sizes the window, or none, by which it is moved.
    bool IsCloseBox(QPoint point, QSize window) const;
    Qt::Edges EdgesAt(QPoint point, QSize window) const;

    struct TState {
        QString Caption;
        bool IsActive = false;
        bool IsFixed = false; // its size is
        bool IsClosePressed = false;
    };
    void Paint(QPainter& painter, QSize window, const TState& state) const;
};
