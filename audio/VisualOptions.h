// What is shown while sound plays.
#pragma once

#include "core/settings/Option.h"

struct TVisualOptions : TOptionGroup {
    TOption<int> AudioVisScreen { *this, "AudioVisScreen", 0 };
    TOption<bool> AudioVisText { *this, "AudioVisText", true };
    TOption<bool> VisOnFullScreen { *this, "VisOnFullScreen", true };
    TOption<int> NotUseVisOnTray { *this, "NotUseVisOnTray", 3 };
    TOption<bool> MinMainHeight { *this, "MinMainHeight", true };
    TOption<bool> SVPhotosOwnSize { *this, "SVPhotosOwnSize", false }; // opened ones; it holds over "SVChangeVisRes"

    // Visuals that change by themselves.
    enum TChange { Never, AmongAll, AmongListed };
    TOption<TChange> VisUseMode { *this, "VisUseMode", AmongAll };
    enum TOrder { Random, Forward, Backward };
    TOption<TOrder> VisSelMode { *this, "VisSelMode", Random };
    TOption<int> VisTimeMode { *this, "VisTimeMode", 0 }; // 0: after a random time, else after the next one, in seconds
    TOption<int> VisTimeVal { *this, "VisTimeVal", 5 };

    // Plug-ins. The folder goes through ExpandAppRelativePath.
    TOption<QString> WinampVisPlugInPath { *this, "WinampVisPlugInPath", "Plugins" };
    TOption<int> ThreadPrioty { *this, "ThreadPrioty", 3 };
    TOption<int> VisFPS { *this, "VisFPS", 20 };
};
