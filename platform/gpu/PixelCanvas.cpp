/*
 * Draws with the processor into a picture of 32 bits per pixel. Draw scales the frame into the
 * target's back picture, changes its colours in place and fills the border; Present paints the
 * layers over that and swaps. Each Present therefore needs a Draw before it, as after a swap the
 * back picture is an older one.
 */
#include "platform/gpu/PixelCanvas.h"

#include "platform/gpu/ColorChange.h"
#include "platform/gpu/HdrChange.h"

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
    // QRect::bottom() is the last row inside, hence the + 1. For 100 rows and a place from row 10
    // with height 80, bottom is 89 and the lower strip is rows 90 to 99. Strips without area fill
    // nothing.
    const QRect inner = place & to.rect();
    if (inner.isEmpty())
        return Fill(to, to.rect(), color);
    Fill(to, { 0, 0, to.width(), inner.top() }, color);
    Fill(to, { 0, inner.bottom() + 1, to.width(), to.height() - inner.bottom() - 1 }, color);
    Fill(to, { 0, inner.top(), inner.left(), inner.height() }, color);
    Fill(to, { inner.right() + 1, inner.top(), to.width() - inner.right() - 1, inner.height() }, color);
}

void DrawPiece(QPainter& painter, const LayerPiece& piece)
{
    painter.setOpacity(piece.alpha / 255.0);
    if (piece.picture.size() == piece.place.size()) {
        for (const QRect& used : piece.used)
            painter.drawImage(used.translated(piece.place.topLeft()), piece.picture, used);
        return;
    }
    // Scaled one by one, the parts would show seams.
    const QRect used = piece.Around();
    painter.drawImage(piece.PlaceOf(used), piece.picture, used);
}

void DrawLayers(QImage& to, const Layers& layers)
{
    // Made for the first layer that has pieces, and destroyed on return, so painting has ended
    // before Present swaps.
    std::optional<QPainter> painter;
    for (const Layer& layer : layers.all) {
        if (layer.pieces.empty() || to.isNull())
            continue;
        if (!painter) {
            painter.emplace(&to);
            painter->setRenderHint(QPainter::SmoothPixmapTransform, layers.smooth);
        }
        painter->setCompositionMode(
            layer.additive ? QPainter::CompositionMode_Plus : QPainter::CompositionMode_SourceOver);
        for (const LayerPiece& piece : layer.pieces)
            DrawPiece(*painter, piece);
    }
}

class MemoryPictures : public PixelTarget {
public:
    QImage& Back(QSize size) override
    {
        // Only the hidden picture is replaced for a new size; the front one stays intact until
        // Swap.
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
    // Light is changed first and the chosen colours after it, the same order as in the shader.
    if (const HdrChange* change = drawn ? HdrChange::For(*frame) : nullptr)
        change->Apply(to, scene.place);
    if (drawn && scene.colors != Screen::Colors {})
        ColorChange(scene.colors, ColorsOf(*frame).matrix).Apply(to, scene.place);
    // With no frame drawn, the empty rectangle makes the border colour cover everything.
    FillAround(to, drawn ? scene.place : QRect(), scene.border);
    size = scene.size;
}

void PixelCanvas::Present(const Layers& layers)
{
    // The size that Draw stored gets back the very picture it filled; another would make a new
    // one.
    DrawLayers(target->Back(size), layers);
    target->Swap();
}
