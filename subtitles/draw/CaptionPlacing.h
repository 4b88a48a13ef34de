// Where a caption stands in its area.
#pragma once

#include "subtitles/draw/CaptionComposer.h"

// A picture of a subtitle, at its place in the frame that it was made for.
struct TSubPicture {
    QImage Image;
    QRect Bounds;
    QSize FrameSize;
    bool IsOfVideo = true; // that frame is the video's; else the video may have lost its edges
    int Line = 0;          // those of one line belong together
};

// `lift`: so many pixels at the bottom are covered by something else.
TCaptionPicture PlaceCaption(
    TComposedCaption caption, const TCaptionLook& look, const TCaptionArea& area, int lift = 0);
TCaptionPicture PlaceText(const TStyledText& text, const TCaptionLook& look, const TCaptionArea& area, int lift = 0);

// Those of one line stand at their own places on the video, unless the look says otherwise; several lines are stacked.
TCaptionPicture PlaceSubPictures(
    const std::vector<TSubPicture>& pictures, TCaptionLook look, const TCaptionArea& area, int lift = 0);
