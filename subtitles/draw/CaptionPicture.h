// What is laid over the video: only the rectangles that hold something.
#pragma once

#include "platform/graph/Time.h"

#include <QImage>
#include <QRect>

#include <vector>

struct TCaptionPiece {
    QImage Image; // premultiplied; its cacheKey stays for as long as it looks the same
    QPoint At;
    int Opacity = 255;

    QRect Rect() const { return { At, Image.size() }; }
    bool operator==(const TCaptionPiece& other) const
    {
        return Image.cacheKey() == other.Image.cacheKey() && At == other.At && Opacity == other.Opacity;
    }
};

using TCaptionPicture = std::vector<TCaptionPiece>; // the lowest first

// Where captions are drawn, in its own pixels.
struct TCaptionArea {
    QSize Size;
    QRect Video;           // may reach over the edges
    double VertFactor = 1; // how much wider than high a pixel is shown

    bool operator==(const TCaptionArea&) const = default;
};

// For a filter that draws captions into its frames.
class ICaptionSource {
public:
    virtual ~ICaptionSource() = default;

    // The captions of all slots at a place in the media, ready to be blended. On the streaming thread, without a lock.
    virtual TCaptionPicture CaptionsAt(Time position, const TCaptionArea& area) = 0;
};
