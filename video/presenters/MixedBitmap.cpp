/*
 * Holds a picture and works out the piece that the presenter lays over the film. The setters for
 * source, key and surface only store, so they show after the next Apply(false); SetDestination
 * applies by itself.
 */
#include "video/presenters/MixedBitmap.h"

TMixedBitmap::TMixedBitmap(std::shared_ptr<TPresenter> presenter)
    : presenter(std::move(presenter))
{
}

void TMixedBitmap::LoadFromPixels(const TPixels& source)
{
    // The copy makes the picture independent of the source's pixels.
    picture = source.IsEmpty() ? QImage() : source.Image(QImage::Format_ARGB32).copy();
    colorKey = source.IsEmpty() ? 0 : source.GetPixel(0, 0);
}

void TMixedBitmap::SetDestination(float left, float top, float right, float bottom, float opacity)
{
    destination.setCoords(left, top, right, bottom);
    alpha = opacity;
    Apply(false);
}

QImage TMixedBitmap::KeyedPart() const
{
    constexpr QRgb opaque = 0xFF000000;
    // With no source rectangle the intersection is null, which QImage::copy takes for the whole
    // picture.
    QImage part = picture.copy(sourceRect & picture.rect());
    for (int y = 0; y < part.height(); y++) {
        // The comparison ignores alpha. Pixels of the key's colour become 0, all others fully
        // opaque.
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(part.scanLine(y)), size_t(part.width())))
            pixel = (pixel | opaque) == (colorKey | opaque) ? 0 : pixel | opaque;
    }
    return part;
}

void TMixedBitmap::Apply(bool disable)
{
    if (!presenter)
        return;
    if (disable) {
        presenter->SetMixerBitmap({});
        return;
    }
    const QRectF film = presenter->Geometry().picture;
    // On a film 800x400 at (0, 100), a destination from 0.5 to 1 both ways gives (400, 300) and
    // 400x200.
    const QRectF place(film.x() + destination.x() * film.width(), film.y() + destination.y() * film.height(),
        destination.width() * film.width(), destination.height() * film.height());
    presenter->SetMixerBitmap(
        { useSurface ? picture : KeyedPart(), place.toRect(), useSurface ? 255 : qRound(alpha * 255) });
}
