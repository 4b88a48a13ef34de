#include "platform/gpu/Canvas.h"

namespace {

// The picture with its colours premultiplied, as both ways of drawing want it.
QImage Premultiplied(QImage picture, Screen::Blend blend)
{
    switch (blend) {
    case Screen::Blend::Opaque:
        return std::move(picture).convertToFormat(QImage::Format_RGB32);
    case Screen::Blend::Premultiplied:
    case Screen::Blend::Additive:
        return std::move(picture).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    case Screen::Blend::Transparency:
        break;
    }
    // The alpha has the opposite sense, whatever the picture's own format says about it.
    QImage result(picture.size(), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < picture.height(); ++y) {
        const auto* from = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        auto* to = reinterpret_cast<QRgb*>(result.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            const uint32_t cover = 255 - (from[x] >> 24);
            const uint32_t red = std::min(from[x] >> 16 & 255, cover), green = std::min(from[x] >> 8 & 255, cover);
            to[x] = cover << 24 | red << 16 | green << 8 | std::min(from[x] & 255, cover);
        }
    }
    return result;
}

// Most of a caption's picture is empty; only the rest is worth drawing with every frame. It is looked at in tiles, and
// the used tiles that follow each other in a row become one rectangle.
std::vector<QRect> UsedParts(const QImage& picture)
{
    if (picture.format() != QImage::Format_ARGB32_Premultiplied)
        return { picture.rect() };
    constexpr int tileWidth = 32, tileHeight = 16;
    const auto isUsed = [&](const QRect& tile) {
        QRgb any = 0;
        for (int y = tile.top(); y <= tile.bottom() && !any; ++y) {
            const auto* row = reinterpret_cast<const QRgb*>(picture.constScanLine(y)) + tile.x();
            for (int x = 0; x < tile.width(); ++x)
                any |= row[x];
        }
        return any != 0;
    };
    std::vector<QRect> used;
    for (int y = 0; y < picture.height(); y += tileHeight) {
        for (int x = 0; x < picture.width(); x += tileWidth) {
            const QRect tile = QRect(x, y, tileWidth, tileHeight) & picture.rect();
            if (!isUsed(tile))
                continue;
            if (!used.empty() && used.back().top() == y && used.back().right() + 1 == x)
                used.back().setRight(tile.right());
            else
                used.push_back(tile);
        }
    }
    return used;
}

} // namespace

QRect LayerPiece::Around() const
{
    QRect around;
    for (const QRect& part : used)
        around |= part;
    return around.adjusted(-1, -1, 1, 1) & picture.rect();
}

QRectF LayerPiece::PlaceOf(QRect part) const
{
    const double across = double(place.width()) / picture.width(), down = double(place.height()) / picture.height();
    return { place.x() + part.x() * across, place.y() + part.y() * down, part.width() * across, part.height() * down };
}

Layer MakeLayer(std::vector<Screen::Piece> pieces, Screen::Blend blend)
{
    Layer layer { {}, blend == Screen::Blend::Additive };
    for (Screen::Piece& piece : pieces) {
        if (piece.picture.isNull() || piece.place.isEmpty() || piece.alpha <= 0)
            continue;
        QImage picture = Premultiplied(std::move(piece.picture), blend);
        if (std::vector<QRect> used = UsedParts(picture); !used.empty())
            layer.pieces.push_back({ std::move(picture), std::move(used), piece.place, std::min(piece.alpha, 255) });
    }
    return layer;
}
