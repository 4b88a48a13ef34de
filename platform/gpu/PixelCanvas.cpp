#include "platform/gpu/PixelCanvas.h"

#include <QPainter>

namespace {

void Fill(QImage& to, QRect place, QRgb color)
{
    place &= to.rect();
    for (int y = place.top(); y <= place.bottom(); ++y)
        std::fill_n(reinterpret_cast<QRgb*>(to.scanLine(y)) + place.x(), place.width(), color);
}

void FillAround(QImage& to, QRect place, QRgb color)
{
    const QRect inner = place & to.rect();
    if (inner.isEmpty())
        return Fill(to, to.rect(), color);
    Fill(to, { 0, 0, to.width(), inner.top() }, color);
    Fill(to, { 0, inner.bottom() + 1, to.width(), to.height() - inner.bottom() - 1 }, color);
    Fill(to, { 0, inner.top(), inner.left(), inner.height() }, color);
    Fill(to, { inner.right() + 1, inner.top(), to.width() - inner.right() - 1, inner.height() }, color);
}

void DrawLayers(QImage& to, const Scene& scene)
{
    std::optional<QPainter> painter;
    for (const Layer& layer : scene.layers) {
        if (layer.used.isEmpty() || !layer.place.intersects(to.rect()))
            continue;
        if (!painter) {
            painter.emplace(&to);
            painter->setRenderHint(QPainter::SmoothPixmapTransform, scene.smoothLayers);
        }
        painter->setOpacity(layer.alpha / 255.0);
        painter->setCompositionMode(
            layer.additive ? QPainter::CompositionMode_Plus : QPainter::CompositionMode_SourceOver);
        if (layer.picture.size() == layer.place.size()) {
            painter->drawImage(layer.place.topLeft() + layer.used.topLeft(), layer.picture, layer.used);
        } else {
            painter->drawImage(layer.place, layer.picture);
        }
    }
}

class MemoryPictures : public PixelTarget {
public:
    QImage& Back(QSize size) override
    {
        QImage& back = pictures[1 - shown];
        if (back.size() != size)
            back = PictureForScaler(size);
        return back;
    }
    void Swap() override { shown = 1 - shown; }
    const QImage& Front() const override { return pictures[shown]; }

private:
    QImage pictures[2];
    int shown = 0;
};

} // namespace

std::unique_ptr<PixelTarget> MemoryTarget() { return std::make_unique<MemoryPictures>(); }

void PixelCanvas::Draw(const Frame* frame, const Scene& scene)
{
    QImage& to = target->Back(scene.size);
    const bool drawn = frame && scaler.Draw(*frame, scene.place, scene.scaling, to);
    FillAround(to, drawn ? scene.place : QRect(), scene.border);
    DrawLayers(to, scene);
}
