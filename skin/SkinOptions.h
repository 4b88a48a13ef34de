// The settings that the skin reads.
#pragma once

#include "core/settings/Unlisted.h"
#include "skin/package/ColorTheme.h"

struct TSkinOptions : TOptionGroup {
    TOption<QString> SkinFolder { *this, "SkinFolder", "Default.vsf" }; // without such a file, the built-in skin
    TRemembered<int> LastSkinMode { *this, "LastSkinMode", -1 };
    TOption<bool> UseOnlyBaseSkin { *this, "UseOnlyBaseSkin", false };
    TOption<bool> UseOnlyVideoSkin { *this, "UseOnlyVideoSkin", false };
    TOption<bool> RestoreAudioPos { *this, "RestoreAudioPos", false };
    static constexpr int OnlyInPicture = 2;
    TOption<int> ControlMenuType { *this, "ControlMenuType", 0, 0, 3 };
    TOption<bool> NoDisplaySkinTooltip { *this, "NoDisplaySkinTooltip", false };

    TRemembered<QString> ColorThemeName { *this, "ColorThemeName", TColorTheme::Random };
    TOption<bool> ColorThemeMode { *this, "ColorThemeMode", true };
    TRemembered<int> ColorThemeHue { *this, "ColorThemeHue", 0, -180, 180 };
    TRemembered<int> ColorThemeSat { *this, "ColorThemeSat", 64, 0, 128 };
    TRemembered<int> ColorThemeRR { *this, "ColorThemeRR", 0, -127, 127 };
    TRemembered<int> ColorThemeGG { *this, "ColorThemeGG", 0, -127, 127 };
    TRemembered<int> ColorThemeBB { *this, "ColorThemeBB", 0, -127, 127 };

    TOption<bool> UseMouseDirMove { *this, "UseMouseDirMove", false };
    TOption<bool> SeekTooltipDisplay { *this, "SeekTooltipDisplay", false };
    TOption<int> TimeDisplay { *this, "TimeDisplay", 2 }; // TPlayTimeMode, but the whole length
    static constexpr int NoTime = 3;
    TOption<bool> DisplayPercent { *this, "DisplayPercent", true };

    TRemembered<QString> LogoImageName { *this, "LogoImageName", {} };
    TOption<bool> LogoRandomSelect { *this, "LogoRandomSelect", false };
    TOption<int> LogoDrawMode { *this, "LogoDrawMode", 0 };
    TOption<bool> LogoBkColorAutoDetect { *this, "LogoBkColorAutoDetect", true };
    TOption<int> LogoBkColor { *this, "LogoBkColor", 0 };

    TOption<bool> FollowBkgnd { *this, "FollowBkgnd", true };
    TOption<int> WindowWidth { *this, "WindowWidth", 640 };
    TOption<int> WindowHeight { *this, "WindowHeight", 480 };
    TOption<int> WindowSizeRatio { *this, "WindowSizeRatio", 100 };
};
