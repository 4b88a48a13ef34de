// subtitles/draw/CaptionPlacing.h
// Where a caption stands in its area.
#pragma once

#include "subtitles/draw/CaptionComposer.h"

// A sub-picture of a disc, at its place in the frame that it was made for.
struct TSubPicture {
    QImage Image;
    QRect Bounds;
    QSize FrameSize;
    bool IsOfVideo = true; // that frame is the video's; else the video may have lost its edges
};

// `lift`: so many pixels at the bottom are covered by something else.
TCaptionPicture PlaceCaption(
    TComposedCaption caption, const TCaptionLook& look, const TCaptionArea& area, int lift = 0);
TCaptionPicture PlaceText(const TStyledText& text, const TCaptionLook& look, const TCaptionArea& area, int lift = 0);

// One stands at its own place on the video, unless the look says otherwise; several are stacked like lines.
TCaptionPicture PlaceSubPictures(
    const std::vector<TSubPicture>& pictures, TCaptionLook look, const TCaptionArea& area, int lift = 0);
