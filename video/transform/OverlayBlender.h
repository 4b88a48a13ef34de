// Blends pictures into the working picture, in its own colours. Each is converted once, for as long as it is shown.
#pragma once

#include "filterbase/frames/PlanarImage.h"
#include "platform/graph/Formats.h"
#include "subtitles/draw/CaptionPicture.h"

#include <map>

class TOverlayBlender {
public:
    void Blend(const TCaptionPicture& pieces, TPlanarImage& target, const Colour& colours);
    void EndFrame(); // forgets what wasn't drawn since the last call

private:
    using TKey = std::tuple<qint64, Colour::Matrix, Colour::Light>;
    std::map<TKey, TPlanarImage> drawn, earlier;
};
