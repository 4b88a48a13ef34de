// skin/SkinOptions.h
// The settings that the skin reads.
#pragma once

#include "core/settings/Option.h"
#include "skin/package/ColorTheme.h"

struct TSkinOptions : TOptionGroup {
    TOption<QString> SkinFolder { *this, "SkinFolder", "Default.vsf" }; // without such a file, the built-in skin
    TOption<int> LastSkinMode { *this, "LastSkinMode", -1 };
    TOption<bool> UseOnlyBaseSkin { *this, "UseOnlyBaseSkin", false };
    TOption<bool> UseOnlyVideoSkin { *this, "UseOnlyVideoSkin", false };
    TOption<bool> RestoreAudioPos { *this, "RestoreAudioPos", false };
    TOption<int> ControlMenuType { *this, "ControlMenuType", 0, 0, 3 };
    TOption<bool> NoDisplaySkinTooltip { *this, "NoDisplaySkinTooltip", false };

    TOption<QString> ColorThemeName { *this, "ColorThemeName", TColorTheme::Random };
    TOption<bool> ColorThemeMode { *this, "ColorThemeMode", true };
    TOption<int> ColorThemeHue { *this, "ColorThemeHue", 0, -180, 180 };
    TOption<int> ColorThemeSat { *this, "ColorThemeSat", 64, 0, 128 };
    TOption<int> ColorThemeRR { *this, "ColorThemeRR", 0, -127, 127 };
    TOption<int> ColorThemeGG { *this, "ColorThemeGG", 0, -127, 127 };
    TOption<int> ColorThemeBB { *this, "ColorThemeBB", 0, -127, 127 };

    TOption<bool> UseMouseDirMove { *this, "UseMouseDirMove", false };
    TOption<bool> SeekTooltipDisplay { *this, "SeekTooltipDisplay", false };
    TOption<int> TimeDisplay { *this, "TimeDisplay", 2 };
    TOption<bool> DisplayPercent { *this, "DisplayPercent", true };

    TOption<QString> LogoImageName { *this, "LogoImageName", {} };
    TOption<bool> LogoRandomSelect { *this, "LogoRandomSelect", false };
    TOption<int> LogoDrawMode { *this, "LogoDrawMode", 0 };
    TOption<bool> LogoBkColorAutoDetect { *this, "LogoBkColorAutoDetect", true };
    TOption<int> LogoBkColor { *this, "LogoBkColor", 0 };

    TOption<bool> FollowBkgnd { *this, "FollowBkgnd", true };
    TOption<int> WindowWidth { *this, "WindowWidth", 640 };
    TOption<int> WindowHeight { *this, "WindowHeight", 480 };
    TOption<int> WindowSizeRatio { *this, "WindowSizeRatio", 100 };
};
