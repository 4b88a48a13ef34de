#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow screenColors[] = {
    Check("OverlayControlUse", "화면에 그릴 때 색을 조절"),
    Slider("OverlayBrightness", "밝기", 0, 10000).In("IRE", 100, 1).If("OverlayControlUse"),
    Slider("OverlayContrast", "명암", 0, 20000).In("%", 100).If("OverlayControlUse"),
    Slider("OverlaySaturation", "색감", 0, 20000).In("%", 100).If("OverlayControlUse"),
    Slider("OverlayHUE", "색조", -180, 180).In("°").If("OverlayControlUse"),
    Slider("OverlayGamma", "감마", 1, 500).If("OverlayControlUse"),
};

} // namespace Rows
