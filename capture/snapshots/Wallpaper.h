// A picture as the desktop's background, and the way back. For workers; both throw ECaptureFailure.
#pragma once

#include "platform/window/RootBackground.h"

class TPixels;
struct TCaptureOptions;

// What was there is kept in the options, unless it is a picture of ours.
void SetWallpaper(const TPixels& picture, BackgroundStyle style, const QList<QRect>& monitors, TCaptureOptions& kept);
void RestoreWallpaper(TCaptureOptions& kept); // nothing happens where nothing is kept
