// video/transform/OverlayBlender.h
// Blends pictures into the working picture, in its own matrix. Each is converted once, for as long as it is shown.
#pragma once

#include "filterbase/frames/PlanarImage.h"
#include "platform/graph/Formats.h"
#include "subtitles/draw/CaptionPicture.h"

#include <map>

class TOverlayBlender {
public:
    void Blend(const TCaptionPicture& pieces, TPlanarImage& target, Colour::Matrix matrix);
    void EndFrame(); // forgets what wasn't drawn since the last call

private:
    using TKey = std::pair<qint64, Colour::Matrix>;
    std::map<TKey, TPlanarImage> drawn, earlier;
};
