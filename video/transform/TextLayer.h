// For a renderer that lays the texts of a moment and the information over its picture. Drawn into the picture, they
// would cost a copy of each one that waits for its time.
#pragma once

#include "subtitles/draw/CaptionPicture.h"

class ITextLayer {
public:
    virtual ~ITextLayer() = default;

    // Places are pixels of a picture of that size. They come with its next picture, or at once while it is paused, and
    // stay until others take their place. From any thread.
    virtual void LayTexts(TCaptionPicture texts, QSize picture, bool atOnce) = 0;
};
