#pragma once

#include "core/settings/Unlisted.h"

struct TPresenterOptions : TOptionGroup {
    TOption<bool> CaptionVMRBiLiner2 { *this, "CaptionVMRBiLiner2", true }; // scaled layers are smoothed

    // There is no colour key, but one that a person has chosen can be the colour around the picture.
    TOption<bool> ColorKeyUseMarginColor { *this, "ColorKeyUseMarginColor", false };
    TOption<bool> DefaultOverlayColorKey { *this, "DefaultOverlayColorKey", true };
    TOption<int> OverlayColorKey_2 { *this, "OverlayColorKey_2", 0x0F000F };

    // These are for the renderless kinds, which only presets and older settings choose. They take only RGB with the
    // first, unless one of the next two is on.
    TRemembered<bool> VMRForceRGB { *this, "VMRForceRGB", false };
    TRemembered<bool> VMRMixerMode { *this, "VMRMixerMode", false };
    TRemembered<bool> VMRYUVRenderTarget { *this, "VMRYUVRenderTarget", false };
    // Kept for presets and older settings: the screen has one kind of surface, and always waits for the monitor.
    TWithoutEffect<int> VMRRenderType { *this, "VMRRenderType", 0 };
    TWithoutEffect<bool> VMRTextureType { *this, "VMRTextureType", false };
    TWithoutEffect<bool> VMRFixVertSync { *this, "VMRFixVertSync", false };

    // What shows a film that the chosen kind can't: 0 whatever the graph finds, else 1 to 5 are those kinds, 6 to 8 the
    // kinds 14 to 16.
    TOption<int> ReplaceOverlayMixerRen { *this, "ReplaceOverlayMixerRen", 0, 0, 8 };
    TOption<bool> DontShowReplaceOverlayMixerDlg { *this, "DontShowReplaceOverlayMixerDlg", false };
};

// The "hardware" colours, which the screen applies. The standards change nothing.
struct TOverlayColorOptions : TOptionGroup {
    TOption<bool> OverlayControlUse { *this, "OverlayControlUse", false };
    TOption<int> OverlayBrightness { *this, "OverlayBrightness", 750, 0, 10000 };
    TOption<int> OverlayContrast { *this, "OverlayContrast", 10000, 0, 20000 };
    TOption<int> OverlayHUE { *this, "OverlayHUE", 0, -180, 180 };
    TOption<int> OverlaySaturation { *this, "OverlaySaturation", 10000, 0, 20000 };
    TWithoutEffect<int> OverlaySharpness { *this, "OverlaySharpness", 5 }; // nothing sets or shows it
    TOption<int> OverlayGamma { *this, "OverlayGamma", 1, 1, 500 };
};
