// One picture that a windowed mixing renderer lays over the film, at a place that is given in parts of the film.
// Nobody shows one yet, since captions and messages have layers of their own: it is for a picture besides them.
#pragma once

#include "video/presenters/Presenter.h"

class TMixedBitmap {
public:
    explicit TMixedBitmap(std::shared_ptr<TPresenter> presenter);

    bool IsMixingAvailable() const { return presenter != nullptr; }

    void LoadFromPixels(const TPixels& source); // its top left pixel becomes the colour key
    void SetSourceRect(QRect part) { sourceRect = part; }
    void SetColorKey(uint32_t value) { colorKey = value; }
    // A surface is shown whole, by its own alpha. Otherwise the source rectangle is, without the key's colour.
    void SetUseSurface(bool value) { useSurface = value; }

    void SetDestination(float left, float top, float right, float bottom, float opacity); // and applies it
    void Apply(bool disable);

private:
    QImage KeyedPart() const;

    const std::shared_ptr<TPresenter> presenter;
    QImage picture;
    QRect sourceRect;
    uint32_t colorKey = 0;
    bool useSurface = true;
    QRectF destination;
    float alpha = 1;
};
