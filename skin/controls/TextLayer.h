// Light text that is drawn straight onto a dark ground comes out bolder than the skin's labels. On a clear layer it
// doesn't. The layer is laid over the widget when this ends.
#pragma once

#include <QPainter>
#include <QWidget>

class TTextLayer {
public:
    TTextLayer(QPainter& screen, const QWidget& widget)
        : screen(screen)
        , layer(widget.size().expandedTo({ 1, 1 }), QImage::Format_ARGB32_Premultiplied)
    {
        layer.fill(Qt::transparent);
        Painter.begin(&layer);
        Painter.setFont(widget.font());
    }
    ~TTextLayer()
    {
        Painter.end();
        screen.drawImage(0, 0, layer);
    }

    QPainter Painter;

private:
    QPainter& screen;
    QImage layer;
};
