// Where the picture stands in the window and on the screen, and in which shape.
#pragma once

#include "core/settings/Option.h"

struct TGeometryOptions : TOptionGroup {
    TOption<int> BorderWidth { *this, "BorderWidth", 2 };
    TOption<bool> UseStickyWindow { *this, "UseStickyWindow", true }; // windows snap to edges
    TOption<int> VideoFrameSize { *this, "VideoFrameSize", 0, 0, 4 };
    TOption<int> FullScreenMode { *this, "FullScreenMode", 0 };
    TOption<int> FullScreenMonitor { *this, "FullScreenMonitor", 0 };
    TOption<bool> StartDesktopMode { *this, "StartDesktopMode", false };

    // The shape of the picture.
    TOption<bool> AutoCalPersist { *this, "AutoCalPersist",
        false }; // it is found by itself, and the next one doesn't count
    TOption<int> PersistScreen { *this, "PersistScreen", 0, 0, 7 };
    TOption<bool> UseFrameForPersist { *this, "UseFrameForPersist", false };
    TOption<bool> LargeScreenRatio { *this, "LargeScreenRatio", false };
    TOption<int> MonDeskARDiff { *this, "MonDeskARDiff", 0, 0, 6 };

    // A size and a shape of a person's own.
    TOption<int> CustomWidth { *this, "CustomWidth", 320 };
    TOption<int> CustomHeight { *this, "CustomHeight", 240 };
    TOption<int> CustomARDifWidth { *this, "CustomARDifWidth", 0 };
    TOption<int> CustomARDifHeight { *this, "CustomARDifHeight", 0 };

    // Automatic pan and scan.
    TOption<bool> AutoPanAndScanUse { *this, "AutoPanAndScanUse", false };
    TOption<QString> AutoPanAndScanWidth { *this, "AutoPanAndScanWidth", "4" };
    TOption<QString> AutoPanAndScanHeight { *this, "AutoPanAndScanHeight", "3" };
    TOption<int> AutoPanAndScanUnder { *this, "AutoPanAndScanUnder", 0 };
    TOption<int> AutoPanAndScanSize { *this, "AutoPanAndScanSize", 70 }; // percent
    TOption<int> AutoPanAndScanPos { *this, "AutoPanAndScanPos", 0 };
    TOption<bool> AutoPanAndScanPosCap { *this, "AutoPanAndScanPosCap", true }; // room is kept for subtitles
};
